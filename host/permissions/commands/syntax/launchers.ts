// Programs whose only work is to start the command that follows their own options.
import { words } from "../../../../shared/text/words.ts";

interface Launcher {
  switches: string[];
  /**
   * These take the next token as their value; the long ones also accept it after "=".
   */
  valueOptions: string[];
}

const plain: Launcher = { switches: ["-p"], valueOptions: [] };

/**
 * An option missing here makes launchedCommand return null, so command -v git is not taken for a
 * start of git.
 */
const launchers = new Map<string, Launcher>([
  ["env", { switches: ["-i", "--ignore-environment"], valueOptions: ["-u", "--unset", "-C", "--chdir"] }],
  [
    "sudo",
    {
      switches: words("-n --non-interactive -E --preserve-env -H --set-home -S --stdin -k --reset-timestamp"),
      valueOptions: words("-u --user -g --group -h --host -p --prompt -D --chdir"),
    },
  ],
  ["time", { switches: ["-p", "-l"], valueOptions: [] }],
  ["command", plain],
  ["exec", plain],
  ["nohup", plain],
]);

export const isAssignment = (token: string): boolean => /^[A-Za-z_]\w*=/.test(token);

/** The command that a launcher starts; null for another program, and for options that we don't know. */
export function launchedCommand(name: string, tokens: string[]): string[] | null {
  const launcher = launchers.get(name);
  if (!launcher) return null;
  // An attached value, as in "--user=root", is one token, so the loop steps over one and not two.
  const carriesValue = (token: string) =>
    (name === "sudo" && token.startsWith("--preserve-env=")) ||
    launcher.valueOptions.some((option) => option.startsWith("--") && token.startsWith(`${option}=`));

  // For sudo -u root git push the index goes from 1 to 3, and ["git", "push"] is returned.
  let index = 1;
  while (index < tokens.length) {
    const token = tokens[index]!;
    if (launcher.valueOptions.includes(token)) index += 2;
    else if (isAssignment(token) || launcher.switches.includes(token) || carriesValue(token)) index += 1;
    else break;
  }
  if (tokens[index] === "--") index += 1;
  // A value option at the end moves the index past the tokens, which gives null. A result is thus
  // a non-empty tail of the tokens, and extract-commands.ts counts on that.
  return index < tokens.length && !tokens[index]!.startsWith("-") ? tokens.slice(index) : null;
}
