// The browser's driver copies a value several times over, piece by piece, which takes a second for a large workbench.
// So plain data travels to the page as one JSON text.
import { setImmediate } from "node:timers/promises";

type Path = (string | number)[];

/** JSON leaves out what is undefined, so the places of such members travel beside it. */
export type PlainParcel = { json: string; undefinedAt: Path[] };

export type Parcel = PlainParcel | { value: unknown };

/** What lies deeper is taken for a cycle. */
const mostDepth = 64;

export function pack(value: unknown): Parcel {
  const undefinedAt: Path[] = [];
  const path: Path = [];

  function isPlain(part: unknown): boolean {
    if (part === undefined) return undefinedAt.push([...path]) > 0;
    if (typeof part === "number") return Number.isFinite(part);
    if (typeof part !== "object" || part === null) return part === null || ["string", "boolean"].includes(typeof part);
    const isList = Array.isArray(part);
    if (path.length > mostDepth || (!isList && !isPlainObject(part))) return false;
    for (const key of isList ? part.keys() : Object.keys(part)) {
      path.push(key);
      if (key === "__proto__" || !isPlain(part[key as keyof object])) return false;
      path.pop();
    }
    return true;
  }

  return ["object", "string"].includes(typeof value) && isPlain(value)
    ? { json: JSON.stringify(value), undefinedAt }
    : { value };
}

/** Worth a way of its own to the page. */
export function holdsLongText(value: unknown, depth = 0): boolean {
  if (typeof value === "string") return value.length > longText;
  if (typeof value !== "object" || value === null || depth > mostDepth) return false;
  return Object.values(value).some((part) => holdsLongText(part, depth + 1));
}

const isPlainObject = (value: unknown): value is object =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** The JSON text in pieces, none of which ends inside a character. */
type SlicedParcel = { texts: string[] } & Pick<PlainParcel, "undefinedAt">;

const longList = 50;
const longText = 256 * 1024;
/** Long lists are looked for down to here, as in the answer with a deleted thread's successor. */
const mostSplitDepth = 3;
const SLICE_MS = 4;

/** The same for an answer, which may hold lists and texts of any length: other work runs in between. */
export async function packInSlices(value: unknown): Promise<SlicedParcel | { value: unknown }> {
  // Nothing holds it whose place could be told.
  if (value === undefined) return { value };
  const texts: string[] = [];
  const undefinedAt: Path[] = [];
  let sliceEnd = performance.now() + SLICE_MS;
  // Listed at once, since the host may change a list meanwhile.
  for (const piece of [...piecesOf(value, [])]) {
    if (typeof piece === "string") {
      texts.push(piece);
      continue;
    }
    const { part, path, from } = piece;
    const parcel = pack([part]);
    if (!("json" in parcel)) return { value };
    // Without the brackets or quotes around it.
    const ends = from === undefined ? 1 : 2;
    texts.push(parcel.json.slice(ends, -ends));
    for (const [, ...inner] of parcel.undefinedAt) {
      if (from !== undefined) inner[0] = from + Number(inner[0]);
      undefinedAt.push([...path, ...inner]);
    }
    if (performance.now() < sliceEnd) continue;
    await setImmediate();
    sliceEnd = performance.now() + SLICE_MS;
  }
  return { texts, undefinedAt };
}

/** A member, or the stretch of a long list or text that begins at `from`. */
interface Piece {
  part: unknown;
  path: Path;
  from?: number;
}

/** What stands as it is in the JSON text, and the pieces in between. */
function* piecesOf(value: unknown, path: Path): Generator<string | Piece> {
  if (Array.isArray(value) && value.length > longList) {
    for (let from = 0; from < value.length; from += longList) {
      yield from === 0 ? "[" : ",";
      yield { part: value.slice(from, from + longList), path, from };
    }
    yield "]";
  } else if (typeof value === "string" && value.length > longText) {
    yield '"';
    for (let from = 0, end = 0; from < value.length; from = end) {
      end = from + longText;
      if (isFirstHalf(value.charCodeAt(end - 1))) end++;
      yield { part: value.slice(from, end), path, from };
    }
    yield '"';
  } else if (Array.isArray(value) && holdsLongText(value)) {
    for (const [index, part] of value.entries()) {
      yield index === 0 ? "[" : ",";
      yield* piecesOf(part, [...path, index]);
    }
    yield "]";
  } else if (isPlainObject(value) && isWorthSplitting(value, path) && !Object.hasOwn(value, "__proto__")) {
    let before = "{";
    for (const [key, part] of Object.entries(value)) {
      yield `${before}${JSON.stringify(key)}:`;
      yield* piecesOf(part, [...path, key]);
      before = ",";
    }
    yield before === "{" ? "{}" : "}";
  } else {
    yield { part: value, path };
  }
}

const isWorthSplitting = (value: object, path: Path) => path.length < mostSplitDepth || holdsLongText(value);

/** Of a character that JavaScript keeps as two. */
const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00;
