/*
 * Runs loadStructuredVisionImages against real files in a temporary folder, which beforeAll fills
 * and afterAll removes. The image helper describes an acceptable PNG attachment there, and a case
 * overrides a member or picks another file to provoke one refusal. The refusals follow the
 * loader's own order: count, type and declared sizes fail before a file is touched, the rest at
 * the listing or after the read.
 */
import { mkdtemp, rm, symlink, truncate, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { loadStructuredVisionImages, type VisionAttachment } from "./vision-images.ts";

const png = Buffer.from("89504e470d0a1a0a00", "hex");
let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "vision-images-"));
  await writeFile(join(folder, "a.png"), png);
  await symlink(join(folder, "a.png"), join(folder, "link.png"));
  await writeFile(join(folder, "huge.png"), png);
  // Truncating to a greater length extends the file to 10,485,761 bytes, one over the limit, so
  // the size from lstat is enough to refuse it.
  await truncate(join(folder, "huge.png"), 10 * 1024 * 1024 + 1);
});
afterAll(() => rm(folder, { recursive: true }));

/**
 * A null size skips the check of the declared size, which leaves the file itself to decide.
 */
const image = (name: string, more: Partial<VisionAttachment> = {}): VisionAttachment => ({
  kind: "image",
  path: join(folder, name),
  mimeType: "image/png",
  size: null,
  ...more,
});

test("images become data URLs of their declared type", async () => {
  const expected = `data:image/png;base64,${png.toString("base64")}`;
  const attachments = [image("a.png"), image("a.png", { mimeType: " Image/PNG " })];
  expect(await loadStructuredVisionImages(attachments)).toEqual([expected, expected]);
});

const mib = 1024 * 1024;

// The attachments are functions because this table is built before beforeAll has set the folder.
// Five declared sizes of 9 MiB pass one by one but make 45 MiB together, over the total of 40.
test.each([
  ["Structured vision requires 1-8 image attachments.", () => []],
  ["Structured vision accepts only PNG, JPEG, or WebP images.", () => [image("a.png", { mimeType: "image/gif" })]],
  ["Structured vision image metadata exceeds the byte limit.", () => [image("a.png", { size: 11 * mib })]],
  [
    "Structured vision attachments exceed the total byte limit.",
    () => Array.from({ length: 5 }, () => image("a.png", { size: 9 * mib })),
  ],
  ["Structured vision image is unavailable.", () => [image("none.png")]],
  ["Structured vision attachment is not a bounded regular file.", () => [image("link.png")]],
  ["Structured vision attachment is not a bounded regular file.", () => [image("huge.png")]],
  ["Structured vision image bytes failed validation.", () => [image("a.png", { mimeType: "image/jpeg" })]],
])("%s", async (message, attachments) => {
  await expect(loadStructuredVisionImages(attachments())).rejects.toMatchObject({
    code: "invalid_attachments",
    message,
  });
});

test("the caller's abort ends the loading", async () => {
  // The signal has fired already, so the loop throws before it looks at a.png, which would load
  // otherwise.
  await expect(loadStructuredVisionImages([image("a.png")], AbortSignal.abort())).rejects.toMatchObject({
    code: "provider_aborted",
  });
});
