// Turns that end with a word of the host in place of an answer.

import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { createFailureMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { failedCompletion } from "../model-call/model-call.ts";
import type { Turn } from "../turn/turn-record.ts";
import { endTurn, recordMessage } from "./record-answer.ts";

/** The user asked for a picture and the model made no call for one. */
export function settleMissingImage(
  host: CorvantaBackendHost,
  turn: Turn,
  reply: ProviderCompletion,
): Promise<SessionResponse> {
  const failure: TurnFailure = { code: "no_picture" };
  const message = createFailureMessage(failure, host.preferences.language);
  const text = message.content;
  // One sentence serves as phase, next step and reason, so the panel and the recorded message say
  // the same in the user's language.
  host.setRuntimeSummary("failed", {
    currentPhase: text,
    nextStep: text,
    blockingReason: text,
    verificationStatus: "failed",
  });
  host.pushRuntimeStep("provider", text, text, "failed");
  // The last argument becomes the session summary in place of the usual task focus; for an
  // internal turn the summary stays untouched.
  recordMessage(host, turn, reply, message, "Image generation returned no tool call.");
  return endTurn(host, turn.sessionId);
}

/** An action could not even be put to the user. */
export function settlePreparationFailure(
  host: CorvantaBackendHost,
  turn: Turn,
  reply: ProviderCompletion,
  content: string,
): Promise<SessionResponse> {
  const { sessionId } = turn;
  host.setRuntimeSummary("failed", {
    currentPhase: "操作准备失败",
    nextStep: "请核对操作目标后重新发起。",
    blockingReason: content,
    verificationStatus: "failed",
  });
  host.pushRuntimeStep("runtime", "操作准备失败", content, "failed");
  // The chain is closed as failed before the event goes out, and the event is sent only if
  // endChain reports that it ended something.
  if (host.taskChains.endChain(sessionId, "failed", "tool-preparation-failed")) host.emitChainEvent(sessionId);
  const failure: TurnFailure = { code: "not_prepared", reason: content };
  const message = createFailureMessage(failure, host.preferences.language, content);
  // The model's reply is replaced by a failed completion, so the log entry takes its mode and
  // label from that. The content is passed again as the session summary.
  recordMessage(host, turn, failedCompletion(host, reply, failure, content), message, content);
  return endTurn(host, sessionId);
}
