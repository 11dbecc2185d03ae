import { workspaceKey } from "../../../shared/paths.ts";
import type { StructuredMemoryReceipt } from "../../../shared/session/memory-receipt.ts";

/** What the work of all threads left to remember. A receipt never changes: a new one takes its place. */
export class WorkspaceMemory {
  #receipts = new Map<string, StructuredMemoryReceipt>();
  /** The same receipts by the folder they belong to: every save asks for them once for each thread. */
  #byWorkspace = new Map<string, StructuredMemoryReceipt[]>();

  /** The first receipt of an id stays. */
  append(receipt: StructuredMemoryReceipt): void {
    if (this.#receipts.has(receipt.receiptId)) return;
    this.#receipts.set(receipt.receiptId, receipt);
    const key = workspaceKey(receipt.workspacePath);
    const neighbours = this.#byWorkspace.get(key);
    if (neighbours) neighbours.push(receipt);
    else this.#byWorkspace.set(key, [receipt]);
  }

  replace(receipts: Iterable<StructuredMemoryReceipt>): void {
    this.#receipts = new Map();
    this.#byWorkspace = new Map();
    for (const receipt of receipts) this.append(receipt);
  }

  /** Those of one workspace, or all, in the order in which they came. */
  list(workspacePath?: string): readonly StructuredMemoryReceipt[] {
    if (workspacePath === undefined) return [...this.#receipts.values()];
    return this.#byWorkspace.get(workspaceKey(workspacePath)) ?? [];
  }
}
