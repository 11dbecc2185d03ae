// A turn may take hundreds of rounds as long as they don't repeat each other.
import { hash } from "node:crypto";
import type { ToolContinuation, ToolLoopResumeState } from "../../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { toolCallCacheKey } from "../tools/cache-keys.ts";
import { maxNoProgressInformationalToolRounds, maxRepeatedRounds, maxWaitingRounds } from "./limits.ts";

type Members =
  | "consecutiveNoProgressToolRounds"
  | "noProgressBudgetExhausted"
  | "recentRounds"
  | "toolLoopTerminalFallbackAttempted";
type Progress = Required<Pick<ToolLoopResumeState, Members>>;

export const progressOf = ({
  consecutiveNoProgressToolRounds,
  noProgressBudgetExhausted,
  recentRounds = [],
  toolLoopTerminalFallbackAttempted,
}: ToolLoopResumeState): Progress => ({
  consecutiveNoProgressToolRounds,
  noProgressBudgetExhausted,
  recentRounds,
  toolLoopTerminalFallbackAttempted,
});

/** Enough to notice a model that goes in a circle of edits and tests. */
const mostRemembered = 12;

/**
 * What changes with a round, which is new unless one of the last had the same calls with the same results.
 * While programs run, any look may be a wait for them.
 */
export function progressAfter(
  before: Progress,
  round: Pick<ToolContinuation, "previousToolCalls" | "toolResults">,
  { commandPrograms }: Pick<CorvantaBackendHost, "commandPrograms">,
) {
  const digest = digestOf(round);
  const isReadable = round.previousToolCalls.some(({ unreadable }) => !unreadable);
  if (isReadable && !before.recentRounds.includes(digest)) {
    return {
      recentRounds: [digest, ...before.recentRounds].slice(0, mostRemembered),
      consecutiveNoProgressToolRounds: 0,
      noProgressBudgetExhausted: false,
      toolLoopTerminalFallbackAttempted: false,
    };
  }
  const repeated = before.consecutiveNoProgressToolRounds + 1;
  const commands = round.previousToolCalls.filter(({ name }) => name === "run_command");
  const waits = commands.some(({ input }) => pause.test(String(input.command)));
  const mayHaveNews = commands.length > 0 || commandPrograms.size > 0;
  const most = mayHaveNews ? maxRepeatedRounds : maxNoProgressInformationalToolRounds;
  return {
    consecutiveNoProgressToolRounds: repeated,
    noProgressBudgetExhausted: repeated >= (waits ? maxWaitingRounds : most),
  };
}

const pause = /\b(?:sleep|wait|watch|timeout)\b/i;

/** The host numbers what it tells: evidence, searches, and the files with long outputs. */
const numbered = /\bevidence_ref=\S+|\bsearch_\d+|[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

function digestOf({
  previousToolCalls,
  toolResults,
}: Pick<ToolContinuation, "previousToolCalls" | "toolResults">): string {
  const told = toolResults.map(({ content }) => content.replace(numbered, ""));
  return hash("sha256", JSON.stringify([previousToolCalls.map(toolCallCacheKey), told])).slice(0, 16);
}
