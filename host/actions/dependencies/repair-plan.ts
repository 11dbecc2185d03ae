import { readdirSync } from "node:fs";
import { join, parse } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { textStart } from "../../core/cut-text.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { ManagedPythonRuntime } from "../platform/managed-python.ts";
import { classifyCommandExecutionResult, type OutcomeClassification } from "../results/classify-outcome.ts";
import {
  buildCliDependencyInstallSuggestion,
  buildManagedPythonDependencyInstallSuggestion,
  buildNodeDependencyInstallSuggestion,
  buildPythonDependencyInstallSuggestion,
  isDependencyInstall,
} from "./install-suggestions.ts";
import { dependencyPythonRuntime } from "./python-in-command.ts";

/** An install to ask for, and the command to run again after it. */
export interface DependencyRepairPlan {
  sessionId: string;
  title: string;
  detail: string;
  permissionLabel: string;
  installSuggestion: CommandSuggestion;
  retrySuggestion: CommandSuggestion;
}

export function detectDependencyRepairPlan(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
  sessionId: string,
  managedPython: ManagedPythonRuntime,
  pythonPackagesRoot?: string | null,
  projectPath?: string,
): DependencyRepairPlan | null {
  // An install that misses something would only lead to the next one.
  if (isDependencyInstall(suggestion)) return null;
  const outcome = classifyCommandExecutionResult(asBeforeClassification(record), suggestion);
  if (projectPath && isOwnModule(outcome, managedPython, projectPath)) return null;
  const installSuggestion = installFor(outcome, suggestion, managedPython, pythonPackagesRoot);
  if (!installSuggestion) return null;
  return {
    sessionId,
    title: installSuggestion.label,
    detail: `${outcome.summary} Approve to install it and run "${textStart(suggestion.command, 200)}" again.`,
    permissionLabel: "Dependency install approval",
    installSuggestion,
    retrySuggestion: suggestion,
  };
}

/**
 * A project's own "app" or "utils" is missing when a command runs in the wrong folder. The registries hold packages of
 * such names too, which anybody may have put there.
 */
function isOwnModule(
  { dependencyName = "", dependencyRuntime, moduleName }: OutcomeClassification,
  managedPython: ManagedPythonRuntime,
  projectPath: string,
): boolean {
  if (dependencyRuntime === "cli" || (moduleName && managedPython.packageForMissingModule(moduleName))) return false;
  const [name] = moduleName?.split(".") ?? [dependencyName];
  return [projectPath, join(projectPath, "src")].some((folder) =>
    namesIn(folder).some((entry) => entry === name || parse(entry).name === name),
  );
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    // Few projects have a "src" folder.
    return [];
  }
}

/** Classifying replaces the summary and exit code by which a failed start is known. */
function asBeforeClassification(record: ExecutionRecord): ExecutionRecord {
  if (!record.summary.startsWith("Missing runtime command: ")) return record;
  return { ...record, summary: `Failed to start ${record.label}.`, exitCode: null };
}

function installFor(
  { dependencyName, dependencyRuntime, moduleName = "" }: OutcomeClassification,
  failed: CommandSuggestion,
  managedPython: ManagedPythonRuntime,
  packagesRoot?: string | null,
): CommandSuggestion | null {
  if (!dependencyName) return null;
  if (dependencyRuntime === "node") return buildNodeDependencyInstallSuggestion(dependencyName);
  if (dependencyRuntime === "cli") return buildCliDependencyInstallSuggestion(dependencyName);

  const trusted = managedPython.packageForMissingModule(moduleName);
  if (managedPython.describe().scope === "corvanta-private" && managedPython.usesManagedPython(failed)) {
    return trusted && buildManagedPythonDependencyInstallSuggestion(trusted, managedPython);
  }
  const target = dependencyPythonRuntime(failed, hostPlatform(), packagesRoot);
  const packageName = trusted?.distribution ?? dependencyName;
  return (
    target &&
    buildPythonDependencyInstallSuggestion(packageName, target.executable, hostPlatform(), target.packagesPath)
  );
}
