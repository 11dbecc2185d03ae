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

  /** The valid entries of a list that lies inside a record. */
  validOf<Entry>(name: string, entries: readonly Entry[], isValid: (stored: unknown) => boolean): Entry[] {
    const valid = entries.filter((entry) => isValid(entry));
    if (valid.length < entries.length) this.refuse(name);
    return valid;
  }

  /** The members that the defaults name, each brought into the form of its default. */
  withDefaults<Defaults extends object>(defaults: Defaults, stored = this.document): Defaults {
    const members = Object.entries(defaults).map(([name, value]) => [name, this.#inFormOf(value, stored[name], name)]);
    return Object.fromEntries(members) as Defaults;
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

  /** A value of another kind gives way to the default. A list keeps its entries but null, a record gets what it lacks. */
  #inFormOf(fallback: unknown, stored: unknown, name: string): unknown {
    if (stored === undefined) return fallback;
    if (fallback === null || fallback === undefined) return stored;
    if (kindOf(stored) !== kindOf(fallback)) {
      if (stored !== null) this.refuse(name);
      return fallback;
    }
    if (Array.isArray(stored))
      return stored.includes(null) ? stored.flatMap((entry) => this.#keep(name, entry)) : stored;
    if (!isRecord(stored)) return stored;
    const parts = Object.entries(fallback).filter(
      ([key, part]) => typeof part === "object" || stored[key] === undefined,
    );
    return { ...stored, ...this.withDefaults(Object.fromEntries(parts), stored) };
  }

  #keep<Value>(member: string, value: Value | null): Value[] {
    return value === null ? this.refuse(member) : [value];
  }
}

/** Makes a reader of a type guard. */
export function ifValid<Value>(isValid: (stored: unknown, key: string) => stored is Value) {
  return (stored: unknown, key = ""): Value | null => (isValid(stored, key) ? stored : null);
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? "list" : value === null ? "nothing" : typeof value;
}
