import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { sharedFolder } from "../../../shared/paths.ts";
import { isText } from "../../../shared/rules.ts";
import { changedLines } from "./edited-files.ts";
import { approvedCalls, type PermissionContent } from "./permission-content.ts";
import { linesLabel, type Summary, type Target, type TargetAction } from "./summary.ts";
import { t } from "./texts.ts";
import { lineCount } from "./visible-text.ts";

/** What fits into the card in the smallest window, with the largest type. */
const alwaysInView = { lines: 5, characters: 300 };

const actionOfOperation: Record<string, TargetAction> = {
  write_file: "write",
  edit_file: "edit",
  read_file: "read",
  view_image: "read",
  glob_search: "search",
  grep_search: "search",
  copy_file: "copy",
  copy_directory: "copy",
  move_file: "move",
  move_directory: "move",
};

/** Null for a single short action, which the card shows whole, and for a single changed file, which its diff names. */
export function permissionSummary(
  approval: ApprovalRequest,
  { operations, edits, lines, characters }: PermissionContent,
): Summary | null {
  const targets = fileTargets(approval);
  const isLong = characters > alwaysInView.characters;
  const { fileCount = 0, programs = [] } = approval.commit ?? {};
  if (programs.length > 0)
    return { targets, extent: t("commit.programs", { files: fileCount, count: programs.length }) };
  const isWholeInView = lines <= alwaysInView.lines && !isLong && (targets[0]?.lines ?? 0) <= lines;
  if (targets.length <= 1 && isWholeInView) return null;
  const isNamedByDiff =
    operations.length === 0
      ? edits.length === 1
      : approval.overwrites?.some(({ path, diff }) => diff && path === targets[0]?.name);
  if (targets.length === 1 && isNamedByDiff) return null;
  const folder = sharedFolder(targets.map(({ name }) => name));
  // The text of an operation also repeats its path and what surrounds a change.
  const written = targets.map((target) => target.lines ?? Number.NaN).reduce((sum, count) => sum + count, 0);
  const size = [
    linesLabel(targets.length > 0 && written > 0 ? written : lines),
    ...(isLong && targets.length === 0 ? [t("characters", { count: characters })] : []),
  ];
  return {
    targets: targets.map((target) => ({ ...target, name: target.name.slice(folder.length) })),
    folder,
    extent: t("extent", { size: size.join(" · ") }),
  };
}

/** Each under the name of the file that is really touched, wherever a link leads. */
function fileTargets(approval: ApprovalRequest): Target[] {
  const writesOf = writesByTarget(approvedCalls(approval));
  const replaced = new Set(approval.overwrites?.map(({ path }) => path));
  const targets = (approval.filePermission?.operations ?? []).flatMap(({ toolCallId, operation, targets }) =>
    targets.map(({ path, canonicalPath }, index): Target => {
      const { onlyEdits, lines } = writesOf(toolCallId, path);
      const action = onlyEdits ? "edit" : index > 0 ? "into" : (actionOfOperation[operation] ?? "access");
      const isReplaced = replaced.has(path) && (action === "write" || action === "into");
      // On Windows a canonical path is in lower case.
      const name = canonicalPath === path.toLowerCase() ? path : canonicalPath;
      return {
        action: isReplaced ? "replace" : action,
        name,
        lines: approval.edits?.[path]?.lines ?? lines,
      };
    }),
  );
  return [...new Map(targets.map((target) => [`${target.action} ${target.name}`, target])).values()];
}

interface Writes {
  /** The operations of a planned write call an edit a write. */
  onlyEdits: boolean;
  lines: number | undefined;
}

/** Finds what the calls do to a file, by its path too: the operations of a planned write have ids of their own. */
function writesByTarget(calls: readonly ToolCallUse[]): (toolCallId: string, path: string) => Writes {
  const byId = new Map(calls.map((call) => [call.id, call]));
  const byPath = Map.groupBy(calls, ({ input }) => input.path);
  // Thousands of edits can be of one file.
  const known = new Map<string, Writes>();
  const writesOf = (own: readonly ToolCallUse[]): Writes => ({
    onlyEdits: own.length > 0 && own.every(({ name }) => name === "edit_file"),
    lines: writtenLines(own),
  });
  return (toolCallId, path) => {
    const call = byId.get(toolCallId);
    const atPath = byPath.get(path) ?? [];
    if (call && call.input.path !== path) return writesOf([call, ...atPath]);
    const writes = known.get(path) ?? writesOf(atPath);
    known.set(path, writes);
    return writes;
  };
}

function writtenLines(calls: readonly ToolCallUse[]): number | undefined {
  const counts = calls.flatMap(({ input: { content, old_string, new_string, replace_all } }) => {
    if (isText(content)) return lineCount(content);
    if (replace_all) return Number.NaN;
    return isText(old_string) && isText(new_string) ? editedLines(old_string, new_string) : [];
  });
  return counts.length === 0 || counts.includes(Number.NaN) ? undefined : counts.reduce((sum, count) => sum + count);
}

/** The longer side counts, so that an edit that only deletes doesn't look empty. */
function editedLines(oldText: string, newText: string): number {
  const { before, after } = changedLines(oldText, newText);
  return Math.max(before.length, after.length);
}
