// A turn writes the same long texts into its log with every step, some with a sentence added. So a long text stands there in
// pieces, each once and in a line of its own, and the events hold references to them.
import { hash } from "node:crypto";
import { encodeJson } from "../storage/encode-json.ts";
import { mapInSlices } from "../time-slices.ts";

const shortestShared = 1024;
const smallPiece = 8 * 1024;
const largePiece = 64 * 1024;
/** A text that begins like this by itself is shared too, so that it is never taken for references. */
const mark = "\0text ";
const markInJson = Buffer.from(JSON.stringify(mark).slice(1, -1));
/** What a line with references begins with, so that no other is read for them. */
const space = " ";
const lineStart = Buffer.from('{"text":"');

/** Finds a piece by its digest. */
export type PieceReader = (digest: string) => string;

/** Stands in a text for a piece that is lost, so that the rest of it can still be used. */
export const lostPiece = "\n[A part of this text was lost with a damaged file.]\n";

export interface SharedPiece {
  digest: string;
  /** Without its line feed. */
  line: Buffer;
}

/** The value as JSON with references in it, and the lines of the pieces that aren't known yet. */
export function encodeSharing(value: unknown, isKnown: (digest: string) => boolean) {
  const added = new Map<string, SharedPiece>();
  let isSharing = false;

  function referenceTo(text: string): string {
    const digests = digestsOf(text);
    const isNew = (digest: string) => !added.has(digest) && !isKnown(digest);
    if (digests.some(isNew)) {
      for (const [at, piece] of piecesOf(text).entries()) {
        const digest = digests[at]!;
        if (isNew(digest)) added.set(digest, { digest, line: encodeJson({ text: digest, value: piece }) });
      }
    }
    isSharing = true;
    return mark + digests.join(" ");
  }

  const json = JSON.stringify(value, (_key, field: unknown) =>
    typeof field === "string" && (field.length >= shortestShared || field.startsWith(mark))
      ? referenceTo(field)
      : field,
  );
  return { line: Buffer.from(isSharing ? space + json : json), pieces: [...added.values()] };
}

/** The digests of the longest texts that were written last: the next event mostly holds them again. */
const latest = new Map<string, readonly string[]>();
const mostLatest = 4;

/** To be awaited before a text that the user has sent is written for the first time: a long one would hold the host. */
export async function digestAhead(text: string): Promise<void> {
  if (text.length >= largePiece) keepDigests(text, await mapInSlices(piecesOf(text), digestOf));
}

function digestsOf(text: string): readonly string[] {
  const digests = latest.get(text) ?? piecesOf(text).map(digestOf);
  if (text.length >= largePiece) keepDigests(text, digests);
  return digests;
}

function keepDigests(text: string, digests: readonly string[]): void {
  latest.delete(text);
  latest.set(text, digests);
  for (const oldest of [...latest.keys()].slice(0, -mostLatest)) latest.delete(oldest);
}

/** In UTF-8 the halves of all torn characters would be the same. */
const digestOf = (piece: string): string => hash("sha256", Buffer.from(piece, "utf16le"), "base64url");

/** Where a piece ends depends on nothing that follows. */
function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    const piece = text.slice(start, start + (start < largePiece ? smallPiece : largePiece));
    pieces.push(piece);
    start += piece.length;
  }
  return pieces;
}

/** Parses a line with the texts in place of their references. */
export function parseSharing(line: string, pieceOf: PieceReader): unknown {
  return JSON.parse(line, (_key, field: unknown) => {
    if (typeof field !== "string" || !field.startsWith(mark)) return field;
    return field.slice(mark.length).split(" ").map(pieceOf).join("");
  });
}

/** The pieces of the long texts that a line holds whole, by their digests. */
export function* piecesInTexts(line: string): Generator<[digest: string, piece: string]> {
  const texts: string[] = [];
  try {
    JSON.parse(line, (_key, field: unknown) => {
      if (typeof field === "string" && field.length >= shortestShared) texts.push(field);
    });
  } catch {
    // A damaged line.
  }
  for (const piece of texts.flatMap(piecesOf)) yield [digestOf(piece), piece];
}

export const hasReferences = (line: Buffer): boolean => line[0] === space.charCodeAt(0);

/** The same line with another value, which has some of its references. */
export const changedLine = (line: Buffer, value: unknown): Buffer =>
  Buffer.from((hasReferences(line) ? space : "") + JSON.stringify(value));

/** The digests of all pieces that a line refers to. */
export function referencesIn(line: Buffer): string[] {
  const digests: string[] = [];
  if (!hasReferences(line)) return digests;
  for (let at = line.indexOf(markInJson); at >= 0; at = line.indexOf(markInJson, at + 1)) {
    const start = at + markInJson.length;
    digests.push(...line.toString("latin1", start, line.indexOf('"', start)).split(" "));
  }
  return digests;
}

/** The digest of the piece that a line holds; nothing for any other line. */
export function digestOfPiece(line: Buffer): string | undefined {
  if (!line.subarray(0, lineStart.length).equals(lineStart)) return undefined;
  return line.toString("latin1", lineStart.length, line.indexOf('"', lineStart.length));
}

/** Nothing for a line that a crash has torn. */
export function pieceInLine(line: string): string | undefined {
  try {
    return JSON.parse(line).value;
  } catch {
    return undefined;
  }
}
