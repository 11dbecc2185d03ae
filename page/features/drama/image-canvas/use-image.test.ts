/*
 * Checks how withImage puts an image into a shot and how replacedFrame tells which image would
 * have to give way. Both tests feed one result of withImage into further calls.
 */
import { expect, test } from "vitest";
import type { DramaShot } from "../../../../shared/drama/project-records.ts";
import { replacedFrame, withImage } from "./use-image.ts";

const shot = (changes: Partial<DramaShot> = {}): DramaShot => ({
  ...{ id: "shot-1", durationMs: 5000, prompt: "", assetRevisionIds: ["old@1"], generationAttemptIds: [] },
  ...changes,
});

test("a reference is added once, after those that the shot has without bindings", () => {
  const added = withImage(shot(), [], "new@1", "reference_image");
  // Adding the same image again must leave the shot equal, without a second entry.
  expect(withImage(added, [], "new@1", "reference_image")).toEqual(added);
  expect(added).toMatchObject({ referenceMode: "reference", assetRevisionIds: ["old@1", "new@1"] });
});

test("a frame takes the place of another one, which is told beforehand", () => {
  const framed = withImage(shot({ assetRevisionIds: [] }), [], "old@1", "first_frame");
  // Putting in the image that already is the first frame replaces nothing, hence undefined.
  expect([replacedFrame(framed, "new@1", "first_frame"), replacedFrame(framed, "old@1", "first_frame")]).toEqual([
    "old@1",
    undefined,
  ]);
  expect(withImage(framed, [], "new@1", "first_frame")).toMatchObject({
    referenceMode: "frames",
    assetRevisionIds: ["new@1"],
    referenceBindings: [{ assetRevisionId: "new@1", role: "first_frame" }],
  });
});
