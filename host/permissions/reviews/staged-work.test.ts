// Work that takes several approvals reaches its end, whatever comes between them.

import { randomUUID } from "node:crypto";
import { globSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { eventStream, json } from "../../../dev/gateway/answer.ts";
import type { ModelReply, ModelRequest } from "../../../dev/gateway/model-call.ts";
import { attachment } from "../../../dev/video/selection.fixture.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling, onePixel } from "../../agent/turn/scripted-host.fixture.ts";
import { isSessionRunning } from "../../sessions/threads/running-sessions.ts";
import { startThread } from "../approvals/approvals.fixture.ts";

type Thread = Awaited<ReturnType<typeof startThread>>;

/**
 * One scenario: what the user asks, how the scripted model behaves, and what must exist at the
 * end. The model keeps no state of its own, so it gives the same reply when a request is repeated
 * after an interruption.
 */
interface Road {
  prompt: string;
  skillId?: string;
  /** Attaches one. */
  hasPhoto?: boolean;
  /** The text with which the user answers a card, by its kind. */
  answers?: Record<string, string>;
  /** What the model says, judged by the request alone. */
  model(request: ModelRequest): ModelReply;
  /** The pictures that are paid for. */
  orders?: ("generations" | "edits")[];
  /** True once everything is there. */
  isDone(thread: Thread): Promise<boolean> | boolean;
}

/**
 * The final assertion expects the thread's answer to end with these words.
 */
const done = { text: "Here it is." };
/**
 * Searches the turns as JSON, so words that contain quotes or line breaks would not be found in
 * their plain form.
 */
const knows = ({ turns }: ModelRequest, words: string) => JSON.stringify(turns).includes(words);
/**
 * Tells only that the call was made, not that it was approved or succeeded.
 */
const hasCalled = ({ turns }: ModelRequest, tool: string) =>
  turns.some((turn) => turn.kind === "call" && turn.name === tool);

const drawing = calling("image_gen", { prompt: "Tea" });
const deckFile = calling("write_file", { path: "tea.html", content: "<!doctype html><p>Tea" });
const notes = calling("write_file", { path: "notes.md", content: "Say hello." });

/**
 * Both deck routes share the first two stages and differ in the delivery, which the caller
 * supplies.
 */
function deck(route: "html" | "image", deliver: (request: ModelRequest) => ModelReply): Road {
  return {
    prompt: "a deck about tea",
    skillId: "ppt-corvanta",
    answers: { 选择: `Route: ${route}` },
    // The latest stage is tested first, because earlier phrases can remain in the history. With
    // neither phrase present the reply is the outline, then "Green", and after that the delivery
    // takes over.
    model(request) {
      if (knows(request, "All three stages")) return deliver(request);
      return { text: knows(request, "Stage 2 style-lock") ? "Green" : "1. Outline" };
    },
    orders: route === "image" ? ["generations"] : [],
    // Requires exactly one tea.html across the workspace and the artifact folders, so a second
    // copy fails as surely as none.
    isDone: ({ workspace, host, sessionId, session }) =>
      // Its card comes last.
      session().executionHistory[0]?.turnMessageId === session().messages.findLast(({ role }) => role === "user")?.id &&
      globSync(["tea.html", ".corvanta-artifacts/ppt/*/tea.html"], { cwd: workspace }).length === 1 &&
      host.taskChains.getChain(sessionId)?.phase === "delivered",
  };
}

const roads: Record<string, Road> = {
  "an editable deck": deck("html", (request) => {
    // The notes are written first, so a write_file call alone does not prove that the deck exists.
    // The next line looks for the deck's content instead.
    if (!hasCalled(request, "write_file")) return notes;
    return knows(request, "<p>Tea") ? done : deckFile;
  }),
  "a deck of pictures": deck("image", (request) => {
    if (!hasCalled(request, "image_gen")) return drawing;
    return hasCalled(request, "write_file") ? done : deckFile;
  }),
  "a picture and a page with it": {
    prompt: "/imagegen tea, then write tea.html with it",
    model(request) {
      // Draws the picture, then lists files, then writes the page; each missing call is the next
      // one made.
      if (!hasCalled(request, "image_gen")) return drawing;
      if (!hasCalled(request, "glob_search")) return calling("glob_search", { pattern: "*" });
      return hasCalled(request, "write_file") ? done : deckFile;
    },
    orders: ["generations"],
    isDone: ({ file }) => file("tea.html") !== null,
  },
  "two versions of a photo and a page with them": {
    prompt: "把这张图片的背景改成蓝色，再来一张红色的，然后写 tea.html",
    hasPhoto: true,
    model(request) {
      // The user's prompt names the colours in Chinese, so the English words turn up only once the
      // model has used them. That yields one look at the photo, a blue edit, a red edit, then the
      // page.
      if (!hasCalled(request, "view_image")) return calling("view_image", { path: "photo.png" });
      if (!knows(request, "Blue")) return calling("image_gen", { prompt: "Blue" });
      if (!knows(request, "Red")) return calling("image_gen", { prompt: "Red" });
      if (hasCalled(request, "write_file")) return done;
      // Whoever writes after a look at a file says so.
      const seen = /evidence_ref=(\w+)/.exec(JSON.stringify(request.turns))?.[1];
      return calling("write_file", { path: "tea.html", content: "<!doctype html><p>Tea", evidence_refs: [seen] });
    },
    orders: ["edits", "edits"],
    isDone: ({ file }) => file("tea.html") !== null,
  },
  "a note and a page with it": {
    prompt: "Keep a note on tea, then write tea.html",
    model(request) {
      if (!hasCalled(request, "kb_propose_write"))
        return calling("kb_propose_write", { article_id: "10_Projects/tea", content: "Tea is green." });
      return hasCalled(request, "write_file") ? done : deckFile;
    },
    // Checks the article too, since the page alone could be written without the note having been
    // saved.
    isDone: async ({ file, host }) =>
      file("tea.html") !== null && (await host.knowledgeBase.readArticle("10_Projects/tea")) !== null,
  },
};

/**
 * The stream carries one piece of text and no finish reason before it is cut.
 */
const brokenOff = {
  ...eventStream([{ choices: [{ index: 0, delta: { role: "assistant", content: "Well, I" } }] }]),
  cut: true,
};

/**
 * A function and not a promise, so that each interruption chooses the moment at which the card is
 * answered.
 */
type Answer = () => Promise<unknown>;

/** Each answers the card. */
const interruptions: Record<string, (thread: Thread, answer: Answer) => Promise<unknown>> = {
  async "a question"({ host, sessionId, approval, rested, resume }, answer) {
    const { id: approvalId, ownershipRevision, editableText: text, kind } = approval()!;
    // Commands and cards without editable text take no question; they go straight to the answer.
    if (text && kind !== "command") {
      const contentReview = { approvalId, revision: ownershipRevision ?? 0, text };
      await host.enqueuePrompt({ sessionId, mutationId: randomUUID(), prompt: "why?", attachments: [], contentReview });
      await rested();
      // If the card is gone after the reply, the thread is resumed to bring it back before
      // answering.
      if (!approval()) await resume();
    }
    await answer();
  },
  async "a stop"(thread, answer) {
    const { host, gateway, sessionId } = thread;
    const { promise: heldUntil, resolve: release } = Promise.withResolvers<void>();
    // Counted before the answer starts, so that a higher number means the answer has led to a new
    // model request.
    const asked = gateway.modelRequests.length;
    // Scripted ahead of the answer, which keeps that request open until release is called.
    gateway.scriptReplies({ text: "Well", heldUntil });
    let isAnswered = false;
    // Stopping may make the answer reject, so the error is dropped here; the flag is set either
    // way, and the wait below cannot hang on a failed answer.
    const answered = answer()
      .catch(() => {})
      .finally(() => {
        isAnswered = true;
      });
    // Not every stage asks the model.
    await eventually(() => expect(isAnswered || gateway.modelRequests.length > asked).toBe(true));
    // Pausing comes before the release, while the reply is still held; the other way round the
    // turn could finish before it is stopped.
    if (!isAnswered) await host.pauseSession(sessionId);
    release();
    await answered;
  },
  async "a lost connection"({ gateway }, answer) {
    gateway.scriptReplies(brokenOff);
    await answer();
  },
  // In the combined entry below, this runs after the question and before the lost connection, and
  // the card is answered once, by the innermost step.
  async "a restart"(thread, answer) {
    await thread.restart();
    await answer();
  },
  "all but a stop": (thread, answer) =>
    interruptions["a question"]!(thread, () =>
      interruptions["a restart"]!(thread, () => interruptions["a lost connection"]!(thread, answer)),
    ),
};

/**
 * Pairs every road with every interruption: five times five gives 25 tests.
 */
const cases = Object.keys(roads).flatMap((road) =>
  Object.keys(interruptions).map((between) => [road, between] as const),
);

test.for(cases)("%s, with %s between the stages", async ([road, between]) => {
  const { prompt, skillId, hasPhoto, answers = {}, model, orders = [], isDone } = roads[road]!;
  // Looks at the last turn only. The question stays in the history, and matching it anywhere would
  // answer "Because." to all later requests.
  const partner = (request: ModelRequest) => {
    const last = request.turns.at(-1);
    return last?.kind === "message" && last.text.includes("why?") ? { text: "Because." } : model(request);
  };
  const thread = await startThread({ partner, files: { "photo.png": onePixel } });
  const { sessionId, gateway } = thread;
  const picture = json({ data: [{ b64_json: onePixel.toString("base64") }] });
  // The set scripts each endpoint once, with as many pictures as there are orders: two edits give
  // one call with two pictures.
  for (const kind of new Set(orders)) gateway.scriptAnswers(`/v1/images/${kind}`, ...orders.map(() => picture));
  const attachments = hasPhoto ? [attachment("photo.png", join(thread.workspace, "photo.png"))] : [];
  const { findReadableSkill } = thread.host;
  // Replaces the skill lookup just for the first prompt; the real one is put back once the thread
  // rests.
  if (skillId) thread.host.findReadableSkill = () => ({ id: skillId, name: skillId, summary: skillId });
  await thread.host.enqueuePrompt({ sessionId, mutationId: "first", prompt, attachments, skillId });
  await thread.rested();
  thread.host.findReadableSkill = findReadableSkill;

  // Holds the titles already answered, so each is interrupted once. Without it, a card that
  // returns after a stop would be stopped again.
  const seen = new Set<string>();
  // The bound turns a thread that never settles into a failed assertion instead of an endless
  // loop.
  for (let step = 0; step < 15; step++) {
    const approval = thread.approval();
    if (approval) {
      const { title } = approval;
      // The key need only be part of the title. With no match editedText is undefined, and the
      // card is approved without a text.
      const editedText = Object.entries(answers).find(([name]) => title.includes(name))?.[1];
      const answer = () => thread.approve({ editedText });
      // A card that is asked again is simply answered.
      await (seen.has(title) ? answer() : interruptions[between]!(thread, answer));
      seen.add(title);
    } else if (thread.statuses().includes("paused")) {
      // A paused thread must not still count as running when it is resumed.
      expect(isSessionRunning(thread.host, thread.session())).toBe(false);
      await thread.resume();
    } else break;
  }
  expect(await isDone(thread)).toBe(true);
  expect(thread.answer()).toMatch(/Here it is\.$/);
  expect([thread.statuses().at(-1), thread.takenSlots()]).toEqual(["completed", 0]);
  expect(thread.session().runtimeSummary.state).toBe("completed");
  expect(isSessionRunning(thread.host, thread.session())).toBe(false);
  // Compares the full ordered list, so a picture ordered again after an interruption fails the
  // test: a third edit would not match the two expected.
  const ordered = gateway.asked.map(({ path }) => path).filter((path) => path.includes("/images/"));
  expect(ordered).toEqual(orders.map((kind) => `/v1/images/${kind}`));
});
