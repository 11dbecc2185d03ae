import { BROWSER_CONSENT_STEP, MODEL_RETRY_STEP } from "../../../shared/session/progress/runtime-step.ts";
import { isStoppedNote } from "../../../shared/session/stopped-note.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { updateTurnWorkStatus, type WorkStatus } from "../chrome/work-clock.ts";
import { setAttribute } from "../element.ts";
import type { Turn } from "./turn.ts";
import { expertWaterfallStatus } from "./turn-status.ts";

/** The host records a turn's time only at its end; until then, in a pause and after a stop, the clock mustn't fall back. */
const shownElapsedMs = new Map<string, number>();
const movingStatuses: readonly WorkStatus[] = ["running", "settling", "retrying"];

export function renderTurnWorkStatus(row: HTMLElement, turn: Turn, presentation: TurnPresentation): void {
  const key = JSON.stringify([turn.sessionId, turn.id]);
  const status = workStatus(turn, presentation);
  const shownMs = shownElapsedMs.get(key) ?? 0;
  const hasEnded = expertWaterfallStatus(turn, presentation) !== "active";
  // What works on after the turn has ended, such as a compaction, isn't the turn's.
  const measuredMs = hasEnded && turn.isOperation ? turn.storedElapsedMs : presentation.process.elapsedMs;
  const elapsedMs = movingStatuses.includes(status) ? measuredMs || shownMs : Math.max(measuredMs, shownMs);
  shownElapsedMs.set(key, elapsedMs);
  setAttribute(row, "data-turn-work-status", turn.id);
  updateTurnWorkStatus(row, status, elapsedMs);
}

export function workStatus(turn: Turn, presentation: TurnPresentation): WorkStatus {
  if (turn.submissions[0]?.status === "cancelled" || turn.execution?.state === "cancelled") return "cancelled";
  if (turn.replies.some(isStoppedNote)) return "stopped";
  if (turn.approval) return turn.approval.kind === "wecom_authorization" ? "authorization" : "approval";
  const status = expertWaterfallStatus(turn, presentation);
  // The queue forgets a denied turn's prompt at the next one; its last row still tells how it ended.
  if ((status === "done" || status === "failed") && turn.entries.at(-1)?.status === "rejected") return "cancelled";
  if (status === "done") return turn.hasBufferedText ? "settling" : "completed";
  if (status !== "active") return status;
  if (waitsFor(turn, BROWSER_CONSENT_STEP)) return "browser";
  return waitsFor(turn, MODEL_RETRY_STEP) ? "retrying" : "running";
}

export const waitsFor = ({ runtimeSteps }: Turn, step: string): boolean =>
  runtimeSteps.some(({ id, status }) => status === "pending" && id.startsWith(step));
