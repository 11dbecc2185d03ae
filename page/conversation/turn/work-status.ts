/*
 * Decides what a turn's clock says and how much time it shows. An approval comes before an end,
 * and an end before any pending runtime step. The time last shown is remembered per session and
 * turn for as long as the page lives, so a row built anew goes on from it.
 */
import { BROWSER_CONSENT_STEP, MODEL_RETRY_STEP } from "../../../shared/session/progress/runtime-step.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { updateTurnWorkStatus, type WorkStatus } from "../chrome/work-clock.ts";
import { setAttribute } from "../element.ts";
import type { Turn } from "./turn.ts";

/** The host records a turn's time only at its end; until then, in a pause and after a stop, the clock mustn't fall back. */
const shownElapsedMs = new Map<string, number>();
const movingStatuses: readonly WorkStatus[] = ["running", "settling", "retrying"];

export function renderTurnWorkStatus(row: HTMLElement, turn: Turn, presentation: TurnPresentation): void {
  const key = JSON.stringify([turn.sessionId, turn.id]);
  const status = workStatus(turn);
  const shownMs = shownElapsedMs.get(key) ?? 0;
  const measuredMs = presentation.process.elapsedMs;
  // With 5000 shown before and 3000 measured, a running turn shows 3000 and a paused one stays at
  // 5000. A measured 0 keeps 5000 in both cases.
  const elapsedMs = movingStatuses.includes(status) ? measuredMs || shownMs : Math.max(measuredMs, shownMs);
  shownElapsedMs.set(key, elapsedMs);
  setAttribute(row, "data-turn-work-status", turn.id);
  updateTurnWorkStatus(row, status, elapsedMs);
}

export function workStatus(turn: Turn): WorkStatus {
  const { approval, end } = turn;
  if (approval) return approval.kind === "wecom_authorization" ? "authorization" : "approval";
  if (end === "completed" && turn.hasBufferedText) return "settling";
  if (end) return end;
  if (waitsFor(turn, BROWSER_CONSENT_STEP)) return "browser";
  return waitsFor(turn, MODEL_RETRY_STEP) ? "retrying" : "running";
}

/**
 * Ids are matched by prefix, so a step may carry a suffix after the constant.
 */
export const waitsFor = ({ runtimeSteps }: Turn, step: string): boolean =>
  runtimeSteps.some(({ id, status }) => status === "pending" && id.startsWith(step));
