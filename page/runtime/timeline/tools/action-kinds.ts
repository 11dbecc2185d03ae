/*
 * Settles which kind of work an entry stands for and gives the label and icon of that kind. The
 * kind is passed on as a plain string, and each label or icon lookup first narrows it to a known
 * kind, so a new one can't miss its table.
 */
import { actionKindByTool } from "../../../../shared/agent/tool-action-kinds.ts";
import type { ToolActionKind, ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { actionLabels } from "./texts.ts";

/** The result to which an entry refers, where there is one. */
export type EntryResult = ToolActionResult | null | undefined;

/**
 * Also serves as the list of known kinds at run time, against which knownActionKind checks.
 */
const iconClasses: Readonly<Record<ToolActionKind, string>> = {
  shell: "ri-terminal-box-line",
  read: "ri-file-search-line",
  write: "ri-file-add-line",
  edit: "ri-file-edit-line",
  search: "ri-search-eye-line",
  fetch: "ri-global-line",
  attachment: "ri-attachment-2",
  approval: "ri-shield-check-line",
  dependency: "ri-box-3-line",
  download: "ri-download-cloud-2-line",
  artifact: "ri-folder-open-line",
  provider: "ri-robot-2-line",
  verification: "ri-test-tube-line",
  task: "ri-list-unordered",
};

/** Older entries name only the model's tool. The host calls an edit a write. */
export function toolTimelineKind({ toolRef }: TaskTimelineEntry, result?: EntryResult): string {
  // The result outranks the entry, and a kind stored in the entry outranks one looked up by the
  // tool's name.
  const kind = result?.actionKind ?? toolRef?.actionKind ?? actionKindByTool.get(toolRef?.name ?? "") ?? "task";
  const { artifacts = [] } = result ?? {};
  // The length is tested because every() is true for an empty list, which would turn a write
  // without artifacts into an edit. One artifact of another kind keeps it a write.
  const isEdit = kind === "write" && artifacts.length > 0 && artifacts.every((artifact) => artifact.kind === "updated");
  return isEdit ? "edit" : kind;
}

/** A kind that this version doesn't know is shown as a task. */
export function knownActionKind(actionKind: string): ToolActionKind {
  // Looks at own keys only, so that an inherited name such as "toString" counts as unknown.
  return Object.hasOwn(iconClasses, actionKind) ? (actionKind as ToolActionKind) : "task";
}

export function taskTimelineActionKindLabel(actionKind: string, language: Language): string {
  return actionLabels[language][knownActionKind(actionKind)].plain;
}

export function taskTimelineCompletedActionKindLabel(actionKind: string, language: Language): string {
  return actionLabels[language][knownActionKind(actionKind)].completed;
}

export function taskTimelineActionIconClass(actionKind: string): string {
  return iconClasses[knownActionKind(actionKind)];
}
