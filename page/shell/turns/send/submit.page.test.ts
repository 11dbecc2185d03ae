/*
 * Follows a prompt from handleSubmit to its end on a page whose bridge is faked: shown at once,
 * then accepted, queued, refused or failed. Most tests go through send, which holds the host's
 * answer back so that events, edits or a change of thread can come in between. The outcome is read
 * from the shared state, the composer and the rendered elements. Others cover drafts per thread,
 * pictures still being added, and prompts sent before their thread exists.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import type {
  PromptAttachmentSnapshot,
  SessionSubmissionSnapshot,
} from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import { approval } from "../../../approvals/approval.fixture.ts";
import { mergeComposerAttachments, receiveComposerAttachments } from "../../../composer/attachments/attachment-list.ts";
import { attachment, openComposer, skill } from "../../../composer/composer.fixture.ts";
import { getComposerText, setComposerText } from "../../../composer/editing/composer-text.ts";
import { prompt } from "../../../conversation/conversation.fixture.ts";
import { renderAssistantMessageArticle } from "../../../conversation/messages/message-article.ts";
import { event, execution, moment, queue, submission } from "../../../runtime/session-records.fixture.ts";
import { el } from "../../elements.ts";
import { bootstrapData, lifecycle, recentSession, storedSession } from "../../fake-bridge.fixture.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { enterWelcomeSurface } from "../../threads/new-thread.ts";
import { handleOpenSession } from "../../threads/open-thread.ts";
import { applySessionView } from "../../threads/session-view.ts";
import { handleRuntimeEvent } from "../event-intake.ts";
import { renderComposerLiveTail } from "../live-tail.ts";
import { handleSubmit } from "./submit.ts";

/** Sends a prompt whose answer the test gives. */
function send(prepare = () => {}) {
  // The answer stays open until accept or fail settles it, so a test decides what happens while
  // the request is under way.
  const answer = Promise.withResolvers<InferenceAcceptance>();
  const sessionId = openComposer({ enqueuePrompt: () => answer.promise });
  setComposerText("Run the tests");
  // Runs after the text is set and before the submit, for what the draft should hold besides its
  // text.
  prepare();
  const sent = handleSubmit();
  // The submission takes the session's id as its own, so queues of different revisions speak of
  // the same submission.
  const queueWith = (revision: number, changes: Partial<SessionSubmissionSnapshot> = {}) => ({
    ...queue(revision, submission({ sessionId, submissionId: sessionId, ...changes })),
    sessionId,
  });
  // Answers with a queue of revision 1. Only the status "running" gives the execution an active
  // slot. The returned promise ends when handleSubmit has dealt with the answer.
  const accept = (status: InferenceAcceptance["status"]) => {
    const waiting = queueWith(1);
    const acceptance = { status, reason: null, submission: waiting.items[0]!, queue: waiting, acceptedAt: moment(0) };
    answer.resolve({ ...acceptance, execution: execution({ sessionId, activeSlot: status === "running" }) });
    return sent;
  };
  return { sessionId, sent, accept, queueWith, fail: () => answer.reject(new Error("offline")) };
}

/**
 * Renders first, so the result is what the user would see now: the ids of the turns in the
 * conversation and the number of rows in the queue card.
 */
function shown(): { turns: (string | undefined)[]; waiting: number } {
  render();
  const turns = [...el.messageStream.querySelectorAll<HTMLElement>("[data-conversation-turn]")];
  return {
    turns: turns.map(({ dataset }) => dataset.conversationTurn),
    waiting: el.submissionQueue.querySelectorAll("li").length,
  };
}

// The number is the place of the answer among the two events. With 0 it comes before both, with 1
// between them, with 2 after both.
test.each([0, 1, 2])(
  "a prompt shows at once and only once, when the host answers after %i of its events",
  async (late) => {
    const { sessionId, accept, queueWith } = send();
    // The first event only holds the submission. The second names its turn, as "turn-1".
    const queues = [queueWith(1), queueWith(2, { status: "running", turnMessageId: "turn-1" })];
    const steps: (() => unknown)[] = queues.map(
      (queue, index) => () => handleRuntimeEvent(event(index + 1, { sessionId, queue })),
    );
    // The empty step comes first to check the page right after the submit, before the host has
    // said anything.
    for (const step of [() => {}, ...steps.toSpliced(late, 0, () => accept("running"))]) {
      await step();
      // The id may still be the page's own or already the host's, so any string will do. What
      // counts is that there is exactly one turn and no row in the queue.
      expect(shown()).toEqual({ turns: [expect.any(String)], waiting: 0 });
    }
    // By the end both the shown turn and the running operation have moved to the host's id, in
    // each of the three orders.
    expect([shown().turns, state.operationTurnMessageId]).toEqual([["turn-1"], "turn-1"]);
  },
);

test.each([true, false])(
  "what is typed right after a click on a thread belongs to that thread, which the host still has: %s",
  async (isThere) => {
    // Stands for the host's reading of the clicked thread, held open so that typing and submitting
    // happen before it ends.
    const reading = Promise.withResolvers<Session | undefined>();
    // The send fails in any case, as the test only looks at which calls were made.
    const enqueuePrompt = vi.fn<CorvantaApi["enqueuePrompt"]>().mockRejectedValue(new Error("offline"));
    const id = `clicked-${isThere}`;
    const bootstrap = bootstrapData({
      recentSessions: [recentSession(id)],
      starterSession: storedSession(id),
      approvalHistory: [],
    });
    const getBootstrapData = async () => bootstrap;
    const before = openComposer({ enqueuePrompt, getBootstrapData, getSession: () => reading.promise });
    state.bootstrap = bootstrap;
    // This attachment belongs to the draft of the thread that is left, and shows later whether
    // that draft was kept apart.
    state.composerAttachments = [attachment("/for/before.md")];

    const opening = handleOpenSession(id);
    // The clicked thread is on view before getSession has answered, with no attachments of the
    // former thread.
    expect([state.session?.id, state.composerAttachments]).toEqual([id, []]);
    setComposerText("Run the tests");
    mergeComposerAttachments([attachment("/for/clicked.md")]);
    const sent = handleSubmit();
    // The submit waits for the reading, since the host may turn out not to have the thread.
    expect(enqueuePrompt).not.toHaveBeenCalled();
    reading.resolve(isThere ? storedSession(id) : undefined);
    await Promise.all([opening, sent]);

    const paths = () => state.composerAttachments.map(({ path }) => path);
    if (isThere) {
      expect(enqueuePrompt.mock.calls).toMatchObject([
        [{ sessionId: id, prompt: "Run the tests", attachments: [{ path: "/for/clicked.md" }] }],
      ]);
    } else {
      // Nothing is sent, and the page is back at the thread it came from. What was typed meanwhile
      // is not lost: its text is in the composer, and its attachment follows the one drafted there
      // before.
      expect([enqueuePrompt.mock.calls, state.session?.id]).toEqual([[], before]);
      expect([getComposerText(), paths()]).toEqual(["Run the tests", ["/for/before.md", "/for/clicked.md"]]);
    }
  },
);

// The prompt stands in the conversation as a turn until the answer. The status "queued" takes that
// turn away and leaves one row in the queue.
test("a prompt that has to wait after all moves into the queue card", async () => {
  await send().accept("queued");
  expect(shown()).toEqual({ turns: [], waiting: 1 });
});

test("a refused prompt returns whole, except for a skill that was switched off meanwhile", async () => {
  const { accept } = send(() => {
    state.composerAttachments = [attachment("/a.txt")];
    state.activeComposerSkillId = "planner";
  });
  // The skill is switched off after the submit and before the answer, so the returning draft may
  // not select it again.
  state.skillRegistry = { skills: [skill("planner", { status: "disabled" })], lastUpdatedAt: "" };
  await accept("rejected");
  expect([getComposerText(), state.composerAttachments.length, state.activeComposerSkillId]).toEqual([
    "Run the tests",
    1,
    null,
  ]);
  // Besides the turn, the submitting flag and the clock are reset, so the composer is free for
  // another try.
  expect([shown().turns, state.submitting, state.operationStartedAt]).toEqual([[], false, null]);
});

// Each row does one thing between the submit and the failure. In the first the composer ends up as
// empty as the submit left it, so its being empty is not enough to put the prompt back.
test.each<[string, () => unknown]>([
  ["typed and deleted", () => setComposerText("")],
  ["gone to another thread", () => Object.assign(state, { session: storedSession("other") })],
  [
    "chosen another model",
    () => Object.assign(state.session!, { modelPreference: { modelId: "m", reasoningEffort: null } }),
  ],
  ["chosen an expert", () => Object.assign(state, { activeComposerExpert: { expertId: "e" } })],
])("a failed prompt is told but not put back when the user has %s", async (_, meanwhile) => {
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  const { sent, fail } = send();
  meanwhile();
  fail();
  await sent;
  // The composer stays empty, while the notice carries the text as unsentText, so the user can
  // still get at it.
  expect([getComposerText(), state.lastError]).toMatchObject(["", { reason: "offline", unsentText: "Run the tests" }]);
});

// The first column is what the user has begun to type before leaving, the second what the composer
// holds on return. The failed prompt fills an empty draft but doesn't replace a begun one.
test.each([
  ["", "Run the tests"],
  ["Build it first", "Build it first"],
])(
  "a prompt that fails after the user has left its thread with the draft %j leaves it with %j",
  async (begun, kept) => {
    vi.spyOn(console, "error").mockImplementationOnce(() => {});
    const { sessionId, sent, fail } = send(() => {
      state.session = storedSession(state.session!.id, { lifecycleState: "completed" });
    });
    setComposerText(begun);
    applySessionView(storedSession("other", { lifecycleState: "completed" }));
    fail();
    await sent;
    // The other thread is on view now. Its composer stays empty, though the failure is told there.
    expect([getComposerText(), state.lastError]).toMatchObject(["", { unsentText: "Run the tests" }]);
    applySessionView(storedSession(sessionId, { lifecycleState: "completed" }));
    expect(getComposerText()).toBe(kept);
  },
);

// The draft is typed after the first prompt was accepted, so it has to leave with the thread when
// the welcome surface opens, and come back with it.
test("what is drafted behind the first prompt of an unused thread is for that thread, not for a new chat", async () => {
  const { sessionId, accept } = send();
  await accept("running");
  setComposerText("Then commit");
  enterWelcomeSurface();
  expect(getComposerText()).toBe("");
  applySessionView(storedSession(sessionId));
  expect(getComposerText()).toBe("Then commit");
});

test("a prompt that waits for a slot says that other threads need an approval", async () => {
  await send().accept("queued");
  const others = ["a", "b", "c", "d"];
  // The projection store is shared by the tests, so the four threads are removed again, even if an
  // expectation fails.
  onTestFinished(() => {
    for (const id of others) sessionRuntimeProjectionStore.delete(id);
  });
  for (const sessionId of others) {
    const pendingApproval = approval({ sessionId });
    sessionRuntimeProjectionStore.applySessionProjection(lifecycle(sessionId, 1, { pendingApproval }));
  }
  render();
  // The number is that of the other threads with a pending approval, four here. The waiting
  // prompt's own thread isn't counted.
  expect(el.submissionQueue.querySelector(".queue-notice")?.textContent).toContain("4 个在等待你的批准");
});

test("only a skill that the model would get is drawn as a chip in a prompt", () => {
  // Changes the status of the same skill and draws the same prompt anew, so the status alone
  // accounts for the difference between one chip and none.
  const chips = (status: "enabled" | "disabled") => {
    state.skillRegistry = { ...state.skillRegistry!, skills: [skill("planner", { status })] };
    return renderAssistantMessageArticle(prompt("turn", "/planner go")).querySelectorAll("[data-skill-id]").length;
  };
  // Has to come before chips, which spreads the skill registry already in the state.
  openComposer();
  expect([chips("enabled"), chips("disabled")]).toEqual([1, 0]);
});

test("the progress line ends with its turn, before the thread is read again", async () => {
  const { sessionId, accept, queueWith } = send();
  await accept("running");
  handleRuntimeEvent(event(1, { sessionId, queue: queueWith(2, { status: "running", turnMessageId: "turn-1" }) }));
  // Draws the live tail before looking, so each call tells the present state.
  const hasLine = () => {
    renderComposerLiveTail();
    return document.querySelector(".thread-live-progress") !== null;
  };
  expect(hasLine()).toBe(true);
  // Measured while the line is still there, to compare with the height after it has gone.
  const { offsetHeight } = el.composerPlace;
  // Only the projection learns that the turn has ended. The session in the state is not read
  // again, so the line has to go by the projection.
  sessionRuntimeProjectionStore.applySessionProjection(
    lifecycle(sessionId, 2, { latestTurn: { id: "turn-1", end: "completed" } }),
  );
  expect(hasLine()).toBe(false);
  // The conversation above keeps its place.
  expect(el.composerPlace.offsetHeight).toBe(offsetHeight);
});

test("a prompt waits for the picture that is still being added, and is sent once", async () => {
  const picture = Promise.withResolvers<PromptAttachmentSnapshot[]>();
  // Never answers, so the prompt stays under way and neither a success nor a failure touches the
  // composer afterwards.
  const enqueuePrompt = vi.fn<CorvantaApi["enqueuePrompt"]>(() => new Promise(() => {}));
  openComposer({ enqueuePrompt });
  setComposerText("What does this say?");
  void receiveComposerAttachments(() => picture.promise, "screenshot.png");
  // Both submits come while the picture is being added. The second must not lead to another
  // request once the wait is over.
  void handleSubmit();
  void handleSubmit();
  picture.resolve([attachment("/screenshot.png")]);
  await eventually(() => expect(getComposerText()).toBe(""));
  // One list in the result means one request, and it holds the picture that arrived after the
  // submits.
  expect(enqueuePrompt.mock.calls.map(([{ attachments }]) => attachments)).toEqual([[attachment("/screenshot.png")]]);
});

test("a prompt stays in the composer when its picture can't be added", async () => {
  const enqueuePrompt = vi.fn<CorvantaApi["enqueuePrompt"]>();
  openComposer({ enqueuePrompt });
  setComposerText("What does this say?");
  // The adding fails while the submit waits for it. handleSubmit then ends without throwing and
  // without a request, and the text remains for the user to decide.
  void receiveComposerAttachments(() => Promise.reject(new Error("disk full")), "screenshot.png");
  await handleSubmit();
  expect([getComposerText(), enqueuePrompt.mock.calls.length]).toEqual(["What does this say?", 0]);
});

test.each([true, false])("prompts behind the first wait for its thread, which comes: %s", async (comes) => {
  // Silences every logged error, not just the next one, so the original has to be restored when
  // the test ends.
  vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const first = Promise.withResolvers<Awaited<ReturnType<CorvantaApi["createSessionAndEnqueuePrompt"]>>>();
  const enqueuePrompt = vi.fn<CorvantaApi["enqueuePrompt"]>(() => new Promise(() => {}));
  openComposer({ createSessionAndEnqueuePrompt: () => first.promise, enqueuePrompt });
  // Leaves the page without a thread, so the next submit has to create one.
  enterWelcomeSurface();
  const submit = (text: string) => {
    setComposerText(text);
    return handleSubmit();
  };
  // The second submit starts while the creation is still open. Each one empties the composer at
  // once, which makes room for the next text.
  const sent = [submit("one"), submit("two")];
  expect([getComposerText(), enqueuePrompt.mock.calls]).toEqual(["", []]);
  if (!comes) {
    first.reject(new Error("offline"));
    await Promise.all(sent);
    // Without a thread neither prompt can go out. The later one returns to the composer, and the
    // first is kept in the notice, so neither text overwrites the other.
    expect([getComposerText(), state.lastError]).toMatchObject(["two", { unsentText: "one" }]);
    return;
  }
  // Typed while "two" still waits for its thread, to show that the later send doesn't take or
  // clear it.
  setComposerText("three");
  const session = storedSession("created");
  const waiting = { ...queue(1, submission({ sessionId: session.id })), sessionId: session.id };
  const acceptance = { status: "running" as const, reason: null, submission: waiting.items[0]!, queue: waiting };
  const running = execution({ sessionId: session.id, activeSlot: true });
  first.resolve({ session, acceptance: { ...acceptance, acceptedAt: moment(0), execution: running } });
  // Only "two" goes through enqueuePrompt, under the id of the new thread, as "one" went along
  // with the creation.
  await eventually(() => expect(enqueuePrompt.mock.calls).toMatchObject([[{ sessionId: "created", prompt: "two" }]]));
  expect([state.session?.id, getComposerText()]).toEqual(["created", "three"]);
});
