import type { ProviderContinuation, ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { ProviderPromptContext } from "../../agent/turn/prompt-context-record.ts";
import type { TurnEvidenceLedger } from "../../context/evidence/ledger.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";

/** With what the model was sent back since the last of its actions that ran. */
export interface SideEffectCorrectionState {
  readonly refusals: Set<string>;
  editCorrectionRounds: number;
  /** Why the last edit of a path failed. */
  readonly editFailuresByResolvedPath: Map<string, string>;
}

export const createCorrectionState = (): SideEffectCorrectionState => ({
  refusals: new Set(),
  editCorrectionRounds: 0,
  editFailuresByResolvedPath: new Map(),
});

/** Each refusal is worth one more try. A call that is refused again for the same reason stays wrong. */
export function mayCorrect(state: SideEffectCorrectionState | undefined, reasons: readonly string[]): boolean {
  if (!state) return false;
  const known = state.refusals.size;
  for (const reason of reasons) state.refusals.add(reason);
  return state.refusals.size > known;
}

/** What of a turn stays the same from one reply to the next. */
export type TurnContinuation = Omit<ProviderContinuation, "previousAssistantContent" | "previousToolCalls">;

export interface SideEffectStagingRequest {
  session: Session;
  continuation: TurnContinuation;
  completion: ProviderCompletion;
  promptContext: ProviderPromptContext;
  /** The results that the turn has gathered so far. */
  evidence: readonly ToolCallResult[];
  turnMessageId: string;
  ledger: TurnEvidenceLedger | null;
  /** For calls of this reply that have run already; they are left alone. */
  precomputedResults?: readonly ToolCallResult[];
  /** Without it the model is not sent back. */
  correction?: SideEffectCorrectionState;
  /** "tool" until the turn's first action has run. */
  origin?: "tool" | "continuation";
}

export type SideEffectStagingResult =
  /** Nothing was staged; `results` tell why where calls were refused. */
  | { type: "none"; results: ToolCallResult[] }
  /** An approval waits, or an allowed action ran and the turn went on to this response. */
  | { type: "approval"; response: SessionResponse }
  | { type: "feedback"; toolCalls: ToolCallUse[]; results: ToolCallResult[]; reason: "replay" | "correction" }
  | { type: "terminal"; content: string };
