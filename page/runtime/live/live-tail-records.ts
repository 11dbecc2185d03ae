/** What the page remembers of each turn's live tail, from one refresh to the next. */
export interface LiveTailRecords {
  /** Milliseconds since the epoch, as in all that count time. */
  liveTailVisibleStartedAtByTurn: Record<string, number>;
  liveTailLastPercentByTurn: Record<string, number>;
  liveTailLastCountLabelByTurn: Record<string, string>;
  /** When the turn began to wait for the model's first words, or that they have come. */
  liveTailPreStreamSilenceStartedAtByTurn: Record<string, number | typeof LIVE_TAIL_FIRST_FRAME_SEEN>;
  liveTailCompletedAtByTurn: Record<string, number>;
  /** By session: what its website clone has reached. */
  liveTailWebsiteChainFloorBySession: Record<string, number>;
}

export const LIVE_TAIL_FIRST_FRAME_SEEN = "streaming";

export const liveTailRecords = (): LiveTailRecords => ({
  liveTailVisibleStartedAtByTurn: {},
  liveTailLastPercentByTurn: {},
  liveTailLastCountLabelByTurn: {},
  liveTailPreStreamSilenceStartedAtByTurn: {},
  liveTailCompletedAtByTurn: {},
  liveTailWebsiteChainFloorBySession: {},
});

export const liveTailRecordsByTurn = (records: LiveTailRecords): Record<string, unknown>[] => [
  records.liveTailVisibleStartedAtByTurn,
  records.liveTailLastPercentByTurn,
  records.liveTailCompletedAtByTurn,
  records.liveTailLastCountLabelByTurn,
  records.liveTailPreStreamSilenceStartedAtByTurn,
];

/** Moves what is remembered of a turn to its new id, where anything that is known already stays. */
export function migrateLiveTailProgressTurn(
  records: LiveTailRecords,
  previousTurnId: string,
  nextTurnId: string,
): void {
  if (previousTurnId === nextTurnId) return;
  for (const record of liveTailRecordsByTurn(records)) {
    if (record[previousTurnId] !== undefined) record[nextTurnId] ??= record[previousTurnId];
    delete record[previousTurnId];
  }
}

/** Whole seconds that an active turn has waited for the model's first words; null once there were any. */
export function resolvePreStreamSilenceSeconds(
  { liveTailPreStreamSilenceStartedAtByTurn: startedAt }: LiveTailRecords,
  turnMessageId: string,
  active: boolean,
  firstFrameArrived: boolean,
  now = Date.now(),
): number | null {
  if (firstFrameArrived) startedAt[turnMessageId] = LIVE_TAIL_FIRST_FRAME_SEEN;
  const start = startedAt[turnMessageId];
  if (start === LIVE_TAIL_FIRST_FRAME_SEEN || !active) return null;
  startedAt[turnMessageId] ??= now;
  return Math.floor((now - (start ?? now)) / 1000);
}
