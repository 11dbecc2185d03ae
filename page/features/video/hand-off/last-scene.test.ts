/*
 * Checks that an edited scene from the last video is carried over, using real catalog scenes with
 * and without a logo.
 */
import { expect, test } from "vitest";
import { defaultScene } from "../../../../dev/posters/style-scenes.ts";
import { findVideoReelmarkStyle } from "../../../../shared/video/catalog/catalog.ts";
import { sceneToChange } from "./last-scene.ts";

test("what was changed in the last video's scene stays, and a new logo gets its own room", async () => {
  const sceneWith = async (logo: string | undefined, aspect: number) =>
    (await defaultScene(findVideoReelmarkStyle("brand-frame-snap")!, { logo, logoLook: { aspect, tones: [] } })).source;
  // The last video's scene as it comes back: its asset name has gained an extension, and a comment
  // stands for the user's change.
  const rendered = (await sceneWith("asset-001-logo", 1))
    .replace("asset-001-logo", "asset-001-logo.png")
    .replace("export const Scene", "// Falling leaves\nexport const Scene");
  const own = await sceneWith("asset-001-logo", 8);
  expect(sceneToChange(own, rendered)).toBe(own.replace("export const Scene", "// Falling leaves\nexport const Scene"));
  const without = await sceneWith(undefined, 1);
  // Different asset names, or no last scene at all, fall back to the style's own scene.
  expect([sceneToChange(without, rendered), sceneToChange(own, null)]).toEqual([without, own]);
});
