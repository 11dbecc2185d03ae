/*
 * Strips launchers, shells and leading words from an argument vector until the commands that do
 * the work are left. extractCommands cuts off the prefix and hands the rest to unwrap, which calls
 * back into extractCommands for what a launcher or an inline script starts. Each such step raises
 * the depth, and MAX_NESTING ends the recursion. For sudo bash -c "git push" the result is the
 * command git push, with the sudo and bash vectors as wrappers. Doubts and variable settings found
 * at an inner level are carried outwards.
 */
import { words } from "../../../../shared/text/words.ts";
import type { Platform } from "../../../core/platform.ts";
import { executableName } from "./executable-name.ts";
import { inlineScript, type Shell, shells } from "./inline-scripts.ts";
import { isAssignment, launchedCommand } from "./launchers.ts";
import { MAX_NESTING, parseShell, type ShellKind } from "./parse-shell.ts";

export interface ExtractedCommands {
  /** The innermost commands. */
  commands: string[][];
  /** The launchers and shells around them, outermost first. */
  wrappers: string[][];
  /**
   * Something could not be resolved, so the lists may not show all that runs.
   */
  uncertain: boolean;
  /** A variable is set for one of the commands, which can make it run anything. */
  setsVariables: boolean;
}

const leadingKeywords = new Set(["then", "do", "else", "elif", "if", "while", "until"]);

/**
 * The leading keywords are listed again because one that ends the vector is kept as its program.
 */
const opaquePrograms = new Set([
  ...leadingKeywords,
  ...words(`
    eval exec source . call invoke-expression iex
    fi for done case esac function select switch
  `),
]);

/** What they set holds for all commands behind them. */
const exporters = new Set(words("export declare typeset readonly local"));

/** The word that negates or sources the command behind it. */
const modifiers: Partial<Record<ShellKind, string>> = { posix: "!", powershell: "." };

/** Reduces an argument vector to the commands that do the work, by peeling off what only starts them. */
export function extractCommands(
  tokens: string[],
  platform: Platform,
  depth = 0,
  shellKind: ShellKind = "literal",
): ExtractedCommands {
  // "literal" and "cmd" have no entry, so no token is a modifier there.
  const isModifier = (token: string) => token === modifiers[shellKind];
  const isPrefix = (token: string) =>
    isAssignment(token) || isModifier(token) || leadingKeywords.has(executableName(token, platform));
  const firstOther = tokens.findIndex((token) => !isPrefix(token));
  // If all tokens are prefixes, the last one stays as the program: ["if", "then"] gives the prefix
  // ["if"] and leaves ["then"], which is opaque.
  const prefix = tokens.slice(0, firstOther < 0 ? -1 : firstOther);

  const inner = unwrap(tokens.slice(prefix.length), platform, depth, shellKind);
  const modifierIndex = prefix.findIndex(isModifier);
  // A=1 git push stays certain but sets a variable; a keyword or modifier in front makes the
  // result uncertain.
  return {
    commands: inner.commands,
    wrappers: modifierIndex < 0 ? inner.wrappers : [tokens.slice(modifierIndex), ...inner.wrappers],
    uncertain: inner.uncertain || !prefix.every(isAssignment),
    setsVariables: inner.setsVariables || prefix.some(isAssignment),
  };
}

function unwrap(tokens: string[], platform: Platform, depth: number, shellKind: ShellKind): ExtractedCommands {
  const [program = ""] = tokens;
  const name = executableName(program, platform);

  // On Windows "time" sets the clock.
  const canLaunch = depth < MAX_NESTING && (name !== "time" || shellKind === "posix" || platform !== "win32");
  const launched = canLaunch ? launchedCommand(name, tokens) : null;
  if (launched) {
    const inner = extractCommands(launched, platform, depth + 1, shellKind);
    // The launched command is a non-empty tail of the tokens, so the slice leaves the launcher's
    // own part: ["env", "A=1"] for env A=1 git push.
    const setsVariables = inner.setsVariables || tokens.slice(0, -launched.length).some(isAssignment);
    return { ...inner, wrappers: [tokens, ...inner.wrappers], setsVariables };
  }

  const shell = shells.get(name);
  if (shell) return unwrapShell(shell, tokens, platform, depth);
  const setsVariables = exporters.has(name) && tokens.some(isAssignment);
  const isOpaque = name === "" || /[$`%(){}=]/.test(name) || /[*?[\]]/.test(program) || opaquePrograms.has(name);
  return { ...single(tokens, isOpaque), setsVariables };
}

function unwrapShell(shell: Shell, tokens: string[], platform: Platform, depth: number): ExtractedCommands {
  const script = depth < MAX_NESTING ? inlineScript(shell, tokens) : null;
  // A shell without an inline script, as in bash build.sh, or one nested too deep is itself the
  // command.
  if (!script) return single(tokens, true);
  const parsed = parseShell(script.text, shell.kind);
  const inner = parsed.commands.map((command) => extractCommands(command, platform, depth + 1, shell.kind));
  return {
    commands: inner.flatMap(({ commands }) => commands),
    wrappers: [tokens, ...script.envelope, ...inner.flatMap(({ wrappers }) => wrappers)],
    uncertain: script.uncertain || parsed.uncertain || inner.some(({ uncertain }) => uncertain),
    setsVariables: inner.some(({ setsVariables }) => setsVariables),
  };
}

function single(tokens: string[], uncertain: boolean): ExtractedCommands {
  return { commands: [tokens], wrappers: [], uncertain, setsVariables: false };
}
