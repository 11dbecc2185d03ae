import { isRecord } from "../../../shared/rules.ts";

/** Reads the records of a stored document by their rules. An invalid record is left out and costs nothing else. */
export class StoredRecords {
  /** As it was stored, perhaps by another release: every member may be missing or of another form. */
  readonly document: Readonly<Record<string, unknown>>;
  readonly #hasSession: (sessionId: string) => boolean;
  readonly #refused = new Map<string, number>();

  constructor(document: Record<string, unknown>, hasSession: (sessionId: string) => boolean) {
    this.document = document;
    this.#hasSession = hasSession;
  }

  list<Value>(member: string, read: (stored: unknown) => Value | null): Value[] {
    const stored = this.document[member] ?? [];
    return Array.isArray(stored) ? stored.flatMap((entry) => this.#keep(member, read(entry))) : this.refuse(member);
  }

  entries<Value>(member: string, read: (stored: unknown, key: string) => Value | null): [key: string, Value][] {
    const stored = this.document[member] ?? {};
    if (!isRecord(stored)) return this.refuse(member);
    return Object.entries(stored).flatMap(([key, entry]) =>
      this.#keep(member, read(entry, key)).map((value): [string, Value] => [key, value]),
    );
  }

  /** Puts the member's entries into the map, except those of threads that are gone. */
  fillBySession<Value>(
    target: Map<string, Value>,
    member: string,
    read: (stored: unknown, sessionId: string) => Value | null,
  ): void {
    for (const [sessionId, value] of this.entries(member, read)) {
      if (this.#hasSession(sessionId)) target.set(sessionId, value);
    }
  }

  /** Notes that something of the member was left out, so that the start keeps a copy of the document. */
  refuse(member: string): [] {
    this.#refused.set(member, (this.#refused.get(member) ?? 0) + 1);
    return [];
  }

  /** What was left out, such as "2 of sessions". */
  get refused(): string[] {
    return [...this.#refused].map(([member, count]) => `${count} of ${member}`);
  }

  #keep<Value>(member: string, value: Value | null): Value[] {
    return value === null ? this.refuse(member) : [value];
  }
}

/** Makes a reader of a type guard. */
export function ifValid<Value>(isValid: (stored: unknown, key: string) => stored is Value) {
  return (stored: unknown, key = ""): Value | null => (isValid(stored, key) ? stored : null);
}

/** The stored record's members; one that is missing or of another kind gets its default. */
export function withDefaults<Defaults extends object>(defaults: Defaults, stored: Record<string, unknown>): Defaults {
  const members = Object.entries(defaults).map(([name, value]) => {
    const known = stored[name];
    return [name, value === null || kindOf(known) === kindOf(value) ? (known ?? value) : value];
  });
  return Object.fromEntries(members) as Defaults;
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? "list" : value === null ? "nothing" : typeof value;
}
