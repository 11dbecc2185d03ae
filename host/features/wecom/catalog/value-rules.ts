// The rules of parameter values. Each checks a value and also says to the model what it takes.
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { membersOf, recordsOf } from "../json.ts";

export interface Rule {
  shape: string;
  accepts(value: unknown): boolean;
}

/** By key; a key that ends in "?" is optional. */
export type Members = Record<string, Rule>;

const rule = (shape: string, accepts: Rule["accepts"]): Rule => ({ shape, accepts });
/**
 * The patterns must not carry the g flag: test would then remember its position between calls, and
 * a shared rule could refuse a value that it has just accepted.
 */
const matching = (shape: string, pattern: RegExp) => rule(shape, (value) => isText(value) && pattern.test(value));

export const text = rule("text", isText);
export const id = matching("id", /^[^\s\p{Cc}]{1,4000}$/u);
/** Goes to the client as an argument of its own, where a leading dash would make it an option. */
export const argumentId = matching("id", /^\w[\w-]{0,255}$/);
export const number = rule("number", Number.isFinite);
export const flag = rule("boolean", (value) => typeof value === "boolean");
export const object = rule("object", isRecord);
export const link = matching("url", /^https:\/\/\S+$/i);
export const email = matching("email", /^[^\s@,;<>]+@[^\s@,;<>]+$/);
export const time = matching("time", /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/);
export const localFile = rule("absolute path", isNonBlank);
/** A read runs without an approval of its own, so it takes nothing but a single query. */
export const selectStatement = matching("SELECT statement", /^\s*select\b[^;]*;?\s*$/i);

export const oneOf = (...values: string[]): Rule =>
  rule(values.map((value) => `"${value}"`).join("|"), (value) => isText(value) && values.includes(value));

/**
 * The default cap of 1000 is enforced but not told to the model; listOf(id, 100) reads "[id, at
 * most 100]". accepts can be taken off its rule because the rules are closures that don't use
 * this.
 */
export const listOf = ({ shape, accepts }: Rule, most = 1000): Rule =>
  rule(
    most < 1000 ? `[${shape}, at most ${most}]` : `[${shape}]`,
    (value) => Array.isArray(value) && value.length <= most && value.every(accepts),
  );

/**
 * isInteger already refuses texts such as "5", so Number() is there for the type checker and
 * converts nothing.
 */
export const upTo = (most: number): Rule =>
  rule(`1-${most}`, (value) => Number.isInteger(value) && Number(value) >= 1 && Number(value) <= most);

/**
 * Counts UTF-8 bytes, not characters. Most Chinese characters take three, so 20,480 bytes hold
 * about 6,800 of them.
 */
export const textOfBytes = (most: number): Rule =>
  rule(`at most ${most} bytes`, (value) => isNonBlank(value) && Buffer.byteLength(value) <= most);

/**
 * The model is told of the list form alone, though a single bare value passes too. An empty list
 * passes here, and is refused by record only where the member is required.
 */
export const oneOrMore = (one: Rule, most?: number): Rule => {
  const { shape, accepts } = listOf(one, most);
  return rule(shape, (value) => one.accepts(value) || accepts(value));
};

export const keyOf = (declared: string): string => declared.replace(/\?$/, "");

/**
 * Numbers, booleans and objects are never empty here, so a required member may be 0, false or {}.
 */
const isEmpty = (value: unknown) => (isText(value) ? value.trim() === "" : Array.isArray(value) && value.length === 0);

export function record(members: Members): Rule {
  const declared = Object.entries(members);
  const keys = Object.keys(members).map(keyOf);
  // Text is the default kind and goes unnamed: {title: text, "limit?": upTo(100)} reads "{title,
  // limit?: 1-100}". It is recognised by identity, so the members have to use the shared text rule
  // itself.
  const shape = declared.map(([key, member]) => (member === text ? key : `${key}: ${member.shape}`)).join(", ");
  return rule(`{${shape}}`, (value) => {
    // An undeclared key refuses the whole value, so a misspelled option is reported instead of
    // being silently dropped.
    if (!isRecord(value) || Object.keys(value).some((key) => !keys.includes(key))) return false;
    return declared.every(([key, { accepts }]) => {
      const member = value[keyOf(key)];
      // Only undefined counts as left out; an optional null goes through the member's rule.
      // Emptiness is tested for required members alone.
      return key.endsWith("?") ? member === undefined || accepts(member) : accepts(member) && !isEmpty(member);
    });
  });
}

export const records = (members: Members, most?: number): Rule => listOf(record(members), most);

/** The note tells the model what holds between the members. */
export const refined = (
  { shape, accepts }: Rule,
  holds: (value: Record<string, unknown>) => boolean = () => true,
  note?: string,
): Rule => rule(note ? `${shape} (${note})` : shape, (value) => accepts(value) && holds(membersOf(value)));

export const people = records({ userid: id }, 300);

/** A field of a smart sheet. Its type's settings have a name of their own, such as "property_number". */
export function sheetField(members: Members): Rule {
  // The record knows nothing of settings and would refuse them as unknown keys, so they are split
  // off first. For {field_title, field_type, property_number: {}} it sees the first two, and
  // property_number only has to be an object.
  const { shape, accepts } = record(members);
  const isSetting = (key: string) => /^property_\w+$/.test(key);
  // Relies on the shape ending in the record's closing brace. A refined rule with a note ends in a
  // parenthesis, and the settings would then go unmentioned.
  return rule(shape.replace(/\}$/, ", property_<type>?: object}"), (value) => {
    const entries = Object.entries(membersOf(value));
    const others = Object.fromEntries(entries.filter(([key]) => !isSetting(key)));
    return isRecord(value) && accepts(others) && entries.every(([key, member]) => !isSetting(key) || isRecord(member));
  });
}

const cellValue = record({
  "formula?": text,
  "link?": object,
  "location?": object,
  "number?": number,
  "select?": object,
  "text?": text,
  "time?": object,
});

export const sheetRow = record({
  "values?": records({ "cell_format?": object, "cell_value?": cellValue, "data_type?": text }),
});

/**
 * Stays a set of members because changesOf puts the chart's id beside them for an update.
 */
export const chartMembers: Members = {
  "title?": text,
  "type?": text,
  "datasource?": text,
  "category?": object,
  "series?": rule("list", Array.isArray),
  "filter?": object,
  "layout?": object,
};

/**
 * Exactly one source must be present, whatever extra members the caller adds, such as content_id
 * for inline images.
 */
export const mediaReference = (more: Members = {}): Rule =>
  refined(
    record({ "media_id?": id, "file_path?": localFile, ...more }),
    (value) => "media_id" in value !== "file_path" in value,
  );

/**
 * Either member is enough, and both may be given, but {} is refused because it would name no
 * timezone.
 */
export const timezone = refined(
  record({ "timezone_id?": text, "timezone_offset?": number }),
  (value) => Object.keys(value).length > 0,
);

export const documentMemberList = refined(
  record({ items: records({ userid: id, user_type: oneOf("user"), user_auth: oneOf("manager", "edit", "read") }) }),
  ({ items }) => {
    // The record has been accepted by the time this runs, so items is a list of well-formed
    // members. The cap of 20 is tighter than the 1000 that records allows.
    const users = recordsOf(items).map(({ userid }) => userid);
    // A repeated user makes the set smaller than the list: a, b, a gives 2 against 3 and is
    // refused.
    return users.length <= 20 && new Set(users).size === users.length;
  },
);
