import { mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../../test-host.fixture.ts";
import { type PromotionPort, promoteVideoCorvantaArtifact } from "./promote-artifact.ts";

function setUp() {
  const staging = folderWith({ file: "film", "folder/inner/page": "page" });
  const output = createTestFolder();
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
    await expect(promote(name)).rejects.toThrow("video-corvanta-lock");
    writeFileSync(join(output, name), "the user's");
  }
  await expect(promote(name, name, { beforeClaim })).rejects.toMatchObject({ code: "EEXIST" });
  expect(published()).toEqual([name]);
  expect(readFileSync(join(output, name), "utf8")).toBe("the user's");
  expect(readdirSync(staging)).toContain(name);
});

test.each([
  ["a link", (folder: string) => symlinkSync("/", join(folder, "link")), "source is unsafe"],
  ["a claim marker", (folder: string) => mkdirSync(join(folder, ".video-corvanta-claim")), "EEXIST"],
])("a folder with %s in it leaves nothing behind", { tags: "posix" }, async (_, spoil, words) => {
  const { staging, promote, published } = setUp();
  spoil(join(staging, "folder"));
  await expect(promote("folder")).rejects.toThrow(words);
  expect(published()).toEqual([]);
});

test("nothing is written outside the output folder", { tags: "posix" }, async () => {
  const { staging, output, promote } = setUp();
  const link = join(output, "link");
  symlinkSync(createTestFolder(), link);
  const promoteInto = (root: string) =>
    promoteVideoCorvantaArtifact(join(staging, "file"), join(root, "file"), staging, root);
  await expect(promote("file", "../file")).rejects.toThrow("promotion path is unsafe");
  await expect(promote("folder", ".")).rejects.toThrow("promotion path is unsafe");
  await expect(promote("file", "link/file")).rejects.toThrow("symlink ancestor is unsafe");
  await expect(promoteInto(link)).rejects.toThrow("promotion root is unsafe");
  await expect(promoteInto(join(staging, "folder"))).rejects.toThrow("roots overlap");
});

test("what a killed promotion has left stands in nobody's way", async () => {
  const { output, promote, published } = setUp();
  folderWith({ "file.video-corvanta-lock": "", "folder/.video-corvanta-claim": "", "folder/half": "" }, output);
  const left = ["file.video-corvanta-lock", "folder/.video-corvanta-claim", "folder/half", "folder"];
  for (const name of left) utimesSync(join(output, name), 1, 1);
  await promote("file");
  await promote("folder");
  expect(published()).toEqual(["file", "folder", "folder/inner", "folder/inner/page"]);
});

test("a half published folder in which the user has worked since is left alone", async () => {
  const { output, promote, published } = setUp();
  folderWith({ "folder/.video-corvanta-claim": "", "folder/half": "", "folder/inner/mine": "mine" }, output);
  for (const name of ["folder/.video-corvanta-claim", "folder/half", "folder"]) utimesSync(join(output, name), 1, 1);
  const before = published();
  await expect(promote("folder")).rejects.toMatchObject({ code: "EEXIST" });
  expect(published()).toEqual(before);
});

test("a folder that can't be published whole takes back only what it has made", async () => {
  const { staging, output, promote, published } = setUp();
  folderWith(Object.fromEntries(Array.from({ length: 20 }, (_, n) => [`folder/${n}/page`, "ours"])), staging);
  async function afterClaim(): Promise<void> {
    folderWith({ "folder/inner/page": "mine", "folder/mine": "mine" }, output);
  }
  await expect(promote("folder", "folder", { afterClaim })).rejects.toMatchObject({ code: "EEXIST" });
  expect(published()).toEqual(["folder", "folder/inner", "folder/inner/page", "folder/mine"]);
  expect(readFileSync(join(output, "folder/inner/page"), "utf8")).toBe("mine");
});
