/*
 * Checks which items a request holds and in what order: for a call outside a turn, a turn with a
 * history and a turn without one. The cases share a tool continuation and a tiny image, which
 * shows the same inputs added in one mode and left out in another. The limits on observed images
 * and the token estimate are checked as well.
 */
import { expect, test } from "vitest";
import { type ProviderItem, userTextItem } from "../provider-items.ts";
import { imageInputsToItem } from "./observation-images.ts";
import { estimateProviderRequestTokens } from "./prompt-estimate.ts";
import { buildRequestAssembly, continuationToItems } from "./request-assembly.ts";

const dataUrl = "data:image/png;base64,AAAA";
/**
 * The second result has an id that is not among the previous calls, so it answers none of them.
 */
const toolContinuation = {
  previousAssistantContent: " I read it. ",
  previousToolCalls: [{ id: "1", name: "read", input: { path: "a" } }],
  toolResults: [
    { tool_use_id: "1", content: "text", is_error: true },
    { tool_use_id: "nudge", content: "Answer now." },
  ],
};

test("a continuation replays the calls with their results; a result of no call becomes a note", () => {
  expect(continuationToItems(toolContinuation)).toEqual([
    { type: "message", role: "assistant", content: [{ type: "text", text: "I read it." }] },
    { type: "function_call", callId: "1", name: "read", arguments: { path: "a" } },
    { type: "function_call_output", callId: "1", content: [{ type: "text", text: "text" }], isError: true },
    { ...userTextItem("Answer now."), isNote: true },
  ]);
});

test("a call outside a turn holds its task, the continuation and the observed images", () => {
  const { items } = buildRequestAssembly("Fix it", "", null, { toolContinuation, imageInputs: [{ dataUrl }] });
  expect(items[0]).toEqual(
    userTextItem(
      "You are Corvanta, a local coding workbench assistant.\nWorkspace: Not selected\n" +
        "Respond concisely with practical next steps, likely files, and immediate checks.\n\nUser task: Fix it",
    ),
  );
  // The task, the earlier reply, the call, its output, the note and the image message make six.
  expect(items).toHaveLength(6);
  expect(items.at(-1)).toMatchObject({ content: [{ text: "Current observation" }, { dataUrl, width: 0 }] });
});

test("a request with a history adds nothing to it but what holds for this request alone", () => {
  const items: ProviderItem[] = [userTextItem("earlier"), userTextItem("now")];
  // Because the context has items, the continuation and the image are left out: the history counts
  // as holding them already. The state goes in at index 1, right before the running turn, and both
  // notes become one item at the end.
  const context = { items, currentTurnIndex: 1, stateMessage: "state", transientNotes: ["a", "b"] };
  const assembly = buildRequestAssembly("now", "/w", context, { toolContinuation, imageInputs: [{ dataUrl }] });
  expect(assembly.items).toMatchObject(["earlier", "state", "now", "a\n\nb"].map(userTextItem));
});

test("a turn without a history carries its instructions with the request", () => {
  // Facts join the instructions only when the context has no items.
  const { instructions, items } = buildRequestAssembly("Fix it", "/w", { instructionFacts: ["Write short."] });
  expect(instructions).toMatch(/\n\nWrite short\.$/);
  expect(items).toEqual([userTextItem("Fix it")]);
});

const padded = (length: number) => dataUrl.padEnd(length, "A");

// The order of the checks matters: 23 images fail on their number before their empty addresses are
// looked at. Three of 3,000,000 characters are each within 4,194,304, but their 9,000,000 exceed
// the 8,388,608 allowed together.
test.each([
  ["Too many observation images.", Array.from({ length: 23 }, () => ({ dataUrl: "" }))],
  [
    "Observation images exceed the total size limit.",
    Array.from({ length: 3 }, () => ({ dataUrl: padded(3_000_000) })),
  ],
  ["Invalid observation image.", [{ dataUrl: padded(4 * 1024 * 1024 + 1) }]],
  ["Invalid observation image.", [{ dataUrl: "https://images.example/a.png" }]],
])("observed images are refused: %s", (message, images) => {
  expect(() => imageInputsToItem(images)).toThrow(message);
  // Unchecked, the same images pass, each as a label and an image part.
  expect(imageInputsToItem(images, false)?.content).toHaveLength(2 * images.length);
});

test("the estimate counts what the request would send", () => {
  const context = { items: [userTextItem("now")] };
  const image = { type: "image" as const, dataUrl: "", width: 512, height: 512 };
  const withImage = {
    items: [...context.items, { type: "message" as const, role: "user" as const, content: [image] }],
  };
  const estimate = (items: typeof context) => estimateProviderRequestTokens("now", "/w", items);
  // All that both requests share cancels out. The image's address is empty, so the 259 cannot come
  // from the length of its data.
  expect(estimate(withImage) - estimate(context)).toBe(4 + 255);
});

test("a history that a crash left ending with the model's reply is not sent as if that were to be continued", () => {
  const items = [userTextItem("now"), { ...userTextItem("Done."), role: "assistant" as const }];
  // The history stays whole, and the note behind it makes a user message the last one.
  expect(buildRequestAssembly("now", "/w", { items }).items.slice(2)).toMatchObject([
    { role: "user", content: [{ text: expect.stringContaining("interrupted") }] },
  ]);
});
