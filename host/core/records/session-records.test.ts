/*
 * Checks the session record helpers together: runtime summaries, untouched drafts, step merging,
 * the prompt and time of list rows, and titles. Small factories build a valid session or message,
 * and each case changes only what it is about. Queue snapshots and some list entries are partial
 * objects behind casts, which holds as long as the tested code reads no other members. The tests
 * on times run on a fake clock.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { buildRecentSessionSummary, latestSessionPrompt, normalizeRecentSessionUpdatedAt } from "./recent-session.ts";
import { mergeRuntimeStepForEvent } from "./runtime-step-merge.ts";
import { createRuntimeSummary, lifecycleFromRuntime, runtimePhaseLabel } from "./runtime-summary.ts";
import { buildDraftSession, buildEmptyInitialSession, isLegacyPlaceholderSession } from "./session-builders.ts";
import { createMessage, deriveSessionTitle, resolveSessionTitle } from "./session-message.ts";

/**
 * The changes are spread last and so win over the base. The base id "draft-1" has one of the
 * placeholder prefixes, so a case that needs an ordinary session must pass an id of its own.
 */
const session = (changes: Partial<Session> = {}): Session => ({
  ...buildEmptyInitialSession({
    id: "draft-1",
    projectName: "Site",
    workspacePath: "",
    runtimeSummary: createRuntimeSummary("draft"),
  }),
  ...changes,
});
/**
 * Replaces the generated id and time label by fixed ones, so that cases can link queue items to
 * messages by id and choose which messages carry a date.
 */
const said = (id: string, content: string, timestampLabel = ""): SessionMessage => ({
  ...createMessage("user", "You", content),
  id,
  timestampLabel,
});
/**
 * One empty object will do, because the placeholder check reads only the length of the list.
 */
const checkpoints = [{}] as Session["checkpoints"];

describe("runtime summary", () => {
  it("takes a blocking reason of null as an answer, but no other null", () => {
    // Both members are null here, yet only the blocking reason may stay null; the phase has to
    // fall back to "Failed".
    const summary = createRuntimeSummary("failed", { blockingReason: null, currentPhase: null });
    expect(summary).toMatchObject({ blockingReason: null, currentPhase: "Failed", verificationStatus: "failed" });
    expect(createRuntimeSummary("failed").blockingReason).toBe("The latest runtime action failed.");
  });

  it("maps states to phases and lifecycles", () => {
    // "constructor" exists on every plain object's prototype, so it would slip through a check
    // that looks beyond own keys.
    expect(["planning", "constructor", ""].map(runtimePhaseLabel)).toEqual(["Planning", "Draft", "Draft"]);
    expect((["executing", "failed"] as const).map(lifecycleFromRuntime)).toEqual(["active", "failed"]);
    // The cast gets an unknown state past the type checker, as a stored value could at run time.
    expect(() => createRuntimeSummary("paused" as "draft")).toThrow("paused");
  });
});

describe("untouched drafts", () => {
  const starterMessage = createMessage("assistant", "Thread ready", "");
  // The session stands in for the input here: the builder reads its id, path and runtime summary
  // and ignores the other members. Only the project name has to be added.
  const draft = buildDraftSession({ ...session(), projectName: "Site", starterMessage });

  // Each case but the first spoils the same valid draft in one way, so a wrong answer points at
  // the one condition that was missed.
  it.each<[string, Session, boolean]>([
    ["a new draft", draft, true],
    ["a paused one", { ...draft, lifecycleState: "paused" }, false],
    ["one with a prompt", { ...draft, messages: [said("m1", "Hi")] }, false],
    [
      "one with an older timeline",
      { ...draft, timeline: { entries: [{}] as Session["taskTimeline"] & object } },
      false,
    ],
    ["one that holds a video", { ...draft, videoCorvantaContext: {} }, false],
  ])("knows %s", (_, value, reusable) => {
    expect(isReusableWorkspaceDraft(value)).toBe(reusable);
  });

  // The starter session is given a failed runtime summary to show that its id decides. The last
  // case is just as unused as the draft, but its id has no placeholder prefix.
  it.each<[string, Session, boolean]>([
    [
      "the old starter session",
      session({ id: "session-v1-shell", runtimeSummary: createRuntimeSummary("failed") }),
      true,
    ],
    ["an untouched draft", draft, true],
    ["a draft with a checkpoint", { ...draft, checkpoints }, false],
    ["a session with an id of its own", session({ id: "session-2" }), false],
  ])("takes %s for a placeholder or not", (_, value, placeholder) => {
    expect(isLegacyPlaceholderSession(value)).toBe(placeholder);
  });
});

describe("mergeRuntimeStepForEvent", () => {
  // The ids in commandExecutionIds tie a step to a command; a step without them belongs to none.
  const step = (id: string, status: "active" | "done", commandExecutionIds?: string[]) =>
    ({ id, title: "", detail: "", timestampLabel: "", kind: "command", status, commandExecutionIds }) as const;

  it("drops the step's older self and the command's other active steps", () => {
    // Each step stands for one case: "a" is an active step of the same command, "b" a finished
    // one, "c" is active for another command, and "d" is the older self of the step that arrives.
    const earlier = [
      step("a", "active", ["e1"]),
      step("b", "done", ["e1"]),
      step("c", "active", ["e2"]),
      step("d", "done"),
    ];
    const left = (status: "active" | "done") => mergeRuntimeStepForEvent(earlier, step("d", status), status, "e1");
    // An active "d" pushes out its older self and "a". Once "d" is done, only its older self goes,
    // so "a" stays in the next check.
    expect(left("active").map(({ id }) => id)).toEqual(["b", "c"]);
    expect(left("done").map(({ id }) => id)).toEqual(["a", "b", "c"]);
  });
});

describe("latestSessionPrompt", () => {
  type Item = [enqueueSequence: number, status: string, turnMessageId?: string];
  // Each prompt carries its sequence number, so the expected text shows which item was picked. A
  // missing turnMessageId becomes null, which matches no message.
  const queueOf = (items: Item[]) =>
    ({
      items: items.map(([enqueueSequence, status, turnMessageId = null]) => ({
        enqueueSequence,
        status,
        turnMessageId,
        displayPrompt: `queued ${enqueueSequence}`,
      })),
    }) as unknown as SessionQueueSnapshot;
  const spoken = [said("m1", "spoken")];

  // The cases cover both ways in which a queued prompt can win: it was queued after the recorded
  // one, or it is active and has no message yet. The last case has neither, since a completed item
  // that matches no message doesn't count as waiting.
  it.each<[string, SessionMessage[], Item[], string]>([
    ["nothing", [], [], ""],
    ["the transcript alone", spoken, [], "spoken"],
    ["a first prompt that still waits", [], [[1, "queued"]], "queued 1"],
    [
      "a newer prompt that waits",
      spoken,
      [
        [1, "completed", "m1"],
        [2, "queued"],
      ],
      "queued 2",
    ],
    ["a prompt that reached the transcript", spoken, [[1, "running", "m1"]], "spoken"],
    ["a running prompt that has yet to reach it", spoken, [[1, "running", "m2"]], "queued 1"],
    [
      "a newer prompt that was cancelled",
      spoken,
      [
        [1, "completed", "m1"],
        [2, "cancelled"],
        [3, "hidden"],
      ],
      "spoken",
    ],
    ["an ended prompt without a record of the transcript", spoken, [[2, "completed", "m9"]], "spoken"],
  ])("reads %s", (_, messages, items, prompt) => {
    expect(latestSessionPrompt({ messages }, queueOf(items))).toBe(prompt);
  });
});

describe("recent sessions", () => {
  // Months count from zero, so this is noon on 6 May in local time. "Just now" without a session
  // must give exactly this moment.
  beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 4, 6, 12, 0, 0) }));
  afterEach(() => void vi.useRealTimers());
  // Expected times go through the local Date constructor as well, so the cases don't depend on the
  // time zone of the machine.
  const local = (...parts: [number, number, number, number, number]) => new Date(...parts).toISOString();
  // The newest message has only a clock time, so the search must go on to the dated one before it.
  const dated = { messages: [said("m1", "", "2026-05-01 08:30:00"), said("m2", "", "12:15")] };

  it.each<[string, string, { messages: SessionMessage[] } | undefined, string]>([
    ["a clock time", "9:05", undefined, local(2026, 4, 6, 9, 5)],
    ["a clock time beyond midnight", "24:10", undefined, local(2026, 4, 7, 0, 10)],
    ["words", "Just now", undefined, local(2026, 4, 6, 12, 0)],
    ["words beside a dated message", "Just now", dated, local(2026, 4, 1, 8, 30)],
    ["a date, also beside a newer message", "2026-04-01T00:00:00.000Z", dated, "2026-04-01T00:00:00.000Z"],
  ])("reads %s", (_, updatedAt, thread, time) => {
    expect(normalizeRecentSessionUpdatedAt(updatedAt, thread)).toBe(time);
  });

  it("names the workspace of the session, else the project", () => {
    // The same helper serves both checks, so only the session's path and the active project differ
    // between them.
    const row = (workspacePath: string, activeProject: { name: string; path: string }) =>
      buildRecentSessionSummary({ session: session({ workspacePath }), updatedAt: "", activeProject });
    const nowhere = { name: "", path: "" };
    expect(row("", nowhere)).toMatchObject({ workspaceName: "No workspace", workspacePath: "", isRunning: false });
    // The trailing slash must not leave an empty name, and the session's own path must win over
    // the active project's.
    expect(row("/projects/site/", { name: "Other", path: "/other" })).toMatchObject({ workspaceName: "site" });
  });
});

describe("titles and prompts", () => {
  it("derives a title from the first line and keeps the user's own name", () => {
    // The leading line break is skipped, the run of spaces becomes one, and the second line is
    // dropped.
    expect(deriveSessionTitle("\n  做一个   登录页\n细节……", "Old")).toBe("做一个 登录页");
    expect(deriveSessionTitle('总结 @"/home/li/季度 报告/notes.md" 的要点', "Old")).toBe("总结 notes.md 的要点");
    expect(deriveSessionTitle("  ", "Old")).toBe("Old");
    // The emoji takes two UTF-16 units, so the text has 121 against a cap of 120. The cut must
    // drop the whole emoji rather than keep half of it, which leaves 119 letters.
    expect(deriveSessionTitle(`${"a".repeat(119)}😀`, "Old")).toBe("a".repeat(119));
    expect(resolveSessionTitle({ title: "Old", customTitle: " Mine " }, "New")).toBe("Mine");
  });
});
