/*
 * Checks how a remembered draft is read, which films the quick screens accept, and how a film is
 * turned back into a draft. The film cases start from the fixture, which is accepted as it stands,
 * and change one thing at a time, so that a failure points to one rule.
 */
import { expect, test } from "vitest";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { draftOfProject, isQuickProject, readQuickDraft } from "./draft.ts";
import { quickFilm } from "./quick-film.fixture.ts";

/**
 * The 7 is there to be dropped, as only strings are kept as ids.
 */
const remembered = { id: "one", brief: "雨夜", ratio: "1:1", durationMs: 15_000, assetRevisionIds: ["a@1", 7, "b@1"] };

// One unknown field rejects the whole draft, so a length of 20_000 loses the brief as well.
test.each([
  ["a whole draft, less what isn't an id", remembered, { ...remembered, assetRevisionIds: ["a@1", "b@1"] }],
  ["the older text", "雨夜", { brief: "雨夜", ratio: "9:16", durationMs: 45_000, assetRevisionIds: [] }],
  ["an unknown length", { ...remembered, durationMs: 20_000 }, { brief: "", durationMs: 45_000 }],
  ["an unknown ratio", { ...remembered, ratio: "4:3" }, { brief: "", ratio: "9:16" }],
  ["nothing", undefined, { brief: "" }],
])("a remembered draft: %s", (_, value, draft) => {
  // Only the named fields are compared, because a fresh draft gets a random id.
  expect(readQuickDraft(value)).toMatchObject(draft);
});

test("a draft without an id gets one", () => {
  const { id: _, ...nameless } = remembered;
  expect(readQuickDraft(nameless).id).toMatch(/^[\da-f-]{36}$/);
});

/**
 * The changed fields are spread last and win over the shot's own.
 */
const withShots = (change: (shot: DramaShot, index: number) => Partial<DramaShot>): DramaProjectDocument => {
  const project = quickFilm();
  return { ...project, shots: project.shots.map((shot, index) => ({ ...shot, ...change(shot, index) })) };
};

test.each([
  ["three shots alike", quickFilm(), true],
  ["without a stored model", withShots(() => ({ mode: undefined })), true],
  ["of different lengths", withShots((_, index) => ({ durationMs: index === 2 ? 10_000 : 5_000 })), false],
  ["with another model", withShots((_, index) => (index === 1 ? { mode: "SD2.5" } : {})), false],
  ["made on the canvas", quickFilm({ creationMode: "professional" }), false],
  ["with a second episode", quickFilm({ episodes: [...quickFilm().episodes, ...quickFilm().episodes] }), false],
  ["with a shot that is gone", quickFilm({ shots: quickFilm().shots.slice(1) }), false],
])("whether the quick screens can show a film: %s", (_, project, shown) => {
  expect(isQuickProject(project)).toBe(shown);
});

test("the idea of a film names each reference once, and its whole length", () => {
  // The ids in order are a, b, a, b, a, and the first mention of each counts. The length is 3 ×
  // 10_000.
  const film = withShots((_, index) => ({ durationMs: 10_000, assetRevisionIds: index ? ["b@1", "a@1"] : ["a@1"] }));
  expect(draftOfProject(film)).toMatchObject({
    projectId: film.id,
    brief: film.brief,
    durationMs: 30_000,
    assetRevisionIds: ["a@1", "b@1"],
  });
});
