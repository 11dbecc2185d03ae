/*
 * Tests two rules about a drama's shots: which of them still need a video, and when two copies of
 * a project count as the same source for the AI's texts. Both depend on telling real edits from
 * differences that mean nothing, so the fixtures mix the two.
 */
import { expect, test } from "vitest";
import { authoringSource } from "./authoring-source.ts";
import type { DramaGenerationAttempt, DramaShot } from "./project-records.ts";
import { shotsToGenerate } from "./shots-to-generate.ts";

/**
 * The prompt defaults to the id, so each shot has a text of its own.
 */
const shotOf = (id: string, members: Partial<DramaShot> = {}): DramaShot => ({
  ...{ id, durationMs: 5000, assetRevisionIds: [], generationAttemptIds: [], prompt: id, mode: "H3" },
  ...members,
});

/**
 * The id comes from the shot alone, so the two attempts for "back" share one.
 */
const attemptOf = (
  shotId: string,
  status: DramaGenerationAttempt["status"],
  submittedShot?: DramaShot,
): DramaGenerationAttempt => ({
  ...{ id: `attempt-${shotId}`, shotId, provider: "velmora", status, createdAt: "" },
  ...{ outputUri: null, jobId: null, errorMessage: null, takeId: null, submittedShot },
});

test("only shots without a fitting video are paid for, and a retry takes them as they were approved", () => {
  const ids = ["new", "failed", "running", "done", "edited", "reviewed", "subtitled", "back"];
  // Differences between the submitted and the current shot that must not count as an edit.
  const unsent = { subtitle: "后来改的字幕", mode: undefined, channel: "cinematic", referenceBindings: [] };
  const approved = ids.map((id) => shotOf(id));
  const project = {
    episodes: [{ id: "episode-1", title: "", durationMs: 0, shotIds: ids }],
    shots: approved.map((shot) => (shot.id === "edited" ? { ...shot, prompt: "anders" } : shot)),
    generationAttempts: [
      attemptOf("failed", "failed"),
      attemptOf("running", "running"),
      attemptOf("done", "succeeded", shotOf("done", { generationAttemptIds: ["attempt-0"], subtitle: undefined })),
      attemptOf("edited", "succeeded", approved[4]),
      attemptOf("reviewed", "succeeded", shotOf("reviewed", { reviewReason: "设定已更新" })),
      attemptOf("subtitled", "succeeded", shotOf("subtitled", unsent)),
      // Changed, generated again, and changed back.
      attemptOf("back", "succeeded", shotOf("back")),
      attemptOf("back", "succeeded", shotOf("back", { prompt: "anders" })),
    ],
  };
  // "edited" is due because its video was made from another prompt. "back" is not: its older
  // success fits the current prompt, though the latest one doesn't.
  expect(shotsToGenerate(project).map(({ id }) => id)).toEqual(["new", "failed", "edited"]);
  const snapshot = { ratio: "9:16", shots: approved, assetRevisions: [] } as const;
  // The cast lets the fixture hold nothing but the snapshot.
  const quickProduction = { snapshot } as never;
  // With the approved shots as the measure, "edited" drops out: its approved prompt is the one
  // that its video was made from.
  expect(shotsToGenerate({ ...project, quickProduction }, true)).toEqual([approved[0], approved[1]]);
});

test("the source of a text is the same for the host's record and the draft that it was saved from", () => {
  // No project here has the shot "gone", so its place in the episode's source is written as null
  // on both sides.
  const episode = { id: "episode-1", title: "", durationMs: 0, shotIds: ["a", "gone"] };
  const stored = { brief: "雨夜", episodes: [episode], shots: [shotOf("a", { channel: "cinematic" })] };
  // Differs from the stored project only in outer white space, a blank subtitle, spelled-out or
  // absent defaults, and attempt ids, which the source leaves out.
  const draft = {
    brief: "雨夜 ",
    ratio: "9:16" as const,
    episodes: [episode],
    shots: [{ subtitle: " ", ...shotOf("a", { prompt: " a\n", mode: undefined, generationAttemptIds: ["x"] }) }],
  };
  for (const target of [{ episodeId: "episode-1" }, { episodeId: "episode-1", shotId: "a" }]) {
    expect(authoringSource(draft, target)).toBe(authoringSource(stored, target));
    // The channel is missing too, but the draft above shows that this alone changes nothing, so
    // the new prompt makes the difference.
    const edited = { ...stored, shots: [shotOf("a", { prompt: "b" })] };
    expect(authoringSource(edited, target)).not.toBe(authoringSource(stored, target));
  }
});
