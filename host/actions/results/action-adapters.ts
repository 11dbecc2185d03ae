/*
 * Sorts a command suggestion into a tool action by trying an ordered table of predicates. The
 * first row that matches supplies both the adapter id and the action kind, and the two exported
 * functions share that lookup, so id and kind describe the same row. A suggestion that no row
 * matches falls back to a plain shell action. Since order decides, moving a row changes results
 * wherever two predicates overlap.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ToolActionKind } from "../../../shared/agent/tool-action-result.ts";
import { filesystemActionPlanFromSuggestion } from "../../agent/side-effects/filesystem-action-plan.ts";
import {
  isNativeFilesystemCommandSuggestion,
  isPaperResourceDownloadCommand,
  isReadFileCommandSuggestion,
  isWebFetchCommand,
  isWebSearchCommand,
  scansPdfFolder,
} from "../local/command-kinds.ts";
import { isVerificationCommand } from "../outline/suggested-commands.ts";

interface CommandActionAdapter {
  id: string;
  kind: ToolActionKind;
  matches(suggestion: CommandSuggestion): boolean;
}

/** A suggestion belongs to the first adapter that matches it. */
export const commandActionAdapters: readonly CommandActionAdapter[] = [
  {
    id: "filesystem.node.edit",
    kind: "edit",
    // Standing ahead of the general filesystem row, an edit_file plan is reported as an edit even
    // if that row would match it too. A suggestion without a plan yields undefined here and moves
    // on.
    matches: (suggestion) => filesystemActionPlanFromSuggestion(suggestion)?.kind === "edit_file",
  },
  { id: "filesystem.node", kind: "write", matches: isNativeFilesystemCommandSuggestion },
  {
    id: "command.download",
    kind: "download",
    // The clone pattern is not anchored, so it also finds `cd x && git clone y`.
    matches: (suggestion) => isPaperResourceDownloadCommand(suggestion) || /\bgit\s+clone\b/i.test(suggestion.command),
  },
  { id: "command.search", kind: "search", matches: isWebSearchCommand },
  { id: "command.fetch", kind: "fetch", matches: isWebFetchCommand },
  { id: "command.scan-pdf-directory", kind: "attachment", matches: scansPdfFolder },
  { id: "command.read", kind: "read", matches: isReadFileCommandSuggestion },
  {
    id: "command.edit",
    kind: "edit",
    // Rename-Item and Remove-Item are edits by their command alone. The other four need an edit
    // word in the label: `Move-Item a b` labelled 重命名 is an edit, but without such a label it
    // falls through to the write row.
    matches: ({ command, label }) =>
      /^\s*(Rename|Remove)-Item\b/i.test(command) ||
      (/^\s*(Set-Content|Out-File|Copy-Item|Move-Item)\b/i.test(command) &&
        /edit|rename|delete|编辑|重命名|删除/i.test(label)),
  },
  {
    id: "command.write",
    kind: "write",
    matches: ({ command }) => /^\s*(Set-Content|Out-File|New-Item|Copy-Item|Move-Item)\b/i.test(command),
  },
  {
    id: "command.dependency",
    kind: "dependency",
    // Only reached when no earlier row matched: `git clone x` labelled "Install dependency" is
    // already a download.
    matches: ({ id, label }) => id.startsWith("dependency-install") || /dependency/i.test(label),
  },
  { id: "command.verification", kind: "verification", matches: isVerificationCommand },
];

const adapterOf = (suggestion: CommandSuggestion) => commandActionAdapters.find(({ matches }) => matches(suggestion));

export const inferToolActionAdapterId = (suggestion: CommandSuggestion): string =>
  adapterOf(suggestion)?.id ?? "command.shell";

export const inferToolActionKind = (suggestion: CommandSuggestion): ToolActionKind =>
  adapterOf(suggestion)?.kind ?? "shell";
