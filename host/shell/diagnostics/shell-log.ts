import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { warnUnwritten } from "../../core/storage/storage-failure.ts";

const mostBytes = 5 * 1024 * 1024;

export interface ShellLog {
  readonly file: string;
  /** Appends one line, whatever the message holds; never fails its caller. */
  writeDebugLog(message: string): void;
}

/** The log of the desktop shell itself: its windows, the page's loading and console, failures of its services. */
export function createShellLog(systemLogRoot: string, now: () => Date = () => new Date()): ShellLog {
  const file = join(systemLogRoot, "desktop-shell.log");
  let size: number | undefined;
  return {
    file,
    writeDebugLog(message) {
      try {
        const line = `${now().toISOString()} ${message.replace(/[\r\n]+\s*/g, " | ")}\n`;
        if (size === undefined) {
          mkdirSync(dirname(file), { recursive: true });
          size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
        }
        if (size > 0 && size + line.length > mostBytes) {
          renameSync(file, `${file}.1`);
          size = 0;
        }
        appendFileSync(file, line);
        size += Buffer.byteLength(line);
      } catch (error) {
        warnUnwritten("The shell log could not be written.", error);
      }
    },
  };
}
