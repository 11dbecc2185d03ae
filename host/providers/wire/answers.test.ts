/*
 * Checks how text, metadata and tool errors are read from a chat answer, and how advice on the
 * workbench is cut from its text.
 */
import { expect, test } from "vitest";
import { sanitizeProviderContent } from "./answer-text.ts";
import { extractOpenAICompatibleText, extractProviderToolErrors, openAICompletionMetadata } from "./chat-answer.ts";

const answer = (message: object, finish_reason?: string) => ({ choices: [{ message, finish_reason }] });

test("advice on the workbench is taken out of an answer", () => {
  // The blank line still belongs to the advice. The next plain sentence ends it, which is why the
  // list item after that is kept.
  const advice = "Suggested immediate path:\r\n1. Open it\n- Read it\n\n";
  expect(sanitizeProviderContent(`Done.  \n${advice}Then more.\n- kept`)).toBe("Done.\nThen more.\n- kept");
  expect(sanitizeProviderContent("Developer Mode is off, so labs-only controls are hidden.\nDone.")).toBe("Done.");
  expect(sanitizeProviderContent("Developer mode is off.")).toBe("Developer mode is off.");
});

// Characters are counted before trimming and without the joining line break, so the two text parts
// make 3 + 1 = 4. A blank answer counts 1 though it reads as the placeholder.
test.each([
  [answer({ content: " done " }, "stop"), "done", { finishReason: "stop", outputCharacters: 6 }],
  [
    answer({ content: [{ type: "text", text: " a " }, { type: "image_url" }, { type: "text", text: "b" }] }),
    "a\nb",
    { outputCharacters: 4 },
  ],
  [answer({ content: " " }), "No text returned from provider.", { outputCharacters: 1 }],
  [{ choices: [] }, "No text returned from provider.", { outputCharacters: 0 }],
  [null, "No text returned from provider.", { outputCharacters: 0 }],
])("the chat answer %j reads %j", (given, text, metadata) => {
  expect(extractOpenAICompatibleText(given)).toBe(text);
  expect(openAICompletionMetadata(given)).toEqual(metadata);
});

test("failed calls on remote tool servers are named with their server", () => {
  const failed = (server_label: string | undefined, error: string) => ({ type: "mcp", mcp: { server_label, error } });
  // Without a label the error stands alone; a blank error is dropped.
  const tool_calls = [failed(" docs ", " gone "), failed(undefined, " late "), failed("", " "), { type: "function" }];
  expect(extractProviderToolErrors(answer({ tool_calls }))).toEqual(["docs: gone", "late"]);
});
