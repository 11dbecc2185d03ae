import type { AssistantDelta } from "../../../shared/session/progress/runtime-event.ts";
import type { AgentRole } from "../../../shared/session/progress/step-rules.ts";
import { failureSentence, type TurnFailure } from "../../../shared/session/turn-failure.ts";
import type { DeveloperSettings } from "../../../shared/session/workbench-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptRequestOptions } from "../../providers/service/prompt-completion.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import type { UnfinishedAnswer } from "../../sessions/admission/prompts/partial-answer.ts";
import type { ProviderPromptContext } from "../turn/prompt-context-record.ts";

/** Where the streamed text of a model call goes. Only the phase "answer" is shown as the answer, and can be steered. */
export interface StreamTarget {
  turnMessageId: string;
  phase: AssistantDelta["phase"];
}

export interface SessionRequestOptions
  extends Pick<
    PromptRequestOptions,
    | "toolContinuation"
    | "frozenRoute"
    | "forceToolName"
    | "toolDefinitions"
    | "timeoutMs"
    | "retryDelaysMs"
    | "abortSignal"
  > {
  streamToThread?: StreamTarget;
  /** The reply goes on with it. */
  unfinishedAnswer?: UnfinishedAnswer | null;
  agentRole?: AgentRole;
}

/** One request of a session to the reasoning model. */
export interface ModelCall {
  sessionId: string;
  prompt: string;
  workspacePath: string;
  developerSettings: DeveloperSettings;
  /** Without one the request carries no history. */
  context: ProviderPromptContext | null;
  options: SessionRequestOptions;
}

/** Returns true if a model answered; anything else is the host's own word about a failure. */
export const isModelReply = ({ mode, healthy }: ProviderCompletion): boolean => mode !== "fallback" && healthy;

/** What takes the place of a reply that is no answer. */
export function failedCompletion(
  host: CorvantaBackendHost,
  reply: ProviderCompletion,
  failure: TurnFailure,
  content = failureSentence(failure, host.preferences.language),
): ProviderCompletion {
  const { toolCalls: _, ...rest } = reply;
  return { ...rest, mode: "provider", content, failure, healthy: false, reason: "provider_request_failed" };
}
