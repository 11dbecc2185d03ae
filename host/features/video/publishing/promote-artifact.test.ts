/*
 * Promotes a file and a folder between real temporary folders and checks what stands in the output
 * afterwards. `setUp` gives each test fresh folders, a short `promote` and a recursive listing of
 * the output. That listing would also show a leftover lock or working copy, so comparing it whole
 * proves the cleanup as well as the result.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { type PromotionPort, promoteVideoCorvantaArtifact } from "./promote-artifact.ts";

function setUp() {
  const staging = folderWith({ file: "film", "folder/inner/page": "page" });
  const output = createTestFolder();
  // `to` is taken relative to the output folder and may lead out of it, which the path tests use.
  const promote = (name: string, to = name, port?: PromotionPort) =>
    promoteVideoCorvantaArtifact(join(staging, name), join(output, to), staging, output, port);
  return { staging, output, promote, published: () => readdirSync(output, { recursive: true }).sort() };
}

test("files and folders move whole, without any working file staying", async () => {
  const { staging, promote, published } = setUp();
  await promote("file");
  await promote("folder");
  expect(published()).toEqual(["file", "folder", "folder/inner", "folder/inner/page"]);
  expect(readdirSync(staging)).toEqual([]);
});

test.each(["file", "folder"])("what appears in the %s's place at the last moment is left alone", async (name) => {
  const { staging, output, promote, published } = setUp();
  async function beforeClaim(): Promise<void> {
    // The outer promotion holds the lock at this moment. A second one for the same name fails to
    // create the lock, and must leave it to its holder.
    await expect(promote(name)).rejects.toThrow("video-corvanta-lock");
    // The name was free when the promotion began, so only the final, exclusive step can notice
    // this file.
    writeFileSync(join(output, name), "the user's");
  }
  await expect(promote(name, name, { beforeClaim })).rejects.toMatchObject({ code: "EEXIST" });
  expect(published()).toEqual([name]);
  expect(readFileSync(join(output, name), "utf8")).toBe("the user's");
  // The source is removed only after success, so a refused promotion can be tried again.
  expect(readdirSync(staging)).toContain(name);
});

test("a folder with a link in it leaves nothing behind", { tags: "posix" }, async () => {
  const { staging, promote, published } = setUp();
  // The link is neither file nor folder to the copying code, which refuses it instead of following
  // it to `/`.
  symlinkSync("/", join(staging, "folder", "link"));
  await expect(promote("folder")).rejects.toThrow("source is unsafe");
  expect(published()).toEqual([]);
});

test("nothing is written outside the output folder", { tags: "posix" }, async () => {
  const { staging, output, promote } = setUp();
  const link = join(output, "link");
  symlinkSync(createTestFolder(), link);
  const promoteInto = (root: string) =>
    promoteVideoCorvantaArtifact(join(staging, "file"), join(root, "file"), staging, root);
  // `../file` lands beside the output folder, and `.` below is the output folder itself.
  await expect(promote("file", "../file")).rejects.toThrow("promotion path is unsafe");
  await expect(promote("folder", ".")).rejects.toThrow("promotion path is unsafe");
  // By its text this path lies inside the output; only looking at the ancestors reveals the link.
  await expect(promote("file", "link/file")).rejects.toThrow("symlink ancestor is unsafe");
  await expect(promoteInto(link)).rejects.toThrow("promotion root is unsafe");
  // Here the output root lies within the staging root.
  await expect(promoteInto(join(staging, "folder"))).rejects.toThrow("roots overlap");
});

test("the lock of a killed promotion stands in nobody's way", async () => {
  const { output, promote, published } = setUp();
  folderWith({ "folder.video-corvanta-lock": "" }, output);
  // One second after the epoch is before this process started, which marks the lock as left by an
  // earlier run.
  utimesSync(join(output, "folder.video-corvanta-lock"), 1, 1);
  await promote("folder");
  expect(published()).toEqual(["folder", "folder/inner", "folder/inner/page"]);
});

test("a folder that is there is left alone, however old or empty", async () => {
  const { output, promote, published } = setUp();
  folderWith({ "folder/.video-corvanta-claim": "", "folder/mine": "mine" }, output);
  mkdirSync(join(output, "empty"));
  // Age frees a lock but not a destination, so even these old times must not let the folder be
  // replaced.
  for (const name of ["folder/.video-corvanta-claim", "folder/mine", "folder"]) utimesSync(join(output, name), 1, 1);
  const before = published();
  // The empty folder has its own case because a rename could silently replace it.
  for (const name of ["folder", "empty"]) {
    await expect(promote("folder", name)).rejects.toMatchObject({ code: "EEXIST" });
  }
  expect(published()).toEqual(before);
});
