let lastMoment = 0;

/** Now, as records carry it: UTC, ISO 8601 with milliseconds. */
export function nowIso(): string {
  return new Date().toISOString();
}

/** The current time in milliseconds, moved on where needed so that no two calls answer the same. */
export function uniqueMoment(): number {
  lastMoment = Math.max(lastMoment + 1, Date.now());
  return lastMoment;
}

/** An id that tells its kind and carries a time that never repeats in this process, such as "message-1767225600000". */
export function timedId(kind: string): string {
  return `${kind}-${uniqueMoment()}`;
}
