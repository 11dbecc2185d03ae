/*
 * Runs the tutorial cache on real folders with a pretended media host, whose list of asked names
 * shows what was really fetched. Within a test the calls build on each other: each one meets the
 * bundles, staging files and active record that the calls before it left in the same folder. The
 * last cases try the manifest's rules alone.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { DRAMA_TUTORIAL_SAMPLE as sample } from "../../../../shared/drama/tutorial-sample.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { sha256Of } from "../projects/identifiers.ts";
import { removeSupersededBundles } from "./bundle.ts";
import { cacheDramaTutorialMedia } from "./cache.ts";
import { validateManifest } from "./manifest.ts";

const baseUrl = "https://media.example/tutorial/";
/**
 * The hashes come from these texts, so a host that holds another text under the same name serves a
 * damaged file.
 */
const manifestOf = (files: Record<string, string>) => ({
  version: "v1",
  baseUrl,
  hashes: Object.fromEntries(Object.entries(files).map(([name, content]) => [name, sha256Of(content)])),
});

/** A media host with these files, and what it was asked for. */
function startMediaHost(files: Record<string, string>) {
  // Files are fetched one after another, so this also shows their order.
  const asked: string[] = [];
  const fetcher: typeof fetch = async (address) => {
    const name = basename(String(address));
    asked.push(name);
    return name in files ? new Response(files[name]) : new Response("", { status: 404 });
  };
  return { asked, fetcher };
}

/**
 * Reads the files at the time of the call, which shows whether the paths of an older result still
 * work.
 */
const contentsOf = ({ files }: { files: Record<string, string> }) =>
  Object.fromEntries(Object.entries(files).map(([name, path]) => [name, readFileSync(path, "utf8")]));

test("the tutorial's own files need no network, and the page finds every file of the sample", async () => {
  const { files } = await createTestHost().getPromptCorvantaDramaTutorialMedia();
  const posters = sample.shots.map(({ poster }) => poster);
  const shown = [sample.characterImage, sample.sceneImage, sample.finalVideo, ...posters];
  // Equal in both directions: a shipped file that the sample doesn't use fails this as well.
  expect(Object.keys(files).toSorted()).toEqual(shown.toSorted());
});

test("only what changed is loaded, once, and the old files go at the next start", async () => {
  const root = createTestFolder();
  const old = { "film.mp4": "film", "shot-1.jpg": "one" };
  const first = startMediaHost(old);
  const manifest = manifestOf(old);
  // The first call registers its preparation before it first waits, so the second one finds it and
  // shares it.
  const [media, same] = await Promise.all([
    cacheDramaTutorialMedia({ root, manifest, fetcher: first.fetcher }),
    cacheDramaTutorialMedia({ root, manifest, fetcher: first.fetcher }),
  ]);
  expect(same).toEqual(media);
  // That preparation is over by now; this call is answered from the active bundle on disk.
  await cacheDramaTutorialMedia({ root, manifest, fetcher: first.fetcher });
  expect(first.asked).toEqual(["film.mp4", "shot-1.jpg"]);

  // The film keeps its hash and is copied from the older bundle, so only the picture is asked for.
  const next = { ...old, "shot-1.jpg": "new" };
  const second = startMediaHost(next);
  const newer = await cacheDramaTutorialMedia({ root, manifest: manifestOf(next), fetcher: second.fetcher });
  expect([second.asked, contentsOf(newer)]).toEqual([["shot-1.jpg"], next]);
  expect(contentsOf(media)).toEqual(old);
  removeSupersededBundles(root);
  // What is left is the active bundle's folder and the record that names it.
  expect(readdirSync(root)).toHaveLength(2);
  expect(contentsOf(newer)).toEqual(next);
});

test("a failed download leaves the older bundle, or says why, and is taken up where it broke off", async () => {
  const root = createTestFolder();
  const files = { "film.mp4": "film", "shot-1.jpg": "one" };
  const manifest = manifestOf(files);
  // The film arrives whole and stays in the staging folder; the picture then fails its hash.
  const broken = startMediaHost({ "film.mp4": "film", "shot-1.jpg": "damaged" });
  await expect(cacheDramaTutorialMedia({ root, manifest, fetcher: broken.fetcher })).rejects.toThrow(
    "教程暂时无法加载，可跳过教程直接创作，联网后重试（教程素材校验失败，请重试）",
  );
  const whole = startMediaHost(files);
  await cacheDramaTutorialMedia({ root, manifest, fetcher: whole.fetcher });
  expect(whole.asked).toEqual(["shot-1.jpg"]);

  // The film's hash is new, so the held copy doesn't fit, and the host answers 404.
  const gone = startMediaHost({});
  const newer = manifestOf({ "film.mp4": "another" });
  expect(contentsOf(await cacheDramaTutorialMedia({ root, manifest: newer, fetcher: gone.fetcher }))).toEqual(files);
  // This one fails validation, before any preparation begins.
  const invalid = { ...newer, version: "" };
  expect(contentsOf(await cacheDramaTutorialMedia({ root, manifest: invalid, fetcher: gone.fetcher }))).toEqual(files);
});

test("the folder of an earlier release serves while it is whole, and a link in its place never", {
  tags: "posix",
}, async () => {
  const files = { "film.mp4": "film" };
  // With hashes but no manifest, the wanted manifest and the legacy one are the same.
  const { hashes } = manifestOf(files);
  const elsewhere = createTestFolder();
  writeFileSync(join(elsewhere, "film.mp4"), "film");
  const { asked, fetcher } = startMediaHost({});
  const linked = createTestFolder();
  // The content behind the link would match, so it is the link itself that is refused.
  symlinkSync(elsewhere, join(linked, "tutorial-media"));
  await expect(cacheDramaTutorialMedia({ root: linked, hashes, fetcher })).rejects.toThrow("教程素材暂时无法加载");

  const root = createTestFolder();
  mkdirSync(join(root, "tutorial-media"));
  writeFileSync(join(root, "tutorial-media", "film.mp4"), "film");
  expect(contentsOf(await cacheDramaTutorialMedia({ root, hashes, fetcher }))).toEqual(files);
  // The one request came from the linked folder; the real one needed none.
  expect(asked).toHaveLength(1);
});

const valid = manifestOf({ "film.mp4": "film" });

// Each case changes one member of a valid manifest. A name is checked before its hash, so "x"
// matters only in the last case. The lone "?" makes an empty query, which still shows in the
// address as a whole.
test.each([
  [{ version: "-v1" }, "教程版本清单无效"],
  [{ baseUrl: "http://media.example/" }, "教程素材地址无效"],
  [{ baseUrl: "https://media.example/a" }, "教程素材地址无效"],
  [{ baseUrl: "https://media.example/?" }, "教程素材地址无效"],
  [{ hashes: {} }, "教程资源清单不能为空"],
  [{ hashes: { "com1.mp4": "x" } }, "教程素材名称无效"],
  [{ hashes: { "../a.mp4": "x" } }, "教程素材名称无效"],
  [{ hashes: { "a.mp4": "x" } }, "教程素材校验清单无效"],
])("a manifest with %j is refused", (changes, message) => {
  expect(() => validateManifest({ ...valid, ...changes })).toThrow(message);
});
