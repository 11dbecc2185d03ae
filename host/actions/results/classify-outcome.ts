/*
 * Turns the raw record of a command into a verdict with a reason. The joined output passes through
 * a chain of detectors that each return a failure or null, and the first failure wins; the package
 * name helpers decide whether a captured name is worth reporting. Where nothing applies, the
 * record's own status and summary stand. The record variant writes the verdict back into a copy,
 * so that later readers find the explained summary in the usual fields.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { trimOutput } from "../../core/cut-text.ts";
import {
  classifyMissingCliFromOutput,
  extractMissingCommandName,
  normalizeNodePackageName,
  normalizePythonPackageName,
} from "../dependencies/package-names.ts";
import { isReadFileCommandSuggestion, scansPdfFolder } from "../local/command-kinds.ts";
import { extractFailureExcerpt } from "./failure-excerpt.ts";

interface Failure {
  kind:
    | "dependency_missing"
    | "python_runtime_error"
    | "cli_missing"
    | "no_readable_text"
    | "encoding_error"
    | "unsupported_type"
    | "parser_error";
  summary: string;
  dependencyName?: string;
  dependencyRuntime?: "python" | "node" | "cli";
  /** The Python module as it was imported. */
  moduleName?: string;
}

/**
 * The two added kinds cover success and whatever has no recognised cause. Only a recognised
 * failure carries a detail.
 */
export interface OutcomeClassification extends Omit<Failure, "kind"> {
  kind: Failure["kind"] | "success" | "unknown_error";
  status: ExecutionRecord["status"];
  detail?: string;
}

export function classifyCommandExecutionResult(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
): OutcomeClassification {
  // Running and timed-out records leave early as unknown_error with their own status, so `No
  // module named 'ujson'` printed before a timeout is not reported as a missing dependency.
  const { status, summary } = record;
  // The exit code is the verdict. What a command prints on its way, a warning or a log full of errors, only explains a failure.
  if (status !== "failed") return { kind: status === "completed" ? "success" : "unknown_error", status, summary };
  const text = [record.stdout, record.stderr, summary].join("\n").trim();
  // Order matters here. "ModuleNotFoundError: No module named 'docx'" fits both Python checks, and
  // only the first one names a package to install. The content signs come last and apply only to
  // commands that read documents, otherwise grep's "unknown binary-files type" would pass for an
  // unsupported file.
  const failure =
    missingPythonModule(text) ??
    brokenPythonRuntime(text, suggestion) ??
    missingNodePackage(text) ??
    missingProgram(text, record, suggestion) ??
    (readsDocuments(suggestion) ? unreadableContent(text) : null);
  if (failure) return { ...failure, status: "failed", detail: extractFailureExcerpt(text) };
  return { kind: "unknown_error", status, summary };
}

/** The record with the status and summary of its classification; the same record when they are its own. */
export function classifyCommandExecutionRecord(
  record: ExecutionRecord,
  suggestion: CommandSuggestion,
): ExecutionRecord {
  const { status, summary, detail = "" } = classifyCommandExecutionResult(record, suggestion);
  if (status === record.status && summary === record.summary) return record;
  // The program's own stderr is kept when it has one. The excerpt fills in only for a blank
  // stderr, for example when the error was printed to stdout.
  const stderr = trimOutput(record.stderr.trim() ? record.stderr : detail.trim(), 4_000);
  // A real exit code such as 7 survives; only a missing one becomes 1, so that a failed record
  // does not go without a code.
  return { ...record, status, summary, stderr, exitCode: record.exitCode ?? 1 };
}

const actionLabel = ({ label, command }: CommandSuggestion) => label || command;

function missingPythonModule(text: string): Failure | null {
  const missing = { kind: "dependency_missing", dependencyRuntime: "python" } as const;
  const moduleName = /no module named ['"]?([\w.-]+)/i.exec(text)?.[1] ?? "";
  // The imported name and the package to install can differ: `docx` becomes `python-docx`, and
  // moduleName keeps `docx`. An unusable capture such as `--index-url` normalizes to nothing,
  // which lets the later checks have their turn.
  const dependencyName = normalizePythonPackageName(moduleName);
  if (dependencyName) {
    return { ...missing, dependencyName, moduleName, summary: `Missing Python dependency: ${dependencyName}.` };
  }
  if (!/pdf-reader-not-installed/i.test(text)) return null;
  return { ...missing, dependencyName: "pypdf", moduleName: "pypdf", summary: "Missing PDF reader dependency." };
}

function brokenPythonRuntime(text: string, suggestion: CommandSuggestion): Failure | null {
  // The name must end at a space or at the end of the text, so `/usr/bin/python a.py` counts and
  // `python3 a.py` does not. Both executable and command are searched, because a shell may be the
  // executable.
  const runsPython = /(^|[\\/\s])python(\.exe)?(\s|$)/i.test(`${suggestion.executable} ${suggestion.command}`);
  if (!runsPython || !/importerror|dll load failed|modulenotfounderror/i.test(text)) return null;
  return {
    kind: "python_runtime_error",
    summary: `${actionLabel(suggestion)} failed because the Python runtime could not load a required module or native library.`,
  };
}

function missingNodePackage(text: string): Failure | null {
  const [, specifier = ""] = /(?:cannot find module |err_module_not_found[^'"`]*)['"]([^'"]+)['"]/i.exec(text) ?? [];
  const dependencyName = normalizeNodePackageName(specifier);
  if (!dependencyName) return null;
  const summary = `Missing Node dependency: ${dependencyName}.`;
  return { kind: "dependency_missing", dependencyRuntime: "node", dependencyName, summary };
}

function missingProgram(text: string, record: ExecutionRecord, { executable }: CommandSuggestion): Failure | null {
  // In the output of a program that did start, ENOENT is about some file.
  const neverStarted = record.exitCode === null && record.summary.startsWith("Failed to start ");
  // A program that did start needs a message naming a missing command. `ENOENT: no such file, open
  // 'data.json'` from a running build is therefore left unexplained, while "Failed to start Run:
  // spawn /bin/zsh ENOENT" without an exit code leads to `zsh`.
  if (!neverStarted && !extractMissingCommandName(text)) return null;
  const dependencyName = classifyMissingCliFromOutput(text, executable);
  if (!dependencyName) return null;
  const summary = `Missing runtime command: ${dependencyName}.`;
  return { kind: "cli_missing", dependencyRuntime: "cli", dependencyName, summary };
}

const readsDocuments = (suggestion: CommandSuggestion) =>
  isReadFileCommandSuggestion(suggestion) || scansPdfFolder(suggestion);

/** The signs are those of the host's own readers; in the output of another program they mean anything. */
function unreadableContent(text: string): Failure | null {
  // The first matching sign wins, so the broad parser signs must stay last: a Python traceback
  // that ends in UnicodeDecodeError is an encoding error, although it matches the traceback sign
  // as well.
  const signs: [RegExp, Failure["kind"], string][] = [
    [
      /no-readable-text|no readable text/i,
      "no_readable_text",
      "No readable text layer was found. The file may be scanned or image-only; OCR fallback is required.",
    ],
    [
      /unicode(en|de)codeerror|codec can't (en|de)code/i,
      "encoding_error",
      "Read failed because the local reader hit a text encoding error.",
    ],
    [
      /unsupported_type|binary-file/i,
      "unsupported_type",
      "The selected file type is not supported by the current text reader.",
    ],
    [
      /traceback \(most recent call last\)|parser ?error|\berror:/i,
      "parser_error",
      "Read failed because the local parser reported an error.",
    ],
  ];
  const match = signs.find(([sign]) => sign.test(text));
  return match ? { kind: match[1], summary: match[2] } : null;
}
