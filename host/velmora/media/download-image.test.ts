/*
 * Drives downloadImage against an in-memory host, so no request leaves the process. `download`
 * cuts each answer out of one random file, alters single answers by the given changes, and returns
 * whether the bytes arrived whole and which If-Range header each request carried. The tests cover
 * the binding of ranges to one version, a wrong second answer, and the check of the address.
 */
import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { downloadImage } from "./download-image.ts";
import { checkedImageLocator } from "./image-address.ts";

const host = "images.invalid";
/**
 * With latin1, \x89 stays one byte, so the size is 8 + 2,500,000 = 2,500,008 bytes: two full
 * ranges of 1,048,576 and a last one of 402,856.
 */
const file = Buffer.concat([Buffer.from("\x89PNG\r\n\x1a\n", "latin1"), randomBytes(2_500_000)]);

type Change = { status?: number; headers?: Record<string, string>; body?: Buffer<ArrayBuffer> };

/** From a host that serves ranges, and changes the answer of each request by the entry at its position. */
async function download(...changes: Change[]) {
  const asked: Headers[] = [];
  const serve = async (_: string, request: RequestInit) => {
    // Read before the push below, while asked.length is still the position of this request.
    const { status = 206, headers, body } = changes[asked.length] ?? {};
    asked.push(new Headers(request.headers));
    const [start = 0, end = 0] = asked.at(-1)!.get("range")!.match(/\d+/g)!.map(Number);
    const range = {
      "content-type": "image/png",
      etag: '"one"',
      "content-range": `bytes ${start}-${end}/${file.length}`,
    };
    return new Response(body ?? file.subarray(start, end + 1), { status, headers: { ...range, ...headers } });
  };
  const { bytes } = await downloadImage(`https://${host}/a.png`, serve, 60_000, host);
  return { isWhole: file.equals(bytes), validators: asked.map((headers) => headers.get("if-range")) };
}

test("the ranges of a picture are bound to its first version", async () => {
  expect(await download()).toEqual({ isWhole: true, validators: [null, '"one"', '"one"'] });
  expect(await download({ status: 200, body: file })).toEqual({ isWhole: true, validators: [null] });
  const date = new Date(0).toUTCString();
  // A weak tag can't bind ranges, so Last-Modified takes over. All three answers need it, since a
  // later one without it would be refused.
  const dated = { headers: { etag: 'W/"weak"', "last-modified": date } };
  expect(await download(dated, dated, dated)).toEqual({ isWhole: true, validators: [null, date, date] });
});

test.each<[string, Change]>([
  ["http_error", { status: 200, body: file }],
  ["redirect_rejected", { status: 302 }],
  ["invalid_image_range", { headers: { etag: '"two"' } }],
  ["invalid_image_range", { headers: { "content-range": `bytes 0-1048575/${file.length}` } }],
  ["invalid_content_type", { headers: { "content-type": "image/jpeg" } }],
  ["truncated_content", { body: Buffer.alloc(9) }],
  ["response_too_large", { body: file }],
])("a second answer that is wrong gives %s", async (code, change) => {
  // The empty first change lets the first range succeed, so the code comes from the second answer.
  await expect(download({}, change)).rejects.toMatchObject({ code });
});

test("only the one image host is trusted", () => {
  expect(checkedImageLocator("https://IMAGES.invalid:443/a?b", host)).toBe(`https://${host}/a?b`);
  for (const address of [
    `http://${host}/`,
    `https://${host}:8443/`,
    `https://@${host}/`,
    `https://${host}/#`,
    `https://${host}.other.invalid/`,
  ]) {
    expect(() => checkedImageLocator(address, host), address).toThrow("untrusted_image_url");
  }
});
