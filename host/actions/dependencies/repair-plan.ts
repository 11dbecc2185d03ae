/*
 * Decides whether a failed command can be helped by installing something, and if so builds the
 * install together with the command to repeat. The record is classified anew, a module that
 * belongs to the project is ruled out, and only then is an installer chosen by runtime. A null at
 * any stage means that no offer is made. Nothing is executed here except the interpreter lookups
 * and the check for further missing libraries.
 */
import { readdirSync } from "node:fs";
import { join, parse } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { textStart } from "../../core/cut-text.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { ProjectFileReader } from "../../permissions/security/project-files.ts";
import type { ManagedPythonRuntime, TrustedPythonPackage } from "../platform/managed-python.ts";
import { classifyCommandExecutionResult, type OutcomeClassification } from "../results/classify-outcome.ts";
import {
  buildCliDependencyInstallSuggestion,
  buildManagedPythonDependencyInstallSuggestion,
  buildNodeDependencyInstallSuggestion,
  buildPythonDependencyInstallSuggestion,
  isDependencyInstall,
} from "./install-suggestions.ts";
import { missingLibraries } from "./missing-libraries.ts";
import { dependencyPythonRuntime, type PythonInstallTarget } from "./python-in-command.ts";

/** An install to ask for, and the command to run again after it. */
export interface DependencyRepairPlan {
  sessionId: string;
  title: string;
  detail: string;
  permissionLabel: string;
  /**
   * Carries the permission level "approval_required", which the builders set.
   */
  installSuggestion: CommandSuggestion;
  /**
   * The failed suggestion itself, unchanged, so the second run is the same command.
   */
  retrySuggestion: CommandSuggestion;
}

/**
 * Without projectPath the check for the project's own modules is skipped, and without readProject
 * only the package named in the error is offered.
 */
export function detectDependencyRepairPlan(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
  sessionId: string,
  managedPython: ManagedPythonRuntime,
  pythonPackagesRoot?: string | null,
  projectPath?: string,
  readProject?: ProjectFileReader,
): DependencyRepairPlan | null {
  // An install that misses something would only lead to the next one.
  if (isDependencyInstall(suggestion)) return null;
  const outcome = classifyCommandExecutionResult(asBeforeClassification(record), suggestion);
  if (projectPath && isOwnModule(outcome, managedPython, projectPath)) return null;
  // Left as a function because the interpreter to question is known only inside installFor.
  const alsoMissing = (python: PythonInstallTarget) =>
    readProject ? missingLibraries(record, python, readProject) : [];
  const installSuggestion = installFor(outcome, suggestion, managedPython, alsoMissing, pythonPackagesRoot);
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
  // A missing program is not a module, so file names say nothing about it. A known library passes
  // even if the project has a folder of that name, as with "docx".
  if (dependencyRuntime === "cli" || (moduleName && managedPython.packageForMissingModule(moduleName))) return false;
  // Only the top package counts: "utils.text" is looked up as "utils".
  const [name] = moduleName?.split(".") ?? [dependencyName];
  // Matches a folder "utils" as well as a file "utils.py", whose name without extension is the
  // same.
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
  // Other records pass untouched. For these, the wording and the null exit code of a start that
  // failed are put back, so that classifying again reaches the same result.
  if (!record.summary.startsWith("Missing runtime command: ")) return record;
  return { ...record, summary: `Failed to start ${record.label}.`, exitCode: null };
}

/**
 * Node and command line tools need no interpreter and are settled first. What remains is Python,
 * where the managed runtime and any other interpreter follow different rules.
 */
function installFor(
  { dependencyName, dependencyRuntime, moduleName = "" }: OutcomeClassification,
  failed: CommandSuggestion,
  managedPython: ManagedPythonRuntime,
  alsoMissing: (python: PythonInstallTarget) => TrustedPythonPackage[],
  packagesRoot?: string | null,
): CommandSuggestion | null {
  if (!dependencyName) return null;
  if (dependencyRuntime === "node") return buildNodeDependencyInstallSuggestion(dependencyName);
  if (dependencyRuntime === "cli") return buildCliDependencyInstallSuggestion(dependencyName);

  const trusted = managedPython.packageForMissingModule(moduleName);
  const { scope, executablePath } = managedPython.describe();
  if (scope === "corvanta-private" && managedPython.usesManagedPython(failed)) {
    // The managed runtime takes catalogued packages only, so an unknown module ends without an
    // offer.
    if (!trusted) return null;
    const others = executablePath ? alsoMissing({ executable: executablePath }) : [];
    // A Set compares objects by identity, so the package is listed once only if both lookups
    // return the same object.
    return buildManagedPythonDependencyInstallSuggestion([...new Set([trusted, ...others])], managedPython);
  }
  const target = dependencyPythonRuntime(failed, hostPlatform(), packagesRoot);
  // There is no target when the command shows no interpreter, or when macOS needs a package folder
  // and its scope cannot be determined.
  if (!target) return null;
  const others = alsoMissing(target).map(({ distribution }) => distribution);
  // The catalogued name wins over the one from the error. These are strings, so repeats drop out
  // by value, and insertion order keeps the reported package first, as in "tabulate, pandas".
  const names = new Set([trusted?.distribution ?? dependencyName, ...others]);
  return buildPythonDependencyInstallSuggestion([...names], target.executable, hostPlatform(), target.packagesPath);
}
