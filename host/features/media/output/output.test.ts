/*
 * Checks the size rules on real image files and the naming of output files and folders. The
 * colored bars in the drawn pictures show whether a picture was cropped or scaled.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { normalizePromptCorvanta4KOutput } from "./exact-image-size.ts";
import { resolveGeneratedImageBatchFilename, resolveGeneratedImageDir } from "./output-folders.ts";

/** Red, with a blue bar of 64 pixels on either side. */
async function drawn(width: number, height: number, format: "png" | "jpeg") {
  // The red part is 128 pixels narrower, so the two bars bring it back to the full width.
  const red = sharp({ create: { width: width - 128, height, channels: 3, background: "red" } });
  const bytes = await red.extend({ left: 64, right: 64, background: "blue" }).toFormat(format).toBuffer();
  return { bytes, path: join(folderWith({ "a.png": bytes }), "a.png") };
}

// At 1408 × 720 the height already fits, so 64 pixels are cut from either side and the bars
// vanish. 1600 × 900 is scaled by 0.8, which leaves bars of about 51 pixels.
test.each([
  [1408, 720, "png", "red"],
  [1600, 900, "png", "blue"],
  [1280, 720, "jpeg", "blue"],
] as const)(
  "a picture of %i × %i (%s) becomes a PNG of the ordered size whose edge is %s",
  async (width, height, format, edge) => {
    const { path } = await drawn(width, height, format);
    await normalizePromptCorvanta4KOutput(path, "16:9", "1K");
    const image = sharp(readFileSync(path));
    expect(await image.metadata()).toMatchObject({ format: "png", width: 1280, height: 720 });
    // The first raw byte is the red channel of the top left pixel.
    const [red = 0] = await image.raw().toBuffer();
    expect(red > 128 ? "red" : "blue").toBe(edge);
  },
);

test("a picture that is too small is refused, never enlarged", async () => {
  const { path, bytes } = await drawn(2000, 700, "png");
  await expect(normalizePromptCorvanta4KOutput(path, "16:9", "1K")).rejects.toThrow(
    "4K validation failed: expected PNG 1280x720, got png 2000x700.",
  );
  // Equal bytes prove that the refused file wasn't rewritten.
  expect(readFileSync(path).equals(bytes)).toBe(true);
});

test("a batch's files sort by position and stay in their folder", () => {
  expect(resolveGeneratedImageBatchFilename(0, "../a\\b")).toBe("01-.._a_b.png");
  expect(resolveGeneratedImageBatchFilename(10, "cat.JPG")).toBe("11-cat.JPG");
  expect(resolveGeneratedImageDir(" ")).toBe(join(process.cwd(), "generated_images"));
});
