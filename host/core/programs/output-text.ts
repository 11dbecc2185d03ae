import { isUtf8 } from "node:buffer";
import { spawnSync } from "node:child_process";
import { hostPlatform } from "../platform.ts";
import { windowsSystemProgram } from "./find-program.ts";

/** A line that has grown this long without an end is read in pieces. */
const MAX_HELD_BYTES = 64 * 1024;
/** The code pages whose numbers are no part of the name that a decoder takes. */
const encodingsByPage: Record<string, string> = { 932: "shift_jis", 936: "gb18030", 949: "euc-kr", 950: "big5" };

let systemEncoding: string | undefined;

/**
 * Turns a program's output into text. Many programs on Windows write the system's code page, others in the same command
 * UTF-8, so each line that isn't UTF-8 is read as the former.
 */
export function createOutputReader(otherEncoding = () => (systemEncoding ??= findSystemEncoding())) {
  let unread = Buffer.alloc(0);

  const readLine = (line: Buffer) => (isUtf8(line) ? line.toString() : new TextDecoder(otherEncoding()).decode(line));
  const readLines = (bytes: Buffer) =>
    isUtf8(bytes)
      ? bytes.toString()
      : bytes.toString("latin1").replace(/[^\n]+/g, (line) => readLine(Buffer.from(line, "latin1")));

  return {
    /** Returns whole lines, since only those tell their encoding. */
    read(chunk: Buffer): string {
      const bytes = Buffer.concat([unread, chunk]);
      const lastBreak = bytes.lastIndexOf("\n") + 1;
      const lastCharacter = () => bytes.findLastIndex((byte) => byte >> 6 !== 0b10);
      const end = bytes.length - lastBreak > MAX_HELD_BYTES ? lastCharacter() : lastBreak;
      unread = bytes.subarray(end);
      return readLines(bytes.subarray(0, end));
    },
    readRest: (): string => readLines(unread),
  };
}

function findSystemEncoding(): string {
  if (hostPlatform() !== "win32") return "utf-8";
  const key = "HKLM\\SYSTEM\\CurrentControlSet\\Control\\Nls\\CodePage";
  const query = spawnSync(windowsSystemProgram("reg.exe"), ["query", key, "/v", "ACP"], {
    encoding: "latin1",
    windowsHide: true,
  });
  const [, page = ""] = /REG_SZ\s+(\d+)/.exec(query.stdout ?? "") ?? [];
  return encodingsByPage[page] ?? (/^(874|125\d)$/.test(page) ? `windows-${page}` : "utf-8");
}
