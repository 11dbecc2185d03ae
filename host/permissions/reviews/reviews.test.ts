/*
 * Checks published documents, the staged making of a slide deck and the revision of image prompts.
 * Most tests run a real host against a gateway whose replies are scripted in order, so a reply has
 * to be queued before the step that asks for it. They then approve, reject, discuss or stop, and
 * compare the open question, the messages, the task chain and the requests that reached the model.
 * Promises that are held back keep an answer in flight while the test acts.
 */
import { randomUUID } from "node:crypto";
import { globSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { json, refusal } from "../../../dev/gateway/answer.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { quoteOthers } from "../../../shared/text/quoted-text.ts";
import { calling, onePixel } from "../../agent/turn/scripted-host.fixture.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { startThread, write } from "../approvals/approvals.fixture.ts";
import { contentReviewFacts, validateContentReviewInput } from "./content-review.ts";
import { linkContentReviewDocument } from "./review-document-block.ts";

/**
 * A base that the tests below spread and change, by kind or owner. Its id also serves as the
 * approval id in the image prompt tests.
 */
const review: ApprovalRequest = {
  id: "review",
  kind: "content_review",
  sessionId: "s",
  title: "Plan",
  detail: "",
  permissionLabel: "",
  editableText: "text",
};

// The rows stand on both sides of each limit: 160 characters pass for a title and 161 don't,
// 200,000 pass for the content and 200,001 don't. A blank title and an unknown key are refused as
// well.
test.each([
  [{ title: "t".repeat(160), content: "c".repeat(200_000) }, true],
  [{ title: "t".repeat(161), content: "c" }, false],
  [{ title: "t", content: "c".repeat(200_001) }, false],
  [{ title: "  ", content: "c" }, false],
  [{ title: "t", content: "c", path: "a.md" }, false],
])("the input of a review, case %#", (input, isAccepted) => {
  expect(validateContentReviewInput(input) === null).toBe(isAccepted);
});

test("only the write of a single article is told as a review of the knowledge base", () => {
  const knowledgeBase = {
    proposalId: "p",
    articleId: 'a"b',
    title: "",
    targetPath: "",
    changeKind: "create",
    diffText: "",
  } as const;
  const facts = (more = {}) =>
    contentReviewFacts({ ...review, kind: "kb_write", knowledgeBase: { ...knowledgeBase, ...more } });
  // The quotation mark in the article id must arrive escaped, or the id would seem to end after
  // its first letter.
  expect(facts()[1]).toContain('article "a\\"b"');
  expect(facts({ sourcePromotion: { sourceIds: [] } })).toHaveLength(2);
});

// Linking twice must return the same array, which `toBe` checks by identity. Once a second reply
// exists, the first goes back to its markdown block and the document moves on.
test("a document stands once, on the newest reply", () => {
  const linked = linkContentReviewDocument([createMessage("assistant", "Corvanta", "first")], review);
  expect(linkContentReviewDocument(linked, review)).toBe(linked);
  const moved = linkContentReviewDocument([...linked, createMessage("assistant", "Corvanta", "second")], review);
  expect(moved.map(({ blocks }) => blocks?.map(({ kind }) => kind))).toEqual([["markdown"], ["markdown", "approval"]]);
});

test("a published document goes back to the model as the user confirmed it", async () => {
  const thread = await startThread();
  const { host, sessionId } = thread;
  // The model publishes "draft" with its tool call and then ends the turn, so the document stays
  // open with no turn waiting for it.
  await thread.ask("plan it", calling("content_review", { title: "Plan", content: "draft" }), {
    text: "See the sidebar.",
  });
  const approvalId = thread.session().contentReview!.id;
  thread.gateway.scriptReplies({ text: "Going on." });
  // The displayed prompt is worded in the user's language, and the "Confirmed:" expected below is
  // the English form.
  host.preferences = { ...host.preferences, language: "en-US" };
  await host.resolveApproval({
    sessionId,
    approvalId,
    decision: "approve",
    ownershipRevision: 1,
    editedText: "my version",
  });
  // The confirmation runs as a new prompt, so its answer can arrive after `resolveApproval` has
  // returned.
  await eventually(() => expect(thread.answer()).toBe("Going on."));
  expect(JSON.stringify(thread.requests().at(-1))).toContain("my version");
  // The last message is the answer "Going on.", so the one before it is the confirmation as the
  // thread displays it.
  expect(thread.session().messages.at(-2)?.content).toBe(`Confirmed: ${quoteOthers("Plan")}`);
  expect(thread.session().contentReview).toBeNull();
  expect(host.approvalHistory).toMatchObject([{ decision: "approved", reviewedText: "my version" }]);
});

describe("a slide deck", () => {
  // Starts a thread with the deck skill and waits until its first turn is over. Without replies of
  // its own, a test gets a model that first tries to write a file and then answers with an
  // outline, which leaves the outline question open.
  async function startDeck(
    ...replies: Parameters<Awaited<ReturnType<typeof startThread>>["gateway"]["scriptReplies"]>
  ) {
    const thread = await startThread();
    // Stands in for the skill lookup. Tests later make it return null, so that a follow-up prompt
    // can't start the workflow through the skill.
    thread.host.findReadableSkill = () => ({ id: "ppt-corvanta", name: "PPT", summary: "Makes decks." });
    if (replies.length === 0) replies = [{ toolCalls: [write("early.html", "x")] }, { text: "1. Outline" }];
    thread.gateway.scriptReplies(...replies);
    const { sessionId } = thread;
    const prompt = "a deck about tea";
    await thread.host.enqueuePrompt({
      sessionId,
      mutationId: "deck",
      prompt,
      attachments: [],
      skillId: "ppt-corvanta",
    });
    await thread.rested();
    return thread;
  }

  test("is written only after its outline, style and route are approved", async () => {
    const thread = await startDeck();
    // The model did call the write tool for this file, but the outline was not yet approved, so
    // nothing reached the folder.
    expect(thread.file("early.html")).toBeNull();
    expect(thread.approval()).toMatchObject({ editableText: "1. Outline", pptCorvanta: { stage: "outline" } });

    // The refusal answers the first approval and "Green" the second. In between, the outline
    // question must come back with the user's edit, not with the model's "1. Outline".
    thread.gateway.scriptReplies(refusal(401, "bad", "No such key."), { text: "Green" });
    await thread.approve({ editedText: "1. My outline" });
    expect(thread.session().messages.at(-2)?.blocks).toMatchObject([{ kind: "failure", code: "key_refused" }]);
    expect(thread.approval()).toMatchObject({ editableText: "1. My outline", pptCorvanta: { stage: "outline" } });
    await thread.approve();
    expect(thread.approval()).toMatchObject({ editableText: "Green", pptCorvanta: { outlineText: "1. My outline" } });
    await thread.approve({ editedText: "Dark green" });
    expect(thread.approval()?.pptCorvanta).toMatchObject({ stage: "delivery", styleText: "Dark green" });

    // The page links the stylesheet, which in turn links the picture by a path relative to itself:
    // from `slides`, `../img/leaf.png` is `img/leaf.png`. This tests files that the page reaches
    // only through another one.
    folderWith(
      { "slides/deck.css": "p { background: url(../img/leaf.png) }", "img/leaf.png": "leaf" },
      thread.workspace,
    );
    const deck = '<!doctype html><link rel="stylesheet" href="slides/deck.css"><p>Tea';
    thread.gateway.scriptReplies({ toolCalls: [write("deck.html", deck)] }, { text: "Here it is." });
    await thread.approve({ editedText: "Route: html\nten slides" });
    // The pattern also fixes the order in which outline, style and notes stand in the prompt, and
    // shows that the edited texts are the ones sent.
    expect(JSON.stringify(thread.requests().at(-1))).toMatch(/My outline.*Dark green.*ten slides/);
    // Choosing the route doesn't cover the write itself, which asks for its own approval.
    await thread.approve();
    // Dropping the first three path parts removes the artifact folder, `ppt` and the folder of
    // this deck. What is left must keep the layout that the links rely on. Splitting at both kinds
    // of slash makes this work on Windows too.
    const delivered = globSync(".corvanta-artifacts/ppt/*/**/*.*", { cwd: thread.workspace });
    expect(delivered.map((path) => path.split(/[\\/]/).slice(3).join("/")).sort()).toEqual([
      "deck.html",
      "img/leaf.png",
      "slides/deck.css",
    ]);
    expect(thread.host.taskChains.getChain(thread.sessionId)).toMatchObject({ state: "completed", phase: "delivered" });
    expect([thread.answer(), thread.statuses(), thread.takenSlots()]).toEqual(["Here it is.", ["completed"], 0]);

    // A finished deck must not keep a second one in the same thread from starting. This one is
    // rejected at its outline.
    thread.gateway.scriptReplies({ text: "1. Coffee" });
    const { sessionId } = thread;
    const second = { mutationId: "second", prompt: "a deck about coffee", skillId: "ppt-corvanta" };
    await thread.host.enqueuePrompt({ sessionId, attachments: [], ...second });
    await thread.rested();
    await thread.decide("reject");

    // With the second deck rejected and no skill found, naming the deck in a prompt is ordinary
    // work. The write is approved and carried out without any stage.
    thread.host.findReadableSkill = () => null;
    await thread.ask(
      "In the PPT Corvanta deck, write Teas",
      { toolCalls: [write("deck.html", "<p>Teas")] },
      { text: "Done." },
    );
    await thread.approve();
    expect([thread.file("deck.html")?.trim(), thread.answer()]).toEqual(["<p>Teas", "Done."]);
  });

  test("is assembled from its pictures when the user chooses those", async () => {
    const thread = await startDeck();
    thread.gateway.scriptReplies({ text: "Green" });
    // The first approval confirms the outline and the second the style, which opens the route
    // question.
    await thread.approve();
    await thread.approve();
    const { host, sessionId, gateway } = thread;
    gateway.scriptAnswers("/v1/images/generations", json({ data: [{ b64_json: onePixel.toString("base64") }] }));
    const deck = { toolCalls: [write("deck.html", "<!doctype html><p>Tea")] };
    gateway.scriptReplies(calling("image_gen", { prompt: "Tea" }), deck, { text: "Here it is." });
    // An answer with the route alone leaves the notes empty.
    await thread.approve({ editedText: "Route: image" });
    expect(thread.approval()?.kind).toBe("image_gen");
    // The picture is approved first, then the write of the page that holds the deck together.
    await thread.approve();
    await thread.approve();
    expect(thread.file("deck.html")).toContain("Tea");
    expect(host.taskChains.getChain(sessionId)).toMatchObject({ state: "completed", phase: "delivered" });
    expect([thread.answer(), thread.statuses(), thread.takenSlots()]).toEqual(["Here it is.", ["completed"], 0]);
  });

  // The refused request leaves no outline to approve. The chain has to fail with the turn, or the
  // session would go on being listed as running.
  test("ends with a turn that brings no outline", async () => {
    const { host, sessionId } = await startDeck(refusal(400, "down", "Down."));
    expect(host.taskChains.getChain(sessionId)).toMatchObject({ state: "failed" });
    expect(host.projectRecentSessions()[0]).toMatchObject({ isRunning: false, lifecycleState: "failed" });
  });

  test("goes on with an outline that was cut off, as often as the user asks for it", async () => {
    // `atLimit` marks an answer that was cut off. Each following reply begins with the whole line
    // in which the last one broke off, so "2. Gre" gives way to "2. Green" and "3. Bla" to "3.
    // Black".
    const thread = await startDeck({ text: "1. Tea\n2. Gre", atLimit: true });
    const { host } = thread;
    host.findReadableSkill = () => null;
    await thread.ask("继续", { text: "2. Green\n3. Bla", atLimit: true });
    // The second part was cut off as well, so there is still no complete outline to ask about.
    expect(thread.approval()).toBeNull();
    await thread.ask("please continue", { text: "3. Black" });
    expect(JSON.stringify(thread.requests().at(-1))).toContain("Return only the rest of the outline");
    expect(thread.approval()).toMatchObject({
      editableText: "1. Tea\n2. Green\n3. Black",
      pptCorvanta: { stage: "outline" },
    });
  });

  test("goes on with an outline that the user stopped", async () => {
    const thread = await startThread();
    const { host, sessionId, gateway } = thread;
    host.findReadableSkill = () => ({ id: "ppt-corvanta", name: "PPT", summary: "Makes decks." });
    const text = ["1. Tea\n", "2. Green\n", "3. Bla", "never"];
    // The reply is held at its fourth piece by a promise that never settles, so "never" must not
    // turn up in the outline.
    gateway.scriptReplies({ text, heldMidway: { piece: 4, until: new Promise(() => {}) } });
    const prompt = "a deck about tea";
    await host.enqueuePrompt({ sessionId, mutationId: "deck", prompt, attachments: [], skillId: "ppt-corvanta" });
    // Stopping any sooner could lose pieces that the joined outline below expects.
    await eventually(() => expect(thread.session().taskTimeline?.at(-1)?.text).toContain("3. Bla"));
    await host.pauseSession(sessionId);
    host.findReadableSkill = () => null;
    gateway.scriptReplies({ text: "3. Black\n4. White" });
    await thread.send("继续");
    await eventually(() => expect(thread.approval()?.editableText).toBe("1. Tea\n2. Green\n3. Black\n4. White"));
  });

  // "continue" takes up the outline only when it directly follows a turn of the deck. Here the
  // question about tea stands between them, so it gets a plain answer and no approval opens.
  test("is not taken up by another prompt after its outline was cut off", async () => {
    const thread = await startDeck({ text: "1. Tea\n2. Gre", atLimit: true });
    thread.host.findReadableSkill = () => null;
    await thread.ask("What is tea?", { text: "A plant." });
    await thread.ask("continue", { text: "It grows." });
    expect([thread.approval(), thread.answer()]).toEqual([null, "It grows."]);
  });

  test("asks for its route again when the turn that was to write it is stopped, also after another prompt", async () => {
    const thread = await startDeck();
    const { host, sessionId } = thread;
    thread.gateway.scriptReplies({ text: "Green" });
    await thread.approve();
    await thread.approve();
    // Keeps the delivery turn unanswered until the test releases it, so that the stop surely falls
    // within that turn.
    const { promise: heldUntil, resolve: release } = Promise.withResolvers<void>();
    thread.gateway.scriptReplies({ text: "Writing.", heldUntil }, { text: "Hello." });
    const earlier = thread.requests().length;
    // Not awaited yet, because the delivery turn runs inside this call and its answer is still
    // held back.
    const delivery = host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve" });
    await eventually(() => expect(thread.requests()).toHaveLength(earlier + 1));
    await host.pauseSession(sessionId);
    release();
    await delivery;
    host.findReadableSkill = () => null;
    // The stopped delivery has ended and asks its question again, so the session must not count as
    // paused by the user.
    expect(host.userPausedSessions.size).toBe(0);
    const { id: approvalId, editableText: text = "" } = thread.approval()!;
    // Ties the next prompt to the open question, which makes it a discussion of the deck and not
    // an answer to the question.
    const contentReview = { approvalId, revision: 0, text };
    await host.enqueuePrompt({ sessionId, mutationId: "next", prompt: "hi", attachments: [], contentReview });
    await eventually(() => expect(thread.answer()).toBe("Hello."));
    await thread.rested();
    expect(thread.approval()?.pptCorvanta).toMatchObject({ stage: "delivery", styleText: "Green" });
    expect(host.taskChains.getChain(sessionId)).toMatchObject({ state: "awaiting_approval" });

    // Below a discussion the deck is written in a turn of its own, and the next attempt in another.
    thread.gateway.scriptReplies({ text: "Writing.", heldUntil: new Promise(() => {}) }, { text: "No deck." });
    void host.resolveApproval({ sessionId, approvalId, decision: "approve" });
    // The three requests are the first delivery, the answer to "hi" and the second delivery.
    await eventually(() => expect(thread.requests()).toHaveLength(earlier + 3));
    await host.pauseSession(sessionId);
    await thread.approve();
    // The later attempt runs in another turn and must not overwrite how the stopped one ended.
    expect(Object.values(thread.session().turnEnds)).toContain("stopped");
  });

  test("asks for its route again when the model has written only notes", async () => {
    const thread = await startDeck();
    const { host, sessionId, gateway } = thread;
    gateway.scriptReplies({ text: "Green" });
    await thread.approve();
    await thread.approve();
    // The turn does write a file, but `hasDeck` looks for a page, so `notes.md` doesn't complete
    // the deck.
    gateway.scriptReplies({ toolCalls: [write("notes.md", "Hello.")] }, { text: "Done." }, { text: "Done." });
    await thread.approve({ editedText: "Route: html\nten slides" });
    await thread.approve();
    const { editableText, pptCorvanta } = thread.approval()!;
    // Outline and style are fetched again from the approval history, so the repeated question has
    // to hold both.
    expect(pptCorvanta).toMatchObject({ stage: "delivery", outlineText: "1. Outline", styleText: "Green" });

    gateway.scriptReplies({ toolCalls: [write("deck.html", "<!doctype html><p>Tea")] }, { text: "Here it is." });
    // The repeated question still begins with "Route: html", so the text now has two route lines.
    // The first one decides, both are removed, and "ten slides" remains as the notes.
    await thread.approve({ editedText: `Route: image\n${editableText}` });
    // The prompt holds JSON and is itself turned into JSON here, which is why the quotation marks
    // are expected with a backslash.
    expect(JSON.stringify(thread.requests().at(-1)?.turns)).toContain(String.raw`\"notes\":\"ten slides\"`);
    await thread.approve();
    // No picture was scripted: on the image route, too, a written page is what completes the deck.
    expect(host.taskChains.getChain(sessionId)).toMatchObject({ state: "completed", phase: "delivered" });
    expect([thread.answer(), thread.statuses(), thread.takenSlots()]).toEqual(["Here it is.", ["completed"], 0]);
  });

  test("is discussed without advancing, and can be left", async () => {
    const thread = await startDeck();
    const { host, sessionId } = thread;
    const { id } = thread.approval()!;
    thread.gateway.scriptReplies(calling("content_review", { title: "New", content: "2. Shorter" }), {
      text: "Shortened.",
    });
    const contentReview = { approvalId: id, revision: 0, text: "1. Edited" };
    // A chat message of "yes" is no approval. It must leave the stage where it is and only lead to
    // an answer.
    await host.enqueuePrompt({ sessionId, mutationId: randomUUID(), prompt: "yes", attachments: [], contentReview });
    await thread.rested();
    expect(JSON.stringify(thread.requests().at(-2))).toContain("1. Edited");
    // The model's new text replaces the document, but the id and the title of the stage stay, so
    // the same approval can still be answered.
    expect(thread.approval()).toMatchObject({ id, title: "确认 Deck 大纲", editableText: "2. Shorter" });

    thread.gateway.scriptReplies({ text: "Green" });
    await thread.approve();
    const told = host.taskTimelineStoreForSession(sessionId).entries.filter(({ kind }) => kind === "assistant_segment");
    // Keeps the ids of the user's messages alone, in their order: first the prompt for the deck,
    // then the discussion.
    const [deck, discussion] = thread.session().messages.flatMap(({ id, role }) => (role === "user" ? id : []));
    // The style is written after the discussion, yet it belongs to the turn in which the deck was
    // asked for.
    expect(told.map(({ text, turnMessageId }) => [text, turnMessageId])).toEqual([
      ["1. Outline", deck],
      ["Shortened.", discussion],
      ["Green", deck],
    ]);

    await thread.decide("reject");
    expect([host.taskChains.getChain(sessionId)?.state, thread.takenSlots()]).toEqual(["failed", 0]);
    // Rejecting cancels the deck's turn and leaves the finished discussion as it was.
    expect(thread.session().turnEnds).toEqual({ [deck!]: "cancelled", [discussion!]: "completed" });
    expect(thread.statuses()).not.toContain("paused");
  });

  /** Sends a message about the outline, whose answer doesn't come until the returned function is called. */
  async function discuss(thread: Awaited<ReturnType<typeof startDeck>>) {
    const { promise: heldUntil, resolve } = Promise.withResolvers<void>();
    // "First." waits for the returned `answer`, while "Second." is ready for whichever request
    // comes next.
    thread.gateway.scriptReplies({ text: "First.", heldUntil }, { text: "Second." });
    const contentReview = { approvalId: thread.approval()!.id, revision: 0, text: "1. Edited" };
    const ask = (prompt: string) =>
      thread.host.enqueuePrompt({
        sessionId: thread.sessionId,
        mutationId: prompt,
        prompt,
        attachments: [],
        contentReview,
      });
    const earlier = thread.requests().length;
    await ask("why tea?");
    // Returns only once the first message has reached the model, so that the caller's next step
    // meets a running turn.
    await eventually(() => expect(thread.requests()).toHaveLength(earlier + 1));
    return { ask, answer: resolve };
  }

  test("answers a second message about its outline before that waits again", async () => {
    const thread = await startDeck();
    const { ask, answer } = await discuss(thread);
    // Sent while the first answer is held back. Both messages must be answered before the outline
    // waits again, with the edit that came along with them.
    await ask("why green?");
    answer();
    await eventually(() => expect(thread.answer()).toBe("Second."));
    await thread.rested();
    expect(thread.approval()).toMatchObject({ title: "确认 Deck 大纲", editableText: "1. Edited" });
  });

  test("answers a message about its outline after a stop, too", async () => {
    const thread = await startDeck();
    await discuss(thread);
    // "First." is never released here. The request made after the resume therefore takes
    // "Second.", and the outline question is still open.
    await thread.host.pauseSession(thread.sessionId);
    await thread.resume();
    expect([thread.answer(), thread.approval()?.title]).toEqual(["Second.", "确认 Deck 大纲"]);
  });

  test("goes on when the answer to a message about its outline has failed", async () => {
    const thread = await startDeck();
    const { id } = thread.approval()!;
    // The turn gets through one tool call before the refusal, so it fails midway and not at its
    // start.
    thread.gateway.scriptReplies(calling("glob_search", { pattern: "*" }), refusal(400, "down", "Down."));
    const contentReview = { approvalId: id, revision: 0, text: "1. Edited" };
    const { sessionId } = thread;
    await thread.host.enqueuePrompt({ sessionId, mutationId: "ask", prompt: "why?", attachments: [], contentReview });
    await thread.rested();
    thread.gateway.scriptReplies({ text: "Green" });
    // The question kept its id through the failed discussion and can be approved as if nothing had
    // been asked.
    await thread.host.resolveApproval({ sessionId, approvalId: id, decision: "approve" });
    await thread.rested();
    expect([thread.approval()?.title, thread.statuses()]).toEqual(["确认视觉风格", ["completed", "failed"]]);
  });
});

describe("the prompt of an image", () => {
  async function startRevision() {
    const thread = await startThread();
    const { host, sessionId } = thread;
    // Opens the question directly, without a model turn. `revise` sends a valid request unless a
    // test overrides parts of it.
    host.createPendingApproval({ ...review, sessionId, kind: "image_gen", editableText: "a cat" });
    const request = { sessionId, approvalId: review.id, editedText: "a cat", instruction: "make it a dog" };
    return { thread, revise: (change = {}) => host.reviseApprovalContent({ ...request, ...change }) };
  }

  test("takes a prompt along that was steered too late for the question", async () => {
    const thread = await startThread();
    const { host, sessionId } = thread;
    const { promise: heldUntil, resolve: release } = Promise.withResolvers<void>();
    // Holds the first tool call open, which leaves time to queue and steer another prompt before
    // the image question appears.
    const tool = vi.spyOn(host, "executeProviderInfoToolCall").mockImplementationOnce(async ({ id }) => {
      await heldUntil;
      return { tool_use_id: id, content: "alpha" };
    });
    const calls = [calling("glob_search", { pattern: "*" }), calling("image_gen", { prompt: "a cat" })];
    // Joins both calls into a single reply, so the image question follows the held tool within the
    // same step.
    thread.gateway.scriptReplies({ toolCalls: calls.flatMap(({ toolCalls = [] }) => toolCalls) }, { text: "Noted." });
    const enqueue = (prompt: string) => host.enqueuePrompt({ sessionId, mutationId: prompt, prompt, attachments: [] });
    await enqueue("draw a cat");
    await eventually(() => expect(tool).toHaveBeenCalled());
    const { submissionId } = (await enqueue("make it green")).submission!;
    host.steerQueuedSubmission({ sessionId, submissionId, mutationId: "steer" });
    release();
    await eventually(() => expect(thread.approval()?.kind).toBe("image_gen"));
    await thread.decide("reject");
    // Two requests in all: the one that brought the tool calls and the one after the rejection.
    // The steered prompt must be part of the second and not cause a third.
    expect([thread.answer(), thread.requests().length, thread.statuses().at(-1)]).toEqual(["Noted.", 2, "completed"]);
    expect(JSON.stringify(thread.requests().at(-1))).toContain("make it green");
  });

  test("is revised and goes on waiting, one message at a time", async () => {
    const { thread, revise } = await startRevision();
    thread.gateway.scriptReplies(calling("respond_to_content_review", { reply: "Changed.", editedText: "a dog" }));
    const revision = revise();
    // The first revision is still under way, so the second is turned away. That is why one
    // scripted reply is enough.
    await expect(revise()).rejects.toThrow("正在回复");
    expect(await revision).toMatchObject({ editedText: "a dog", reply: "Changed." });
    expect([thread.approval()?.editableText, thread.answer()]).toEqual(["a dog", "Changed."]);
  });

  // The cases are an instruction one character over 8,000, an ownership revision that doesn't fit
  // the question, and a model that answers without the expected tool call.
  test.each([
    [{ instruction: "x".repeat(8_001) }, "请提供当前草稿"],
    [{ ownershipRevision: 3 }, "已失效"],
    [{}, "未返回有效回复"],
  ])("stays as it is in case %#", async (change, message) => {
    const { thread, revise } = await startRevision();
    thread.gateway.scriptReplies({ text: "No tool call." });
    await expect(revise(change)).rejects.toThrow(message);
    // Whatever the reason for the refusal, the draft must keep its text and the question must stay
    // open.
    expect(thread.approval()?.editableText).toBe("a cat");
  });
});
