/*
 * Runs short chats through the life of a context: read from messages, classified, corrected,
 * merged with a later reading and frozen. In the chats that the tests build from plain texts, the
 * user speaks first and the turns alternate, and a message is cited by its position, so m0 is the
 * user's first and m1 the answer to it. An envelope's state sums up the result: confirmed when
 * nothing is open, needs_review when something waits for the user. The tests share helpers and
 * fixtures but hand no envelope on to each other.
 */
import { expect, test } from "vitest";
import { attachment, avatarGrid, chatOf, freezeAvatarGrid } from "../../../../dev/video/selection.fixture.ts";
import { buildVideoReelmarkVisibleContinuationPrompt } from "../hand-off/visible-prompt.ts";
import { applyVideoCorvantaClassification } from "./apply-classification.ts";
import { collectDirectVideoCorvantaContext } from "./collect-direct.ts";
import { collectTaskVideoCorvantaContext } from "./collect-task.ts";
import { buildVideoCorvantaRefreshOutcome, resolveVideoCorvantaConflict } from "./conflicts.ts";
import {
  addVideoCorvantaLogoAttachment,
  dismissVideoCorvantaUncertainty,
  setVideoCorvantaObjectiveOverride,
} from "./corrections.ts";
import { mergeVideoCorvantaDelta } from "./merge.ts";
import { projectVideoCorvantaRecommendation } from "./recommendation.ts";

const collect = (...texts: string[]) => collectTaskVideoCorvantaContext(chatOf(...texts), "A launch video");
const valuesOf = (items: { value: string }[]) => items.map(({ value }) => value);

// The reply comes third, as the user's answer to the proposal. A label must point to one option: b
// picks slow, while a second A leaves the reply open. A plain yes to two bullets doesn't say
// which, so no decision is made and an uncertainty is left instead.
test.each([
  ["A. fast; B. slow\nC. still", "b", "slow"],
  ["Use a dark background.", "好的", "Use a dark background."],
  ["A. fast A. faster", "A", undefined],
  ["Use version 2.0", "ok", undefined],
  ["- dark\n- light", "yes", undefined],
])("after %j, the reply %j decides on %j", (proposal, reply, decision) => {
  const { envelope } = collect("Hello", proposal, reply);
  expect(valuesOf(envelope.decisions)).toEqual(decision ? [decision] : []);
  expect(envelope.state).toBe(decision ? "confirmed" : "needs_review");
});

test("a note of the application between a proposal and its reply leaves the reply clear", () => {
  const chat = chatOf("Hello", "Use a dark background.", "好的");
  const note = { id: "note", role: "system", content: "Verified." } as const;
  // Index 2 puts the note between the proposal and the reply, in a copy of the messages. A reply
  // paired simply with the message right before it would meet the note instead of the proposal.
  const { envelope } = collectTaskVideoCorvantaContext(
    { ...chat, messages: chat.messages.toSpliced(2, 0, note) },
    "A launch video",
  );
  expect([valuesOf(envelope.decisions), envelope.state]).toEqual([["Use a dark background."], "confirmed"]);
});

test("another attempt in the same chat aims at the whole goal of the last", () => {
  // 141 characters after the trim. A stored objective has no blank at its end, so an untrimmed
  // goal could never equal it.
  const goal = "A launch video that shows every room of the new house, and its garden. ".repeat(2).trim();
  const { envelope } = freezeAvatarGrid(collectDirectVideoCorvantaContext({ intent: goal }).envelope);
  const prompt = `/clip-corvanta ${buildVideoReelmarkVisibleContinuationPrompt(goal, avatarGrid)}`;
  // The prompt was sent, or its thread was left before that and it waits without its selection.
  for (const [sent, draft] of [
    [[prompt], "/clip-corvanta"],
    [[], prompt],
  ] as const) {
    // The envelope frozen from the first attempt comes along with the chat. Both cases have to
    // give back its goal to the letter, not the text of the prompt.
    const chat = { ...chatOf(...sent), videoCorvantaContext: envelope };
    expect(collectTaskVideoCorvantaContext(chat, draft).envelope.objective?.value).toBe(goal);
  }
});

test("the newest twelve wishes stay, a repeat counts once, and a path keeps only its name", () => {
  // Fourteen texts hold thirteen different wishes, one more than the list takes, so wish 0 goes to
  // the ledger under its source m0. The repeated wish 11 takes no second place but cites both of
  // its messages.
  const wishes = [...Array.from({ length: 12 }, (_, index) => `wish ${index}`), "wish 11", "see /Users/lin/plan.md"];
  const { envelope } = collect(...wishes.flatMap((wish) => [wish, "Noted. Go on."]));
  expect(valuesOf(envelope.constraints).slice(0, 3)).toEqual(["see plan.md", "wish 11", "wish 10"]);
  expect(envelope.constraints[1]?.provenance).toHaveLength(2);
  expect(envelope.omissionLedger).toMatchObject([{ reason: "budget", provenance: [{ sourceId: "m0" }] }]);
});

test("a remembered file is bound only when the user has named it, and only media stay bound when frozen", () => {
  const attachmentMemory = ["brand-logo.png", "holiday.png", "brief.pdf"].map((name) => attachment(name));
  const chat = { ...chatOf("Use brand-logo"), attachmentMemory };
  // The picked brief.pdf is confirmed without being named. Of the remembered files, brand-logo.png
  // is bound because the message names it, and holiday.png is only suggested.
  const { envelope } = collectTaskVideoCorvantaContext(chat, "A launch video", [attachmentMemory[2]!]);
  const standing = ({ attachments }: typeof envelope) => attachments.map((held) => `${held.role} ${held.matchStatus}`);
  expect(standing(envelope)).toEqual(["other confirmed", "logo auto_bound", "image suggested"]);
  // Freezing excludes the PDF, which can't be an asset of the scene. The suggestion isn't bound,
  // so it stays as it is.
  expect(standing(freezeAvatarGrid(envelope).envelope)).toEqual([
    "other excluded",
    "logo auto_bound",
    "image suggested",
  ]);
});

test("a recording that is too large to copy doesn't cost the chat its video", () => {
  const megabytes = (name: string, count: number) => ({ ...attachment(name), size: count * 1024 ** 2 });
  const files = [megabytes("demo.mov", 300), megabytes("a.mp4", 200), megabytes("b.mp4", 200), megabytes("c.mp4", 200)];
  const { envelope } = collectTaskVideoCorvantaContext(chatOf("Show it"), "A launch video", files);
  // The 300 MB recording is refused on its own and adds nothing to the total. The next two files
  // bring the total to 400 MB, and the last would make it 600, which is over the limit.
  const bound = freezeAvatarGrid(envelope).generation.materials.map(({ attachmentId }) => attachmentId);
  expect(bound).toEqual(["picker-a-mp4", "picker-b-mp4"]);
});

test("the model's reading counts only where it cites the user", () => {
  const candidate = { category: "preference", confidence: "high", scope: "recommendation" } as const;
  // Citing the user's message is needed but not enough: "like" stands in m0 just as "blue" does
  // and is still left out. "Red" comes from m1, the assistant's message.
  const { envelope } = applyVideoCorvantaClassification(collect("I like blue", "Red is better. Trust me."), {
    candidates: [
      { ...candidate, text: "blue", sourceIds: ["m0"] },
      { ...candidate, text: "like", sourceIds: ["m0"] },
      { ...candidate, text: "Red", sourceIds: ["m1"] },
    ],
    attachmentRoleSuggestions: [],
    providerLabel: "model",
    fallbackReason: null,
  });
  expect(valuesOf(envelope.preferences)).toEqual(["blue"]);
});

test("a recommendation stays valid across a correction that it can't see", () => {
  const { envelope } = collect("ok", "Well. So?", "yes");
  const [first, second] = envelope.uncertainties;
  // Called without an id, it dismisses nothing and gives the hash to compare with. The
  // recommendation shows the first open question, so taking away the second leaves the hash alone.
  const hashAfter = (id = "") =>
    projectVideoCorvantaRecommendation(dismissVideoCorvantaUncertainty(envelope, id)).projectionHash;
  expect(hashAfter(second?.id)).toBe(hashAfter());
  expect(hashAfter(first?.id)).not.toBe(hashAfter());
  expect(setVideoCorvantaObjectiveOverride(envelope, " ")).toBe(envelope);
});

test("freezing drops the oldest wishes to fit, and refuses open questions and unbound pictures", () => {
  // Twelve wishes fit the list, so none is lost on collecting, but at 600 characters each they are
  // too long together for the recommendation. The number in front, which parseInt reads up to the
  // first x, tells which ones are left.
  const wishes = Array.from({ length: 12 }, (_, index) => [`${index}`.padEnd(600, "x"), "Noted. Go on."]);
  const { recommendation, envelope } = freezeAvatarGrid(collect(...wishes.flat()).envelope);
  expect(recommendation.constraints.map((wish) => Number.parseInt(wish, 10))).toEqual([11, 10, 9, 8, 7, 6]);
  expect(envelope.omissionLedger[0]).toMatchObject({ reason: "projection_budget", provenance: [{ sourceId: "m0" }] });

  expect(() => freezeAvatarGrid(collect("ok").envelope)).toThrow("requires review before freeze");
  const picture = attachment("team.png");
  // The picture is held and confirmed, but as a logo, which doesn't meet what the customization
  // asks of the same id.
  const asLogo = addVideoCorvantaLogoAttachment(
    collectDirectVideoCorvantaContext({ intent: "Team" }).envelope,
    picture,
  );
  expect(() => freezeAvatarGrid(asLogo, picture.id)).toThrow("media binding is invalid");
});

test("a chat that went on raises a conflict over the objective, which the user settles", () => {
  const before = collectTaskVideoCorvantaContext(chatOf("A launch video"), "");
  const after = collectTaskVideoCorvantaContext(chatOf("A launch video", "Sure. Which?", "A hiring video"), "");
  const { kind, result } = buildVideoCorvantaRefreshOutcome(
    before,
    mergeVideoCorvantaDelta(before, after),
    after.envelope.source.revision,
  );
  // The merge leaves the current objective in place until the user decides.
  expect([kind, result.envelope.state, result.envelope.objective?.value]).toEqual([
    "conflicts",
    "needs_review",
    "A launch video",
  ]);
  // With its one conflict settled, the envelope is confirmed. The first message is no longer the
  // objective but still stands among the constraints.
  expect(resolveVideoCorvantaConflict(result, "objective", "adopt_incoming").envelope).toMatchObject({
    state: "confirmed",
    objective: { value: "A hiring video" },
    constraints: [{ value: "A launch video" }],
  });
});
