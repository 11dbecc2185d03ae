import { createHash } from "node:crypto";
import { type BigIntStats, closeSync, fstatSync, mkdirSync, openSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { encodeJsonPieces } from "../storage/encode-json.ts";
import { linesOf } from "./file-lines.ts";
import { parseSessionEvent, type SessionEvent } from "./session-event.ts";
import { digestOfPiece, pieceInLine, type SharedPiece } from "./shared-texts.ts";

/** Names the record whose state an event carries, when it carries one. */
export type RecordKey = (event: Pick<SessionEvent, "type" | "payload">) => string | undefined;

/** Tells one state of a file from another, also after the file was renamed. */
export type FileStamp = Pick<BigIntStats, "ino" | "size" | "mtimeNs">;

export interface LinePlace {
  start: number;
  length: number;
}

/** What the log knows of one of its files, so that it need not read it again. */
export interface LogFileIndex {
  /** The state of the file that is described here. */
  stamp: FileStamp;
  endsInLineFeed: boolean;
  highestSequence: number;
  /** The numbers of the events right behind lost ones: a damaged line leaves a gap, and a torn last line leaves none. */
  behindGaps: number[];
  malformedLines: number;
  /** Where the first event of each mutation stands. */
  places: Map<string, LinePlace>;
  /** Where the pieces of shared texts stand, by their digests. */
  pieces: Map<string, LinePlace>;
  /** The digest of the newest payload about each record. */
  newestPayloads: Map<string, string>;
}

export function indexLogFile(path: string, stamp: FileStamp, recordKey?: RecordKey): LogFileIndex {
  const index = { ...emptyIndex(), stamp };
  let end = -1;
  for (const { bytes, start } of linesOf(path)) {
    end = start + bytes.length;
    const place = { start, length: bytes.length };
    const digest = digestOfPiece(bytes);
    const line = bytes.toString();
    const event = parseSessionEvent(line);
    if (event) addToIndex(index, event, place, recordKey);
    else if (digest !== undefined && pieceInLine(line) !== undefined) setLast(index.pieces, digest, place);
    else if (line.trim() !== "") index.malformedLines += 1;
  }
  index.endsInLineFeed = end < stamp.size;
  return index;
}

export interface EncodedEvent {
  event: SessionEvent;
  /** Without its line feed. */
  line: Buffer;
  /** The pieces of texts that it is the first to refer to. */
  pieces?: readonly SharedPiece[];
}

const lineFeed = Buffer.from("\n");

/** Adds the events to a file and returns its index: the given one, or a new one for a new file. */
export function appendToLogFile(
  path: string,
  events: readonly EncodedEvent[],
  index = emptyIndex(),
  recordKey?: RecordKey,
): LogFileIndex {
  // A line that a crash has torn must not take the next one with it.
  const opening = index.endsInLineFeed ? Buffer.alloc(0) : lineFeed;
  const stamp = appendBytes(
    path,
    Buffer.concat([opening, ...linesOfEvents(events).flatMap((line) => [line, lineFeed])]),
  );
  let start = Number(index.stamp.size) + opening.length;
  const placeOf = ({ length }: Buffer) => {
    const place = { start, length };
    start += length + 1;
    return place;
  };
  for (const { event, line, pieces = [] } of events) {
    for (const piece of pieces) setLast(index.pieces, piece.digest, placeOf(piece.line));
    addToIndex(index, event, placeOf(line), recordKey);
  }
  index.endsInLineFeed = true;
  // Where another process has written as well, the old stamp makes the log read the file again.
  if (stamp.size === BigInt(start)) index.stamp = stamp;
  return index;
}

export const linesOfEvents = (events: readonly EncodedEvent[]): Buffer[] =>
  events.flatMap(({ line, pieces = [] }) => [...pieces.map((piece) => piece.line), line]);

/** The places stand in the order of the file. */
function setLast(places: Map<string, LinePlace>, name: string, place: LinePlace): void {
  places.delete(name);
  places.set(name, place);
}

/** A record is looked for by its digest before it is written under the same. */
const digests = new WeakMap<object, string>();

export function payloadDigest(payload: Record<string, unknown>): string {
  const known = digests.get(payload);
  if (known) return known;
  const hash = createHash("sha256");
  for (const piece of encodeJsonPieces(payload)) hash.update(piece);
  const digest = hash.digest("base64");
  digests.set(payload, digest);
  return digest;
}

export function isSameState(one: FileStamp, other: FileStamp): boolean {
  return one.ino === other.ino && one.size === other.size && one.mtimeNs === other.mtimeNs;
}

function emptyIndex(): LogFileIndex {
  return {
    stamp: { ino: 0n, size: 0n, mtimeNs: 0n },
    endsInLineFeed: true,
    highestSequence: 0,
    behindGaps: [],
    malformedLines: 0,
    places: new Map(),
    pieces: new Map(),
    newestPayloads: new Map(),
  };
}

function addToIndex(index: LogFileIndex, event: SessionEvent, place: LinePlace, recordKey?: RecordKey): void {
  if (event.sequence > index.highestSequence + 1) index.behindGaps.push(event.sequence);
  index.highestSequence = Math.max(index.highestSequence, event.sequence);
  if (!index.places.has(event.mutationId)) index.places.set(event.mutationId, place);
  const key = recordKey?.(event);
  if (key !== undefined) index.newestPayloads.set(key, payloadDigest(event.payload));
}

function appendBytes(path: string, bytes: Buffer): FileStamp {
  mkdirSync(dirname(path), { recursive: true });
  const file = openSync(path, "a");
  try {
    writeFileSync(file, bytes);
    return fstatSync(file, { bigint: true });
  } finally {
    closeSync(file);
  }
}
