// Gives a suggestion the interpreter and the environment with which it runs.
import { existsSync } from "node:fs";
import { delimiter } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { hostPlatform } from "../../core/platform.ts";
import { programsOnPath } from "../../core/programs/find-program.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { dependencyPythonRuntime, requestedPython } from "../dependencies/python-in-command.ts";
import { scansPdfFolder } from "../local/command-kinds.ts";
import { temporaryPythonScriptPathFromSuggestion } from "../local/python-scripts.ts";
import { textFileToRead } from "../local/read-text-file.ts";
import { phoneEnvironmentOf } from "../run/phone-commands.ts";
import type { CommandBinding } from "./managed-python.ts";
import { PROBE_TIMEOUT_MS } from "./probes.ts";
import { bindManagedPythonSuggestionForExecution } from "./python-preparation.ts";

export async function bindCommand(
  host: CorvantaBackendHost,
  suggestion: CommandSuggestion,
  sessionId: string,
): Promise<CommandBinding> {
  const environment = { ...commandSpawnEnvironment(suggestion), ...phoneEnvironmentOf(host, suggestion) };
  if (textFileToRead(suggestion) !== null) return { suggestion, environment };

  const managed = host.managedPythonRuntime;
  if (managed.requiresRuntimePreparation(suggestion)) {
    return bindManagedPythonSuggestionForExecution(host, suggestion, environment, sessionId);
  }
  if (managed.describe().executablePath && managed.usesManagedPython(suggestion)) {
    return managed.bindSuggestion(suggestion, environment);
  }
  return bindSystemPython(suggestion, withInstalledPackages(host, suggestion, environment));
}

/** The host's environment with the suggestion's overrides; null takes a variable out. */
export function commandSpawnEnvironment({ environment = {} }: CommandSuggestion): NodeJS.ProcessEnv {
  const overrides = Object.entries(environment).map(([name, value]) => [name, value ?? undefined]);
  return { ...process.env, ...Object.fromEntries(overrides) };
}

/** Lets a system interpreter find the packages that were installed for it after an approval. */
function withInstalledPackages(host: CorvantaBackendHost, suggestion: CommandSuggestion, base: NodeJS.ProcessEnv) {
  const interpreter = requestedPython(suggestion);
  if (!interpreter || !existsSync(host.pythonPackagesRoot)) return base;
  const known = host.pythonPackagesPathByInterpreter;
  if (!known.has(interpreter)) {
    known.set(interpreter, dependencyPythonRuntime(suggestion, hostPlatform(), host.pythonPackagesRoot)?.packagesPath);
  }
  const packagesPath = known.get(interpreter);
  return packagesPath ? { ...base, PYTHONPATH: [base.PYTHONPATH, packagesPath].filter(Boolean).join(delimiter) } : base;
}

/** Of several interpreters on the search path, the application's own PDF programs take one that can read PDF. */
async function bindSystemPython(
  suggestion: CommandSuggestion,
  environment: NodeJS.ProcessEnv,
): Promise<CommandBinding> {
  const readsPdf = scansPdfFolder(suggestion) || /\.pdf$/i.test(suggestion.args[1] ?? "");
  if (!readsPdf || !temporaryPythonScriptPathFromSuggestion(suggestion)) return { suggestion, environment };
  const probe = "import importlib.util, sys; sys.exit(not importlib.util.find_spec('pypdf'))";
  for (const executable of programsOnPath(suggestion.executable)) {
    const options = { env: environment, cwd: import.meta.dirname, timeoutMs: PROBE_TIMEOUT_MS };
    const { exitCode } = await runProgram(executable, ["-c", probe], options);
    if (exitCode === 0) return { suggestion: { ...suggestion, executable }, environment };
  }
  return { suggestion, environment };
}
