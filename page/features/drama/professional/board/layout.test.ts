/*
 * Checks the geometry of the board with exact numbers. Node places and the stage size come from
 * boardNodes and stageSize, arrows from edgePath, zoom levels from zoomStep and fittingZoom. Plain
 * records go in and numbers or path strings come out, so no page is needed.
 */
import { expect, test } from "vitest";
import type { DramaEpisode } from "../../../../../shared/drama/project-records.ts";
import { edgePath } from "./edges.ts";
import { boardNodes, editableLayout, stageSize } from "./layout.ts";
import { fittingZoom, zoomStep } from "./zoom.ts";

const episode = (shotIds: string[]): DramaEpisode => ({ id: "episode", title: "", durationMs: 0, shotIds });
const placesOf = (shown: DramaEpisode, assets: string[]) =>
  Object.fromEntries(
    boardNodes(
      shown,
      assets.map((id) => ({ id })),
    ).map(({ id, place }) => [id, place]),
  );

test("nodes lie in a column and a grid until they are moved, also those with odd ids", () => {
  // Plain objects inherit toString and constructor, so a bare lookup would find a function where
  // no place is stored. As the fourth shot, constructor also starts the second row, at y 34 + 300
  // = 334.
  const shown = episode(["shot-1", "shot-2", "shot-3", "constructor"]);
  expect(placesOf(shown, ["a", "toString"])).toEqual({
    a: { x: 24, y: 34 },
    toString: { x: 24, y: 214 },
    "shot-1": { x: 248, y: 34 },
    "shot-2": { x: 512, y: 34 },
    "shot-3": { x: 776, y: 34 },
    constructor: { x: 248, y: 334 },
  });
  editableLayout(shown).positions["shot-2"] = { x: 900, y: 200 };
  expect(placesOf(shown, [])["shot-2"]).toEqual({ x: 900, y: 200 });
});

test("the stage grows with its nodes", () => {
  const place = { x: 900, y: 200 };
  expect(stageSize([])).toEqual({ width: 1060, height: 370 });
  expect(stageSize([{ id: "shot", kind: "shot", place }])).toEqual({ width: 1168, height: 504 });
});

test("arrows of neighbouring assets keep apart, and every third and second share a lane", () => {
  const [asset, shot] = [
    { x: 24, y: 34 },
    { x: 248, y: 334 },
  ];
  // Index 4 shares the upright lane at 227 with index 1 (both leave 1 when divided by three) and
  // the landing point at 358 with index 0 (both are even).
  expect([0, 1, 4].map((index) => edgePath(asset, shot, index))).toEqual([
    "M204 109H222V320H358V331",
    "M204 109H227V315H372V331",
    "M204 109H227V320H358V331",
  ]);
});

test.each([
  [500, 1060, 476 / 1060],
  [300, 1060, 0.4],
  [2000, 1060, 1],
])("a viewport %i wide shows a stage of %i at %f", (viewport, stage, zoom) => {
  expect(fittingZoom(viewport, stage)).toBe(zoom);
});

test("zoom steps are even and end at the limits", () => {
  // In floating point 0.7 / 0.1 falls just short of 7, so only rounding brings this step to 0.8.
  expect([zoomStep(0.449, 1), zoomStep(0.7, 1), zoomStep(0.4, -1), zoomStep(2, 1)]).toEqual([0.5, 0.8, 0.4, 2]);
});
