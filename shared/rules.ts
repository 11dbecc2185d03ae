// The value rules that every schema and every hand-written check of the system shares.

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const isText = (value: unknown): value is string => typeof value === "string";

export const isNonBlank = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

export const isSafeInteger = (value: unknown): value is number => Number.isSafeInteger(value);

/** A whole number from 0 up. */
export const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;

export const isTimestamp = (value: unknown): value is string => isNonBlank(value) && Number.isFinite(Date.parse(value));

export const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText);

/** Makes the type guard of a closed list of values. */
export function isOneOf<Value>(values: readonly Value[]): (value: unknown) => value is Value {
  return (value): value is Value => values.includes(value as Value);
}

/** True when the record holds every required key and none beyond the required and optional ones. */
export function hasExactKeys(
  record: Record<string, unknown>,
  required: readonly string[],
  optional: readonly string[] = [],
): boolean {
  const keys = Object.keys(record);
  return (
    required.every((key) => Object.hasOwn(record, key)) &&
    keys.every((key) => required.includes(key) || optional.includes(key))
  );
}
