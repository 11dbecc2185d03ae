// Telling which commands call Python, and pointing them at the managed interpreter.
import { posix, win32 } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";

const POSIX_SHELLS = new Set(["sh", "bash", "zsh"]);
const POWERSHELLS = new Set(["powershell.exe", "pwsh", "pwsh.exe"]);

/** The managed interpreter is 3.12: whoever names another version means another interpreter. */
const BARE_PYTHON = String.raw`(python|python3|python3\.12|py)(\.exe)?`;
const BARE_PYTHON_NAME = new RegExp(`^${BARE_PYTHON}$`, "i");
const BARE_PYTHON_CALL = new RegExp(String.raw`(^|[\s;&|"'])${BARE_PYTHON}($|[\s"'])`, "i");

/** A login shell rebuilds its search path, so the script itself has to put the interpreter first. */
const MANAGED_PATH_STATEMENT = `export PATH="\${CORVANTA_PYTHON%/*}:$PATH"; `;

const programName = (executable: string) => win32.basename(executable.trim()).toLowerCase();

/** True for any Python interpreter, by name or by path. */
export const isPythonExecutable = (executable: string): boolean =>
  /^(python(\d+(\.\d+)*)?|py)(\.exe)?$/.test(programName(executable));

export const isBarePythonName = (executable: string): boolean => BARE_PYTHON_NAME.test(executable.trim());

/** The name by which the application's own programs ask for Python. */
export const corvantaManagedPythonCommand = (platform: string): string => (platform === "win32" ? "python" : "python3");

export function usesBarePythonInShell({ executable, command, args }: CommandSuggestion): boolean {
  const shell = programName(executable);
  return (POSIX_SHELLS.has(shell) || POWERSHELLS.has(shell)) && BARE_PYTHON_CALL.test([command, ...args].join(" "));
}

/** Binding a bound script changes nothing; else its approval would be asked for without end. */
export function bindManagedPythonInsidePosixShell(suggestion: CommandSuggestion): CommandSuggestion {
  const script = suggestion.args.at(-1);
  if (!POSIX_SHELLS.has(programName(suggestion.executable)) || !script) return suggestion;
  if (script.startsWith(MANAGED_PATH_STATEMENT)) return suggestion;
  return { ...suggestion, args: suggestion.args.with(-1, MANAGED_PATH_STATEMENT + script) };
}

export function managedEnvironment(base: NodeJS.ProcessEnv, interpreter: string): NodeJS.ProcessEnv {
  const paths = /^([a-z]:|\\\\)/i.test(interpreter) ? win32 : posix;
  const searchPath = Object.keys(base).find((name) => name.toLowerCase() === "path") ?? "PATH";
  return {
    ...base,
    [searchPath]: [paths.dirname(interpreter), base[searchPath]].filter(Boolean).join(paths.delimiter),
    CORVANTA_PYTHON: interpreter,
    CORVANTA_PYTHON_SCOPE: "private",
    PYTHONNOUSERSITE: "1",
    PYTHONUTF8: "1",
    PYTHONDONTWRITEBYTECODE: "1",
  };
}
