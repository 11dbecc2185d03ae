// The browser's driver takes seconds over a large byte array or a long text in a request, and holds the host meanwhile. So
// the page keeps it as a blob and sends its number, and the host reads the blob piece by piece.
import type { CDPSession } from "playwright-core";

/** Stands in a request for the bytes or the text that the page has kept. */
export interface BlobReference {
  corvantaBlob: number;
  /** In bytes. */
  length: number;
  isText: boolean;
}

/** The driver slows down with the size of a message. */
const PIECE_BYTES = 128 * 1024;

/** Returns the value with each reference replaced by what it stands for. */
export async function withBlobsRead(devtools: CDPSession, value: unknown): Promise<unknown> {
  if (Array.isArray(value)) return Promise.all(value.map((part) => withBlobsRead(devtools, part)));
  if (typeof value !== "object" || value === null || Object.getPrototypeOf(value) !== Object.prototype) return value;
  if ("corvantaBlob" in value) return readBlob(devtools, value as BlobReference);
  const members = Object.entries(value).map(async ([key, part]) => [key, await withBlobsRead(devtools, part)]);
  return Object.fromEntries(await Promise.all(members));
}

/** Returns the path of a file that the page has kept, or "" for one that isn't on the disk. */
export async function pathOfBlob(devtools: CDPSession, corvantaBlob: number): Promise<string> {
  const objectId = await findBlob(devtools, corvantaBlob);
  try {
    return (await devtools.send("DOM.getFileInfo", { objectId })).path;
  } finally {
    await devtools.send("Runtime.releaseObject", { objectId });
  }
}

async function findBlob(devtools: CDPSession, corvantaBlob: number): Promise<string> {
  const expression = `corvantaBlobs.get(${Number(corvantaBlob)})`;
  const { objectId } = (await devtools.send("Runtime.evaluate", { expression })).result;
  if (!objectId) throw new Error("The page no longer holds the bytes of its request.");
  return objectId;
}

async function readBlob(
  devtools: CDPSession,
  { corvantaBlob, length, isText }: BlobReference,
): Promise<Uint8Array | string> {
  const objectId = await findBlob(devtools, corvantaBlob);
  const handle = `blob:${(await devtools.send("IO.resolveBlob", { objectId })).uuid}`;
  try {
    const bytes = Buffer.alloc(length);
    for (let filled = 0; ; ) {
      const { data, base64Encoded, eof } = await devtools.send("IO.read", { handle, size: PIECE_BYTES });
      filled += bytes.write(data, filled, base64Encoded ? "base64" : "utf8");
      if (eof) return isText ? bytes.toString("utf8", 0, filled) : bytes.subarray(0, filled);
    }
  } finally {
    // Both fail only when the page has gone, and the blob with it.
    await Promise.allSettled([
      devtools.send("IO.close", { handle }),
      devtools.send("Runtime.releaseObject", { objectId }),
    ]);
  }
}
