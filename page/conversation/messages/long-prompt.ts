// A prompt that holds a pasted log shows its beginning, or nobody would find the answer below it.
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { button, element } from "../element.ts";
import { renderPromptInto } from "../text/markdown/render-prompt.ts";

const t = defineTexts({
  all: { "zh-CN": "展开全文（{count} 字）", "en-US": "Show all ({count} characters)" },
  less: { "zh-CN": "收起", "en-US": "Show less" },
});

/**
 * The limit for folding is far above what a folded prompt shows, so unfolding always reveals a
 * good deal. A prompt of 41 short lines shows 12 and hides 29, while one of 40 is shown whole.
 */
const LONG = { lines: 40, characters: 4_000 };
const SHOWN = { lines: 12, characters: 1_000 };

const disclosureOf = (messageId: string): string => `prompt:${messageId}`;

export const isPromptExpanded = (messageId: string): boolean =>
  state.expandedThreadEvidenceIds.has(disclosureOf(messageId));

/** The caller draws the turn again. */
export function togglePrompt(messageId: string): void {
  const id = disclosureOf(messageId);
  // `delete` returns true when the id was there, so a single call both closes an expanded prompt
  // and tells whether to expand it instead.
  if (!state.expandedThreadEvidenceIds.delete(id)) state.expandedThreadEvidenceIds.add(id);
}

export function renderPrompt(content: Element, messageId: string, prompt: string): void {
  // The limit on `split` stops it after 41 parts, which is enough to know that there are more than
  // 40 lines.
  const isLong = prompt.length > LONG.characters || prompt.split("\n", LONG.lines + 1).length > LONG.lines;
  const isExpanded = isPromptExpanded(messageId);
  const text = content.appendChild(element("div", "rich"));
  renderPromptInto(text, isLong && !isExpanded ? beginningOf(prompt) : prompt);
  if (!isLong) return;
  const label = isExpanded ? t("less") : t("all", { count: prompt.length.toLocaleString("en-US") });
  const attributes = {
    class: "button quiet small",
    "aria-expanded": String(isExpanded),
    "data-prompt-toggle": messageId,
  };
  text.append(button(attributes, label));
}

/** Closes a code block that it cuts off, which would otherwise be text. */
function beginningOf(prompt: string): string {
  // Cuts by characters first and by lines second, so whichever limit is hit earlier decides. The
  // last line may end in the middle of a word.
  const lines = prompt.slice(0, SHOWN.characters).split("\n").slice(0, SHOWN.lines);
  // Fences come in pairs, so an odd number of them means that the cut fell inside a block. With 3
  // fence lines, the third has opened one, and a closing fence is added on its own line.
  const isInCode = lines.filter((line) => /^[ \t]*```/.test(line)).length % 2 === 1;
  return `${lines.join("\n")}…${isInCode ? "\n```" : ""}`;
}
