import { stripVTControlCharacters } from "node:util";
import type { OutputStream } from "./run-client.ts";

const QUIET_MS = 250;
const KEPT_LENGTH = 64 * 1024;

export interface LinkWatch {
  /** Pass it as `onOutput`. */
  read(text: string, stream: OutputStream): void;
  /** Call it when the program has ended. */
  stop(): void;
}

/**
 * Reports the first link that `findLink` finds in a program's output, once. A piece of output may end in the middle of
 * a link, so a link counts only when white space has followed it or the program has fallen silent.
 */
export function watchForLink(findLink: (text: string) => string | null, onLink: (link: string) => void): LinkWatch {
  const output = { stdout: "", stderr: "" };
  let quiet: NodeJS.Timeout | undefined;
  let isOver = false;

  function stop(): void {
    isOver = true;
    clearTimeout(quiet);
  }
  function look(text: string): void {
    const link = isOver ? null : findLink(stripVTControlCharacters(text));
    if (!link) return;
    stop();
    onLink(link);
  }
  return {
    stop,
    read(text, stream) {
      if (isOver) return;
      const collected = output[stream] + text;
      output[stream] = collected.slice(-KEPT_LENGTH);
      clearTimeout(quiet);
      quiet = setTimeout(() => Object.values(output).forEach(look), QUIET_MS);
      look(withoutLastWord(collected));
    },
  };
}

function withoutLastWord(text: string): string {
  let end = text.length;
  while (end > 0 && !/\s/.test(text.charAt(end - 1))) end--;
  return text.slice(0, end);
}
