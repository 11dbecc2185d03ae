import type { DeveloperSettings } from "../../../shared/session/workbench-records.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import type { ProviderPromptContext } from "../turn/prompt-context-record.ts";
import { isModelReply, type ModelCall, type SessionRequestOptions } from "./model-call.ts";
import { completePromptAttemptForSession } from "./prompt-attempt.ts";
import { type Steering, steeringOf } from "./steering-injection.ts";
import { discardAnswerStream } from "./thread-stream.ts";

/** The one way in which a session asks the reasoning model: it streams into the thread, can be steered, and stops on a pause. */
export async function completePromptForSession(
  host: CorvantaBackendHost,
  sessionId: string,
  prompt: string,
  workspacePath: string,
  developerSettings: DeveloperSettings,
  context: ProviderPromptContext | null,
  options: SessionRequestOptions = {},
): Promise<ProviderCompletion> {
  const call = { sessionId, prompt, workspacePath, developerSettings, context, options };
  const runtime = host.ensureTransientHelperRuntime(sessionId, workspacePath);

  const controller = new AbortController();
  const upstream = options.abortSignal ?? executionAbortContext.getStore();
  const signal = upstream ? AbortSignal.any([controller.signal, upstream]) : controller.signal;
  const owners = host.providerCompletionOwnersBySession.get(sessionId) ?? new Set();
  host.providerCompletionOwnersBySession.set(sessionId, owners.add(controller));
  runtime.setAbortController(controller);
  try {
    await executionAbortContext.run(signal, () => host.waitForSessionResume(sessionId));
    signal.throwIfAborted();
    const steering = steeringOf(host, call);
    return await (steering ? completeSteered(host, call, steering, signal) : attempt(host, call, signal));
  } finally {
    owners.delete(controller);
    if (owners.size === 0) host.providerCompletionOwnersBySession.delete(sessionId);
    if (runtime.getAbortController() === controller) runtime.setAbortController(null);
  }
}

/** Asks until a reply has seen all the steering that there is. */
async function completeSteered(
  host: CorvantaBackendHost,
  call: ModelCall,
  steering: Steering,
  signal: AbortSignal,
): Promise<ProviderCompletion> {
  // New steering asks for another answer than the one that was begun.
  for (let { options } = call; ; options = { ...options, unfinishedAnswer: null }) {
    const prompt = steering.inject(call.prompt);
    const reply = await steering.interruptibly(signal, (attemptSignal) =>
      attempt(host, { ...call, prompt, options }, attemptSignal),
    );
    if (!reply) continue;
    if (!isModelReply(reply)) return reply;

    steering.consume();
    // A reply that calls tools is not the last word: its next request takes the steering in.
    if (reply.mode === "tool_use" || !steering.hasNews()) return reply;
    discardAnswerStream(host, call);
  }
}

function attempt(host: CorvantaBackendHost, call: ModelCall, abortSignal: AbortSignal): Promise<ProviderCompletion> {
  return completePromptAttemptForSession(host, { ...call, options: { ...call.options, abortSignal } });
}
