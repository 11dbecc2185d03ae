import type { StructuredMemoryReceipt } from "../../../shared/context/memory-receipt.ts";
import { commandWorkspaceKey } from "../../../shared/paths.ts";
import { isText } from "../../../shared/rules.ts";
import { nowIso } from "../../core/clock.ts";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import { DEFAULT_MAX_RECEIPTS, type MemorySelection, type SelectionRequest, selectReceipts } from "./selection.ts";

export interface RecallOptions {
  receipts?: Iterable<StructuredMemoryReceipt>;
  /** The file's text or a promise of it; anything else counts as none. */
  readArtifact?(path: string, workspacePath: string): unknown;
  canReadArtifact?(workspacePath: string, path: string): boolean;
}

export interface RecallRequest extends SelectionRequest {
  workspacePath: string;
  maxArtifactChars?: number;
  needArtifact?: boolean;
  allowFullArtifact?: boolean;
  /** Recalled file contents never enter a turn that could send them out. */
  noNetwork?: boolean;
  allowConflictingMemory?: boolean;
}

export interface RecalledArtifact {
  path: string;
  content: string | null;
  injected: boolean;
}

export interface MemoryRecallPacket extends MemorySelection {
  workspacePath: string;
  artifacts: RecalledArtifact[];
  requiresConfirmation: boolean;
  userNotice: string | null;
}

/** What the work of all threads left to remember. A receipt is never changed: a new one takes its place. */
export class WorkspaceMemoryRecall {
  readonly #options: RecallOptions;
  #receipts = new Map<string, StructuredMemoryReceipt>();
  /** The same receipts by their folder, and by folder and thread: every save asks for those of each thread. */
  #byOwner = new Map<string, StructuredMemoryReceipt[]>();

  constructor(options: RecallOptions = {}) {
    this.#options = options;
    this.replace(options.receipts ?? []);
  }

  /** The first receipt of an id stays. One without a workspace could be neither recalled nor stored. */
  append(receipt: StructuredMemoryReceipt): void {
    if (this.#receipts.has(receipt.receiptId) || !receipt.workspacePath) return;
    this.#receipts.set(receipt.receiptId, receipt);
    for (const owner of [ownerKey(receipt.workspacePath), ownerKey(receipt.workspacePath, receipt.sessionId)]) {
      const neighbours = this.#byOwner.get(owner);
      if (neighbours) neighbours.push(receipt);
      else this.#byOwner.set(owner, [receipt]);
    }
  }

  replace(receipts: Iterable<StructuredMemoryReceipt>): void {
    this.#receipts = new Map();
    this.#byOwner = new Map();
    for (const receipt of receipts) this.append(receipt);
  }

  /** Those of one workspace, or of one thread in it, or all, in the order in which they came. */
  list(workspacePath?: string, sessionId?: string): readonly StructuredMemoryReceipt[] {
    if (workspacePath === undefined) return [...this.#receipts.values()];
    return this.#byOwner.get(ownerKey(workspacePath, sessionId)) ?? [];
  }

  /** Returns null unless the id names a candidate. */
  confirmCandidate(receiptId: string, confirmedAt = nowIso()): StructuredMemoryReceipt | null {
    const candidate = this.#receipts.get(receiptId);
    if (!candidate?.semanticCandidate) return null;
    const confirmed = { ...candidate, semanticCandidate: false, confirmedAt };
    this.replace(this.list().map((receipt) => (receipt === candidate ? confirmed : receipt)));
    return confirmed;
  }

  selectReceipts(request: RecallRequest): MemorySelection {
    return selectReceipts(this.list(request.workspacePath), request);
  }

  /** Names the files that may be read even when their contents may not be. */
  buildPacketSync(request: RecallRequest): MemoryRecallPacket {
    const packet = this.#packetOf(request);
    const { readArtifact } = this.#options;
    const take = artifactBudget(request);
    const artifacts = this.#readablePaths(packet).flatMap((path) =>
      readArtifact && mayInject(request)
        ? take(
            path,
            readArtifactSync(() => readArtifact(path, packet.workspacePath)),
          )
        : { path, content: null, injected: false },
    );
    return { ...packet, artifacts: artifacts.slice(0, request.maxReceipts ?? DEFAULT_MAX_RECEIPTS) };
  }

  /** Names only the files whose contents it carries. */
  async buildPacket(request: RecallRequest): Promise<MemoryRecallPacket> {
    const packet = this.#packetOf(request);
    const { readArtifact } = this.#options;
    if (!readArtifact || !mayInject(request)) return packet;
    const take = artifactBudget(request);
    for (const path of this.#readablePaths(packet))
      packet.artifacts.push(...take(path, await read(() => readArtifact(path, packet.workspacePath))));
    return packet;
  }

  #packetOf(request: RecallRequest): MemoryRecallPacket {
    const selection = this.selectReceipts(request);
    const open = request.allowConflictingMemory ? null : selection.conflict;
    return {
      ...selection,
      workspacePath: request.workspacePath && canonicalPath(request.workspacePath),
      artifacts: [],
      requiresConfirmation: open !== null,
      userNotice: open && `Confirmation required for conflicting fact: ${open.key}`,
    };
  }

  #readablePaths({ receipts, workspacePath }: MemoryRecallPacket): string[] {
    const paths = receipts
      .filter(({ status }) => status === "succeeded" || status === "partial")
      .flatMap(({ artifactRefs }) => artifactRefs.filter(({ requiredForFollowUp }) => requiredForFollowUp))
      .map(({ path }) => canonicalPath(path));
    return [...new Set(paths)].filter(
      (path) => isInside(path, workspacePath) && this.#options.canReadArtifact?.(workspacePath, path),
    );
  }
}

const ownerKey = (workspacePath: string, sessionId = "") => `${commandWorkspaceKey(workspacePath)}\0${sessionId}`;

function mayInject({ needArtifact, allowFullArtifact, noNetwork }: RecallRequest): boolean {
  return Boolean(needArtifact && allowFullArtifact && noNetwork);
}

/** A file is taken whole or not at all. */
function artifactBudget({ maxArtifactChars = 0 }: RecallRequest) {
  let remaining = maxArtifactChars;
  return (path: string, content: unknown): RecalledArtifact[] => {
    if (!isText(content) || content.length > remaining) return [];
    remaining -= content.length;
    return [{ path, content, injected: true }];
  };
}

// A file that can't be read is left out of the packet; it never fails the recall.

async function read(reader: () => unknown): Promise<unknown> {
  try {
    return await reader();
  } catch {
    return null;
  }
}

function readArtifactSync(reader: () => unknown): unknown {
  try {
    const content = reader();
    if (content instanceof Promise) content.catch(() => null);
    return content;
  } catch {
    return null;
  }
}
