import { isRecord } from "../../../shared/rules.ts";
import type { StoredWorkbenchState } from "../../workbench/document/read-document.ts";

/** Reads the records of a document by their rules. One that fails is left out, and costs nothing but itself. */
export class StoredRecords {
  readonly #document: StoredWorkbenchState;
  readonly #refused = new Map<string, number>();

  constructor(document: StoredWorkbenchState) {
    this.#document = document;
  }

  list<Value>(member: string, read: (stored: unknown) => Value | null): Value[] {
    const stored = this.#document[member];
    return Array.isArray(stored) ? stored.flatMap((entry) => this.#read(member, () => read(entry))) : [];
  }

  entries<Value>(member: string, read: (stored: unknown, key: string) => Value | null): [key: string, Value][] {
    const stored = this.#document[member];
    if (!isRecord(stored)) return [];
    return Object.entries(stored).flatMap(([key, entry]) =>
      this.#read(member, () => read(entry, key)).map((value): [string, Value] => [key, value]),
    );
  }

  /** Says once how many records of which members were left out. */
  warnOfRefused(): void {
    if (this.#refused.size === 0) return;
    const counts = [...this.#refused].map(([member, count]) => `${count} of ${member}`);
    console.warn(`The stored workbench held records that are not valid and were left out: ${counts.join(", ")}.`);
  }

  #read<Value>(member: string, read: () => Value | null): Value[] {
    const value = read();
    if (value !== null) return [value];
    this.#refused.set(member, (this.#refused.get(member) ?? 0) + 1);
    return [];
  }
}

/** Makes a reader of a rule that only says yes or no. */
export function when<Value>(isValid: (stored: unknown, key: string) => stored is Value) {
  return (stored: unknown, key = ""): Value | null => (isValid(stored, key) ? stored : null);
}

/** The usual record with what was stored of it; a member that is missing or of another kind keeps its usual value. */
export function overUsual<Usual extends object>(usual: Usual, stored: Record<string, unknown>): Usual {
  const members = Object.entries(usual).map(([name, value]) => {
    const known = stored[name];
    return [name, value === null || kindOf(known) === kindOf(value) ? (known ?? value) : value];
  });
  return Object.fromEntries(members) as Usual;
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? "list" : value === null ? "nothing" : typeof value;
}
