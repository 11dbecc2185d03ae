// The script that a shell is given on its command line.
import { parseShell, type ShellKind } from "./parse-shell.ts";

export interface Shell {
  kind: Exclude<ShellKind, "literal">;
  scriptFlag: RegExp;
  /** What may stand before the flag. Anything else, such as a script file, can run in place of the inline script. */
  harmlessOptions: RegExp;
}

const posix: Shell = {
  kind: "posix",
  scriptFlag: /^-(?=[A-Za-z]*c)[A-Za-z]+$/,
  harmlessOptions: /^(?:(?:[-+][a-z]*o \w+|[-+][A-Za-z]+|--[a-z-]+) )*$/,
};
const powershell: Shell = {
  kind: "powershell",
  scriptFlag: /^-(?:c|command)$/i,
  harmlessOptions: /^(?:-(?:nop|noprofile|nologo|noni|noninteractive|sta|mta|(?:ep|executionpolicy) \w+) )*$/i,
};
const cmd: Shell = { kind: "cmd", scriptFlag: /^\/c$/i, harmlessOptions: /^(?:\/[sdqau] )*$/i };

export const shells: ReadonlyMap<string, Shell> = new Map([
  ...["sh", "bash", "zsh", "dash", "ksh"].map((name) => [name, posix] as const),
  ["powershell", powershell],
  ["pwsh", powershell],
  ["cmd", cmd],
]);

export interface InlineScript {
  text: string;
  /** What cmd starts if it keeps the quotes around the script. */
  envelope: string[][];
  uncertain: boolean;
}

export function inlineScript(shell: Shell, [, ...args]: string[]): InlineScript | null {
  const flagIndex = args.findIndex((token) => shell.scriptFlag.test(token));
  if (flagIndex < 0) return null;
  const options = args.slice(0, flagIndex);
  const uncertain = !shell.harmlessOptions.test(options.map((option) => `${option} `).join(""));
  const text = args.slice(flagIndex + 1).join(" ");

  const quoted = text.trim();
  if (shell !== cmd || !/^".*"$/s.test(quoted)) return { text, envelope: [], uncertain };
  const dropsQuotes = options.some((option) => option.toLowerCase() === "/s") || quoted.startsWith('""');
  return {
    text: quoted.slice(1, -1),
    envelope: parseShell(quoted, "cmd").commands,
    uncertain: uncertain || !dropsQuotes,
  };
}
