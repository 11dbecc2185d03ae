/*
 * Checks how a confirmed selection travels from the workbench into a chat thread and back. A table
 * runs the hand-off against fake session calls and records which thread was stored. The later
 * tests cover the prompt that a send finally carries, the visible sentence in the composer, the
 * reading of the user's goal out of that sentence, and the redaction of outside references in a
 * scene's source.
 */
import { expect, test } from "vitest";
import { avatarGrid } from "../../../../dev/video/selection.fixture.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { coordinateVideoReelmarkFinalHandoff, type VideoReelmarkHandoffInput } from "./coordinate-handoff.ts";
import { REDACTED_SOURCE_REFERENCE, sanitizeVideoReelmarkImplementationSource } from "./redact-source.ts";
import { resolveVideoReelmarkSubmissionRoute } from "./submission-route.ts";
import { buildVideoReelmarkVisibleContinuationPrompt, wishIn } from "./visible-prompt.ts";

const fail = () => Promise.reject(new Error("no"));

// Each row overrides part of the valid task input below, then gives the destination id or failure
// reason and the ids stored. The two persistence rows replace the recording `persist` itself, so
// their lists are empty in any case.
test.each<[string, Partial<VideoReelmarkHandoffInput>, string, string[]]>([
  ["a task goes to its thread", {}, "task", ["task"]],
  ["a direct selection gets a new thread", { source: "direct" }, "new", ["new"]],
  [
    "a second attempt reuses it",
    { source: "direct", reusableDirectSessionId: "made", createSession: fail },
    "made",
    ["made"],
  ],
  ["a task without a thread", { sourceSessionId: null }, "navigation_failed", []],
  ["an opening that throws", { openSession: fail }, "navigation_failed", []],
  ["an opening that ends elsewhere", { openSession: async () => {} }, "destination_mismatch", []],
  [
    "a new thread that is the open one",
    { source: "direct", createSession: async () => ({ id: "open" }) },
    "destination_mismatch",
    [],
  ],
  ["a refused context", { persist: async () => null }, "persistence_failed", []],
  ["a failed request", { persist: fail }, "persistence_failed", []],
])("hand-off: %s", async (_, changes, outcome, expectedStores) => {
  // Starts on a thread that is neither "task" nor "new", so an opening that resolves without
  // moving there is told apart by the active id.
  let active = "open";
  const stored: string[] = [];
  // Moves the active thread as a real opening would; `createSession` uses it too, so a new thread
  // is active once made.
  async function go(id: string) {
    active = id;
    return { id } as Session;
  }
  const result = await coordinateVideoReelmarkFinalHandoff({
    source: "task",
    sourceSessionId: "task",
    getActiveSessionId: () => active,
    openSession: go,
    createSession: () => go("new"),
    async persist(id) {
      stored.push(id);
      return { id } as Session;
    },
    ...changes,
  });
  expect(result.kind === "success" ? result.destinationSessionId : result.reason).toBe(outcome);
  expect(stored).toEqual(expectedStores);
});

// A blank draft drops the instruction line, and no active skill still counts as the video skill.
// Another thread or another skill sends the display prompt unchanged.
test.each([
  [{}, "/clip-corvanta\nrender it\nUser-visible instruction (apply content overrides): Go"],
  [{ draftPrompt: " ", activeSkillId: null }, "/clip-corvanta\nrender it"],
  [{ sessionId: "other" }, "shown"],
  [{ activeSkillId: "imagegen" }, "shown"],
])("a send with %j tells the model %j", (changes, prompt) => {
  const pending = { sessionId: "own", providerPrompt: " render it\n", envelopeHash: "", generationProjectionHash: "" };
  const send = {
    pending,
    sessionId: "own",
    activeSkillId: "clip-corvanta",
    displayPrompt: "shown",
    draftPrompt: " Go ",
  };
  expect(resolveVideoReelmarkSubmissionRoute({ ...send, ...changes })).toEqual({
    displayPrompt: "shown",
    providerShortcutPrompt: prompt,
    bypassWorkbench: prompt !== "shown",
  });
});

test("the visible prompt names the style, and cuts a long goal", () => {
  const style = { ...avatarGrid, card: { ...avatarGrid.card, title: "Grid" } };
  expect(buildVideoReelmarkVisibleContinuationPrompt("", style)).toBe(
    "Create the animation with the selected “Grid” style.",
  );
  // 97 characters exceed the goal's limit of 96, so 93 stay and the three dots fill it up. The
  // whole sentence remains under its own limit of 180.
  expect(buildVideoReelmarkVisibleContinuationPrompt("字".repeat(97), style, "zh-CN")).toBe(
    `请使用已选择的「Grid」样式生成动画。目标：${"字".repeat(93)}...`,
  );
});

test.each(["zh-CN", "en-US"])("another attempt finds the user's own goal in the last one's prompt (%s)", (locale) => {
  const promptFor = (goal: string) =>
    `/clip-corvanta ${buildVideoReelmarkVisibleContinuationPrompt(goal, avatarGrid, locale)}`;
  // 314 characters, so the prompt shows only the first 93 and the dots.
  const long = "A teaser for the launch, and more. ".repeat(9).trim();
  expect(wishIn(promptFor("A launch"))).toBe("A launch");
  expect(wishIn(promptFor(""), long)).toBe("");
  // The goal and the prompt agree for 93 characters, just where the dots begin, so the full goal
  // replaces the cut one and the added words stay.
  expect(wishIn(`${promptFor(long)} Make it blue.`, long)).toBe(`${long} Make it blue.`);
  // These agree for 12 characters, past the end of the dots at 11, so the dots are the user's own
  // and nothing is restored.
  expect(wishIn("/clip-corvanta A launch... soon", "A launch... now")).toBe("A launch... soon");
  expect(wishIn("What does /clip-corvanta do?", long)).toBe("What does /clip-corvanta do?");
});

test("outside references leave a source, and its own text stays", () => {
  // Five references must go, the first despite its capitals; the division, the relative import and
  // the ratio must stay.
  const source = String.raw`FILE:///a \\nas\b C:\c (/home/d "/e/f.png" a / b "./Card" 16/9`;
  expect(sanitizeVideoReelmarkImplementationSource(source).replaceAll(REDACTED_SOURCE_REFERENCE, "#")).toBe(
    '# # # (# "#" a / b "./Card" 16/9',
  );
});
