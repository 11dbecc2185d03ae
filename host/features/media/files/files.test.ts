import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestDesktop } from "../../../test-desktop.fixture.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { serveLocalVideo } from "./serve-video.ts";
import { resolveTrustedGeneratedVideosRoot } from "./trusted-videos.ts";
import { createPromptCorvantaVideoPreviewService } from "./video-preview.ts";

test("a saved copy never replaces a file", async () => {
  // "taken.png" and "taken (2).png" both exist, so the next free name for a copy is "taken
  // (3).png".
  const folder = folderWith({ "cat.png": "new", "sea.mp4": "film", "taken.png": "old", "taken (2).png": "old" });
  const desktop = createTestDesktop();
  const host = createTestHost(undefined, { desktop });
  // The folders in the suggested name must be dropped: the dialog is expected to start at
  // "cat.png" in the downloads folder.
  const image = { sourcePath: join(folder, "cat.png"), suggestedName: "../../cat.png" };

  // No answer is queued yet, which the desktop fixture treats as a cancelled dialog.
  expect(await host.savePromptCorvantaImage(image)).toEqual({ filePath: null, cancelled: true });
  desktop.answers.push(join(folder, "taken.png"), join(folder, "sea.mov"));
  expect((await host.savePromptCorvantaImage(image)).filePath).toBe(join(folder, "taken (3).png"));
  expect(["taken.png", "taken (3).png"].map((name) => readFileSync(join(folder, name), "utf8"))).toEqual([
    "old",
    "new",
  ]);

  const video = await host.savePromptCorvantaVideo({ sourcePath: join(folder, "sea.mp4"), suggestedName: "a.b.mov" });
  // A chosen name with another ending keeps it and gets the real one added, so the file's ending
  // matches its content. In the name suggested to the dialog the ending is replaced instead:
  // "a.b.mov" becomes "a.b.mp4".
  expect(video.filePath).toBe(join(folder, "sea.mov.mp4"));
  await expect(host.savePromptCorvantaImage({ ...image, sourcePath: "a.gif" })).rejects.toThrow("can only save PNG");
  // Three dialogs for four requests: the GIF was refused before the user was asked for a place.
  expect(desktop.dialogs).toMatchObject(
    ["cat.png", "cat.png", "a.b.mp4"].map((name) => ({ startPath: join(desktop.folders.downloads, name) })),
  );
});

test("an address leads to its one video, in ranges, and to nothing else", { tags: "posix" }, async () => {
  const folder = folderWith({ "sea.mp4": "0123456789", "key.txt": "secret" });
  symlinkSync(join(folder, "sea.mp4"), join(folder, "link.mp4"));
  symlinkSync(join(folder, "key.txt"), join(folder, "key.mp4"));
  const host = createTestHost();
  const addressOf = (name: string) => host.prepareLocalVideoPreview(join(folder, name));
  // A range includes both ends, so bytes 2-4 of "0123456789" are "234".
  const get = (address: string) => serveLocalVideo(host, new Request(address, { headers: { range: "bytes=2-4" } }));

  const address = addressOf("sea.mp4");
  // The address belongs to the file that a link leads to, so both names share one.
  expect(addressOf("link.mp4")).toBe(address);
  const part = await get(address);
  expect([part.status, part.headers.get("content-type"), await part.text()]).toEqual([206, "video/mp4", "234"]);

  expect(() => addressOf("gone.txt")).toThrow("file not found");
  // "key.mp4" has the right ending but leads to a text file; the target's name decides, not the
  // link's.
  for (const name of ["key.txt", "key.mp4"]) expect(() => addressOf(name)).toThrow("only supports MP4");
  // Another kind of address, a broken percent escape and one character too many must each end in a
  // plain 404, not in an exception.
  for (const other of [address.replace("//video/", "//audio/"), `${address}%`, `${address}0`]) {
    expect((await get(other)).status).toBe(404);
  }
  rmSync(join(folder, "sea.mp4"));
  // The address is still known, but the file is looked up again at each request.
  expect((await get(address)).status).toBe(404);
});

test("only a video in a known project's own folder is trusted", { tags: "posix" }, () => {
  const project = folderWith({ "generated_videos/a/sea.mp4": "film", "other.mp4": "film" });
  symlinkSync(join(project, "other.mp4"), join(project, "generated_videos", "link.mp4"));
  // The lookup has to get past a project whose "generated_videos" is a file, an empty entry and an
  // empty path before it reaches the real project.
  const known = {
    activeProject: { path: folderWith({ generated_videos: "a file" }) },
    recentProjects: [null, { path: "" }, { path: project }],
  };
  // In order: a video in a subfolder, one outside the folder, a link inside that leads outside,
  // and a folder instead of a file. Only the first yields a root.
  const roots = ["generated_videos/a/sea.mp4", "other.mp4", "generated_videos/link.mp4", "generated_videos/a"].map(
    (path) => resolveTrustedGeneratedVideosRoot(join(project, path), known),
  );
  expect(roots).toEqual([join(project, "generated_videos"), null, null, null]);
});

/**
 * Builds a preview service whose ffmpeg only writes a few bytes, or does what the test passes in.
 * The source has "ftyp" after four bytes, where an MP4 file carries it.
 */
function startConverter(convert = async (output: string) => writeFileSync(output, "h264")) {
  const root = folderWith({ "sea.mp4": "....ftyp hevc" });
  // The output path is the last argument, as on ffmpeg's command line.
  const runFfmpeg = vi.fn((_file: string, args: string[]) => convert(args.at(-1)!));
  const service = createPromptCorvantaVideoPreviewService({
    generatedVideosRoot: root,
    resolveFfmpeg: async () => "ffmpeg",
    runFfmpeg,
  });
  return { service, runFfmpeg, source: join(root, "sea.mp4"), copies: join(root, ".corvanta-preview") };
}

test("a video is converted once for each content", async () => {
  const { service, runFfmpeg, source, copies } = startConverter();
  // Two requests at once share one conversion, and a third finds the finished copy, hence a single
  // call.
  const [copy, same] = await Promise.all([service.prepare(source), service.prepare(source)]);
  expect([same, await service.prepare(source), dirname(copy), runFfmpeg.mock.calls.length]).toEqual([
    copy,
    copy,
    copies,
    1,
  ]);
  // New content under the same path needs a new copy. The folder then holds exactly the two
  // copies, so no temporary file may remain either.
  writeFileSync(source, "....ftyp another film");
  const next = await service.prepare(source);
  expect(readdirSync(copies).sort()).toEqual([basename(copy), basename(next)].sort());
  await expect(service.prepare(join(folderWith({ "a.mp4": "x" }), "a.mp4"))).rejects.toThrow("source is unavailable");
});

test("a conversion that fails or writes nothing leaves nothing, and none writes through a link", async () => {
  // The first converter succeeds without writing a file, which has to count as a failure just like
  // an ffmpeg that rejects.
  for (const convert of [async () => {}, () => Promise.reject(new Error("ffmpeg failed"))]) {
    const { service, source, copies } = startConverter(convert);
    await expect(service.prepare(source)).rejects.toThrow("Video preview conversion failed");
    expect(readdirSync(copies)).toEqual([]);
  }
  const { service, source, copies } = startConverter();
  // The folder for the copies is now a link to another place. The "junction" type matters on
  // Windows, where it needs no special rights; other systems ignore it.
  symlinkSync(createTestFolder(), copies, "junction");
  await expect(service.prepare(source)).rejects.toThrow("Video preview conversion failed");
});
