// The live tail above the composer: what the running turn does, how far it has come, and the file that it writes.
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import { repairRoundOfChain, websitePhases } from "../../../shared/website-cloner/website-phases.ts";
import { isActiveRuntimeStatus, isTerminalProviderStep, shouldShowActiveLiveTail } from "../settlement.ts";
import { chainFailureSettlesTurn, chainKeepsTurnActive } from "../task-chain.ts";
import { createLiveTailElement } from "./live-tail-element.ts";
import { type LiveTailRecords, resolvePreStreamSilenceSeconds } from "./live-tail-records.ts";
import { lastCount } from "./progress/counts.ts";
import { deriveLiveTailProgress, type LiveTailProgress, type LiveTailProgressInput } from "./progress/live-progress.ts";
import type { LiveTailState } from "./progress/progress-copy.ts";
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
    streamingAnswers: Readonly<Record<string, { turnMessageId: string }>>;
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
    const hasAnswer = Object.values(state.streamingAnswers).some(({ turnMessageId }) => turns.includes(turnMessageId));
    state.liveTailVisibleStartedAtByTurn[turn] ??= now();
    const previousPercent = state.liveTailLastPercentByTurn[turn];
    if (chain?.kind === "website-cloner") {
      state.liveTailWebsiteChainFloorBySession[sessionId] = chain.progress.percent;
    }
    const progress = deriveLiveTailProgress({
      ...workOfTurns(state, chain, turns),
      state: requested,
      language: page.language(),
      elapsedSeconds: Math.floor((now() - state.liveTailVisibleStartedAtByTurn[turn]) / 1000),
      previousPercent,
      previousCountLabel: state.liveTailLastCountLabelByTurn[turn],
      websiteChainFloor: state.liveTailWebsiteChainFloorBySession[sessionId],
      preStreamSilenceSeconds: resolvePreStreamSilenceSeconds(
        state,
        turn,
        requested === "active",
        hasAnswer || stream !== undefined,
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
  const awaitingApproval = turns.some((id) => page.unresolvedApprovalForTurn(id));
  if (!shouldShowActiveLiveTail({ operationBelongsToTurn: page.operationBelongsToTurn(turn), awaitingApproval })) {
    return page.state.liveTailCompletedAtByTurn[turn] === undefined ? null : "completed";
  }
  if (awaitingApproval) return "awaiting_approval";
  return chainFailureSettlesTurn(chain, turn) ? "failed" : "active";
}

/** What the host's records tell of the turns' work. */
function workOfTurns(
  { runtimeSummary, runtimeSteps }: LiveTailPage["state"],
  chain: TaskChain | null,
  turns: readonly string[],
): LiveTailProgressInput {
  const steps = runtimeSteps.filter(({ turnMessageId }) => turnMessageId && turns.includes(turnMessageId));
  const [latest] = steps;
  // Once the model has answered, steps that are still live were left behind.
  const active = latest && isTerminalProviderStep(latest) ? undefined : steps.find(isActiveRuntimeStatus);
  const repairRound = chainKeepsTurnActive(chain, turns[0] ?? null) ? repairRoundOfChain(chain?.phase) : null;
  return {
    runtimePhase: phaseOfWork(runtimeSummary?.currentPhase ?? "", latest, chain),
    verificationStatus: runtimeSummary?.verificationStatus,
    activeTimelineItem: active,
    commandLike: active?.kind === "command",
    stickyProgressText: countedWork(steps),
    websiteRepairTurn: repairRound !== null,
    websiteRepairRound: repairRound,
  };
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

function remember(records: LiveTailRecords, turn: string, { percent, countLabel }: LiveTailProgress): void {
  records.liveTailLastPercentByTurn[turn] = percent;
  if (countLabel === null) delete records.liveTailLastCountLabelByTurn[turn];
  else records.liveTailLastCountLabelByTurn[turn] = countLabel;
  // A turn that goes on after all must not lose its records with the end that was noted.
  delete records.liveTailCompletedAtByTurn[turn];
}
