// What the user has confirmed must come of the turn, whatever the model says.
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { hasDeck } from "../../permissions/reviews/ppt-workflow.ts";
import type { LoopingTurn } from "./loop-state.ts";
import { type LoopStep, tellModel } from "./loop-step.ts";

const shortfalls = {
  "zh-CN": "这一轮没有写出幻灯片页面。",
  "en-US": "No page of the deck was written.",
};

interface MissingResult {
  /** For the model. */
  demand: string;
  /** For the user. */
  shortfall: string;
}

/**
 * The deck comes first, so a turn that lacks both deck and video hears only of the deck. Null
 * means that nothing is missing.
 */
export function missingResult(host: CorvantaBackendHost, turn: LoopingTurn): MissingResult | null {
  const { sessionId, turnMessageId, prompt, frame, loop } = turn;
  if (frame.internalTurn?.deckPhase && !hasDeck(host, sessionId, turnMessageId)) {
    const demand = "The approved deck isn't written yet. Write it now with write_file, as a complete HTML page.";
    return { demand, shortfall: shortfalls[host.preferences.language] };
  }
  const isUnrendered = host.awaitsVideoRender(sessionId, prompt);
  if (!isUnrendered && !loop.progress.videoCorvantaRenderMissing) return null;
  // An empty demand means that only the user is told: demandResult returns null for it and leaves
  // isResultDemanded unset, so a later demand in the same turn can still be sent.
  const demand = isUnrendered ? "The confirmed video isn't rendered yet. Call video_corvanta_render now." : "";
  return { demand, shortfall: host.missingVideoReason(sessionId, turnMessageId) };
}

/** Tells the model, once. */
export function demandResult(host: CorvantaBackendHost, turn: LoopingTurn): LoopStep | null {
  const { demand } = (!turn.loop.isResultDemanded && missingResult(host, turn)) || {};
  if (!demand) return null;
  // Set before the request goes out, so the next call returns null even if the result is still
  // missing. Checkpoints don't store this flag, so a resumed turn may be told once more.
  turn.loop.isResultDemanded = true;
  return tellModel([{ tool_use_id: "missing-result", content: `[system] ${demand}` }]);
}
