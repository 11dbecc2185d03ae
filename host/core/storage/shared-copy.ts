const copies = new WeakSet<object>();

/** True for what `copyWithSharing` has returned: no part of it ever changes. */
export const isSharedCopy = (value: unknown): value is object =>
  typeof value === "object" && value !== null && copies.has(value);

/**
 * A deep copy of plain data that takes over every part of an earlier copy that is still the same. So the copies tell by
 * identity what of a document has changed, even if its owner changes it in place. Copies are never changed.
 */
export function copyWithSharing<Value extends object>(value: Value, earlier: Value | undefined): Value {
  const copy = copyPart(value, earlier) as Value;
  copies.add(copy);
  return copy;
}

function copyPart(value: unknown, earlier: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  return Array.isArray(value) ? copyList(value, earlier) : copyRecord(value, earlier);
}

function copyList(list: readonly unknown[], earlier: unknown): readonly unknown[] {
  const before: readonly unknown[] = Array.isArray(earlier) ? earlier : [];
  const copy = list.map((entry, index) => copyPart(entry, before[index]));
  const isSame = before === earlier && before.length === copy.length && copy.every((entry, at) => entry === before[at]);
  return isSame ? before : copy;
}

function copyRecord(record: object, earlier: unknown): object {
  const before = isPlainRecord(earlier) ? earlier : undefined;
  const copy: Record<string, unknown> = { ...record };
  let isSame = before !== undefined;
  let count = 0;
  for (const key in copy) {
    count++;
    const known = before && Object.hasOwn(before, key) ? before[key] : undefined;
    const member = copyPart(copy[key], known);
    copy[key] = member;
    if (member !== known || !before || !Object.hasOwn(before, key)) isSame = false;
  }
  return isSame && Object.keys(before!).length === count ? before! : copy;
}

const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
