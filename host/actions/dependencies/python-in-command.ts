// Which interpreter a failed command used: a package helps only when it is installed for that very one.
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { hostPlatform } from "../../core/platform.ts";
import { startedCommands } from "../../permissions/commands/syntax/started-commands.ts";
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

/** The interpreter that a command line starts. An active virtual environment hides which one it is. */
export function extractPythonExecutableFromCommand(line: string): string | null {
  if (/\bactivate\b/i.test(line)) return null;
  const programs = startedCommands(line, hostPlatform(), false).map(([program = ""]) => program);
  return programs.find(isPythonExecutable) ?? null;
}

export function dependencyPythonRuntime(
  { executable: program, command }: CommandSuggestion,
  platform: string,
  packagesRoot?: string | null,
  { resolveExecutable = resolvePythonExecutable, resolveScope = resolvePythonRuntimeScope }: PythonLookups = {},
): PythonInstallTarget | null {
  const requested = isPythonExecutable(program) ? program : extractPythonExecutableFromCommand(command);
  if (!requested) return null;
  const executable = resolveExecutable(platform, requested);
  // A virtual environment takes packages itself, and finds no others.
  const isVirtual = existsSync(join(dirname(executable), "../pyvenv.cfg"));
  if (platform !== "darwin" || !packagesRoot || isVirtual) return { executable };
  const scope = resolveScope(executable, platform);
  return scope ? { executable, packagesPath: join(packagesRoot, scope) } : null;
}
