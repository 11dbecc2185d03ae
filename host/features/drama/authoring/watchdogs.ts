const limits = { first_response_timeout: 180_000, stream_idle_timeout: 150_000, overall_timeout: 600_000 } as const;
type TimeoutReason = keyof typeof limits;

export const authoringLimits: Readonly<Record<TimeoutReason, number>> = limits;

/** Follows an answer. Only one that comes in pieces can be late with its first or next piece. */
export function startWatchdogs(comesInPieces: boolean, onTimeout: (reason: TimeoutReason) => void) {
  const timers = new Map<TimeoutReason, NodeJS.Timeout>();
  const disarm = (reason: TimeoutReason) => clearTimeout(timers.get(reason));
  const arm = (reason: TimeoutReason) => {
    disarm(reason);
    timers.set(
      reason,
      setTimeout(() => onTimeout(reason), limits[reason]),
    );
  };
  let isWatching = comesInPieces;
  arm("overall_timeout");
  if (isWatching) arm("first_response_timeout");

  return {
    pieceCame(): void {
      disarm("first_response_timeout");
      if (isWatching) arm("stream_idle_timeout");
    },
    /** The server has said that it sends the answer in one piece. */
    expectWholeAnswer(): void {
      isWatching = false;
      disarm("first_response_timeout");
      disarm("stream_idle_timeout");
    },
    stop(): void {
      for (const timer of timers.values()) clearTimeout(timer);
    },
  };
}
