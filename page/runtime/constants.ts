/** The live tail above the composer is rebuilt at most this often. */
export const LIVE_TAIL_REFRESH_MS = 250;

/** How long the live tail of a finished turn stays in sight. */
export const LIVE_TAIL_COMPLETED_VISIBLE_MS = 4_000;

/** The step of the clock that counts a running operation. */
export const OPERATION_CLOCK_TICK_MS = 1_000;

/** How many ends of turns and operations the page remembers, so that each is news only once. */
export const MAX_TERMINAL_RUNTIME_IDENTITIES = 64;
