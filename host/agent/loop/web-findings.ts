// What a turn has found on the web counts also when the model fails to answer from it, or denies it.
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import { foreignResult } from "../../core/foreign-text.ts";
import { extractGroundedWebSearchEvidenceData } from "../../providers/web/summaries/grounded-evidence.ts";
import {
  buildWebSearchSummaryLocalFallback,
  buildWebSummaryLocalExtractiveFallback,
  contradictsGroundedSearchSources,
} from "../../providers/web/summaries/local-summaries.ts";
import { buildWebSearchSummaryPrompt } from "../../providers/web/summaries/summary-prompts.ts";
import { outputOf } from "../tools/tool-results.ts";
import type { LoopingTurn } from "./loop-state.ts";
import { type LoopStep, tellModel } from "./loop-step.ts";

interface Finding {
  /** The address, or the words searched for. */
  source: string;
  markdown: string;
}

const mostLinks = 5;

/** Null for a turn that has done anything else: what it has found then is only a part of its work. */
function webFindings({ loop, frame }: LoopingTurn): { pages: Finding[]; searches: Finding[] } | null {
  const calls = [...loop.calls];
  if (frame.hasActed || loop.hasOtherFindings || calls.length === 0) return null;
  const findingsOf = (tool: string, input: string): Finding[] =>
    calls
      .filter(([, { name }]) => name === tool)
      .map(([key, call]) => ({
        source: toolInputString(call, input) ?? "",
        markdown: outputOf(loop.results.get(key)!),
      }));
  return { pages: findingsOf("fetch_url", "url"), searches: findingsOf("search_web", "query") };
}

/** A summary that needs no model; null when the web gave nothing to sum up. */
export function summarizeWebFindings(turn: LoopingTurn): string | null {
  const { pages = [], searches = [] } = webFindings(turn) ?? {};
  if (pages.length > 0) {
    const summaries = pages.map(({ source, markdown }) =>
      buildWebSummaryLocalExtractiveFallback(turn.prompt, `[${source}](${source})`, markdown),
    );
    // Each begins with the same sentence.
    return [...new Set(summaries.flatMap((summary) => summary.split("\n\n")))].join("\n\n");
  }
  const search = searches.findLast(hasSources);
  if (!search) return null;
  const { sources } = extractGroundedWebSearchEvidenceData(search.markdown);
  const links = sources.slice(0, mostLinks).map(({ title, url }, index) => `${index + 1}. [${title}](${url})`);
  return `${buildWebSearchSummaryLocalFallback(turn.prompt, search.source, search.markdown)}\n\n${links.join("\n")}`;
}

const hasSources = ({ markdown }: Finding) => extractGroundedWebSearchEvidenceData(markdown).sources.length > 0;

/** Some models say that a search found nothing although its sources lie before them. They are shown those once more. */
export function askAgainAboutSources(turn: LoopingTurn, answer: string): LoopStep | null {
  const { loop, prompt } = turn;
  const { pages = [], searches = [] } = webFindings(turn) ?? {};
  // With a page read, "no results" may be what the page says.
  const denied =
    pages.length === 0 &&
    searches.findLast(({ markdown }) =>
      contradictsGroundedSearchSources(answer, extractGroundedWebSearchEvidenceData(markdown)),
    );
  if (!denied || loop.isSearchShownAgain) return null;
  loop.isSearchShownAgain = true;
  const shown = buildWebSearchSummaryPrompt(prompt, denied.source, denied.markdown);
  return tellModel([
    { tool_use_id: "denied-search", content: foreignResult(shown, "search_web") },
    { tool_use_id: "denied-search-answer", content: "[system] The search did find these sources. Answer from them." },
  ]);
}
