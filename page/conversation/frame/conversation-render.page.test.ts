/*
 * Runs the conversation on a real page with its stylesheet and checks what a reader would see as
 * threads change. The tests build a thread with the fixture, or alter the shared state and draw,
 * then compare visible texts in document order. Where the page paces text, scrolls or waits, they
 * poll for the outcome. Several keep hold of elements across draws, because open rows, focus,
 * selection and scroll position survive only if the DOM is patched and not rebuilt.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { MODEL_RETRY_STEP } from "../../../shared/session/progress/runtime-step.ts";
import { MAX_TEXT_LENGTH } from "../../../shared/session/progress/task-timeline.ts";
import "../../styles/page.css";
import { moment, queue, sessionId, submission, summary, turnMessageId } from "../../runtime/session-records.fixture.ts";
import { answer, toolEntry } from "../../runtime/timeline/timeline-records.fixture.ts";
import {
  action,
  approvalBlock,
  approvalRequest,
  artifact,
  message,
  run,
  step,
} from "../../runtime/turn/turn-records.fixture.ts";
import { el } from "../../shell/elements.ts";
import { lifecycle, storedSession } from "../../shell/fake-bridge.fixture.ts";
import { state } from "../../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../../shell/stores.ts";
import {
  draw,
  find,
  finishedTurns,
  openConversation,
  prompt,
  readEntry,
  reportTurn,
  showThread,
  textsOf,
} from "../conversation.fixture.ts";
import { patchElapsedClock, patchTaskTimelineAssistantText } from "../turn/patches.ts";
import { operationBelongsToTurn } from "../turn/viewed-turns.ts";
import { distanceToEnd } from "./scroll-follower.ts";
import { TURNS_AT_A_TIME } from "./turn-window.ts";

// State and stores are shared by the whole module, so each test starts from a newly opened
// conversation and a body without leftover classes.
beforeEach(() => {
  openConversation();
  document.body.className = "";
});

/**
 * Matches row labels, messages and the thinking state together. The texts come back in document
 * order, so one comparison checks both content and sequence.
 */
const feed = ".thread-tool-label, .turn-feed > .message, .thread-thinking-state";

test("a pasted log shows its beginning, and all of it on request", async () => {
  const log = Array.from({ length: 100 }, (_, line) => `line ${line}`).join("\n");
  showThread({ messages: [prompt(turnMessageId, log)] });
  // Lines are counted in the text that is actually in the bubble: 12 of the 100 while folded.
  const shownLines = () => find(".message.user .typed-text").textContent?.split("\n").length;
  expect(shownLines()).toBe(12);
  await userEvent.click(find("[data-prompt-toggle]"));
  expect(shownLines()).toBe(100);
  // The click left the focus on the toggle, so Enter works only if the redraw kept that focus.
  await userEvent.keyboard("{Enter}");
  expect(shownLines()).toBe(12);
});

test("a failed turn stays one when the thread has forgotten its steps", () => {
  // There is neither a timeline nor a step here; the recorded end is what makes the turn a failed
  // one.
  showThread({
    turnEnds: { [turnMessageId]: "failed" },
    messages: [
      prompt(),
      message("reply", 4, { blocks: [{ kind: "failure", code: "refused", reason: "400 Bad Request" }] }),
    ],
  });
  expect(textsOf(".turn-work-word")).toEqual(["执行失败"]);
  expect(textsOf(".block-failure")).toEqual([expect.stringMatching(/^模型服务拒绝了请求，请.*400 Bad Request$/s)]);
});

test("what the host told the model of its mistake is neither the user's text nor copied as such", () => {
  const reason = "Provider tool call rejected: Provide a non-empty path for write_file.";
  const reply = message("reply", 4, { blocks: [{ kind: "failure", code: "calls_rejected", reason }] });
  // The reply's content carries the host's own wording. The copy button must offer the explanation
  // built from the failure block instead.
  showThread({
    messages: [prompt(), { ...reply, content: `Provider tool call rejected after correction.\n${reason}` }],
  });
  expect(find(".block-failure details").hasAttribute("open")).toBe(false);
  expect(find(".message-copy").dataset.copyText).toMatch(/^模型想做的操作两次都不能执行/);
});

test("a turn whose model can't be reached says that it will be asked again", () => {
  reportTurn(null);
  // The retry is recognised by the step's id, which joins the constant to the turn's id; with an
  // unrelated id the step would not say it.
  const waiting = step(1, { id: MODEL_RETRY_STEP + turnMessageId, kind: "runtime", status: "pending" });
  showThread({ messages: [prompt()], runtimeSteps: [waiting] });
  // The status line speaks of the retry while the thinking state is absent, so the turn doesn't
  // claim to think while it waits.
  expect([textsOf(".turn-work-word"), textsOf(".thread-thinking-state")]).toEqual([
    [expect.stringContaining("重试")],
    [],
  ]);
});

test("an approval that a row of its turn tells of isn't told again by the reply", () => {
  // The block and the timeline entry below share one approval id, which is how the page can tell
  // that they speak of the same approval.
  const block = { ...approvalBlock("approved"), approvalId: "approval-1", contentReview: true as const };
  const messages = [prompt(), message("reply", 4, { blocks: [block] })];
  const approvalRef = { approvalId: "approval-1", approvalKind: "image_gen" } as const;
  showThread({ messages });
  // Without a row the reply shows its callout; once the row exists, the callout is gone. Checking
  // both keeps the test from passing just because the block is never drawn.
  expect(textsOf(".block-callout")).toHaveLength(1);
  showThread({ messages, taskTimeline: [readEntry(1, { kind: "approval", status: "approved", approvalRef })] });
  expect(textsOf(".block-callout")).toHaveLength(0);
});

test("an approval that was asked for anew has no row of its own", () => {
  // The cancelled entry has the general kind "approval" and gets no row, while the ordinary read
  // beside it still does.
  const stale = { approvalId: "approval-1", approvalKind: "approval" };
  const taskTimeline = [readEntry(1, { kind: "approval", status: "cancelled", approvalRef: stale }), readEntry(2)];
  showThread({ messages: [prompt()], taskTimeline });
  expect(textsOf(".thread-tool-call")).toEqual([expect.stringContaining("notes-2.md")]);
});

test("a turn thinks, reads, streams its answer and ends folded with one footer", async () => {
  reportTurn(null);
  showThread({ messages: [prompt()] });
  expect(textsOf(`.turn-work-word, ${feed}`)).toEqual(["正在工作", "正在思考"]);

  state.taskTimeline = [readEntry(1, { status: "running" })];
  draw();
  expect(textsOf(feed)).toEqual(["正在读取 notes-1.md"]);
  // Kept to the end of the test, where it must still be in the document after streaming,
  // completion and folding.
  const row = find(".thread-tool-call");

  // A text patch returns false while the page has no segment for that entry. After a draw has made
  // one, the same kind of patch succeeds without a further draw.
  expect(patchTaskTimelineAssistantText("assistant:2", "They", "streaming")).toBe(false);
  state.taskTimeline = [readEntry(1), answer(2, "They", { status: "streaming" })];
  draw();
  expect(patchTaskTimelineAssistantText("assistant:2", "They are", "streaming")).toBe(true);
  // Streamed text is shown at a pace and not at once, so the longer text is awaited.
  await expect.poll(() => textsOf(feed)).toEqual(["已读取 notes-1.md", "They are"]);

  state.taskTimeline = [readEntry(1), answer(2, "They are short.", { messageId: "reply" })];
  // Position is measured before the turn ends, to be compared once the footer is there and the
  // rows are folded.
  const segment = find(".task-assistant-segment");
  const { top } = segment.getBoundingClientRect();
  const read = { kind: "file", path: "/notes-1.md", label: "Actually read", added: null, removed: null } as const;
  const blocks = [{ kind: "markdown", text: "They are short." } as const, read];
  state.session = storedSession(sessionId, {
    messages: [prompt(), message("reply", 4, { content: "They are short.", blocks })],
  });
  // The end of the operation, the reported end of the turn and the final reply are all in place
  // before one draw, so the page sees them together.
  state.operationTurnMessageId = null;
  reportTurn("completed");
  draw();
  // Right after that draw the turn is still finishing its reply and has no actions. The completed
  // word and the footer's time come a little later.
  expect(textsOf(".turn-work-word, .message-actions")).toEqual(["正在整理回复"]);
  await expect
    .poll(() => textsOf(".turn-work-word, .message-action-time"))
    .toEqual(["已工作", expect.stringMatching(/^\d\d:\d\d$/)]);

  // With zero decimals the two positions may differ by less than half a pixel, so folding the rows
  // above must not make the answer jump.
  expect(segment.getBoundingClientRect().top).toBeCloseTo(top, 0);

  find(".turn-work-toggle").click();
  // The second text is the whole message: the answer, then the heading and the path of the file
  // that was read. The artifact's own label doesn't appear.
  expect(textsOf(feed)).toEqual(["已读取 notes-1.md", "They are short.读过的文件（1）/notes-1.md"]);
  // The elements caught while the turn ran are still the ones on screen, so completion and folding
  // changed them in place.
  expect([row.isConnected, segment.isConnected]).toEqual([true, true]);
});

test("a finished turn's clock stands still while its thread is compacted", () => {
  const { messages, taskTimeline } = finishedTurns(1);
  // The turn's recorded time is 9 seconds, while the running operation began a minute ago. The
  // label must show the former.
  showThread({ messages, taskTimeline, turnElapsedMs: { "turn-1": 9_000 } });
  Object.assign(state, { submitting: true, operationStartedAt: Date.now() - 60_000 });
  // The shared state is put back even if an expectation throws, so later tests don't begin in the
  // middle of an operation.
  onTestFinished(() => void Object.assign(state, { submitting: false, operationStartedAt: null }));
  reportTurn("completed", "turn-1");
  draw();
  expect(textsOf(".turn-work-label")).toEqual([expect.stringMatching(/^已工作.*09秒$/)]);
});

test("an open row, the focus and a selection outlast a refreshed thread", () => {
  showThread(finishedTurns(2));
  find(".turn-work-toggle").click();
  const toggle = find("[data-task-timeline-toggle]");
  toggle.focus();
  toggle.click();
  getSelection()?.selectAllChildren(find(".task-assistant-segment"));
  const changes = new MutationObserver(() => {});
  // The first turn is observed with everything under it, after the row has been opened and the
  // text selected, so those changes aren't recorded.
  changes.observe(find(".conversation-turn"), { subtree: true, childList: true, attributes: true });

  showThread(finishedTurns(3));
  // takeRecords returns the pending records synchronously. An empty list means that adding a third
  // turn wrote nothing into the first, not even an attribute with the same value.
  expect(changes.takeRecords()).toEqual([]);
  expect(textsOf(".tool-detail-text")).toEqual(["Three lines"]);
  expect(document.activeElement).toBe(toggle);
  expect(String(getSelection())).toContain("(turn-1)");
});

test("a prompt keeps its elements when the host gives it and its thread their ids", () => {
  // At first neither the thread nor the prompt has its final id; the host's versions of both
  // arrive in the next step.
  state.session = storedSession("welcome");
  state.pendingUserMessage = prompt("optimistic");
  draw();
  const [turn, bubble] = [find(".conversation-turn"), find(".message.user")];
  showThread({ messages: [prompt()] });
  // Comparing the elements by identity shows that they were reused, and the following check shows
  // that the bubble took on the new id.
  expect([find(".conversation-turn") === turn, find(".message.user") === bubble]).toEqual([true, true]);
  expect(bubble.dataset.messageId).toBe(turnMessageId);
});

test("a steering prompt cuts the run of rows and opens the next reasoning", () => {
  showThread({ messages: [prompt()], taskTimeline: [readEntry(1), readEntry(2), answer(3, "Done")] });
  // The prompt stands after entry 1 by sequence and at second 5 by time. Rows are placed around it
  // by the first, reasoning by the second.
  const steeringMessage = { turnMessageId, afterSequence: 1, submittedAt: moment(5) };
  state.submissionQueue = queue(
    1,
    submission({ status: "completed", displayPrompt: "Shorter", turnMessageId, steeringMessage }),
  );
  // Reasoning carries a start time and no sequence, so the second thought, which starts at the
  // same moment as the steering prompt, has to come after it.
  const thought = (text: string, second: number) =>
    ({ turnMessageId, phase: "reasoning", text, done: true, startedAt: Date.parse(moment(second)) }) as const;
  state.streamingAnswers = { first: thought("Before", 1), second: thought("After", 5) };
  draw();
  expect(textsOf(".thread-tool-label, .turn-feed .message-content")).toEqual([
    "Before",
    "已读取 notes-1.md",
    "Shorter",
    "After",
    "已读取 notes-2.md",
    "Done",
  ]);
});

// Each kind comes with the exact texts expected. An empty list means no card, and since the
// selector also covers rows, the thinking state and the actions, none of those may appear either.
test.each([
  ["command", []],
  ["wecom_authorization", ["需要企业微信授权查看选项"]],
  ["kb_write", ["Run npm test · 等待确认查看操作"]],
] as const)("a waiting approval of kind %s draws no row, and its card at most once", (kind, cards) => {
  reportTurn(null);
  const approvalRef = { approvalId: "approval-1", approvalKind: kind };
  showThread({
    messages: [prompt()],
    taskTimeline: [readEntry(1, { kind: "approval", status: "pending", approvalRef })],
  });
  state.pendingApproval = approvalRequest({ kind });
  draw();
  // The clock is patched after the draw and must find its row. The texts are read after that, so
  // the patch may not bring anything back.
  expect(patchElapsedClock(turnMessageId)).toBe(true);
  expect(textsOf(".thread-approval, .thread-tool-call, .thread-thinking-state, .message-actions")).toEqual(cards);
});

test("a turn about a review that still waits is over", () => {
  showThread({ ...finishedTurns(2), runtimeSummary: summary("awaiting_approval") });
  const { submissionId } = submission();
  // The review names turn-1, although turn-2 is the latest. The first turn therefore waits for
  // confirmation, while the second reads as completed despite its paused submission.
  state.pendingApproval = approvalRequest({ kind: "content_review", turnMessageId: "turn-1", submissionId });
  state.submissionQueue = queue(1, submission({ status: "paused", turnMessageId: "turn-2" }));
  draw();
  expect(textsOf(".turn-work-word")).toEqual(["等待确认", "已工作"]);
  expect(operationBelongsToTurn("turn-2")).toBe(false);
});

test("an approval of no turn opens with its thread, and a row brings its closed card back", async () => {
  const pendingApproval = approvalRequest({ kind: "kb_write", title: "整理资料并入库", turnMessageId: null });
  // The approval names no turn and the thread has no messages, so the card can't depend on a turn
  // being drawn.
  sessionRuntimeProjectionStore.applySessionProjection(lifecycle(sessionId, 1000, { pendingApproval }));
  showThread({ messages: [] });
  expect(textsOf(".thread-approval")).toEqual(["整理资料并入库 · 等待确认查看操作"]);
  // The dialog opens some time after the row is drawn, so its flag is awaited.
  await eventually(() => expect(state.approvalModalOpen).toBe(true));
});

test("a turn that a restart cut off stands still, also once another one follows", () => {
  // Both records still claim to be running, as they would if nothing had closed them. The turn's
  // own end has to outweigh them.
  const cutOff = { taskTimeline: [readEntry(1, { status: "running" })], runtimeSteps: [step(1, { status: "active" })] };
  reportTurn("paused");
  showThread({ messages: [prompt()], ...cutOff });
  expect(textsOf(".turn-work-word")).toEqual(["已暂停"]);
  // Asking for the animations of the whole subtree catches spinners and flipping digits alike;
  // none may run in a paused turn.
  expect(el.messageStream.getAnimations({ subtree: true })).toEqual([]);

  // Only the latest turn's end comes from the projection. Once another turn is the latest, the
  // earlier one is judged by turnEnds, which says failed here.
  reportTurn(null, "next");
  showThread({ messages: [prompt(), prompt("next")], turnEnds: { [turnMessageId]: "failed" }, ...cutOff });
  expect(textsOf(".turn-work-word")).toEqual(["执行失败", "正在工作"]);
});

test("the cards of a finished turn stay while the next one is sent; read and missing files get none", () => {
  // Two of the four qualify: a file that was only read and one that no longer exists are left out.
  // The page is listed before the text file although it comes second here.
  const artifacts = [
    artifact("/a.md"),
    artifact("/b.html"),
    artifact("/c.md", { kind: "read" }),
    artifact("/d.md", { exists: false }),
  ];
  showThread({ messages: [prompt()], toolActionResults: [action({ actionKind: "write", artifacts })] });
  // This is the state while the next prompt is being sent: it is pending, and the operation
  // already belongs to its turn and not to the one with the cards.
  Object.assign(state, { submitting: true, pendingUserMessage: prompt("next"), operationTurnMessageId: "next" });
  draw();
  expect(textsOf(".artifact-result-link")).toEqual(["b.html", "a.md"]);
});

test("a turn whose actions the thread holds no more gets its files and its output from the log", async () => {
  const earlier = run({ stdout: "14 passed", artifacts: [artifact("/a.md")] });
  const readRuns = vi.fn(async () => [earlier]);
  openConversation({ readRuns });
  // The row points at the run through its operation id. That match brings the run's output into
  // the row's details.
  const toolRef = { actionKind: "shell", operationId: earlier.executionId, target: earlier.command };
  showThread({ messages: [prompt()], taskTimeline: [toolEntry({ toolRef })] });
  await expect.poll(() => textsOf(".artifact-result-link")).toEqual(["a.md"]);
  find("[data-task-timeline-toggle]").click();
  expect(textsOf(".tool-detail-output")).toEqual(["14 passed"]);
  // The log is asked for by session and turn, and the result supplies both the file cards and the
  // output.
  expect(readRuns).toHaveBeenLastCalledWith({ sessionId, turnMessageIds: [turnMessageId] });
});

test("a finished turn shows its files although one of its rows was left running", () => {
  const toolActionResults = [action({ actionKind: "write", artifacts: [artifact("/deck.html")] })];
  // The row never reached an end. While the turn is in work no files show; once it is reported
  // completed they do, though the row still says running.
  const taskTimeline = [readEntry(1, { status: "running" })];
  reportTurn(null);
  showThread({ messages: [prompt()], toolActionResults, taskTimeline });
  expect(textsOf(".artifact-result-link")).toEqual([]);
  reportTurn("completed");
  draw();
  expect(textsOf(".artifact-result-link")).toEqual(["deck.html"]);
});

test("a failed turn says what it kept, and its details stay open", async () => {
  const failed = run({ status: "failed", exitCode: 1, stderr: "2 failed", artifacts: [artifact("/a.md")] });
  showThread({ messages: [prompt()], executionHistory: [failed] });
  // The file count in the heading and the lines below the error come from the same run, which kept
  // one artifact although it failed.
  expect(textsOf(".thread-failure-status, .thread-failure-summary pre")).toEqual([
    "未完成，保留 1 个文件",
    "2 failed\n\n文件数: 1\n总耗时: 9s",
  ]);
  find(".thread-failure-summary summary").click();
  // The browser reports the toggling of a details element asynchronously. Drawing before the state
  // has noted it would test nothing about staying open.
  await vi.waitUntil(() => state.expandedThreadEvidenceIds.size === 1);
  draw();
  expect(find<HTMLDetailsElement>(".thread-failure-summary details").open).toBe(true);
});

test("an answer that arrives whole is followed to its end, unless the user has scrolled up", async () => {
  // Two hundred paragraphs make an answer many screens high, so following it to the end is a long
  // way.
  const said = (turns: number) => showThread(finishedTurns(turns, "Another line.\n\n".repeat(200)));
  const body = el.conversationBody;
  said(1);
  await expect.poll(() => distanceToEnd(body)).toBeLessThan(2);
  said(2);
  // Just after the draw the view is still more than four screens from the end, so it travels there
  // and doesn't jump. The poll then waits for the arrival.
  expect(distanceToEnd(body)).toBeGreaterThan(4 * body.clientHeight);
  await expect.poll(() => distanceToEnd(body)).toBeLessThan(2);

  // The pointer event comes before the scroll, so that the change of position counts as the user's
  // and not as the page's own.
  body.dispatchEvent(new PointerEvent("pointerdown"));
  body.scrollTop -= 100;
  await expect.poll(() => find(".scroll-to-latest").checkVisibility()).toBe(true);
  const place = body.scrollTop;
  said(3);
  // Nothing is expected to happen, so there is nothing to poll for; the pause gives an unwanted
  // scroll time to show.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(body.scrollTop).toBe(place);
});

test("a long thread opens at its end, and grows upwards without moving what is in view", async () => {
  // Five turns more than one window holds: the draw shows the latest window, and scrolling to the
  // top brings in the remaining five.
  showThread(finishedTurns(TURNS_AT_A_TIME + 5));
  const body = el.conversationBody;
  expect(el.messageStream.childElementCount).toBe(TURNS_AT_A_TIME);
  await expect.poll(() => distanceToEnd(body)).toBeLessThan(2);

  // This is the oldest turn drawn so far. Its distance from the top of the window is the measure
  // while older turns are inserted above it.
  const first = find(".conversation-turn");
  body.dispatchEvent(new PointerEvent("pointerdown"));
  body.scrollTop = 0;
  const { top } = first.getBoundingClientRect();
  await expect.poll(() => el.messageStream.childElementCount).toBe(TURNS_AT_A_TIME + 5);
  // The position is compared after a pause, so a late correction that moves the view would be
  // noticed too; less than two pixels of drift is allowed.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(Math.abs(first.getBoundingClientRect().top - top)).toBeLessThan(2);
});

test("an answer that is longer than the timeline holds is shown to its end", () => {
  // Each "word " is five characters, so the repeated part fills the timeline's limit and the
  // closing words lie beyond it.
  const content = `${"word ".repeat(MAX_TEXT_LENGTH / 5)}The end.`;
  showThread({ messages: [prompt(), message("reply", 2, { content })] });
  // The timeline's copy is cut at the limit and points at the reply by its id, so the ending can
  // come only from the message.
  state.taskTimeline = [answer(1, content.slice(0, MAX_TEXT_LENGTH), { messageId: "reply" })];
  draw();
  // The closing sentence has eight characters, so the comparison covers exactly the part that the
  // timeline lacks.
  expect(find(".message.assistant").textContent?.slice(-8)).toBe("The end.");
});
