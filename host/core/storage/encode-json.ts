// Values as JSON in bytes. A prompt can hold megabytes and is written many times over, each of which would hold the host:
// such a text is encoded once, in slices, and copied from then on.
import { randomUUID } from "node:crypto";
import { textSlices } from "../cut-text.ts";
import { mapInSlices } from "../time-slices.ts";

const longText = 256 * 1024;
const sliceLength = 64 * 1024;
const mostKept = 4;
/** While there is one, all encoding is slower. A turn has written its prompt by then. */
const keptFor = 5 * 60_000;

const encodedTexts = new Map<string, Buffer>();
const mark = `long text ${randomUUID()}`;
const quote = Buffer.from('"');

/** To be awaited before a text that the user has sent is written for the first time. */
export async function encodeAhead(text: string): Promise<void> {
  if (text.length < longText || encodedTexts.has(text)) return;
  const slices = await mapInSlices(textSlices(text, sliceLength), (slice) =>
    Buffer.from(JSON.stringify(slice).slice(1, -1)),
  );
  encodedTexts.set(text, Buffer.concat([quote, ...slices, quote]));
  for (const oldest of [...encodedTexts.keys()].slice(0, -mostKept)) encodedTexts.delete(oldest);
  setTimeout(() => encodedTexts.delete(text), keptFor).unref();
}

export function encodeJson(value: unknown): Buffer {
  const pieces = encodeJsonPieces(value);
  return pieces.length === 1 ? pieces[0]! : Buffer.concat(pieces);
}

/** The same for a file, which can be written piece by piece: a text that was encoded ahead isn't even copied. */
export function encodeJsonPieces(value: unknown): Buffer[] {
  if (encodedTexts.size === 0) return [Buffer.from(JSON.stringify(value) ?? "null")];
  const found: Buffer[] = [];
  const json = JSON.stringify(value, (_key, field: unknown) => {
    const encoded = typeof field === "string" && field.length >= longText && encodedTexts.get(field);
    if (!encoded) return field;
    found.push(encoded);
    return mark;
  });
  const between = (json ?? "null").split(`"${mark}"`).map((text) => Buffer.from(text));
  return between.flatMap((part, at) => [part, found[at] ?? []].flat());
}
