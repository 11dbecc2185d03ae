// The edits of each file as one diff.
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isText } from "../../../shared/rules.ts";
import { t } from "./texts.ts";

export interface EditedFile {
  path: string;
  /** The files that are really edited where the path is a link. */
  leadsTo: readonly string[];
  diff: string;
  /** How many lines change, where the host has counted them. */
  lines?: number | undefined;
}

export const isEdit = ({ name, input: { path, old_string, new_string } }: ToolCallUse): boolean =>
  name === "edit_file" && isText(path) && isText(old_string) && isText(new_string);

export function editedFiles(
  calls: readonly ToolCallUse[],
  { edits = {} }: ApprovalRequest,
  linkedTargets: (...keys: unknown[]) => string[],
): EditedFile[] {
  const callsByPath = Map.groupBy(calls.filter(isEdit), ({ input }) => String(input.path));
  return [...callsByPath].map(([path, own]) => ({
    path,
    leadsTo: linkedTargets(path, ...own.map(({ id }) => id)),
    lines: edits[path]?.lines,
    diff: edits[path]?.diff ?? own.map(diffOfEdit).join("\n"),
  }));
}

/** Without the lines around it, which only the host can read. */
function diffOfEdit({ input: { old_string, new_string, replace_all } }: ToolCallUse): string {
  const { start, before, after, end } = changedLines(String(old_string), String(new_string));
  const marked = (mark: string, lines: readonly string[]) => lines.map((line) => mark + line);
  const head = replace_all === true ? `@@ ${t("everyPlace")} @@` : "@@";
  return [head, ...marked(" ", start), ...marked("-", before), ...marked("+", after), ...marked(" ", end)].join("\n");
}

/** The two sides of an edit, parted from the equal lines around them, which only say where it is. */
export function changedLines(oldText: string, newText: string) {
  const bothEnd = oldText.endsWith("\n") && newText.endsWith("\n");
  const linesOf = (text: string) => (text === "" ? [] : (bothEnd ? text.slice(0, -1) : text).split("\n"));
  const [before, after] = [linesOf(oldText), linesOf(newText)];
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  return {
    start: before.slice(0, start),
    before: before.slice(start, before.length - end),
    after: after.slice(start, after.length - end),
    end: before.slice(before.length - end),
  };
}
