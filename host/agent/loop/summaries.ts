// A turn that summarises web pages or a document says so in its steps, and is told to finish in words that fit.

import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { hasExplicitSaveIntentText } from "../../actions/intents/prompt-wishes.ts";
import { buildDocumentSummaryForcedFinalToolResults } from "../loop-ending/forced-final.ts";
import { buildWebSummaryBudgetExhaustedToolResults } from "../tools/tool-results.ts";
import type { LoopingTurn } from "./loop-state.ts";

const asksForSummary = /总结|摘要|概括|归纳|\bsummar(?:y|i[sz]e)\b/i;
const documentPath = /\.(?:pdf|docx|xlsx|pptx)$/i;

const summaries = [
  {
    hasSource: ({ name }: ToolCallUse) => name === "fetch_url",
    title: "Composing grounded summary",
    detail: "Collected web content; composing a grounded answer from the gathered evidence.",
    budgetTitle: "Web summary budget reached - composing final answer",
    finalResults: buildWebSummaryBudgetExhaustedToolResults,
  },
  {
    hasSource: (call: ToolCallUse) =>
      call.name === "read_file" && documentPath.test(toolInputString(call, "path") ?? ""),
    title: "Composing document summary",
    detail: "Extracted document content; composing the summary.",
    budgetTitle: "Tool budget reached - composing final answer",
    finalResults: buildDocumentSummaryForcedFinalToolResults,
  },
];

/** What the turn is summarising; undefined for any other turn, and until it has read a source. */
export function summaryOf({ prompt, loop }: LoopingTurn) {
  // One that is to be saved needs a write at the end, which these words would forbid.
  if (!asksForSummary.test(prompt) || hasExplicitSaveIntentText(prompt)) return undefined;
  const gathered = [...loop.calls.values()];
  return summaries.find(({ hasSource }) => gathered.some(hasSource));
}
