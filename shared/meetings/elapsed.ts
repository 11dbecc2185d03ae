/**
 * Turns milliseconds into clock text, dropping fractions of a second and showing negative values
 * as zero. Minutes wrap at 60 only because the hours are shown separately.
 */
export const twoDigits = (value: number): string => String(value).padStart(2, "0");

/** "05:07", and from one hour on "1:02:03". */
export function formatElapsed(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  const hours = Math.floor(seconds / 3600);
  const withinHour = `${twoDigits(Math.floor(seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;
  return hours > 0 ? `${hours}:${withinHour}` : withinHour;
}
