// The live tail above the composer: what the running turn does, how far it has come, and the file that it writes.
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { MODEL_RETRY_STEP, type TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import { repairRoundOfChain, websitePhases } from "../../../shared/website-cloner/website-phases.ts";
import { isActiveRuntimeStatus, isTerminalProviderStep, shouldShowActiveLiveTail } from "../settlement.ts";
import { chainFailureSettlesTurn, chainKeepsTurnActive } from "../task-chain.ts";
import { createLiveTailElement } from "./live-tail-element.ts";
import { type LiveTailRecords, resolvePreStreamSilenceSeconds } from "./live-tail-records.ts";
import { lastCount } from "./progress/counts.ts";
import { deriveLiveTailProgress, type LiveTailProgress, type LiveTailProgressInput } from "./progress/live-progress.ts";
import type { LiveTailState, ModelOutput } from "./progress/progress-copy.ts";
import { deriveProcessVizView } from "./source/process-view.ts";
import type { SessionProcessVisualizationStore } from "./source/tool-argument-store.ts";

/** What the live tail reads of the page; of its state it changes the live-tail records alone. */
export interface LiveTailPage {
  state: LiveTailRecords & {
    session: { id: string } | null;
    runtimeSummary: RuntimeSummary | null;
    /** Newest first. */
    runtimeSteps: readonly TaskRuntimeStep[];
    taskChainBySession: Readonly<Record<string, TaskChain | null>>;
    streamingAnswers: Readonly<Record<string, { turnMessageId: string; phase: ModelOutput; done: boolean }>>;
    toolActionResults: readonly (Pick<ToolActionResult, "metadata"> & { turnMessageId?: string | null })[];
  };
  argumentStreams: Pick<SessionProcessVisualizationStore, "get">;
  language(): Language;
  operationBelongsToTurn(turnMessageId: string): boolean;
  unresolvedApprovalForTurn(turnMessageId: string): boolean;
  now?(): number;
}

/** Returns the function that builds a turn's live tail anew; null when the turn has none. */
export function createThreadLiveTail(page: LiveTailPage): (turn: string | null) => HTMLElement | null {
  const { state, now = Date.now } = page;
  return (turn) => {
    const sessionId = state.session?.id;
    if (!sessionId || turn === null) return null;
    const chain = state.taskChainBySession[sessionId] ?? null;
    // A live chain shows all its turns as one.
    const turns = chain && chainKeepsTurnActive(chain, turn) ? chain.turnMessageIds : [turn];
    const requested = requestedState(page, chain, turn, turns);
    if (!requested) return null;

    const stream = turns.map((id) => page.argumentStreams.get(sessionId, id)).findLast((known) => known !== null);
    const answers = Object.values(state.streamingAnswers).filter(({ turnMessageId }) => turns.includes(turnMessageId));
    // A reply that is only a tool call streams nothing to the page, yet the model has answered.
    const runsTool = state.toolActionResults.some(({ turnMessageId }) => turnMessageId === turn);
    // The model that is asked again later prepares nothing.
    const isRetrying = state.runtimeSteps.some(
      ({ id, status }) => status === "pending" && id === MODEL_RETRY_STEP + turn,
    );
    state.liveTailVisibleStartedAtByTurn[turn] ??= now();
    const previousPercent = state.liveTailLastPercentByTurn[turn];
    if (chain?.kind === "website-cloner") {
      state.liveTailWebsiteChainFloorBySession[sessionId] = chain.progress.percent;
    }
    const progress = deriveLiveTailProgress({
      ...workOfTurns(state, chain, turns),
      state: requested,
      modelOutput: stream ? undefined : answers.findLast(({ done }) => !done)?.phase,
      language: page.language(),
      elapsedSeconds: Math.floor((now() - state.liveTailVisibleStartedAtByTurn[turn]) / 1000),
      previousPercent,
      previousCountLabel: state.liveTailLastCountLabelByTurn[turn],
      websiteChainFloor: state.liveTailWebsiteChainFloorBySession[sessionId],
      preStreamSilenceSeconds: resolvePreStreamSilenceSeconds(
        state,
        turn,
        requested === "active" && !isRetrying,
        answers.length > 0 || stream !== undefined || runsTool,
        now(),
      ),
    });
    if (requested !== "completed") remember(state, turn, progress);
    const showsSource = progress.state === "active" && stream !== undefined;
    const view = showsSource ? deriveProcessVizView(stream.store, stream.streamId, progress.profile) : null;
    return createLiveTailElement(turn, page.language(), progress, view, previousPercent);
  };
}

function requestedState(
  page: LiveTailPage,
  chain: TaskChain | null,
  turn: string,
  turns: readonly string[],
): LiveTailState | null {
  const awaitingApproval = turns.some(page.unresolvedApprovalForTurn);
  if (
    !shouldShowActiveLiveTail({ operationBelongsToTurn: turns.some(page.operationBelongsToTurn), awaitingApproval })
  ) {
    return page.state.liveTailCompletedAtByTurn[turn] === undefined ? null : "completed";
  }
  if (awaitingApproval) return "awaiting_approval";
  return chainFailureSettlesTurn(chain, turn) ? "failed" : "active";
}

/** What the host's records tell of the turns' work. */
function workOfTurns(
  { runtimeSummary, runtimeSteps, toolActionResults }: LiveTailPage["state"],
  chain: TaskChain | null,
  turns: readonly string[],
): LiveTailProgressInput {
  const steps = runtimeSteps
    .filter(({ turnMessageId }) => turnMessageId && turns.includes(turnMessageId))
    .map((step) => (quotesItsTarget(step, toolActionResults) ? { ...step, detail: "" } : step));
  const [latest] = steps;
  // Once the model has answered, steps that are still live were left behind.
  const active = latest && isTerminalProviderStep(latest) ? undefined : steps.find(isUnfinished);
  const repairRound = chainKeepsTurnActive(chain, turns[0] ?? null) ? repairRoundOfChain(chain?.phase) : null;
  return {
    runtimePhase: phaseOfWork(runtimeSummary?.currentPhase ?? "", latest, chain),
    verificationStatus: runtimeSummary?.verificationStatus,
    activeTimelineItem: active,
    commandLike: active?.kind === "command" && (active.agentRole ?? "computer") === "computer",
    stickyProgressText: countedWork(steps),
    websiteRepairTurn: repairRound !== null,
    websiteRepairRound: repairRound,
  };
}

/**
 * True when the detail is a command, a path, a query or output. Words and numbers in those say nothing about the work:
 * `ls src/pages` is no deployment.
 */
function quotesItsTarget(
  { kind, detail }: TaskRuntimeStep,
  actions: LiveTailPage["state"]["toolActionResults"],
): boolean {
  if (kind === "approval") return true;
  return kind === "command" && !actions.some(({ metadata }) => metadata?.progressDetail === detail);
}

/** A step that announces tools, asks or starts a command stays "active": newer steps report how they went. */
function isUnfinished(step: TaskRuntimeStep, index: number, steps: readonly TaskRuntimeStep[]): boolean {
  if (step.kind === "approval" && steps.slice(0, index).some(({ kind }) => kind === "approval")) return false;
  if (step.kind === "provider" && steps.slice(0, index).some(({ kind }) => kind === "command")) return false;
  const [run] = step.commandExecutionIds ?? [];
  const newest = run ? steps.find(({ commandExecutionIds }) => commandExecutionIds?.includes(run)) : step;
  return newest === step && isActiveRuntimeStatus(step);
}

/** Games and other projects end in the same phase as a website clone: there the step names what was written. */
function phaseOfWork(phase: string, latest: TaskRuntimeStep | undefined, chain: TaskChain | null): string {
  const isAmbiguous = phase.includes(websitePhases.filesWritten) && chain?.kind !== "website-cloner";
  return isAmbiguous ? (latest?.title ?? "") : phase;
}

/** The newest count of the turn holds until everything is done. */
function countedWork(steps: readonly TaskRuntimeStep[]): string | undefined {
  const text = steps.map(({ title, detail }) => `${title} ${detail}`).find((told) => lastCount(told) !== null);
  const count = text === undefined ? null : lastCount(text);
  return count !== null && count.done < count.total ? text : undefined;
}

function remember(records: LiveTailRecords, turn: string, progress: LiveTailProgress): void {
  const { percent, isMeasured, countLabel } = progress;
  // A count that comes later must not start from what the clock guessed.
  if (isMeasured) records.liveTailLastPercentByTurn[turn] = percent;
  if (countLabel === null) delete records.liveTailLastCountLabelByTurn[turn];
  else records.liveTailLastCountLabelByTurn[turn] = countLabel;
  // A turn that goes on after all must not lose its records with the end that was noted.
  delete records.liveTailCompletedAtByTurn[turn];
}
