export { messageTimeLabel } from "../../shared/text/time-labels.ts";

/**
 * Milliseconds since the epoch of a message or a runtime step; 0 when its time can't be told.
 *
 * A clock time alone has no day, and "today" would let an old step end its turn now. The ids of such records carry their
 * time, as in "followup-1767225600000".
 */
export function recordTime({ id, timestampLabel }: TimedRecord): number {
  return labelTime(timestampLabel) || idTime(id);
}

interface TimedRecord {
  id: string;
  timestampLabel: string;
}

const idTime = (id: string): number => Number(/(?:^|-)(\d{13})(?=-|$)/.exec(id)?.[1] ?? 0);

/**
 * How far the labels of these records are off, because the computer's time zone has changed since they were written:
 * a label is a local time, and an id isn't.
 */
export function zoneChange(records: readonly TimedRecord[]): number {
  const quarter = 15 * 60_000;
  const both = records.find(({ id, timestampLabel }) => idTime(id) && labelTime(timestampLabel));
  return both ? Math.round((idTime(both.id) - labelTime(both.timestampLabel)) / quarter) * quarter : 0;
}

/** Milliseconds since the epoch of an ISO time or a local date with a time; 0 for anything else. */
export function labelTime(label: string | null | undefined): number {
  // The parser also finds a date in texts such as "Step 5", but never a year of four digits.
  return (label && /\d{4}/.test(label) && Date.parse(label)) || 0;
}

/** "59s", "1m 1s" or "1h 0m": the two largest units of a duration. */
export function formatElapsedMs(elapsedMs: number): string {
  const total = Math.max(0, Math.floor(elapsedMs / 1000));
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  if (hours > 0) return `${hours}h ${minutes}m`;
  return minutes > 0 ? `${minutes}m ${total % 60}s` : `${total}s`;
}
