/*
 * Pins down how a capped read ends: with the whole body, with null and a cancelled stream, or with
 * the signal's reason.
 */
import { expect, test, vi } from "vitest";
import { readCappedBody } from "./read-body.ts";

test("a body of exactly the cap is read", async () => {
  await expect(readCappedBody(new Response("abcd"), 4)).resolves.toEqual(Buffer.from("abcd"));
});

// The first body passes the cap of 4 with its second chunk, at 6 bytes; the other is refused by
// its header before reading starts.
test.each([
  ["brings", {}, (stream: ReadableStreamDefaultController) => stream.enqueue(new Uint8Array(3))],
  ["announces", { "content-length": "5" }, () => {}],
])("a body that %s more is cancelled", async (_, headers, pull) => {
  const cancel = vi.fn();
  await expect(readCappedBody(new Response(new ReadableStream({ pull, cancel }), { headers }), 4)).resolves.toBeNull();
  expect(cancel).toHaveBeenCalled();
});

test("a silent body ends with the signal, and is not taken for a whole one", async () => {
  const stop = new AbortController();
  const read = readCappedBody(new Response(new ReadableStream()), 4, stop.signal);
  stop.abort(new Error("Stopped"));
  await expect(read).rejects.toThrow("Stopped");
});
