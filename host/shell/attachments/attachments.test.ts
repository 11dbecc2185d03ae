import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test, vi } from "vitest";
import { loadImageLibrary } from "../../core/image-library.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { toPromptAttachment } from "./attachment-record.ts";
import { readClipboardFileAttachments, readClipboardImageAttachment } from "./clipboard-files.ts";
import { parseClipboardDropFiles, parseClipboardUriList, parseMacFilenameBuffer } from "./clipboard-formats.ts";
import { readImageDataUrl, readImageThumbnail } from "./image-data-url.ts";
import { pickComposerAttachments } from "./picker.ts";
import { materializeComposerAttachments } from "./uploads.ts";
import { readWorkspaceTree } from "./workspace-tree.ts";

/**
 * The signature of a PNG and four filler bytes. No decoder could draw it, so it serves only where
 * the leading bytes decide.
 */
const png = Buffer.from("\x89PNG\r\n\x1a\n....", "latin1");

/**
 * Names may contain slashes; the folders in between are made first.
 */
function folderWith(files: Record<string, string | Buffer>): string {
  const folder = createTestFolder();
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  return folder;
}

test("the tree lists folders first, sorts before it cuts, and stops at the depth limit", async () => {
  // Creates a299 down to a100, so the order of creation is the reverse of the expected one.
  const files = Object.fromEntries(Array.from({ length: 200 }, (_, index) => [`a${299 - index}`, ""]));
  const folder = folderWith({
    ...files,
    ".github/x": "",
    ".gitignore": "",
    "z/张/x": "",
    "z/李/x": "",
    ".vscode/x": "",
  });
  const tree = await readWorkspaceTree(folder, 1, 2);
  expect(tree).toHaveLength(160);
  // Two folders and 158 files fill the 160 places, so the last file is a257. Cutting before
  // sorting could have kept others. ".vscode" is listed, while ".github" and ".gitignore" are not.
  expect([0, 1, 2, 159].map((index) => tree[index]?.name)).toEqual([".vscode", "z", "a100", "a257"]);
  // 李 comes before 张 as in pinyin, although its code point is the higher one. At the depth limit
  // the folders come without children, though each holds a file.
  expect(tree[1]?.children).toEqual(
    ["李", "张"].map((name) => ({ name, path: join(folder, "z", name), kind: "directory" })),
  );
  expect(await readWorkspaceTree(join(folder, "missing"), 1, 2)).toEqual([]);
});

// "big.md" exceeds the preview limit of 256 KiB. "run.LOG" is cut to 1200 characters before its
// zero character is removed, which leaves 1199. "main.ts" has 10 bytes: four for "let " and three
// for each Chinese character. A file called just "png" has no extension, hence no type.
test.each([
  ["big.md", "x".repeat(300 * 1024), { kind: "file", previewText: null, previewTruncated: false }],
  ["run.LOG", `\0${"x".repeat(1999)}`, { previewText: "x".repeat(1199), previewTruncated: true }],
  ["main.ts", "let 你好", { mimeType: "text/typescript", previewText: "let 你好", size: 10 }],
  ["gbk.txt", Buffer.from("c4e3bac3", "hex"), { previewText: "你好" }],
  ["photo.PNG", "x", { kind: "image", mimeType: "image/png", previewText: null }],
  ["png", "x", { kind: "file", mimeType: null }],
])("the record of %s", async (name, content, expected) => {
  const path = join(folderWith({ [name]: content }), name);
  expect(await toPromptAttachment(path, "drop")).toMatchObject({ name, path, source: "drop", ...expected });
});

// Each row holds the buttons pressed in turn, the answers of the file dialog in turn, and the
// paths expected. In the last two rows an answer is left over: if the dialog were opened once too
// often, its path would turn up in the result.
test.each([
  ["files", [0], [["/a", "/a", "/b"]], ["/a", "/b"]],
  ["both", [2, 0], [["/a"], ["/folder"]], ["/a", "/folder"]],
  ["both, cancelled and skipped", [2, 1], [[], ["/folder"]], []],
  ["nothing", [3], [["/a"]], []],
])("picking %s", async (_, buttons, choices, paths) => {
  const desktop = {
    locale: "en",
    documentsFolder: "/documents",
    ask: async () => buttons.shift()!,
    open: async () => choices.shift()!,
  };
  const picked = await pickComposerAttachments(desktop, null, { mode: "general" });
  expect(picked.map(({ path }) => path)).toEqual(paths);
});

test("the lists of files on a clipboard are understood", () => {
  // The header of a Windows drop list is 20 bytes long. Its first number is the offset at which
  // the names begin; the one at byte 16 says whether they are UTF-16, and is set further down for
  // the second case.
  const header = Buffer.alloc(20);
  header.writeUInt32LE(20, 0);
  const drop = (names: Buffer) => parseClipboardDropFiles(Buffer.concat([header, names]));
  // An empty name ends the list, so what follows the double zero is ignored.
  expect(drop(Buffer.from("C:\\a\0C:\\b\0\0junk"))).toEqual(["C:\\a", "C:\\b"]);
  header.writeUInt32LE(1, 16);
  expect(drop(Buffer.from("C:\\报告.md\0\0", "utf16le"))).toEqual(["C:\\报告.md"]);
  expect(drop(Buffer.alloc(0))).toEqual([]);
  // The comment line and the web address are skipped, and the file address is decoded into a
  // Windows path.
  expect(parseClipboardUriList("# x\r\nfile:///C:/a%20b\r\nhttps://example.test", "win32")).toEqual(["C:\\a b"]);
  // Covers an escaped ampersand, a tag in capitals, a file address in place of a path, and a blank
  // entry, which is dropped.
  const list = "<array><string>/R&amp;D</string><STRING>file:///a%20b</STRING><string> </string></array>";
  expect(parseMacFilenameBuffer(Buffer.from(list))).toEqual(["/R&D", "/a b"]);
  expect(parseMacFilenameBuffer(Buffer.from("/a\0/报告\0"))).toEqual(["/a", "/报告"]);
});

test("copied files that still exist are attached once; Windows asks its shell when no format has any", async () => {
  const path = join(folderWith({ "报告.md": "" }), "报告.md");
  // The same file twice and one that doesn't exist: a single attachment must remain.
  const uris = [path, path, `${path}.gone`].map((file) => pathToFileURL(file)).join("\n");
  // The bytes are the same whatever format is asked for, so the format's name alone decides
  // whether they are read as files.
  const clipboard = (...formats: string[]) => ({
    formats: async () => formats,
    readBytes: async () => Buffer.from(uris),
  });
  // The shell's answer begins with a byte order mark and ends in an empty line; neither may end up
  // in a path.
  const run = vi.fn().mockResolvedValue({ exitCode: 0, stdout: `\ufeff${path}\r\n\r\n` });
  expect(await readClipboardFileAttachments(clipboard("public.File-URL"), "darwin", run)).toMatchObject([{ path }]);
  expect(await readClipboardFileAttachments(clipboard("text/plain"), "darwin", run)).toEqual([]);
  expect(await readClipboardFileAttachments(clipboard("text/plain"), "win32", run)).toMatchObject([{ path }]);
  expect(run.mock.calls[0]?.[1].at(-1)).toMatch(/^\[Console\]::OutputEncoding/);
});

test("a pasted picture becomes a file that the page can show, and no other file passes for one", async () => {
  // In each file the name and the content disagree: text called .png, and picture bytes called
  // .txt. Both are refused below, so neither sign is enough by itself.
  const folder = folderWith({ "key.png": "secret", "picture.txt": png });
  const pasted = await readClipboardImageAttachment({ readImage: async () => png }, folder);
  expect(pasted).toMatchObject({ kind: "image", source: "paste" });
  expect(await readImageDataUrl(pasted!.path)).toBe(`data:image/png;base64,${png.toString("base64")}`);
  for (const name of ["key.png", "picture.txt"]) {
    await expect(readImageDataUrl(join(folder, name))).rejects.toThrow("not an image");
  }
});

test("a thumbnail is small, keeps its proportion and stands upright", async () => {
  const openImage = await loadImageLibrary();
  const photo = openImage({ create: { width: 1200, height: 600, channels: 3, background: "teal" } });
  // Orientation 6 asks viewers for a quarter turn, so the stored 1200 by 600 is seen as 600 by
  // 1200. The thumbnail must therefore be 96 by 192, with the turn applied to its pixels.
  const turned = await photo.withMetadata({ orientation: 6 }).jpeg().toBuffer();
  const address = await readImageThumbnail(join(folderWith({ "photo.jpg": turned }), "photo.jpg"));
  const small = Buffer.from(address.replace("data:image/webp;base64,", ""), "base64");
  expect(await openImage(small).metadata()).toMatchObject({ width: 96, height: 192 });
});

test("uploads stay in their folder, whatever they are called", async () => {
  const folder = createTestFolder();
  // An empty name, separators, an attempt to climb out of the folder, and two names that are too
  // long, one of them with a dot near its start.
  const names = ["", "a/b:c.txt", "x./../../y", `${"长".repeat(90)}.md`, `1.${"长".repeat(80)}`];
  const files = names.map((name) => ({ name, mimeType: null, bytes: [104, 105] }));
  const written = await materializeComposerAttachments(
    [...files, { name: "empty", mimeType: null, bytes: [] }],
    "drop",
    folder,
  );
  // Six files go in and five come out, since the empty one is skipped. The 13 digits are a time in
  // milliseconds, replaced to keep the comparison stable. Of the long names 66 characters stay,
  // which are 198 bytes in UTF-8, and ".md" survives the cut.
  expect(written.map(({ name }) => name.replace(/\d{13}/, "T"))).toEqual([
    "attachment-T-0",
    "a_b_c.txt",
    "x._.._.._y",
    `${"长".repeat(66)}.md`,
    `1.${"长".repeat(66)}`,
  ]);
  for (const { path } of written) {
    expect([basename(dirname(path)), readFileSync(path, "utf8")]).toEqual(["quenvara-composer-upload", "hi"]);
  }
});

test("a link is attached as the file that it leads to, under that file's name and without its text", {
  tags: "posix",
}, async () => {
  const folder = folderWith({ "keys.json": "a key" });
  // The link's own name would allow a preview, so a null text shows that being a link is what
  // prevents it. The expected path holds only if the test folder's path contains no link itself,
  // since `realpath` resolves every part.
  symlinkSync("keys.json", join(folder, "notes.md"));
  const attachment = await toPromptAttachment(join(folder, "notes.md"), "file-tree");
  expect(attachment).toMatchObject({ name: "keys.json", path: join(folder, "keys.json"), previewText: null });
});
