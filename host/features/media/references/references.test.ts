import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { gzipSync } from "node:zlib";
import sharp from "sharp";
import { expect, test } from "vitest";
import { type Answer, bytes, json } from "../../../../dev/gateway/answer.ts";
import { asStandIns } from "../../../../dev/practice/loopback-server.fixture.ts";
import { startStandInLibrary } from "../../../../dev/prompt-library/stand-in-library.ts";
import { PROMPT_CORVANTA_CHARACTERS } from "../../../../shared/media/characters/catalog.ts";
import { promptCorvantaLibraryReferenceShard as shardOf } from "../../../../shared/media/library.ts";
import { onePixel } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { publicImageUrl } from "./public-address.ts";

/**
 * The tests that script this path ask for the slug "abc", so it has to stay the shard of that
 * slug.
 */
const INDEX = "GET /prompt-reference-index/v1/0b.json";
const index = (entry = {}) => ({
  schemaVersion: 1,
  entries: { abc: { name: " A\u0001B ", mediaUrl: "https://cdn.example/a?w=1", ...entry } },
});
/**
 * Fully transparent, so that a missing flatten onto white would show in the JPEG.
 */
const blank = (width: number, height: number) => sharp({ create: { width, height, channels: 4, background: "#0000" } });

async function start() {
  const server = await startStandInLibrary();
  const host = createTestHost(createTestFolder(), { standIns: asStandIns(server) });
  return {
    server,
    library: (slug: string) => host.materializeLibraryReference({ slug }),
    character: host.materializeCharacterReference,
  };
}

test.each([
  "http://a.example/",
  "https://a.example:8443/",
  "https://u@a.example/",
  "https://a.example/#x",
  "https://127.0.0.1/",
  "https://0x7f.1/",
  "https://[::1]/",
  "https://intranet/",
  "https://a.local/",
  "https://a.local./",
])("%s is no public picture", (address) =>
  expect(() => publicImageUrl(address)).toThrow("library_reference_url_invalid"),
);

test.each(["a..b", "a.", "Abc", "a".repeat(201)])("%s is no slug", (slug) => {
  expect(() => shardOf(slug)).toThrow("library_reference_slug_invalid");
});

test("a portrait is downloaded once, and again only when its file is damaged or too large", async () => {
  const { server, character } = await start();
  const { id: characterId, name } = PROMPT_CORVANTA_CHARACTERS.at(-1)!;
  // Both calls start before either has a file, so they have to share one download.
  const [reference] = await Promise.all([character({ characterId }), character({ characterId })]);
  const jpeg = readFileSync(reference.path);
  expect(await character({ characterId })).toMatchObject({ characterId, name, sizeBytes: jpeg.length });
  expect(await sharp(jpeg).metadata()).toMatchObject({ format: "jpeg", height: 2048 });
  // Still one request after three calls: the third was answered from the cache.
  expect(server.asked).toHaveLength(1);
  // Half a JPEG can keep a readable header and fail only when its pixels are decoded. The other
  // picture is sound but one pixel over the limit of 2048.
  for (const bad of [jpeg.subarray(0, jpeg.length / 2), await blank(2049, 100).jpeg().toBuffer()]) {
    writeFileSync(reference.path, bad);
    await character({ characterId });
    // The same source goes through the same encoding, so the replacement equals the first file
    // byte for byte.
    expect(readFileSync(reference.path).equals(jpeg)).toBe(true);
  }
  // No temporary or second file may stay behind after the replacements.
  expect(readdirSync(dirname(reference.path))).toEqual([`v1-${characterId}.jpg`]);
  await expect(character({ characterId: "../x" })).rejects.toThrow("找不到人物参考图");
});

test("a library picture comes through a compressed index, on white and under its cleaned name", async () => {
  const { server, library } = await start();
  const packed = bytes(gzipSync(JSON.stringify(index())), "application/json; charset=utf-8");
  server.script(INDEX, { ...packed, headers: { ...packed.headers, "content-encoding": "gzip" } });
  server.script("GET /a", bytes(await blank(8, 8).png().toBuffer(), "image/png"));
  const { name, path } = await library("abc");
  // A lowest channel value of 255 means that every pixel is pure white.
  expect([name, Math.min(...(await sharp(path).raw().toBuffer()))]).toEqual(["AB", 255]);
  expect((await library("abc")).name).toBe("AB");
  // The name is kept beside the picture. Without that file the call rejects instead of returning a
  // picture that has no name.
  rmSync(`${path}.json`);
  await expect(library("abc")).rejects.toThrow();
});

// A row holds part of the expected message, the index document and, where the download is reached,
// the answer for the picture. The redirect is refused, not followed, and the PNG declared as WebP
// fails because its bytes and its type disagree.
test.each<[string, object, Answer?]>([
  ["not_found", { schemaVersion: 2 }],
  ["index_invalid", index({ name: " " })],
  ["url_invalid", index({ mediaUrl: "https://a.internal/a" })],
  ["download_failed", index(), { status: 302, headers: { location: "/cases/neon-city.png" }, body: "" }],
  ["type_invalid", index(), bytes(onePixel, "text/html")],
  ["image_invalid", index(), bytes(onePixel, "image/webp")],
  ["too_large", index(), bytes(Buffer.alloc(0), "image/png")],
  ["too_large", { ...index(), filling: "x".repeat(1024 * 1024) }],
  ["收藏参考图格式无效", index(), bytes(onePixel.subarray(0, 30), "image/png")],
])("a library picture is refused: %s", async (code, document, picture) => {
  const { server, library } = await start();
  server.script(INDEX, json(document));
  if (picture) server.script("GET /a", picture);
  await expect(library("abc")).rejects.toThrow(code);
});

test("a fifth download fails at once, and works when the others have ended", async () => {
  const { server, library } = await start();
  const slugs = ["neon-city", "shiba-avatar", "aurora-camp", "ink-mountains", "whale-depths"];
  // Keeps the answers open, so that the first downloads are still running when the fifth is asked
  // for.
  const held = Promise.withResolvers<void>();
  for (const slug of slugs)
    server.script(`GET /cases/${slug}.png`, { ...bytes(onePixel, "image/png"), heldUntil: held.promise });
  const downloads = slugs.map(library);
  // The held downloads cannot settle yet, so the first promise to settle is the refused one.
  await expect(Promise.race(downloads)).rejects.toThrow("library_reference_busy");
  held.resolve();
  // One of these has already rejected, which Promise.all would throw again. The wait lets the
  // running downloads end before the second round.
  await Promise.allSettled(downloads);
  expect(await Promise.all(slugs.map(library))).toHaveLength(5);
});
