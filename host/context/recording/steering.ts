// A prompt that the user steers into a running turn is in the history once, whatever becomes of that turn.
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { canRecord } from "./history-loading.ts";
import { firstText, isModelOutput, type TurnId, textPart, userItem } from "./items.ts";

const steeringItemId = (submissionId: string) => `steering-${submissionId}`;

/** Recorded once, however often it is injected; an edit takes the place of the earlier text. */
export function recordSteeringInput(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  submissionId: string,
  text: string,
): void {
  if (!canRecord(host, sessionId)) return;
  const id = steeringItemId(submissionId);
  const known = host.contextManager.items(sessionId).find((item) => item.id === id);
  if (known?.type === "message" && firstText(known) === text) return;
  if (known) forgetSteeringInput(host, sessionId, submissionId);
  host.contextManager.append(sessionId, [{ ...userItem(turnId, "steering", textPart(text)), id }]);
}

/** For a prompt that the user took back before the model had answered it. */
export function forgetSteeringInput(host: CorvantaBackendHost, sessionId: string, submissionId: string): void {
  const id = steeringItemId(submissionId);
  if (!canRecord(host, sessionId) || !host.contextManager.hasItem(sessionId, id)) return;
  const kept = host.contextManager.items(sessionId).filter((item) => item.id !== id);
  host.contextManager.replace(sessionId, kept, "steering_withdrawn");
}

/** How far the turn got with the prompt; null if the turn never took it in. */
export function steeringProgress(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: string,
  submissionId: string,
): "recorded" | "answered" | null {
  if (!canRecord(host, sessionId, turnId)) return null;
  const items = host.contextManager.turnItems(sessionId, turnId);
  const position = items.findIndex(({ id }) => id === steeringItemId(submissionId));
  if (position < 0) return null;
  return items.slice(position).some(isModelOutput) ? "answered" : "recorded";
}

/** A steer that its turn ended without answering runs as a turn of its own, and is recorded again as that turn's input. */
export function forgetWaitingSteers(host: CorvantaBackendHost, sessionId: string, beginningTurnId: string): void {
  const { contextManager } = host;
  const { items: prompts } = host.getSessionInbox(sessionId).snapshot();
  const recorded = prompts
    .filter(({ status }) => activeStatuses.includes(status))
    .map(({ submissionId }) => steeringItemId(submissionId))
    .filter((id) => contextManager.hasItem(sessionId, id));
  if (recorded.length === 0) return;
  const history = contextManager.items(sessionId);
  const kept = history.filter(({ id, turnId }) => turnId === beginningTurnId || !recorded.includes(id));
  if (kept.length < history.length) contextManager.replace(sessionId, kept, "unanswered_steering");
}
