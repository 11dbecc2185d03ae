/*
 * Runs web searches and page fetches for the model through the provider service. Both turn the
 * call into a local action, show it as a command and stop waiting when the turn is aborted.
 * Fetches also share a set of refusing domains per owner on the host: a 403 puts the domain there,
 * and later calls for it are answered without a request.
 */
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isRecord } from "../../../shared/rules.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { ownWords } from "../../../shared/text/quoted-text.ts";
import { buildLocalActionCommand } from "../../actions/local/local-action-command.ts";
import { executionAbortContext, executionContext } from "../../core/call-contexts.ts";
import { waitForAbortableProvider } from "../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildLocalActionIntentFromToolCall } from "../plans/read-suggestions.ts";
import { buildToolCallResultContent } from "../tools/tool-results.ts";
import type { InformationalCall } from "./informational-call.ts";
import { asCommand, endStep, unsupportedCall } from "./tool-command.ts";

/**
 * One retry after two seconds, for searches and fetches alike.
 */
const retryDelaysMs = [2_000];

export async function searchWeb(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall } = call;
  const intent = buildLocalActionIntentFromToolCall(toolCall, null);
  if (!intent) return unsupportedCall(toolCall);
  const suggestion = buildLocalActionCommand(intent);

  return asCommand(host, call, suggestion, async () => {
    const query = intent.searchQuery?.trim();
    // Thrown inside the work, so asCommand fails the step and answers the call.
    if (!query) throw new Error("Search query is missing.");
    const search = host.providerService.searchWeb(query, [], [], undefined, { timeoutMs: 12_000, retryDelaysMs });
    const { result } = await untilStopped(search);
    endStep(call, true, suggestion.command);
    return { tool_use_id: toolCall.id, content: buildToolCallResultContent(suggestion.label, result.markdown) };
  });
}

export async function fetchUrl(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, step } = call;
  const intent = buildLocalActionIntentFromToolCall(toolCall, null);
  if (!intent) return unsupportedCall(toolCall);
  const suggestion = buildLocalActionCommand(intent);

  return asCommand(host, call, suggestion, async () => {
    const url = intent.sourceUrl?.trim();
    if (!url) throw new Error("Source URL is missing.");
    // The set is keyed by host name, so one refused page blocks every other path on that host,
    // while a subdomain counts on its own. Text that doesn't parse as a URL serves as its own key.
    const domain = URL.parse(url)?.hostname ?? url;
    const refusing = refusingDomains(host, call);
    // This has to come before the request. The step is closed here by hand, because returning a
    // result doesn't make asCommand end it.
    if (refusing.has(domain)) {
      const detail = `Domain ${domain} already returned HTTP 403 in this turn; skipping repeated fetch.`;
      step.push(`${toolCall.name} skipped`, detail, "failed");
      return buildFetchDomain403SkipResult(toolCall, domain);
    }
    try {
      const { result } = await untilStopped(
        host.providerService.fetchWeb(url, [], [], { timeoutMs: 20_000, retryDelaysMs, personText: personText(host) }),
      );
      endStep(call, true, suggestion.command);
      return { tool_use_id: toolCall.id, content: buildToolCallResultContent(suggestion.label, result.markdown) };
    } catch (error) {
      // Anything but a 403 goes on to asCommand, which ends the step. A 403 is handled here in
      // full and must not be thrown on, or the step would end twice.
      if (!isRecord(error) || error.status !== 403) throw error;
      refusing.add(domain);
      endStep(call, false, errorMessage(error));
      return buildFetchDomain403SkipResult(toolCall, domain);
    }
  });
}

/** A web request can't be cancelled, but a stopped turn must not wait for it. */
export function untilStopped<Value>(request: Promise<Value>): Promise<Value> {
  // The signal comes from the async context, so this has to be called within the turn's execution;
  // outside of one the request is simply awaited.
  const signal = executionAbortContext.getStore();
  return signal ? waitForAbortableProvider(request, signal) : request;
}

/** A call without an owner belongs to no turn, so nothing is remembered for it. */
function refusingDomains(host: CorvantaBackendHost, { ownerId }: InformationalCall): Set<string> {
  const domains = host.fetchUrl403Domains.get(ownerId ?? "") ?? new Set();
  // The set is stored even while empty, so that a domain added later by the caller lands in the
  // one that the next call reads. With no owner the caller gets a set that is dropped afterwards.
  if (ownerId) host.fetchUrl403Domains.set(ownerId, domains);
  return domains;
}

/**
 * Serves both the refusal itself and the calls skipped because of it, so the model reads the same
 * advice each time.
 */
function buildFetchDomain403SkipResult(toolCall: ToolCallUse, domain: string): ToolCallResult {
  return toolErrorResult(
    toolCall,
    `${domain} refused access with HTTP 403 in this turn. Do not fetch from it again; use another source, or answer with what you have.`,
  );
}

/** All that the user wrote in the thread: an address on their own machine is fetched only when they named it. */
export function personText(host: CorvantaBackendHost): string {
  // Without a session in the context, or with an unknown one, the list is empty and the text is
  // "".
  const messages = host.sessions.get(executionContext.getStore() ?? "")?.messages ?? [];
  return messages
    .filter(({ role }) => role === "user")
    .map(({ content }) => ownWords(content))
    .join("\n");
}
