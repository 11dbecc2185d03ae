import { mapInSlices } from "../../../core/time-slices.ts";

/** Ends a record of a list that is written with an indentation of two; no text of a JSON file holds a line break. */
export const RECORD_END = "\n  }";
const PIECE_BYTES = 128 * 1024;

/** Reads a long list of records piece by piece, so that other work can run in between. Fails if one isn't sound. */
export async function parseInSlices<One>(
  list: Buffer,
  areSound: (records: unknown) => records is One[],
): Promise<One[]> {
  if (list.at(0) !== "[".charCodeAt(0) || list.at(-1) !== "]".charCodeAt(0)) throw new SyntaxError("Not a list");
  const all: One[] = [];
  await mapInSlices(piecesOf(list), (piece) => {
    const records: unknown = JSON.parse(`[${piece.toString()}]`);
    if (!areSound(records)) throw new SyntaxError("Not a list of records");
    // To join the pieces at the end would take as long as a hundred of them.
    for (const record of records) all.push(record);
  });
  return all;
}

function* piecesOf(list: Buffer): Generator<Buffer> {
  for (let start = 1; start < list.length; ) {
    const next = list.indexOf(`${RECORD_END},\n`, start + PIECE_BYTES);
    const end = next < 0 ? list.length - 1 : next + RECORD_END.length;
    yield list.subarray(start, end);
    start = end + 1;
  }
}
