/*
 * Runs VideoCorvantaPrivateStore against real files, from binding and registering through to
 * resolving, retrying and settling. Each test calls setUp for its own folder and store, then
 * replaces, edits or moves files behind the store's back to see what it still accepts. Some tests
 * also rewrite private-store.json directly, to show how a changed, damaged or foreign document is
 * read.
 */
import {
  copyFileSync,
  readFileSync,
  realpathSync,
  renameSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import type { RenderRegistration, VerificationState } from "../files/artifacts.ts";
import { VideoCorvantaPrivateStore } from "./private-store.ts";

/**
 * Names the context for renders, as `bound` below does for attachments.
 */
const identity = { taskId: "task", frozenEnvelopeHash: "hash" };
const bound = { sessionId: "task", frozenEnvelopeHash: "hash", bindings: [{ role: "logo", attachmentId: "a" }] };

function setUp() {
  const files = {
    "files/logo.png": "logo",
    "project/a.tsx": "a",
    "preview/index.html": "p",
    "1.mp4": "1",
    "2.mp4": "2",
  };
  // Resolves links in the folder's own path first, so that the expected paths equal those that the
  // store gets through realpath.
  const folder = realpathSync(folderWith(files));
  const at = (name: string) => join(folder, name);
  const store = new VideoCorvantaPrivateStore(at("state"));
  // The project and the preview are verified in each render; only the MP4 varies. With "failed"
  // for it, the status becomes "partial".
  const render = (mp4: string, verificationState: VerificationState = "verified"): RenderRegistration => ({
    ...identity,
    recipeHash: "recipe",
    sceneHash: "scene",
    runtimeVersion: "1",
    protocolVersion: "1",
    status: verificationState === "verified" ? "complete" : "partial",
    artifacts: [
      { kind: "remotion_project", path: at("project"), verificationState: "verified" },
      { kind: "html_preview", path: at("preview"), verificationState: "verified" },
      { kind: "mp4", path: at(mp4), verificationState },
    ],
  });
  // Uses the id "a" whichever file is named, so a second bind replaces the first.
  const bind = (name: string) => store.bindAttachments({ ...bound, attachments: [{ id: "a", path: at(name) }] });
  return { at, store, render, bind };
}

test("a bound file may lie behind a linked folder and be touched, but not be a link or be replaced", {
  tags: "posix",
}, async () => {
  const { at, store, bind } = setUp();
  symlinkSync(at("files"), at("linked"));
  symlinkSync(at("files/logo.png"), at("link.png"));
  await expect(bind("link.png")).rejects.toThrow("symbolic link");
  await bind("linked/logo.png");
  // Changes the file's times alone, which aren't part of the comparison.
  utimesSync(at("files/logo.png"), 0, 0);
  // The path comes back through the real folder, not through "linked".
  expect(await store.resolveAttachments(bound)).toEqual([{ ...bound.bindings[0], sourcePath: at("files/logo.png") }]);
  await expect(store.resolveAttachments({ ...bound, sessionId: "other" })).rejects.toThrow("Unknown frozen");

  // The copy has the same bytes, size and final path, so only the inode gives the replacement
  // away.
  copyFileSync(at("files/logo.png"), at("copy"));
  renameSync(at("copy"), at("files/logo.png"));
  await expect(store.resolveAttachments(bound)).rejects.toThrow("Frozen Video Corvanta attachment changed: a");
});

test("an artifact resolves while its content is unchanged, also when the disk has another number", {
  tags: "posix",
}, async () => {
  const { at, store, render } = setUp();
  const [project] = (await store.registerRender(render("1.mp4"))).artifacts;
  const file = at("state/private-store.json");
  // The mask drops the file type bits and leaves the permissions.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  // Stands in for a restart that numbers the disk anew: each stored device becomes "0", while the
  // files stay as they are.
  writeFileSync(file, readFileSync(file, "utf8").replace(/"device":"\d+"/g, '"device":"0"'));
  expect((await store.resolveArtifact(project!.artifactId)).path).toBe(at("project"));
  // The artifact is the folder, whose own path and inode stay the same; the digest of its contents
  // is what differs.
  writeFileSync(at("project/a.tsx"), "b");
  await expect(store.resolveArtifact(project!.artifactId)).rejects.toThrow("Verified Video Corvanta artifact changed");
});

test("a retry may add the missing MP4 under its old id, and never lose what was verified", async () => {
  const { at, store, render } = setUp();
  const { artifacts, retry } = await store.registerRender(render("1.mp4", "failed"));
  // Artifacts keep the order in which they were registered, so index 2 is the MP4.
  const [renderId, mp4Id] = [retry!.renderId, artifacts[2]!.artifactId];
  await expect(store.resolveArtifact(mp4Id)).rejects.toThrow("is not verified");
  await expect(store.resolveRetry(renderId, "retry_preview")).rejects.toThrow("retry is not allowed");
  expect(await store.resolveRetry(renderId, "retry_export")).toMatchObject({ mp4: { path: null, verified: false } });

  // With the MP4 verified no operation is left to retry, and the result has no retry field at all.
  expect(await store.updateRender({ renderId, ...render("1.mp4") })).not.toHaveProperty("retry");
  // The MP4 is verified by now, so another file in its place is refused. The throw happens inside
  // the change, so nothing is written and the old path still resolves below.
  await expect(store.updateRender({ renderId, ...render("2.mp4") })).rejects.toThrow(
    "Verified Video Corvanta mp4 changed",
  );
  expect((await store.resolveArtifact(mp4Id)).path).toBe(at("1.mp4"));
});

test("a settlement is the newest complete render whose MP4 is intact", async () => {
  const { at, store, render } = setUp();
  const older = await store.registerRender(render("1.mp4"));
  const newer = await store.registerRender(render("2.mp4"));
  expect((await store.findVerifiedMp4Settlement(identity))?.mp4ArtifactId).toBe(newer.artifacts[2]?.artifactId);
  // The newer render is still stored as complete, but its file is gone, so the search goes on to
  // the older one.
  renameSync(at("2.mp4"), at("moved.mp4"));
  expect((await store.findVerifiedMp4Settlement(identity))?.mp4ArtifactId).toBe(older.artifacts[2]?.artifactId);
});

test("two stores over one folder lose no change, a damaged file gives way to the one before, and one of another release is never overwritten", async () => {
  const { at, store, render, bind } = setUp();
  // Both binds use one context and one id, so whichever runs last leaves a single binding. The
  // second store opens the same folder and therefore waits in the same queue.
  await Promise.all([
    bind("files/logo.png"),
    bind("1.mp4"),
    new VideoCorvantaPrivateStore(at("state")).registerRender(render("1.mp4")),
  ]);
  const snapshot = await store.publicSnapshot();
  expect([snapshot.attachmentBindings.length, snapshot.renders.length]).toEqual([1, 1]);
  // An empty name gives the folder itself, so this shows that no path below it gets out.
  expect(JSON.stringify(snapshot)).not.toContain(at(""));

  // A hundred zero bytes are no JSON, so the read has to fall back on a kept copy.
  writeFileSync(at("state/private-store.json"), Buffer.alloc(100));
  const { attachmentBindings, renders } = await store.publicSnapshot();
  // Each of the three writes has added one thing, or replaced it.
  expect(attachmentBindings.length + renders.length).toBeGreaterThan(0);

  // This parses well, so it isn't treated as damage: the version check throws before anything is
  // written.
  writeFileSync(at("state/private-store.json"), '{"version":2}');
  await expect(bind("1.mp4")).rejects.toThrow("unsupported format");
  expect(readFileSync(at("state/private-store.json"), "utf8")).toBe('{"version":2}');
});
