import type { PromptPauseReason } from "../../shared/session/queue/execution.ts";
import type { TurnFailure } from "../../shared/session/turn-failure.ts";

/** Stops a turn with its work kept, so that it can be resumed; any other error fails the turn. */
export class PromptExecutionPausedError extends Error {
  override readonly name = "PromptExecutionPausedError";
  readonly pauseReason: PromptPauseReason;
  /** Nothing has run yet, so the prompt may start again from its beginning. */
  readonly safeRestartPrompt: boolean;
  /** What the user is told. */
  readonly failure: TurnFailure | undefined;
  /** What the turn can show of its work until it is resumed. */
  readonly findings: string | null;

  constructor(
    pauseReason: PromptPauseReason,
    message: string,
    safeRestartPrompt = false,
    failure?: TurnFailure,
    findings: string | null = null,
  ) {
    super(message);
    this.pauseReason = pauseReason;
    this.safeRestartPrompt = safeRestartPrompt;
    this.failure = failure;
    this.findings = findings;
  }
}
