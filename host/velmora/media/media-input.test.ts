/*
 * Checks the two gates that a media request passes: validateVelmoraInput for the settings and
 * roles, and prepareVelmoraReferences for the files on disk. The first test alters one valid video
 * input row by row. The second writes files whose names and contents disagree, and expects the
 * content to decide.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { loadImageLibrary } from "../../core/image-library.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import type { VelmoraReferenceRole, VelmoraVideoInput } from "./media-input.ts";
import { prepareVelmoraReferences } from "./prepare-references.ts";
import { validateVelmoraInput } from "./validate-input.ts";

const video: VelmoraVideoInput = {
  model: "seedance-2.5",
  prompt: "海浪",
  aspectRatio: "16:9",
  resolution: "720p",
  durationSeconds: 4,
  mode: "text",
};
/**
 * One zero byte and an empty type are enough here, since the rows turn on the number and the kind
 * of roles.
 */
const withRoles = (...roles: VelmoraReferenceRole[]) => ({
  references: roles.map((role) => ({ bytes: Buffer.alloc(1), mimeType: "", role })),
});
const adaptive = { aspectRatio: "adaptive" };
const h3 = { model: "MiniMax-H3", resolution: "2K", mode: "reference" } as const;
const [badRequest, badReferences] = ["invalid_velmora_request", "invalid_velmora_references"];

// A null code means that the input is accepted. Each emoji takes two UTF-16 units, so 20,000 of
// them have a `length` of 40,000 and still pass: the limit counts characters, not units.
test.each<[string, Partial<VelmoraVideoInput>, string | null]>([
  ["20,000 emoji", { prompt: "🌊".repeat(20_000) }, null],
  ["20,001 letters", { prompt: "a".repeat(20_001) }, badRequest],
  ["an image model", { model: "gpt-image-2-c" }, badRequest],
  ["a broken second", { durationSeconds: 5.5 }, badRequest],
  ["a switch for sound", { generateAudio: false }, badRequest],
  ["a frame with a fixed ratio", { mode: "first-frame" }, badRequest],
  [
    "two first frames",
    { ...adaptive, mode: "first-last-frame", ...withRoles("first_frame", "first_frame") },
    badReferences,
  ],
  ["only a sound", { mode: "reference", ...withRoles("reference_audio") }, badReferences],
  ["adaptive references", { ...adaptive, mode: "reference", ...withRoles("reference_image") }, badRequest],
  ["adaptive references for H3", { ...adaptive, ...h3, ...withRoles("reference_image") }, null],
  ["four videos for H3", { ...h3, ...withRoles(...Array(4).fill("reference_video")) }, badReferences],
])("a video with %s", (_, members, code) => {
  const validate = () => validateVelmoraInput({ ...video, ...members }, "video");
  // An Error object makes toThrow compare the whole message, where a string would also match a
  // part of it.
  if (code) expect(validate).toThrow(new Error(code));
  else expect(validate).not.toThrow();
});

test("references are known by their content, not by their names", async () => {
  const sharp = await loadImageLibrary();
  const canvas = () => sharp({ create: { width: 300, height: 300, channels: 3, background: "red" } });
  const png = await canvas().png().toBuffer();
  // photo.png holds a JPEG, sound.mp3 starts like a WAV file, and cut.png keeps its header but
  // loses half of its data.
  const folder = folderWith({
    "photo.png": await canvas().jpeg().toBuffer(),
    "cut.png": png.subarray(0, png.length / 2),
    "sound.mp3": "RIFF....WAVEfmt ",
    "film.mp4": "just text, not a film",
    empty: "",
  });
  const prepare = (name: string, role?: VelmoraReferenceRole) =>
    prepareVelmoraReferences([{ path: join(folder, name), role }]);
  await expect(prepare("photo.png")).resolves.toMatchObject([{ mimeType: "image/jpeg" }]);
  await expect(prepare("sound.mp3", "reference_audio")).resolves.toMatchObject([{ mimeType: "audio/wav" }]);
  await expect(prepare("cut.png")).rejects.toThrow("invalid_velmora_reference");
  await expect(prepare("film.mp4", "reference_video")).rejects.toThrow("invalid_velmora_reference");
  // This path is the folder itself, which exists but is not a regular file.
  await expect(prepare(".")).rejects.toThrow("invalid_velmora_reference");
  // An empty file shares the code of one that is too large, because one condition tests both.
  await expect(prepare("empty")).rejects.toThrow("velmora_reference_too_large");
});
