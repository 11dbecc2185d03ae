// Which interpreter a failed command used: a package helps only when it is installed for that very one.
import { join } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { resolvePythonExecutable, resolvePythonRuntimeScope } from "../platform/find-python.ts";
import { isPythonExecutable } from "../platform/python-commands.ts";

export interface PythonInstallTarget {
  executable: string;
  /** On macOS, whose system interpreters take no packages, the folder to install into. */
  packagesPath?: string;
}

export interface PythonLookups {
  resolveExecutable?(platform: string, requested: string): string;
  resolveScope?(executable: string, platform: string): string | null;
}

/** A quoted run, an escaped character, a two-character separator or any one character. */
const TOKEN = /'(?:[^']|'')*'|"(?:[^"\\`]|[\\`].)*"|[\\`].|&&|\|\||./gs;
const SEPARATORS = new Set(["&&", "||", ";", "|", "\n", "\r"]);

/** The one interpreter that a command line calls; null when there is none, several, or syntax that hides it. */
export function extractPythonExecutableFromCommand(line: string): string | null {
  const [first = null, ...others] = new Set(splitCommands(line)?.map(programOf).filter(isPythonExecutable));
  return others.length === 0 ? first : null;
}

export function requestedPython({ executable, command }: CommandSuggestion): string | null {
  return isPythonExecutable(executable) ? executable : extractPythonExecutableFromCommand(command);
}

export function dependencyPythonRuntime(
  suggestion: CommandSuggestion,
  platform: string,
  packagesRoot?: string | null,
  { resolveExecutable = resolvePythonExecutable, resolveScope = resolvePythonRuntimeScope }: PythonLookups = {},
): PythonInstallTarget | null {
  const requested = requestedPython(suggestion);
  if (!requested) return null;
  const executable = resolveExecutable(platform, requested);
  if (platform !== "darwin" || !packagesRoot) return { executable };
  const scope = resolveScope(executable, platform);
  return scope ? { executable, packagesPath: join(packagesRoot, scope) } : null;
}

function splitCommands(line: string): string[] | null {
  const commands: string[] = [];
  let current = "";
  for (const { 0: token, index } of line.matchAll(TOKEN)) {
    const isUnclosedQuote = token === "'" || token === '"';
    const opensComment = token === "#" && /^[\s;&|()]?$/.test(line[index - 1] ?? "");
    const opensBlock = /^(<[<#]|@['"])$/.test(line.slice(index, index + 2));
    if (isUnclosedQuote || opensComment || opensBlock) return null;
    // A leading "&" is PowerShell's call operator.
    if (SEPARATORS.has(token) || (token === "&" && current.trim())) {
      commands.push(current);
      current = "";
    } else current += token;
  }
  return [...commands, current];
}

function programOf(command: string): string {
  const [, single, double, bare] = /^\s*&?\s*(?:'([^']*)'(?!\S)|"([^"]*)"(?!\S)|(\S+))/.exec(command) ?? [];
  return single ?? double ?? bare ?? "";
}
