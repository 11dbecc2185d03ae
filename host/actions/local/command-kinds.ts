// Recognises the host's own actions. Labels and command texts can come from a model, so only ids and arguments count.
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";

/** A suggestion, or the record of its run. */
type Command = { id: string } | { commandId: string };

const hasIdPrefix = (prefix: string) => (command: Command) =>
  ("commandId" in command ? command.commandId : command.id).startsWith(prefix);

export const isReadFileCommandSuggestion = hasIdPrefix("read-file-");
export const isPdfDirectoryScanCommandSuggestion = hasIdPrefix("scan-pdf-directory-");
export const isResumeSchoolRankingCommandSuggestion = hasIdPrefix("resume-school-ranking-");
export const isWebFetchCommand = hasIdPrefix("read-web-");
export const isWebSearchCommand = hasIdPrefix("search-web-");
export const isPaperResourceDownloadCommand = hasIdPrefix("paper-resources-");

export const isWebCommand = (command: Command): boolean => isWebFetchCommand(command) || isWebSearchCommand(command);

export const scansPdfFolder = (command: Command): boolean =>
  isPdfDirectoryScanCommandSuggestion(command) || isResumeSchoolRankingCommandSuggestion(command);

const isNativeAction =
  (...actions: string[]) =>
  ({ executable, args: [action = ""] }: CommandSuggestion) =>
    executable === HOST_NATIVE_EXECUTABLE && actions.includes(action);

export const isNativeFilesystemCommandSuggestion = isNativeAction("filesystem-action", "filesystem-action-batch");
export const isNativeWebCommandSuggestion = isNativeAction("read-web", "search-web");
export const isNativeImageCommandSuggestion = isNativeAction("inspect-image");
export const isNativePaperResourceCommandSuggestion = isNativeAction("paper-resource-download");

/** The files that one of the host's own readers opens, a scan's reports among them; none for any other command. */
export function nativeReadTargets(suggestion: CommandSuggestion): { path: string; recursive: boolean }[] {
  const [, path] = suggestion.args;
  if (!path) return [];
  if (scansPdfFolder(suggestion)) {
    return [{ path, recursive: true }, ...reportsOf(suggestion).map((report) => ({ path: report, recursive: false }))];
  }
  const readsOneFile = isReadFileCommandSuggestion(suggestion) || isNativeImageCommandSuggestion(suggestion);
  return readsOneFile ? [{ path, recursive: false }] : [];
}

/** The files that a scan of resumes writes, replacing those of an earlier one; none for any other command. */
export function reportsOf(suggestion: CommandSuggestion): string[] {
  const [, , , report] = suggestion.args;
  if (!report || !scansPdfFolder(suggestion)) return [];
  const stem = report.replace(/\.csv$/i, "");
  const raw = isResumeSchoolRankingCommandSuggestion(suggestion) ? [`${stem}-raw.csv`] : [];
  return [report, ...raw, `${stem}-evidence.json`];
}
