/*
 * Runs the three video advisors against a scripted model or a host without one, and checks what
 * they return and what the model was asked. Requests and answers are valid apart from the defect a
 * row names, so the expected reason points at one rule. Refused answers must end in a fallback
 * result, not in a rejected promise.
 */
import { expect, test } from "vitest";
import { attachment, collectionOf, freezeAvatarGrid, longChat } from "../../../../dev/video/selection.fixture.ts";
import { startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { classifyVideoCorvantaContext } from "../context/classify-context.ts";
import { recommendVideoReelmark } from "./recommend-styles.ts";
import { suggestClipCustomization } from "./suggest-clip-text.ts";

/** A host whose model gives this answer, and gives it again when asked to repair it. */
async function answering(answer?: object) {
  const scripted = await startScriptedHost();
  // The answer is queued twice because a refused one is followed by a repair request. Without an
  // answer nothing is scripted, and the gateway's own reply is used.
  if (answer) scripted.gateway.scriptReplies({ text: JSON.stringify(answer) }, { text: JSON.stringify(answer) });
  // Joins every request into one string, so a test can look for text in the first prompt or in the
  // repair prompt.
  return { model: scripted.host.providerService, asked: () => JSON.stringify(scripted.requests()) };
}

// The records are the focus, the title, these messages and the picture.
const collection = collectionOf(
  ["Background music, please", "Shall I add a title?", "ok", "Fine. More?", "No background music"],
  [attachment("team.png")],
);
/**
 * Sources are given by position in the collection, counted from 1. The focus is source-1 and the
 * title source-2, so source-3 to source-7 are the five messages m0 to m4, and source-8 is the
 * picture.
 */
const candidate = (text: string, sources: number[], changes: object = {}) => ({
  category: "preference",
  text,
  sourceIds: sources.map((source) => `source-${source}`),
  confidence: "high",
  scope: "recommendation",
  ...changes,
});

test("the classifier sees aliases only, and its answer comes back with the real ids", async () => {
  // The full-width letter and the double space show that a quotation is matched despite width,
  // case and spacing. The decision cites both the offer in m1 and the "ok" in m2 that accepts it.
  const candidates = [candidate("ＢACKGROUND  music", [3]), candidate("add a title", [4, 5], { category: "decision" })];
  const { model, asked } = await answering({ candidates, texts: { title: "Background music", subtitle: "" } });
  expect(await classifyVideoCorvantaContext(collection, model)).toMatchObject({
    fallbackReason: null,
    candidates: [{ sourceIds: ["m0"] }, { sourceIds: ["m1", "m2"] }],
    texts: { title: "Background music" },
  });
  // The real message, thread and attachment ids must not appear in any request.
  expect(asked()).not.toMatch(/\bm0\b|thread-1|picker-team/);
});

// The decision about "More" cites source-7, a reply that doesn't accept the offer in source-6.
// Source-99 lies beyond the eight records. In the contradiction each candidate quotes a real
// message, so it is the pair that fails.
test.each<[string, object]>([
  ["words that nobody said", { candidates: [candidate("rock", [3])] }],
  ["a title that nobody said", { candidates: [], texts: { title: "Jazz" } }],
  ["only the assistant's words", { candidates: [candidate("add a title", [4])] }],
  ["a record that wasn't supplied", { candidates: [candidate("music", [3, 99])] }],
  ["an unconfirmed decision", { candidates: [candidate("More", [6, 7], { category: "decision" })] }],
  ["a contradiction", { candidates: [candidate("background music", [3]), candidate("no background music", [7])] }],
  [
    "another role for a confirmed file",
    { candidates: [], attachmentRoleSuggestions: [{ attachmentId: "attachment-1", role: "logo", confidence: "low" }] },
  ],
])("a classification with %s is refused whole", async (_, answer) => {
  const { model } = await answering(answer);
  expect(await classifyVideoCorvantaContext(collection, model)).toMatchObject({
    fallbackReason: "provider_invalid",
    candidates: [],
  });
});

// The first two requests are valid and get as far as the provider, even with a message of 3800
// characters. The other three are refused earlier: a chat that is too long, a record that occurs
// twice, and a picture record whose text was altered.
test.each([
  [collection, "provider_unavailable"],
  [collectionOf(["Summarise the report", "It has many parts. ".repeat(200)]), "provider_unavailable"],
  [collectionOf(longChat()), "invalid_request"],
  [{ ...collection, records: [...collection.records, collection.records[0]] }, "invalid_request"],
  [{ ...collection, records: [{ ...collection.records.at(-1), text: "other.png" }] }, "invalid_request"],
])("without a model, classification %# falls back", async (request, fallbackReason) => {
  expect(await classifyVideoCorvantaContext(request, createTestHost().providerService)).toMatchObject({
    fallbackReason,
  });
});

/**
 * Both candidates share the fact "Is short.", while the other fact belongs to one of them.
 * Retaining "b" makes the page's own order b, a.
 */
const rerank = {
  intent: "A launch video",
  context: freezeAvatarGrid(collection.envelope).recommendation,
  retainedKey: "b",
  candidates: ["a", "b"].map((key) => ({ key, cardName: key, styleName: key, facts: [`Suits ${key}.`, "Is short."] })),
};
/**
 * The model's order is a, b, the reverse of the fallback's, so the two outcomes can't be mistaken
 * for each other.
 */
const explained = (...pairs: [string, string][]) => ({
  orderedKeys: ["a", "b"],
  recommendations: pairs.map(([key, explanation]) => ({ key, explanation })),
});

// "It SUITS A, truly" passes because case and the fact's full stop are ignored. "It is brief"
// contains neither fact of "a". The third row explains "b" first although "a" is ordered first,
// and the fourth has the right length but lacks "b".
test.each<[object, string | null]>([
  [explained(["a", "It SUITS A, truly"], ["b", "Is short."]), null],
  [explained(["a", "It is brief"], ["b", "Is short."]), "not grounded"],
  [explained(["b", "Is short."], ["a", "Is short."]), "must describe the first ordered"],
  [{ ...explained(["a", "Is short."], ["b", "Is short."]), orderedKeys: ["a", "a"] }, "ordered key is invalid"],
])("ranking %# is taken, or sent back once and then replaced by the page's own order", async (answer, complaint) => {
  const { model, asked } = await answering(answer);
  expect(await recommendVideoReelmark(rerank, model)).toMatchObject(
    complaint
      ? { fallbackReason: "provider_invalid", orderedKeys: ["b", "a"], explanations: { a: "Suits a.", b: "Suits b." } }
      : { fallbackReason: null, orderedKeys: ["a", "b"], explanations: { a: "It SUITS A, truly" } },
  );
  // After a refusal the complaint must have reached the model in the repair request. Otherwise the
  // first prompt is checked for the retained key.
  expect(asked()).toContain(complaint ?? "Retained key: b");
});

// The altered objective is the sole difference from the valid request above. No order comes back,
// since an invalid request offers no candidates to fall back on.
test("a ranking request whose context was changed is invalid", async () => {
  const request = { ...rerank, context: { ...rerank.context, objective: "Another" } };
  expect(await recommendVideoReelmark(request, createTestHost().providerService)).toMatchObject({
    fallbackReason: "invalid_request",
    orderedKeys: [],
  });
});

// Three values exceed the two allowed, "too long" has 8 characters where 4 fit, and 33 is one
// above the highest maxItems a request may ask for.
test.each<[object | undefined, object, object]>([
  [undefined, {}, { fallbackReason: null, fieldId: "items", values: ["one", "two"] }],
  [{ values: ["a", "b", "c"] }, {}, { fallbackReason: "provider_invalid" }],
  [{ values: ["too long"] }, {}, { fallbackReason: "provider_invalid" }],
  [undefined, { maxItems: 33 }, { fallbackReason: "invalid_request" }],
])("a shortened list %j for a request with %j", async (answer, changes, expected) => {
  // The value "three" is longer than maxCharacters, which is valid here: that bound applies to the
  // answer, not to the list to be shortened.
  const request = {
    styleKey: "s",
    fieldId: "items",
    label: "List",
    values: ["one", "two", "three"],
    maxItems: 2,
    maxCharacters: 4,
  };
  expect(await suggestClipCustomization({ ...request, ...changes }, (await answering(answer)).model)).toMatchObject(
    expected,
  );
});
