/*
 * Decides whether a command calls Python and, if so, points it at the host's private interpreter,
 * fetching that first when a resolver was given. The paths of the interpreter and its manifest are
 * the only state that changes: the constructor sets them and a successful download replaces them.
 * A caller asks whether preparation is required, then binds with or without waiting; both ways end
 * in the same synchronous binding, which checks the disk again. Failures come back as an error
 * inside the binding, not as an exception, and can be turned into an execution record.
 */
import { existsSync } from "node:fs";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { commandForDisplay } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { recordOfRun } from "../results/run-record.ts";
import {
  bindManagedPythonInsidePosixShell,
  isBarePythonName,
  managedEnvironment,
  usesBarePythonInShell,
} from "./python-commands.ts";

export interface ManagedPythonPaths {
  executablePath?: string | null;
  /** Its presence proves that the runtime is installed whole. */
  manifestPath?: string | null;
}

export interface PreparationProgress {
  phase: "queued" | "downloading" | "extracting" | "ready" | "failed";
  /**
   * Counts only while downloading; the display rounds it and keeps it within 0 to 100.
   */
  percentage?: number;
}

export interface ManagedPythonOptions extends ManagedPythonPaths {
  /** Downloads the runtime on first use. */
  resolveRuntime?(onProgress: (progress: PreparationProgress) => void): Promise<ManagedPythonPaths>;
}

export interface CommandBinding {
  suggestion: CommandSuggestion;
  environment: NodeJS.ProcessEnv;
  /** A binding with an error must not be run. */
  error?: string;
}

export interface TrustedPythonPackage {
  distribution: string;
  version: string;
}

/**
 * Also the mark by which the waiting session tells a failed download from other errors, so an
 * error text for one has to begin with it.
 */
export const PREPARATION_FAILED = "Python 运行环境准备失败";

/** What may be installed into the managed runtime, by the name under which it is imported. */
export const TRUSTED_PYTHON_IMPORTS: ReadonlyMap<string, TrustedPythonPackage> = new Map([
  ["bs4", { distribution: "beautifulsoup4", version: "4.12.3" }],
  ["docx", { distribution: "python-docx", version: "1.1.2" }],
  ["matplotlib", { distribution: "matplotlib", version: "3.9.2" }],
  ["numpy", { distribution: "numpy", version: "2.1.3" }],
  ["openpyxl", { distribution: "openpyxl", version: "3.1.5" }],
  ["pandas", { distribution: "pandas", version: "2.2.3" }],
  ["pil", { distribution: "pillow", version: "11.0.0" }],
  ["pptx", { distribution: "python-pptx", version: "1.0.2" }],
  // With what it needs for files that may be opened, but not printed or changed.
  ["pypdf", { distribution: "pypdf[crypto]", version: "5.1.0" }],
  ["requests", { distribution: "requests", version: "2.32.3" }],
  ["yaml", { distribution: "PyYAML", version: "6.0.2" }],
]);

/** The host's private interpreter. Without options it knows none and leaves every command as it is. */
export class ManagedPythonRuntime {
  #executablePath: string | null = null;
  /**
   * Null means that no manifest is asked for, and the interpreter's presence alone is enough.
   */
  #manifestPath: string | null = null;
  readonly #resolveRuntime: ManagedPythonOptions["resolveRuntime"];

  constructor(options: ManagedPythonOptions = {}) {
    this.#resolveRuntime = options.resolveRuntime;
    this.#use(options);
  }

  /**
   * Looks at the disk on each call, so a runtime that is deleted while the host runs is noticed by
   * the next command.
   */
  describe() {
    const executablePath = this.#executablePath;
    const manifestPath = this.#manifestPath;
    return {
      available: executablePath !== null && existsSync(executablePath) && !this.#lacksManifest(),
      executablePath,
      manifestPath,
      scope: executablePath || this.#resolveRuntime ? ("corvanta-private" as const) : ("system-fallback" as const),
    };
  }

  packageForMissingModule(moduleName: string): TrustedPythonPackage | null {
    // Only the top-level package counts, in lower case like the map's keys: "PIL.Image" becomes
    // "pil" and gives pillow. An empty name finds nothing.
    const [root = ""] = moduleName.trim().toLowerCase().split(".");
    return TRUSTED_PYTHON_IMPORTS.get(root) ?? null;
  }

  bindSuggestion(suggestion: CommandSuggestion, environment: NodeJS.ProcessEnv = process.env): CommandBinding {
    const interpreter = this.#executablePath;
    if (!interpreter || !this.usesManagedPython(suggestion)) return { suggestion, environment };
    // The command is bound even when files are missing; the error beside it is what tells the
    // caller not to start it. Spreading false adds no key, so a good binding has no error field.
    return {
      suggestion: withInterpreter(suggestion, interpreter),
      environment: managedEnvironment(environment, interpreter),
      ...(!this.describe().available && { error: this.#unavailableError() }),
    };
  }

  requiresRuntimePreparation(suggestion: CommandSuggestion): boolean {
    // Without a resolver this stays false even if the runtime is gone; bindSuggestion then reports
    // the missing files.
    return this.#resolveRuntime !== undefined && this.usesManagedPython(suggestion) && !this.describe().available;
  }

  async bindSuggestionForExecution(
    suggestion: CommandSuggestion,
    environment: NodeJS.ProcessEnv = process.env,
    onProgress: (progress: PreparationProgress) => void = () => {},
  ): Promise<CommandBinding> {
    if (this.#resolveRuntime && this.requiresRuntimePreparation(suggestion)) {
      try {
        // Reached only on success: a failed download leaves the paths as they were, so the next
        // command tries again.
        this.#use(await this.#resolveRuntime(onProgress));
      } catch (error) {
        return { suggestion, environment, error: `${PREPARATION_FAILED}：${errorMessage(error)}。请检查网络后重试。` };
      }
    }
    // Runs after a download too, so a resolver that names a file which isn't there still yields an
    // error.
    return this.bindSuggestion(suggestion, environment);
  }

  /**
   * A bare name counts before any interpreter is known; that is what lets the first Python command
   * start the download.
   */
  usesManagedPython(suggestion: CommandSuggestion): boolean {
    if (isBarePythonName(suggestion.executable) || usesBarePythonInShell(suggestion)) return true;
    // Recognises a command that was bound before, whose executable is now the full path.
    return this.#executablePath !== null && sameWorkspacePath(suggestion.executable, this.#executablePath);
  }

  /**
   * Replaces both paths together, so an old manifest is never checked against a new interpreter.
   * Blank text counts as no path.
   */
  #use({ executablePath, manifestPath }: ManagedPythonPaths): void {
    this.#executablePath = executablePath?.trim() || null;
    this.#manifestPath = manifestPath?.trim() || null;
  }

  #lacksManifest(): boolean {
    return this.#manifestPath !== null && !existsSync(this.#manifestPath);
  }

  #unavailableError(): string {
    const manifest = this.#lacksManifest() ? ` Required runtime manifest is missing at ${this.#manifestPath}.` : "";
    return `Corvanta managed Python runtime is unavailable at ${this.#executablePath}.${manifest} Repair or reinstall Corvanta before running Python tasks.`;
  }
}

function withInterpreter(suggestion: CommandSuggestion, interpreter: string): CommandSuggestion {
  // What is no bare name is a shell or the interpreter's own path. A POSIX shell gets its script
  // changed; PowerShell and the path stay as they are, and PowerShell finds the interpreter
  // through the search path of managedEnvironment.
  if (!isBarePythonName(suggestion.executable)) return bindManagedPythonInsidePosixShell(suggestion);
  // "-3" tells the Windows launcher which interpreter to pick; an interpreter refuses it.
  const picksVersion = /^py(\.exe)?$/i.test(suggestion.executable) && /^-3(\.\d+)?$/.test(suggestion.args[0] ?? "");
  // Only the first argument can be the launcher's choice: "py -3.12 a.py" leaves "a.py", while
  // "python -3" keeps its argument.
  const args = suggestion.args.slice(picksVersion ? 1 : 0);
  // The displayed text is made anew from the same parts, so that it names what really runs.
  return { ...suggestion, executable: interpreter, args, command: commandForDisplay(interpreter, args) };
}

/** The record of a command that was never started because its binding has an error. */
export function buildManagedPythonRuntimeFailureRecord(
  suggestion: CommandSuggestion,
  executionId: string,
  startedAt: string,
  reason: string,
): ExecutionRecord {
  return recordOfRun({ suggestion, executionId, startedAt }, { status: "failed", summary: reason, stderr: reason });
}
