/*
 * Runs uploads, folder picks and key building against a host from `startPublishingHost`, a new one
 * in each test that needs it. Answers to the host's questions are queued in `desktop.answers`
 * before the call that asks, so the order of pushes matters. Results are checked twice where it
 * counts: in the response, and by fetching the address that it gives.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { startPublishingHost } from "../publishing.fixture.ts";
import { buildR2ObjectKey } from "./object-key.ts";

vi.setConfig({ testTimeout: 120_000 });

/**
 * With "if-created" an upload opens a public address for a bucket that it makes itself, not for
 * one that was there.
 */
const request = {
  bucketName: "assets",
  createIfMissing: true,
  enableDevUrl: "if-created",
  keyPrefix: null,
  items: [],
} as const;

test("a picked folder goes into a new bucket, each file under its own address, past one that fails", {
  tags: "posix",
}, async () => {
  const { host, desktop, connect } = await startPublishingHost();
  await connect();
  // Keys lose their "?", so the last two names would share "why.txt" if each key were built alone.
  const baseDir = folderWith({ "图 #1.png": "one", "sub/100%.txt": "two", "why.txt": "three", "why?.txt": "four" });
  // The counts below leave no room for the link: four picked files and the missing one.
  symlinkSync(import.meta.filename, join(baseDir, "link"));
  desktop.answers.push(baseDir);
  // The missing file goes first, so the four successes prove that the loop went on. Sorting puts
  // "sub" before "why.txt", "why?.txt" and "图", hence the order two, three, four, one below.
  const paths = [join(baseDir, "gone.txt"), ...(await host.pickR2Uploads("folder")).sort()];
  const items = paths.map((localPath) => ({ localPath, baseDir }));
  const { objects, ...response } = await host.uploadR2Objects({ ...request, keyPrefix: "/v1/", items });
  expect(response).toMatchObject({ successCount: 4, failureCount: 1 });
  expect(objects[0]).toMatchObject({ ok: false, publicUrl: null, error: "upload failed (exit 1)" });
  const served = await Promise.all(objects.slice(1).map(({ publicUrl }) => fetch(publicUrl ?? "")));
  expect(served.map(({ headers }) => headers.get("content-type"))).toEqual([
    "text/plain",
    "text/plain",
    "text/plain",
    "image/png",
  ]);
  expect(await Promise.all(served.map((one) => one.text()))).toEqual(["two", "three", "four", "one"]);
  expect(await host.listR2Buckets()).toEqual({ buckets: ["assets"] });
  expect(host.cloudflareConfig.r2BucketName).toBe("assets");
});

test("a file whose name is taken in the bucket replaces nothing without the user's word", async () => {
  const { host, desktop, connect } = await startPublishingHost();
  await connect();
  const upload = (text: string) =>
    host.uploadR2Objects({ ...request, items: [{ localPath: join(folderWith({ "offer.txt": text }), "offer.txt") }] });
  // The bucket is new here, so no link can exist yet and nothing is asked.
  const link = (await upload("for Ann")).objects[0]!.publicUrl!;
  const read = async () => (await fetch(link)).text();
  // An upload that broke off may have been of other files.
  host.unfinishedRuns.set("killed", { kind: "upload", name: request.bucketName });
  // No answer is queued, and the upload must reject rather than replace or rename.
  await expect(upload("for Bob")).rejects.toThrow("Stopped by the user.");
  // Answer 1 keeps the old object: "offer.txt" is taken, so the number goes before the ending.
  // Answer 0 further down replaces it under the same link.
  desktop.answers.push(1);
  expect((await upload("for Bob")).objects[0]?.key).toBe("offer-2.txt");
  expect(await read()).toBe("for Ann");
  desktop.answers.push(0);
  await upload("for Ann, again");
  expect(await read()).toBe("for Ann, again");
});

test("a picked folder brings no secrets, which are named, no repository and no deployment records", async () => {
  const { host, desktop } = await startPublishingHost();
  const kept = [".well-known/a.txt", "logo.png"];
  // Written in sorted order, as the sorted result is compared with it.
  const secrets = [".env", ".ssh/config", "api/.env.local", "id_rsa"];
  // These must turn up neither among the picked files nor among the withheld names.
  const records = [".git/config", ".quenvara-cloudflare-pages/site/DEPLOYMENT.md"];
  const folder = folderWith(Object.fromEntries([...kept, ...secrets, ...records].map((name) => [name, "x"])));
  desktop.answers.push(folder);
  const withheld: string[] = [];
  const picked = await host.pickR2Uploads("folder", (told) => withheld.push(...told.withheld));
  expect(picked.sort()).toEqual(kept.map((name) => join(folder, name)));
  expect(withheld.sort()).toEqual(secrets);
});

test("a picked folder's file that may hold a key goes only if the user says so", async () => {
  const { host, desktop } = await startPublishingHost();
  const folder = folderWith({ "a.txt": "x", "upload.js": `const id = "AKIA${"Q7".repeat(8)}"` });
  const pick = async (answer: number) => {
    // The first answer is the folder, the second the reply about the suspicious file.
    desktop.answers.push(folder, answer);
    return (await host.pickR2Uploads("folder")).length;
  };
  expect([await pick(1), await pick(0)]).toEqual([1, 2]);
});

test("a bucket that exists becomes public only when that is asked for outright", async () => {
  const { host, cloudflare, connect } = await startPublishingHost();
  const upload = (changes: object) => host.uploadR2Objects({ ...request, items: [], ...changes });
  await expect(upload({})).rejects.toThrow("授权已失效");
  await connect();
  await expect(upload({ createIfMissing: false })).rejects.toThrow('R2 bucket "assets" 不存在');
  // A leading hyphen would make wrangler read the name as an option.
  await expect(upload({ bucketName: "--help" })).rejects.toThrow("存储桶名称");
  await upload({ enableDevUrl: false });
  // The bucket exists by now, so "if-created" opens nothing.
  await upload({});
  expect(cloudflare.sites.size).toBe(0);
  expect((await upload({ enableDevUrl: true })).devUrlBase).toMatch(/r2\.dev$/);
});

// "/site-two" only begins like "/site" and isn't inside it, so the file's bare name is left. The
// last row shows "." and ".." dropped from a prefix.
test.each([
  ["C:\\site\\img\\a.png", "C:\\site", "\\assets\\", "assets/img/a.png"],
  ["/site-two/a:b?.png", "/site", null, "ab.png"],
  ["/site/a.png", null, "../../x/./", "x/a.png"],
])("the key of %s", (path, baseDir, prefix, key) => {
  expect(buildR2ObjectKey(path, baseDir, prefix)).toBe(key);
});
