// Windows runs ".cmd" and ".bat" files, npm among them, only through cmd.exe, which reads its command line as a script.
import { windowsSystemProgram } from "./find-program.ts";

const CMD_SPECIAL = /[()[\]%!^"`<>&|;, *?]/g;

/** The cmd.exe call for a batch file, to be passed verbatim; null for any other program. */
export function batchFileInvocation(
  platform: string,
  executable: string,
  args: readonly string[],
): { executable: string; args: string[] } | null {
  if (platform !== "win32" || !/\.(cmd|bat)$/i.test(executable)) return null;
  if ([executable, ...args].some((word) => /[\r\n]/.test(word))) {
    throw new Error("An argument of a batch file cannot contain a line break.");
  }
  // Arguments are read twice: by cmd.exe, and again where the batch file passes them on.
  const words = [escapeForCmd(executable), ...args.map((word) => escapeForCmd(escapeForCmd(quoteArgument(word))))];
  return { executable: windowsSystemProgram("cmd.exe"), args: ["/d", "/s", "/c", `"${words.join(" ")}"`] };
}

const escapeForCmd = (text: string) => text.replace(CMD_SPECIAL, "^$&");

/** Backslashes are doubled only where a quote follows. */
const quoteArgument = (word: string) => `"${word.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, "$&$&")}"`;
