/**
 * A deep copy of plain data, many times faster than `structuredClone`, which it asks only for what is not plain. Frozen
 * records never change, so the copy shares them. Fails on functions and symbols.
 */
export function copyPlainData<Value>(value: Value): Value {
  return copyValue(value) as Value;
}

function copyValue(value: unknown): unknown {
  if (typeof value === "object" && value !== null) return copyObject(value);
  if (typeof value === "function" || typeof value === "symbol") throw new TypeError(`A ${typeof value} is no data`);
  return value;
}

function copyObject(value: object): object {
  if (Object.isFrozen(value)) return value;
  if (Array.isArray(value)) return value.map(copyValue);
  const prototype = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== null) return structuredClone(value);
  const copy: Record<string, unknown> = { ...value };
  for (const name in copy) {
    const member = copy[name];
    // Most members are texts and numbers, which the spread has copied.
    if (typeof member === "object" || typeof member === "function") copy[name] = copyValue(member);
  }
  return copy;
}
