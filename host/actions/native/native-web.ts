/*
 * Runs the web search and web page actions through the host's provider service and returns a
 * record for failures and stops too. What to look for comes from the intent staged on the host,
 * or, when that doesn't fit the run, from the text of the command itself. search() and read()
 * throw when something is missing or a provider fails; executeNativeWebCommand turns that into an
 * outcome in one place.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { quotedArguments } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { personText, untilStopped } from "../../agent/informational/web.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { trimOutput } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { mergeGroundedWebResults } from "../../providers/web/grounded/grounded-bundle.ts";
import { type RunOutcome, recordOfRun } from "../results/run-record.ts";
import { classifyNativeWebFailure, sanitizeWebStageErrorMessage } from "../results/web-failure.ts";
import { failedAction, finishedAction, MAX_ERROR_LENGTH } from "./action-outcome.ts";

export const WEB_SEARCH_OPTIONS = { timeoutMs: 12_000, retryDelaysMs: [2_000] };
const WEB_FETCH_OPTIONS = { timeoutMs: 20_000, retryDelaysMs: [2_000] };

const SEARCH_FAILED = "Supplemental search failed; continuing with the explicit page only.";

export async function executeNativeWebCommand(
  host: CorvantaBackendHost,
  session: { id: string },
  suggestion: CommandSuggestion,
  executionId: string,
  startedAt: string,
): Promise<ExecutionRecord> {
  const [action] = suggestion.args;
  // The host holds one intent for all sessions.
  const staged = host.activeLocalActionSessionId === session.id ? host.activeLocalActionIntent : null;
  // An intent counts only if it belongs to this session and has this action's type. Otherwise a
  // run could search for what another session asked.
  const intent = staged?.type === action ? staged : null;
  // Every action but "search-web" is taken as a fetch.
  const [stage, carryOut] = action === "search-web" ? (["search", search] as const) : (["fetch", read] as const);
  const outcome = await untilStopped(carryOut(host, suggestion, intent)).catch((error) => {
    if (executionAbortContext.getStore()?.aborted) {
      // A stop has no exit code, which tells it from a provider's failure with its exit code of 1.
      return { ...failedAction(`${suggestion.label} was stopped before it finished.`, ""), exitCode: null };
    }
    const { summary, stderr } = describeFailure(stage, error);
    return failedAction(summary, stderr);
  });
  return recordOfRun({ suggestion, executionId, startedAt }, outcome);
}

async function search(
  host: CorvantaBackendHost,
  suggestion: CommandSuggestion,
  intent: LocalActionIntent | null,
): Promise<RunOutcome> {
  // A blank query counts as missing, so the command's text is tried next.
  const query = intent?.searchQuery?.trim() || recoverFromCommand(host, suggestion, "Search-Web", "query");
  if (!query) throw new Error("Search query is missing for the official web search route.");
  // The undefined holds the place in which read() passes the page's address.
  const { result } = await host.providerService.searchWeb(query, ...domainsOf(intent), undefined, WEB_SEARCH_OPTIONS);
  return finishedAction(suggestion, result.markdown);
}

async function read(
  host: CorvantaBackendHost,
  suggestion: CommandSuggestion,
  intent: LocalActionIntent | null,
): Promise<RunOutcome> {
  const url = intent?.sourceUrl?.trim() || recoverFromCommand(host, suggestion, "Fetch-Url", "URL");
  if (!url) throw new Error("Source URL is missing for the official web reader route.");
  const options = { ...WEB_FETCH_OPTIONS, personText: personText(host) };
  const { result: page } = await host.providerService.fetchWeb(url, ...domainsOf(intent), options);
  // False, undefined or empty unless the intent asks for a search as well and names a query; then
  // the page alone is the result.
  const query = intent?.webMode === "search-then-fetch-canonical" && intent.searchQuery?.trim();
  if (!query) return finishedAction(suggestion, page.markdown);

  // The page is already in hand here, so a failed search must not lose it. This inner catch keeps
  // the error from the outer one, which would fail the whole action.
  try {
    const { result: found } = await host.providerService.searchWeb(
      query,
      ...domainsOf(intent),
      url,
      WEB_SEARCH_OPTIONS,
    );
    return finishedAction(suggestion, mergeGroundedWebResults(query, url, page, found).markdown);
  } catch (error) {
    const { stderr } = describeFailure("search", error);
    // Stays completed with exit code 0. The summary and stderr come after the spread to replace
    // those of a plain success, and the reason also goes below the page, where a reader of stdout
    // finds it.
    return {
      ...finishedAction(suggestion, `${page.markdown}\n\n> ${SEARCH_FAILED}\n> Reason: ${stderr}`),
      summary: SEARCH_FAILED,
      stderr: trimOutput(stderr, MAX_ERROR_LENGTH),
    };
  }
}

/**
 * Allowed domains first, then blocked, in the order of the provider's parameters. No intent gives
 * two empty lists, so the arguments after them keep their places.
 */
const domainsOf = (intent: LocalActionIntent | null) =>
  [intent?.allowedDomains ?? [], intent?.blockedDomains ?? []] as const;

/**
 * The stage selects the wording: a search that fails inside read() is described as "search",
 * although the action is a fetch.
 */
function describeFailure(stage: "search" | "fetch", error: unknown): { summary: string; stderr: string } {
  const { summary, stderrPrefix } = classifyNativeWebFailure(stage, error);
  return { summary, stderr: `${stderrPrefix}: ${sanitizeWebStageErrorMessage(stage, errorMessage(error))}` };
}

/** For a run whose intent is gone, such as one started again from the outline. */
function recoverFromCommand(
  host: CorvantaBackendHost,
  { command }: CommandSuggestion,
  name: "Search-Web" | "Fetch-Url",
  what: string,
): string {
  // The command has one value, whatever quotes stand in it.
  const value = quotedArguments(name, command)?.join('" "').trim() ?? "";
  // The caller throws its own error for an empty value. Leaving before the counter and the runtime
  // step means that they show only recoveries that worked.
  if (!value) return "";
  host.nativeWebFallbackRecoveries++;
  const detail = `Native web command lost intent context, recovered ${what} "${value}" from command string.`;
  host.pushRuntimeStep("provider", `${name} fallback ${what} parsed from suggestion`, detail, "active");
  return value;
}
