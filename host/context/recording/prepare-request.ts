/*
 * Brings a session's history up to date for one model request and hands it back in provider form.
 * The steps build on each other: the history is loaded, the turn's input, tool results, prompt and
 * context updates are recorded, then a compaction may shrink it all, and what that dropped is
 * recorded again. Preparing the same turn repeatedly is normal, so the recording steps skip what
 * the history already holds.
 */
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptRequestOptions } from "../../providers/service/prompt-completion.ts";
import { recordContextUpdates } from "./context-updates.ts";
import { recordContinuation } from "./continuation.ts";
import { ensureContextHistory } from "./history-loading.ts";
import { materializeContextItems } from "./materialize-items.ts";
import type { HistoryPromptContext } from "./prompt-context.ts";
import { recordExpertSkills } from "./skills.ts";
import { recordHostPrompt, recordTurnInput } from "./turn-input.ts";

export interface HistoryRequestOptions extends PromptRequestOptions {
  streamToThread?: { turnMessageId: string };
}

/** A model request as it is about to be sent. */
export interface HistoryRequest {
  context: HistoryPromptContext;
  prompt: string;
  workspacePath: string | null | undefined;
  options: HistoryRequestOptions;
  frozenRoute: FrozenProviderRoute | null | undefined;
}

/** Records what a request adds to the history, makes it fit the window, and returns the context with the history in it. */
export async function prepareSessionHistoryContext(
  host: CorvantaBackendHost,
  sessionId: string,
  context: HistoryPromptContext,
  prompt: string,
  workspacePath: string | null | undefined,
  options: HistoryRequestOptions = {},
  frozenRoute?: FrozenProviderRoute | null,
): Promise<HistoryPromptContext> {
  // Without any turn id the turn's input isn't recorded as such, and the prompt enters through
  // recordHostPrompt alone.
  const turnId = options.streamToThread?.turnMessageId ?? host.runtimeTurnMessageIdForSession(sessionId) ?? undefined;
  ensureContextHistory(host, sessionId, turnId);
  if (turnId) await recordTurnInput(host, sessionId, turnId, context.currentPrompt);
  // Loading returns silently for an unknown session, and one can also vanish during the await
  // above.
  if (!host.sessions.has(sessionId)) throw new Error("The requested session is no longer available.");
  // Tool results go in before the prompt, since a message between a call and its output would make
  // the call count as aborted.
  const transientNotes = recordContinuation(host, sessionId, turnId, options.toolContinuation);
  recordHostPrompt(host, sessionId, turnId, context.currentPrompt);
  recordContextUpdates(host, sessionId, turnId, context);

  await host.compactSessionHistoryIfNeeded(sessionId, { context, prompt, workspacePath, options, frozenRoute });
  // A compaction keeps neither fragments nor skills.
  recordContextUpdates(host, sessionId, turnId, context);
  // This must follow the updates: skills are looked for behind the latest active_instructions
  // update, so one recorded ahead of it would be recorded again.
  recordExpertSkills(host, sessionId, turnId, context);

  // The turn index is taken from this same array, which materializing keeps in length and order.
  const items = host.contextManager.normalizedItems(sessionId);
  return {
    ...context,
    ...(turnId && { turnId }),
    items: materializeContextItems(items, host.contextImageStore),
    currentTurnIndex: host.contextManager.turnStartIndex(items, turnId),
    transientNotes,
  };
}
