import { open } from "node:fs/promises";

/** The most that one answer to a media element holds; the element asks for the rest as it plays. */
const mostBytes = 4 * 1024 * 1024;

/** Serves a file, or the byte range that a media element requests, so that seeking works. */
export async function respondWithFile(
  path: string,
  request: Request,
  headers: Record<string, string>,
): Promise<Response> {
  const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.get("range") ?? "");
  await using file = await open(path);
  const { size } = await file.stat();
  if (!range) return new Response(await file.readFile(), { headers: { ...headers, "accept-ranges": "bytes" } });

  const [, first = "", last = ""] = range;
  const start = first === "" ? Math.max(0, size - Number(last)) : Number(first);
  const asked = first === "" || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  const end = Math.min(asked, start + mostBytes - 1);
  if (start >= size || end < start) {
    return new Response("", { status: 416, headers: { "content-range": `bytes */${size}` } });
  }
  const part = new Uint8Array(end - start + 1);
  const { bytesRead } = await file.read(part, 0, part.length, start);
  return new Response(part.subarray(0, bytesRead), {
    status: 206,
    headers: { ...headers, "accept-ranges": "bytes", "content-range": `bytes ${start}-${end}/${size}` },
  });
}
