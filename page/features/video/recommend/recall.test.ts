/*
 * Runs the recall over the real catalog and checks which styles come out rather than their scores,
 * so a change to the word tables, the weights or the catalog can fail here.
 */
import { expect, test } from "vitest";
import { videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import { recallVideoReelmarkCandidates } from "./recall.ts";

const recall = (intent: string) =>
  recallVideoReelmarkCandidates(videoReelmarkCatalogData, intent).map(({ style }) => style);

test.each([
  ["给年度营收增长做个短片", "charts"],
  ["Show our quarterly revenue", "charts"],
  ["庆祝公司十周年，感谢所有用户", "particles"],
  ["A logo outro for our channel", "brand"],
  ["An opener for our podcast", "kinetic-type"],
  ["Announce our new CLI for developers", "typing"],
  ["介绍一下我们团队的成员", "grid"],
  ["用环绕运镜展示新产品", "camera"],
  ["把旅行照片串起来", "wipes"],
])("%j finds a style of the family %s among the first three", (intent, family) => {
  const styles = recall(intent);
  expect(styles).toHaveLength(15);
  expect(styles.slice(0, 3).map(({ motion }) => motion.family)).toContain(family);
});

// Spaces and capitals don't matter, as the intent is trimmed and lowercased before it is compared.
test("a style's key recalls only that style", () => {
  expect(recall(" Tilt-Reveal ").map(({ key }) => key)).toEqual(["tilt-reveal"]);
});

// The English words don't count: cameraWords has only Chinese ones, so queryTerms deletes camera
// and deep again.
test("camera moves are offered only to an objective that names one", () => {
  expect(recall("product launch tour with a deep camera").filter(({ motion }) => motion.family === "camera")).toEqual(
    [],
  );
});
