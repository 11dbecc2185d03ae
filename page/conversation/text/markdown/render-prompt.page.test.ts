/*
 * Shows prompts with renderPromptInto and reads the blocks back, typed text as strings and code as
 * objects, so a case also fixes where one block ends.
 */
import { expect, test } from "vitest";
import { renderPromptInto } from "./render-prompt.ts";

test.each([
  ["# note\n- __init__ is a*b*c\n\n    [x](y) `z`", ["# note\n- __init__ is a*b*c\n\n    [x](y) `z`"]],
  ["Why?\r\n```py\r\n  a = 1\r\n```\r\n  Thanks", ["Why?", { code: "  a = 1" }, "  Thanks"]],
  ["````md\n```\ninner\n```\n````", [{ code: "```\ninner\n```" }]],
  ["````a\n```b\n```\nend", ["````a", { code: "" }, "end"]],
  ["```inline``` stays\n```\nnever closed", ["```inline``` stays\n```\nnever closed"]],
])("the prompt %j keeps all but its fences", (prompt, expected) => {
  const container = document.createElement("div");
  renderPromptInto(container, prompt);
  const blocks = [...container.children].map((block) =>
    block.matches("p") ? block.textContent : { code: block.querySelector("code")?.textContent },
  );
  expect(blocks).toEqual(expected);
});

test("a long prompt of fences that are never closed is shown at once", () => {
  const container = document.createElement("div");
  // The "a" beside the backticks keeps these fences from closing another. Searching onward from
  // each would take quadratic time; one backward pass finds that none can close.
  renderPromptInto(container, "```a\n".repeat(200_000));
  expect(container.children).toHaveLength(1);
});
