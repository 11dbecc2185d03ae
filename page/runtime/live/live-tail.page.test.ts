/*
 * Runs the live-tail builder on a small page state and reads title, percent, count and source back
 * from the DOM it returns. The variables below are set anew before each test, which then changes
 * them and builds again. Building also writes to the live-tail records in the state, so the order
 * of calls within a test matters: a later tail goes on from the percent and the wait that an
 * earlier one left.
 */
import { beforeEach, expect, test } from "vitest";
import { MODEL_RETRY_STEP, type TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import { websitePhases } from "../../../shared/website-cloner/website-phases.ts";
import { summary, taskChain } from "../session-records.fixture.ts";
import { createThreadLiveTail, type LiveTailPage } from "./live-tail.ts";
import { liveTailRecords } from "./live-tail-records.ts";
import { argumentStream } from "./source/argument-stream.fixture.ts";
import { SessionProcessVisualizationStore } from "./source/tool-argument-store.ts";

const sessionId = "session";
let state: LiveTailPage["state"];
let argumentStreams: SessionProcessVisualizationStore;
let activeTurns: string[];
let approvalTurn: string | null;
let seconds: number;
let build: ReturnType<typeof createThreadLiveTail>;

beforeEach(() => {
  const empty = { session: { id: sessionId }, runtimeSummary: null, runtimeSteps: [], taskChainBySession: {} };
  state = { ...liveTailRecords(), ...empty, streamingAnswers: {}, toolActionResults: [] };
  argumentStreams = new SessionProcessVisualizationStore();
  activeTurns = ["turn"];
  approvalTurn = null;
  seconds = 0;
  // The builder takes hold of this state object once, so a test must assign to its fields and not
  // replace it. The turns, the approval and the seconds are read through closures and may be
  // reassigned.
  build = createThreadLiveTail({
    state,
    argumentStreams,
    language: () => "en-US",
    operationBelongsToTurn: (turn) => activeTurns.includes(turn),
    unresolvedApprovalForTurn: (turn) => turn === approvalTurn,
    now: () => 1_767_225_600_000 + seconds * 1000,
  });
});

/**
 * A part that isn't drawn comes out as undefined, while the count is "" when there is none,
 * because its span is always there. Without a tail the result is null.
 */
const shown = (turn: string | null = "turn") => {
  const text = (part: string) => tail?.querySelector(`.thread-live-${part}`)?.textContent;
  const tail = build(turn);
  return tail && { title: text("title"), percent: text("percent"), count: text("count"), source: text("source-code") };
};
const step = (title: string, changes: Partial<TaskRuntimeStep> = {}): TaskRuntimeStep => ({
  id: title,
  title,
  detail: "",
  timestampLabel: "08:00",
  kind: "provider",
  status: "active",
  turnMessageId: "turn",
  ...changes,
});
const setPhase = (currentPhase: string) => {
  state.runtimeSummary = { ...summary("executing"), currentPhase };
};
const cloneChain = taskChain({ rootTurnMessageId: "turn", turnMessageIds: ["turn", "later"] });

test("a tail lasts as long as its turn, and on until its end is forgotten", () => {
  expect(shown()).toMatchObject({ title: "Thinking", percent: undefined });
  state.runtimeSteps = [step("Sprite 1/8")];
  expect(shown()?.percent).toBe("22%");
  state.runtimeSteps = [step("Sprite 7/8")];
  // 7/8 alone would put the bar higher, but it grows by at most 8 from the 22 that was remembered.
  expect(shown()?.percent).toBe("30%");
  activeTurns = [];
  expect(shown()).toBeNull();
  // Any noted time will do: the builder only asks whether there is one.
  state.liveTailCompletedAtByTurn.turn = 1;
  expect(shown()).toMatchObject({ title: "Completed", percent: "100%" });

  activeTurns = ["turn"];
  // The 100% of the finished tail was not remembered, so the bar goes on from 30 to 38. Had it
  // been, the bar could not have fallen back.
  expect(shown()?.percent).toBe("38%");
  expect(state.liveTailCompletedAtByTurn).toEqual({});
  expect(shown(null)).toBeNull();
});

test("the files of a project that is no website clone are named for what they are", () => {
  setPhase(websitePhases.filesWritten);
  const written = step("Game Live Demo 本地文件已写入（构建未验证）", {
    status: "done",
    detail: "项目尚不可视为可发布。",
  });
  state.runtimeSteps = [written];
  expect(shown()?.title).toBe("Generating project code");
  // Without a clone's chain the newest step's title stands in for the phase; with one, the phase
  // itself counts.
  state.taskChainBySession = { [sessionId]: cloneChain };
  expect(shown()?.title).toBe("Generating Website Cloner project");
});

test("a step that was left behind when the model answered tells nothing of the work", () => {
  state.runtimeSteps = [step("Provider responded", { status: "done" }), step("python3 report.py", { kind: "command" })];
  expect(shown()?.title).toBe("Thinking");
  // Steps are newest first, so this removes the model's answer and makes the command the latest
  // step again.
  state.runtimeSteps = state.runtimeSteps.slice(1);
  expect(shown()?.title).toBe("Running local command");
});

test("an answered question tells nothing of the work", () => {
  const asked = step("Install Python dependency: tabulate", { kind: "approval", status: "pending" });
  // The newest question is done, and a pending one below a newer approval step no longer counts as
  // unfinished.
  state.runtimeSteps = [{ ...asked, status: "done" }, asked, asked];
  expect(shown()?.title).toBe("Thinking");
});

test("a chain shows the work, the files and the approvals of all its turns", () => {
  state.taskChainBySession = { [sessionId]: { ...cloneChain, phase: "repair-2" } };
  // The file is written by the chain's second turn, yet it must appear in the tail of the first.
  for (const delta of argumentStream("write_file", { path: "a.ts", content: "let a;" }, { turnMessageId: "later" })) {
    argumentStreams.ingest(sessionId, delta);
  }
  expect(shown()).toEqual({ title: "Writing code files", percent: "94%", count: "", source: "let a;" });
  approvalTurn = "later";
  // The stream is still there, but a source is drawn only while the progress is active.
  expect(shown()).toMatchObject({ title: "Awaiting approval", source: undefined });
});

test("a count stays in sight until everything is done", () => {
  state.runtimeSteps = [step("Asking the model"), step("Sprite 3/8", { status: "done" })];
  expect(shown()).toMatchObject({ title: "Generating image", count: "Files 3/8" });
  // The newest count decides. As 8/8 is complete, no count is shown, and the older 3/8 below it is
  // not taken up instead.
  state.runtimeSteps = [
    step("Asking the model"),
    step("Sprite 8/8", { status: "done" }),
    step("Sprite 3/8", { status: "done" }),
  ];
  expect(shown()).toMatchObject({ title: "Thinking", count: "" });
});

test("the wait for the model is explained until its first words, once for each turn", () => {
  const detail = () => build("turn")?.querySelector(".thread-live-detail")?.textContent;
  const usual = detail();
  seconds = 8;
  expect(detail()).not.toBe(usual);
  // A pending retry suspends the explanation, though the wait has already lasted 8 seconds.
  state.runtimeSteps = [step("Retry", { id: `${MODEL_RETRY_STEP}turn`, status: "pending" })];
  expect(detail()).toBe(usual);
  state.runtimeSteps = [];
  // An answer that is done no longer changes the title or detail as arriving text would, but it
  // still proves that the first words came.
  state.streamingAnswers = { stream: { turnMessageId: "turn", phase: "answer", done: true } };
  expect(detail()).toBe(usual);
  state.streamingAnswers = {};
  // The mark set by that answer outlasts it, so these 60 seconds are not counted as a new wait.
  seconds = 60;
  expect(detail()).toBe(usual);
});

// Each command holds words or numbers that could pass for work, such as "pages", "build" or 3/8.
// They must be ignored, since the detail of a command or an approval only quotes its target.
test.each(["sleep 12; ls src/pages", "for n in 1 2; do echo npm run build; done", "echo 3/8 > sales.csv"])(
  "`%s` is a local command, and only while it runs",
  (detail) => {
    const run = { kind: "command" as const, detail, commandExecutionIds: ["run"] };
    const announced = step("Provider information tools requested", { detail: "run_command" });
    state.runtimeSteps = [
      step("Run command", run),
      step("Run command", { kind: "approval", status: "done", detail }),
      announced,
    ];
    // toEqual treats undefined as absent, so this also demands that there is no bar and no source.
    expect(shown()).toEqual({ title: "Running local command", count: "" });
    // The newer step shares the execution id "run", which ends the older active one. The
    // announcement stays "active" too, but a command newer than it rules it out.
    state.runtimeSteps = [step("Run command", { ...run, status: "done" }), ...state.runtimeSteps];
    expect(shown()).toEqual({ title: "Thinking", count: "" });
  },
);

test("the count that a command reports as its progress is shown", () => {
  const detail = "已扫描 3/8 份";
  state.runtimeSteps = [step("Scanning", { kind: "command", detail })];
  // The same text as a tool's progressDetail marks the step's detail as a report, so its 3/8 is
  // kept and counted.
  state.toolActionResults = [{ metadata: { progressDetail: detail } }];
  expect(shown()).toMatchObject({ count: "Files 3/8", percent: "42%" });
});

test("nobody is said to wait for the model while its text arrives", () => {
  state.streamingAnswers = { stream: { turnMessageId: "turn", phase: "answer", done: false } };
  // The whole text is compared, so count, detail and percent must all be empty or absent.
  expect(build("turn")?.textContent).toBe("Writing the answer");
});
