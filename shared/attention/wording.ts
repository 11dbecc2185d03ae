// Words and rules that the notification and the page have in common.
import { oneLine } from "../text/one-line.ts";

export const APPROVAL_TITLE = "有一项操作等待你确认";
export const APPROVAL_ENDING = "需要你的确认后才能继续。";
export const UNNAMED_OPERATION = "此操作";

/** Returns the text on one line if it is short and holds neither markup nor an address. */
export function safeTaskTitle(text: string): string | undefined {
  const line = oneLine(text);
  return line !== "" && line.length <= 80 && !/[<>&"'\\/]/.test(line) ? line : undefined;
}

/** A count as it is shown: 1 to 9, then "9+". */
export const countLabel = (count: number): string => (count > 9 ? "9+" : String(count));
