// The checks of drama records. Each takes a value and the name under which a failure reports it. Some messages are part of
// what the screens and the AI's answers rely on, so all of this is written by hand.
import { DRAMA_RATIOS, type DramaRatio } from "../../../../shared/drama/asset-records.ts";
import { isCount, isRecord, isText, isTextList } from "../../../../shared/rules.ts";

export type Check<Value> = (value: unknown, label: string) => Value;
type Checks = Readonly<Record<string, Check<unknown>>>;
type Checked<Table extends Checks> = { -readonly [Name in keyof Table]: ReturnType<Table[Name]> };

const IDENTIFIER = /^[A-Za-z0-9][A-Za-z0-9._:@-]{0,199}$/;

export const isIdentifier = (value: unknown): value is string => isText(value) && IDENTIFIER.test(value);

export const record = checkOf(isRecord, "must be a record");
export const identifier = checkOf(isIdentifier, "is not a valid identifier");
export const text = checkOf(isText, "must be a text");
export const count = checkOf(isCount, "must be a whole number of 0 or more");

export const textOrNull: Check<string | null> = (value, label) => (value === null ? null : text(value, label));

export const textList: Check<string[]> = (value, label) => {
  if (!isTextList(value)) throw new Error(`${label} must be a list of texts`);
  return [...value];
};

export function boundedText(most: number): Check<string> {
  return checkOf((value) => isText(value) && value.length <= most, `must be a text of at most ${most} characters`);
}

/** Without a message of its own, the failure names the label. */
export function oneOf<Value>(values: readonly Value[], message?: string): Check<Value> {
  return (value, label) => {
    if (!values.includes(value as Value)) throw new Error(message ?? `${label} is invalid`);
    return value as Value;
  };
}

export const ratio: Check<DramaRatio> = oneOf(DRAMA_RATIOS);

export function listOf<Entry>(parse: (entry: unknown) => Entry, message?: string): Check<Entry[]> {
  return (value, label) => {
    if (!Array.isArray(value)) throw new Error(message ?? `${label} must be an array`);
    return value.map((entry) => parse(entry));
  };
}

/** As `listOf`, for records that are told apart by their ids. */
export function listById<Entry extends { id: string }>(
  parse: (entry: unknown) => Entry,
  message?: string,
): Check<Entry[]> {
  const list = listOf(parse, message);
  return (value, label) => withUniqueIds(list(value, label), label);
}

export function withUniqueIds<Entry extends { id: string }>(entries: Entry[], label: string): Entry[] {
  const seen = new Set<string>();
  for (const { id } of entries) {
    if (seen.has(id)) throw new Error(`${label} has duplicate id ${id}`);
    seen.add(id);
  }
  return entries;
}

export function references(ids: readonly string[], known: ReadonlySet<string>, label: string): void {
  const missing = ids.find((id) => !known.has(id));
  if (missing !== undefined) throw new Error(`${label} references missing ${missing}`);
}

export const idsOf = (entries: readonly { id: string }[]) => new Set(entries.map(({ id }) => id));

/** A member that is there without a value counts as absent. */
export function knownKeys(value: unknown, label: string, known: readonly string[]): Record<string, unknown> {
  const fields = record(value, label);
  for (const key in fields) {
    if (fields[key] !== undefined && !known.includes(key)) throw new Error(`${label} has unknown field ${key}`);
  }
  return fields;
}

export function requiredKeys(fields: Record<string, unknown>, label: string, required: readonly string[]): void {
  const missing = required.find((key) => fields[key] === undefined);
  if (missing !== undefined) throw new Error(`${label} is missing ${missing}`);
}

export function exactKeys(
  value: unknown,
  label: string,
  required: readonly string[],
  optional: readonly string[] = [],
): Record<string, unknown> {
  const fields = knownKeys(value, label, [...required, ...optional]);
  requiredKeys(fields, label, required);
  return fields;
}

/** Reads members in the order of the table. A document has tens of thousands of them. */
export function members<Table extends Checks>(
  fields: Record<string, unknown>,
  label: string,
  table: Table,
): Checked<Table> {
  const read: Record<string, unknown> = {};
  for (const name in table) read[name] = table[name]!(fields[name], `${label}.${name}`);
  return read as Checked<Table>;
}

/** As `members`, leaving out those that the record lacks. */
export function optionalMembers<Table extends Checks>(
  fields: Record<string, unknown>,
  label: string,
  table: Table,
): Partial<Checked<Table>> {
  const read: Record<string, unknown> = {};
  for (const name in table) {
    if (fields[name] !== undefined) read[name] = table[name]!(fields[name], `${label}.${name}`);
  }
  return read as Partial<Checked<Table>>;
}

function checkOf<Value>(isValid: (value: unknown) => value is Value, rule: string): Check<Value>;
function checkOf(isValid: (value: unknown) => boolean, rule: string): Check<string>;
function checkOf(isValid: (value: unknown) => boolean, rule: string): Check<unknown> {
  return (value, label) => {
    if (!isValid(value)) throw new Error(`${label} ${rule}`);
    return value;
  };
}
