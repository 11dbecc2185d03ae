// A turn that summarises web pages or a document says so in its steps, and is told to finish in words that fit.

import { basename } from "node:path";
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { hasExplicitSaveIntentText } from "../../actions/intents/prompt-wishes.ts";
import { foreignResult } from "../../core/foreign-text.ts";
import { buildAttachmentSummaryPrompt, buildWebSummaryPrompt } from "../../providers/web/summaries/summary-prompts.ts";
import { buildDocumentSummaryForcedFinalToolResults } from "../loop-ending/forced-final.ts";
import { buildWebSummaryBudgetExhaustedToolResults, outputOf } from "../tools/tool-results.ts";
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
    mostShown: 3,
    buildPrompt: (request: string, call: ToolCallUse, output: string) =>
      buildWebSummaryPrompt(request, toolInputString(call, "url") ?? "", output),
  },
  {
    hasSource: (call: ToolCallUse) =>
      call.name === "read_file" && documentPath.test(toolInputString(call, "path") ?? ""),
    title: "Composing document summary",
    detail: "Extracted document content; composing the summary.",
    budgetTitle: "Tool budget reached - composing final answer",
    finalResults: buildDocumentSummaryForcedFinalToolResults,
    mostShown: 1,
    buildPrompt(request: string, call: ToolCallUse, output: string) {
      const path = toolInputString(call, "path") ?? "";
      return buildAttachmentSummaryPrompt(request, { name: basename(path), path }, output);
    },
  },
];

/** What the turn is summarising; undefined for any other turn, and until it has read a source. */
export function summaryOf({ prompt, loop }: LoopingTurn) {
  // One that is to be saved needs a write at the end, which these words would forbid.
  if (!asksForSummary.test(prompt) || hasExplicitSaveIntentText(prompt)) return undefined;
  const gathered = [...loop.calls.values()];
  return summaries.find(({ hasSource }) => gathered.some(hasSource));
}

/** For a model that goes on gathering when it should sum up: its last sources once more, and the end of its tools. */
export function demandSummary(turn: LoopingTurn, pendingCalls: readonly ToolCallUse[]): ToolCallResult[] | null {
  const summary = summaryOf(turn);
  const [demand] = summary?.finalResults(pendingCalls) ?? [];
  if (!summary || !demand) return null;
  const { calls, results } = turn.loop;
  const sources = [...calls].filter(([, call]) => summary.hasSource(call)).slice(-summary.mostShown);
  const shown = sources.map(([key, call]) => ({
    tool_use_id: `summary-of-${call.id}`,
    content: foreignResult(summary.buildPrompt(turn.prompt, call, outputOf(results.get(key)!)), call.name),
  }));
  // The calls themselves are answered already, and a second result of theirs would not reach the model.
  return [...shown, { ...demand, tool_use_id: "forced-summary-final" }];
}
