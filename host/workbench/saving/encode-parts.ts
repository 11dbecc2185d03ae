/*
 * Turns a value into JSON as a list of buffers, in steps that the caller resumes one by one.
 * `encodeParts` hands long strings to `encodeText` and large objects to `encodeMembers`, which
 * calls it again for each member. The buffers of an object are kept under the object itself, so
 * one that is changed in place afterwards still gives its old text.
 */
import { textSlices } from "../../core/cut-text.ts";
import { encodeJson } from "../../core/storage/encode-json.ts";

const texts = new WeakMap<object, readonly Buffer[]>();

const longText = 256 * 1024;

const quote = Buffer.from('"');
const comma = Buffer.from(",");

/** Encodes data that never changes. Each part is encoded once, and the host can go on after each small one. */
export function* encodeParts(value: unknown): Generator<void, readonly Buffer[]> {
  if (typeof value === "string" && value.length > longText) return yield* encodeText(value);
  if (typeof value !== "object" || value === null) return [encodeJson(value)];
  const known = texts.get(value);
  if (known) return known;
  const text = isSmall(value) ? [encodeJson(value)] : yield* encodeMembers(value);
  texts.set(value, text);
  yield;
  return text;
}

function* encodeText(text: string): Generator<void, Buffer[]> {
  const pieces = [quote];
  for (const slice of textSlices(text, longText)) {
    // Each slice loses its own quotes, so that all of them join into one string between the shared
    // pair.
    pieces.push(Buffer.from(JSON.stringify(slice).slice(1, -1)));
    yield;
  }
  return [...pieces, quote];
}

function* encodeMembers(value: object): Generator<void, Buffer[]> {
  const pieces: Buffer[] = [];
  for (const [key, member] of Object.entries(value)) {
    // In an array the item must keep its place, or those after it would move up.
    if (member === undefined && !Array.isArray(value)) continue;
    if (pieces.length > 0) pieces.push(comma);
    if (!Array.isArray(value)) pieces.push(Buffer.from(`${JSON.stringify(key)}:`));
    pieces.push(...(yield* encodeParts(member)));
  }
  if (!Array.isArray(value)) return [Buffer.from("{"), ...pieces, Buffer.from("}")];
  const list = [Buffer.from("["), ...pieces, Buffer.from("]")];
  // A list of many small records becomes one piece: a file is written in as few as possible.
  return pieces.some(({ length }) => length >= longText) ? list : [Buffer.concat(list)];
}

const MOST_PARTS = 60;

function isSmall(value: object): boolean {
  // The value itself counts too: an array of 59 numbers just fits, one of 60 doesn't.
  let left = MOST_PARTS;
  const fits = (part: unknown): boolean => {
    if (--left < 0 || (typeof part === "string" && part.length > longText)) return false;
    if (typeof part !== "object" || part === null) return true;
    for (const key in part) if (!fits(part[key as keyof object])) return false;
    return true;
  };
  return fits(value);
}
