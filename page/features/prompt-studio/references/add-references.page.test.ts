/*
 * Runs the intake of reference pictures in a real page and looks at what reaches the task, the
 * notices and the dialog. Pictures are drawn on a canvas, and results are decoded again to compare
 * size and colours. Each test builds its own studio; where a test must hold back or supply an
 * answer of the host, it replaces that one method.
 */
import { afterEach, expect, test, vi } from "vitest";
import { handlePromptCorvantaReferenceFiles } from "./add-references.ts";
import { createPicturesStudio, references, referencesOf } from "./pictures.fixture.ts";
import { materializePromptCorvantaReferenceFromPath } from "./take-in-files.ts";

// The dialog about a large file would otherwise still be in the page for the next test.
afterEach(() => document.body.replaceChildren());

async function picture(
  width: number,
  height: number,
  draw: (context: CanvasRenderingContext2D) => void,
  name = "a.png",
) {
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  draw(canvas.getContext("2d")!);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  return new File([blob!], name, { type: "image/png" });
}

const red = (context: CanvasRenderingContext2D) => {
  // Only a corner of 4 by 4 pixels is painted. The rest stays transparent, so the last pixel of
  // the row shows whether the JPEG got its white ground.
  context.fillStyle = "red";
  context.fillRect(0, 0, 4, 4);
};

async function pixelsOf(dataUrl: string | null) {
  const image = Object.assign(new Image(), { src: dataUrl ?? "" });
  await image.decode();
  const canvas = Object.assign(document.createElement("canvas"), { width: image.width, height: image.height });
  const context = canvas.getContext("2d")!;
  context.drawImage(image, 0, 0);
  // JPEG shifts colours a little, so each channel is reduced to the steps 0 to 4: 250 / 64 rounds
  // to 4 like a full 255, and 5 / 64 to 0.
  const brightness = (x: number) => [...context.getImageData(x, 0, 1, 1).data].map((value) => Math.round(value / 64));
  return { width: image.width, height: image.height, first: brightness(0), last: brightness(image.width - 1) };
}

test("a picture becomes a JPEG on white; files of other kinds and broken ones leave the rest alone", async () => {
  const studio = createPicturesStudio();
  const target = { taskId: studio.panelState.creator.selectedTaskId, role: "style" } as const;
  const files = [
    new File(["notes"], "notes.txt", { type: "text/plain" }),
    new File(["no picture"], "phone.jpg", { type: "image/jpeg" }),
    await picture(32, 16, red, "猫.png"),
  ];
  await handlePromptCorvantaReferenceFiles(studio, files, target);
  expect(referencesOf(studio)).toMatchObject([{ name: "猫.png", path: "/uploads/猫.jpg", role: "style" }]);
  expect(await pixelsOf(referencesOf(studio)[0]!.dataUrl)).toEqual({
    width: 32,
    height: 16,
    first: [4, 0, 0, 4],
    last: [4, 4, 4, 4],
  });
  // The text file is filtered out without a notice because other files pass. The false JPEG passes
  // by its type or name and fails later, which is reported by name.
  expect(studio.notices).toEqual(["phone.jpg：参考图处理失败，请更换图片后重试。"]);

  // Now no file passes the filter, so the problem text is set, and the picture added before stays.
  await handlePromptCorvantaReferenceFiles(studio, files.slice(0, 1), target);
  expect([studio.referenceProblem, referencesOf(studio).length]).toEqual(["参考图仅支持 PNG、JPG 或 WebP。", 1]);
});

test("of nine pictures eight are taken, and the ninth is named", async () => {
  // Seven are there already: of the two new ones the first fills the eighth place and the second
  // is counted as ignored.
  const studio = createPicturesStudio({ tasks: [{ referenceImages: references(7) }] });
  const target = { taskId: studio.panelState.creator.selectedTaskId, role: "other" } as const;
  await handlePromptCorvantaReferenceFiles(studio, [await picture(2, 2, red), await picture(2, 2, red)], target);
  expect(studio.panelState.creator.tasks[0]?.referenceImages).toHaveLength(8);
  expect(studio.notices).toEqual(["最多支持 8 张参考图，已忽略 1 张"]);
});

test("nothing of one account reaches the next", async () => {
  const writing = Promise.withResolvers<[]>();
  const write = vi.fn(() => writing.promise);
  const studio = createPicturesStudio({ api: { materializeComposerAttachments: write } });
  const target = { taskId: studio.panelState.creator.selectedTaskId, role: "other" } as const;
  const adding = handlePromptCorvantaReferenceFiles(studio, [await picture(2, 2, red)], target);
  // The account may change only once the write has begun; otherwise the late answer wouldn't be
  // what is tested.
  await expect.poll(() => write.mock.calls.length).toBe(1);
  studio.imageAccountGeneration++;
  // A rejection would normally leave a notice or a problem text. The intake noted the account
  // number at its start and finds another one now, so it drops the outcome.
  writing.reject(new Error("late"));
  await adding;
  expect([referencesOf(studio), studio.notices]).toEqual([[], []]);
});

test("a picked file of 3 MiB is refused, the studio's own larger result is compressed", async () => {
  const studio = createPicturesStudio();
  const large = new File([new Uint8Array(3 * 1024 * 1024)], "large.png", { type: "image/png" });
  await handlePromptCorvantaReferenceFiles(studio, [large], {
    taskId: studio.panelState.creator.selectedTaskId,
    role: "other",
  });
  expect(document.querySelector("dialog")?.textContent).toContain("large.png");

  // Noise can't be compressed without loss: the PNG has more than 3 MiB.
  const noise = await picture(1100, 1100, (context) => {
    const pixels = context.createImageData(1100, 1100);
    // One call of getRandomValues fills at most 65,536 bytes, and the picture has 1100 × 1100 × 4
    // = 4,840,000. Each subarray is a view, so the pixels are filled in place; the last one is
    // simply shorter.
    for (let index = 0; index < pixels.data.length; index += 65_536)
      crypto.getRandomValues(pixels.data.subarray(index, index + 65_536));
    context.putImageData(pixels, 0, 0);
  });
  // Secures the premise: with a smaller file the test would pass without reaching the case it is
  // about.
  expect(noise.size).toBeGreaterThan(3 * 1024 * 1024);
  const reader = new FileReader();
  reader.readAsDataURL(noise);
  await new Promise((resolve) => reader.addEventListener("load", resolve));
  const api = { ...studio.page.api, readImageDataUrl: async () => reader.result as string };
  const onFailure = vi.fn();
  const reference = await materializePromptCorvantaReferenceFromPath(api, "/images/4k.png", "", onFailure);
  // The ending .jpg shows that the compressed picture was written, and the empty list that no
  // failure was reported.
  expect([reference?.path, onFailure.mock.calls]).toEqual(["/uploads/4k.jpg", []]);
});
