// What a row shows when it is opened.
import { isNonBlank } from "../../../../shared/rules.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { type EntryResult, toolTimelineKind } from "./action-kinds.ts";
import { isRepeatedToolDetail, normalizedDetail } from "./repeated-details.ts";
import { toolTimelineExpandedWebSources } from "./web-sources.ts";

/** The row cuts off what is longer, and nobody would see how a command ends. */
const roomInTitle = 60;

export function toolTimelineDetailText(entry: TaskTimelineEntry, result: EntryResult, title: string): string[] {
  return distinct(detailLines(entry, result, title));
}

/** The command and what it put out; pages that are listed as sources stand in for the output. */
export function toolTimelineCommandLines(result: EntryResult, title: string, hasWebSources = false): string[] {
  return distinct(commandLines(result, title, hasWebSources));
}

export function toolTimelineHasDetails(
  entry: TaskTimelineEntry,
  result: EntryResult,
  title: string,
  hasExtraDetails = false,
): boolean {
  return (
    hasExtraDetails ||
    Boolean(result?.artifacts.length) ||
    detailLines(entry, result, title).length > 0 ||
    commandLines(result, title, false).length > 0 ||
    // The row of a search doesn't open for the pages alone.
    (toolTimelineKind(entry, result) === "fetch" && toolTimelineExpandedWebSources(entry, result, title).length > 0)
  );
}

function detailLines({ toolRef, detail, text }: TaskTimelineEntry, result: EntryResult, title: string): string[] {
  const lines = result?.command ? [result.error?.message] : [toolRef?.target, detail, text];
  return trimmed(lines).filter((line) => !isRepeatedToolDetail(line, title));
}

function commandLines(result: EntryResult, title: string, hasWebSources: boolean): string[] {
  if (!result?.command) return [];
  const { command, stdout, stderr, exitCode } = result.command;
  const isInTitle = command.length <= roomInTitle && isRepeatedToolDetail(command, title);
  return trimmed([isInTitle ? "" : command, hasWebSources ? "" : stdout, stderr, exitCode ? `exit ${exitCode}` : ""]);
}

function trimmed(lines: readonly (string | undefined)[]): string[] {
  return lines.filter(isNonBlank).map((line) => line.trim());
}

function distinct(lines: readonly string[]): string[] {
  const forms = lines.map(normalizedDetail);
  return lines.filter((_, index) => forms.indexOf(forms[index]!) === index);
}
