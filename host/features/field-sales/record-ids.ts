import { randomBytes } from "node:crypto";

/** Makes an id such as "acc-1767225600000-3fa9c1" that the records don't hold yet, and adds it to them. */
export function newRecordId(kind: "acc" | "plan", taken: Set<string>): string {
  for (;;) {
    const id = `${kind}-${Date.now()}-${randomBytes(3).toString("hex")}`;
    if (taken.has(id)) continue;
    taken.add(id);
    return id;
  }
}

export const idsOf = (records: readonly { id: string }[]): Set<string> => new Set(records.map(({ id }) => id));
