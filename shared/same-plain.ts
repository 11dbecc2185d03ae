/** True if both have the same JSON, in whatever order their members are. */
export function isSamePlain(left: unknown, right: unknown): boolean {
  if (left === right) return true;
  if (typeof left !== "object" || typeof right !== "object" || left === null || right === null) return false;
  if (Array.isArray(left) || Array.isArray(right)) {
    return (
      Array.isArray(left) &&
      Array.isArray(right) &&
      left.length === right.length &&
      left.every((entry, index) => isSamePlain(entry, right[index]))
    );
  }
  const keys = new Set([...Object.keys(left), ...Object.keys(right)]);
  return [...keys].every((key) => isSamePlain(memberOf(left, key), memberOf(right, key)));
}

/** "constructor" may be the key of a table. */
const memberOf = (value: object, key: string): unknown =>
  Object.hasOwn(value, key) ? value[key as keyof object] : undefined;
