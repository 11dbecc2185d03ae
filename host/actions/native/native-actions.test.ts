/*
 * Checks the image actions against real files in a temporary folder, and the reading back of
 * edited batch prompts on plain strings. The inspection runs the whole way from a built command to
 * the assistant's reply, so it also holds the report's labels and the reply's lookups together.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { loadImageLibrary } from "../../core/image-library.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { parseImageGenBatchEditedText } from "./image-batch-text.ts";
import { resolveGeneratedImageFilename, validateFigmaSourceImagePath } from "./image-files.ts";
import { buildImageInspectionResponseV2, executeNativeImageCommand } from "./inspect-image.ts";

test("an inspection tells the real format, and a failure is a record", async () => {
  const createImage = await loadImageLibrary();
  const jpeg = await createImage({ create: { width: 3, height: 2, channels: 3, background: "red" } })
    .jpeg()
    .toBuffer();
  // JPEG bytes under a .png name show that the ending doesn't decide the format.
  const folder = folderWith({ "a.png": jpeg });
  const inspect = (sourcePath: string) =>
    executeNativeImageCommand(buildLocalActionCommand({ type: "inspect-image", sourcePath }), "exec-1", "");

  const { stdout } = await inspect(join(folder, "a.png"));
  expect(buildImageInspectionResponseV2(stdout)).toContain(
    `尺寸：3 × 2 像素\n格式：jpeg\n文件大小：${jpeg.length} 字节`,
  );
  // A folder passes the check for existence and fails the one for a file; the call still resolves.
  expect(await inspect(folder)).toMatchObject({
    status: "failed",
    stderr: `Image metadata inspection failed: Source image must be a file: ${folder}`,
  });
});

test("a generated image gets a free name inside its folder, and a reference must be an image file", () => {
  const folder = folderWith({ "photo.png": "", "photo-1.png": "", "scan.tiff": "" });
  // photo.png and photo-1.png are taken, so the count stops at 2. In the second name each run of
  // slashes becomes one underscore, and the upper-case ending is kept.
  const names = ["photo", "../a\\b.JPG"].map((name) => resolveGeneratedImageFilename(name, folder));
  expect(names).toEqual(["photo-2.png", ".._a_b.JPG"]);
  expect(validateFigmaSourceImagePath(join(folder, "photo.png"))).toBeNull();
  expect(validateFigmaSourceImagePath(join(folder, "scan.tiff"))).toContain("参考图格式不支持：.tiff");
});

// Two sections for two items replace both prompts, whatever the spacing and line ending of the
// headings. One section for two items leaves the old prompts.
test.each([
  ["# 1\nnew\n\n---\n\n#2\r\nnewer", ["new", "newer"]],
  ["# 1\nnew", ["a", "b"]],
])("the edited batch text %j", (text, prompts) => {
  expect(parseImageGenBatchEditedText(text, [{ prompt: "a" }, { prompt: "b" }]).map(({ prompt }) => prompt)).toEqual(
    prompts,
  );
});
