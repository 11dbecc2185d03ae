// Gives a suggestion the interpreter and the environment with which it runs.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { programsOnPath } from "../../core/programs/find-program.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { temporaryPythonScriptPathFromSuggestion } from "../local/python-scripts.ts";
import { phoneEnvironmentOf } from "../run/phone-commands.ts";
import { withInstalledPackages } from "./installed-packages.ts";
import type { CommandBinding } from "./managed-python.ts";
import { PROBE_TIMEOUT_MS } from "./probes.ts";
import { bindManagedPythonSuggestionForExecution } from "./python-preparation.ts";

/**
 * The checks run from the most to the least involved binding: a managed Python that must first be
 * fetched, one whose path is known, then whatever the search path offers. A command that doesn't
 * call Python falls through to the last as well, and only gets the environment with the installed
 * packages.
 */
export async function bindCommand(
  host: CorvantaBackendHost,
  suggestion: CommandSuggestion,
  sessionId: string,
): Promise<CommandBinding> {
  // Spread last, the phone's variables win over overrides of the same name in the suggestion.
  const environment = { ...commandSpawnEnvironment(suggestion), ...phoneEnvironmentOf(host, suggestion) };
  const managed = host.managedPythonRuntime;
  if (managed.requiresRuntimePreparation(suggestion)) {
    return bindManagedPythonSuggestionForExecution(host, suggestion, environment, sessionId);
  }
  // A bare "python3" counts as managed even when no interpreter is known, so the path is checked
  // too; without one the command goes to the system's Python.
  if (managed.describe().executablePath && managed.usesManagedPython(suggestion)) {
    return managed.bindSuggestion(suggestion, environment);
  }
  return bindSystemPython(suggestion, withInstalledPackages(environment, host.pythonPackagesRoot));
}

/** The host's environment with the suggestion's overrides; null takes a variable out. */
export function commandSpawnEnvironment({ environment = {} }: CommandSuggestion): NodeJS.ProcessEnv {
  // Undefined, not a missing key, is what overwrites the inherited value in the spread below; Node
  // then leaves such a variable out of the child's environment.
  const overrides = Object.entries(environment).map(([name, value]) => [name, value ?? undefined]);
  return { ...process.env, ...Object.fromEntries(overrides) };
}

/** Of several interpreters on the search path, the application's own programs take one that can read PDF. */
async function bindSystemPython(
  suggestion: CommandSuggestion,
  environment: NodeJS.ProcessEnv,
): Promise<CommandBinding> {
  if (!temporaryPythonScriptPathFromSuggestion(suggestion)) return { suggestion, environment };
  // find_spec gives None for a missing module, and "not None" is True, which exits with 1; a
  // module that is found exits with 0.
  const probe = "import importlib.util, sys; sys.exit(not importlib.util.find_spec('pypdf'))";
  // Asked one after another in search path order, so the first that has the module wins. If none
  // has, the suggestion keeps its plain name.
  for (const executable of programsOnPath(suggestion.executable)) {
    // The probe gets the command's own environment, so a module that only PYTHONPATH makes
    // reachable counts as found.
    const options = { env: environment, cwd: import.meta.dirname, timeoutMs: PROBE_TIMEOUT_MS };
    const { exitCode } = await runProgram(executable, ["-c", probe], options);
    if (exitCode === 0) return { suggestion: { ...suggestion, executable }, environment };
  }
  return { suggestion, environment };
}
