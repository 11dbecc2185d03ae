/** Local "YYYY-MM-DD HH:mm:ss", the label of a message. */
export function messageTimeLabel(time: string | number | Date = Date.now()): string {
  const at = new Date(time);
  return `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())} ${stepTimeLabel(at)}:${two(at.getSeconds())}`;
}

/** Local "YYYY-MM-DD". */
export const dayLabel = (time?: string | number | Date): string => messageTimeLabel(time).slice(0, "YYYY-MM-DD".length);

/** Local "HH:mm", the label of a runtime step. */
export function stepTimeLabel(at = new Date()): string {
  return `${two(at.getHours())}:${two(at.getMinutes())}`;
}

function two(part: number): string {
  return String(part).padStart(2, "0");
}
