import { isRecord } from "../../../shared/rules.ts";
import { encodeJson, encodeJsonPieces } from "./encode-json.ts";

/** A few messages can hold as much as thousands do. Whatever has a longer text is encoded by its elements too. */
const largeText = 2 ** 20;

/** The JSON text of a value. What is long in it is a piece of its own, so that nobody need copy it. */
export type JsonPieces = readonly Buffer[];

interface CachedJson {
  outline: unknown[];
  pieces: JsonPieces;
}

/**
 * Keeps the JSON text of values, so that a save encodes only what changed. A value counts as unchanged while its fields,
 * and the elements or fields of those, are the very same values as before; what lies deeper must be replaced to be seen.
 */
export class JsonCache {
  #current = new Map<string, CachedJson>();
  #earlier = new Map<string, CachedJson>();
  /** The texts of the elements of long lists: a thread has thousands of messages, of which a turn changes the last. */
  readonly #elements = new WeakMap<object, JsonPieces>();
  readonly #verifies: boolean;
  /** Shorter lists are encoded whole, which takes less room. Verified ones never are, since tests make short threads. */
  readonly #longList: number;

  /** With `verify`, each hit is compared with a fresh encoding, which finds code that changes a record in place. */
  constructor({ verify = false } = {}) {
    this.#verifies = verify;
    this.#longList = verify ? 1 : 200;
  }

  encode(key: string, value: unknown): JsonPieces {
    let cached = this.#current.get(key) ?? this.#earlier.get(key);
    if (!cached || !hasOutline(value, cached.outline)) {
      const isLarge = cached !== undefined && lengthOf(cached.pieces) > largeText;
      cached = { outline: outlineOf(value), pieces: this.#encodeChanged(value, isLarge ? 1 : this.#longList) };
    }
    if (this.#verifies && !Buffer.concat(cached.pieces).equals(encodeJson(value))) {
      throw new Error(`${key} was changed in place, deeper than a save looks`);
    }
    this.#current.set(key, cached);
    return cached.pieces;
  }

  /** Forgets the values that nobody has asked for since the last call. */
  prune(): void {
    this.#earlier = this.#current;
    this.#current = new Map();
  }

  #encodeChanged(value: unknown, longList: number): JsonPieces {
    const isLongList = (field: unknown): field is unknown[] => Array.isArray(field) && field.length >= longList;
    if (!isRecord(value) || !Object.values(value).some(isLongList)) return encodeJsonPieces(value);
    const pieces: Buffer[] = [];
    for (const [key, field] of Object.entries(value)) {
      if (field === undefined) continue;
      pieces.push(pieces.length > 0 ? comma : Buffer.from("{"), Buffer.from(`${JSON.stringify(key)}:`));
      if (!isLongList(field)) {
        pieces.push(...encodeJsonPieces(field));
        continue;
      }
      for (const [index, element] of field.entries()) {
        pieces.push(index > 0 ? comma : Buffer.from("["), ...this.#encodeElement(element));
      }
      pieces.push(Buffer.from("]"));
    }
    return joinShort([...pieces, Buffer.from("}")]);
  }

  #encodeElement(element: unknown): JsonPieces {
    if (!isRecord(element)) return encodeJsonPieces(element);
    const pieces = this.#elements.get(element) ?? encodeJsonPieces(element);
    this.#elements.set(element, pieces);
    return pieces;
  }
}

const comma = Buffer.from(",");

const lengthOf = (pieces: JsonPieces) => pieces.reduce((sum, { length }) => sum + length, 0);

/** A file is written in as few pieces as possible without copying the long ones. */
function joinShort(pieces: JsonPieces): JsonPieces {
  const joined: Buffer[] = [];
  let short: Buffer[] = [];
  const join = () => {
    if (short.length > 0) joined.push(Buffer.concat(short));
    short = [];
  };
  for (const piece of pieces) {
    if (piece.length < largeText) short.push(piece);
    else {
      join();
      joined.push(piece);
    }
  }
  join();
  return joined;
}

function outlineOf(value: unknown): unknown[] {
  const outline: unknown[] = [];
  everyPart(value, 2, (part) => outline.push(part) > 0);
  return outline;
}

function hasOutline(value: unknown, outline: readonly unknown[]): boolean {
  let position = 0;
  return everyPart(value, 2, (part) => part === outline[position++]) && position === outline.length;
}

const listEnd = Symbol("end of list");
const recordEnd = Symbol("end of record");

/** Visits the keys and values down to a depth, until `visit` returns false. It allocates nothing: every save runs it. */
function everyPart(value: unknown, depth: number, visit: (part: unknown) => boolean): boolean {
  if (depth === 0 || typeof value !== "object" || value === null) return visit(value);
  if (Array.isArray(value)) {
    for (const element of value) if (!everyPart(element, depth - 1, visit)) return false;
    return visit(listEnd);
  }
  for (const key in value) {
    if (!visit(key) || !everyPart(value[key as keyof object], depth - 1, visit)) return false;
  }
  return visit(recordEnd);
}
