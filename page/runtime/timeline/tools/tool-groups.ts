// Neighbouring rows of one connected service, or of one group of actions, fold into one.
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { INTERRUPTED_NOTICE, type TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { isActiveEntry, isDoneEntry } from "../task-timeline.ts";
import type { EntryResult } from "./action-kinds.ts";
import { sourceGroupTitles } from "./texts.ts";
import { toolTimelineSource } from "./tool-source.ts";
import { toolTimelineKindTitle, toolTimelineTitle } from "./tool-titles.ts";

type Entries = readonly TaskTimelineEntry[];
export type ResultLookup = (entry: TaskTimelineEntry) => EntryResult;

/**
 * Compares each key with the previous one only, so the keys A, A, B, A give three groups, not two.
 */
export function groupToolTimelineEntries(entries: Entries, resultFor: ResultLookup): TaskTimelineEntry[][] {
  const groups: TaskTimelineEntry[][] = [];
  let previousKey: string | undefined;
  for (const entry of entries) {
    const key = groupKey(entry, resultFor(entry));
    if (key === previousKey) groups.at(-1)!.push(entry);
    else groups.push([entry]);
    previousKey = key;
  }
  return groups;
}

/**
 * Expects at least one entry, which groupToolTimelineEntries guarantees for its groups. The first
 * entry decides whether a service heads the title, and then even a single row gets the service's
 * title.
 */
export function toolTimelineGroupTitle(entries: Entries, resultFor: ResultLookup, language: Language): string {
  const first = entries[0]!;
  const source = toolTimelineSource(first, resultFor(first));
  if (source)
    return sourceGroupTitles[sourceGroupState(entries)][language].replace("{source}", () => source.label[language]);
  if (entries.length === 1) return toolTimelineTitle(first, resultFor(first), language);
  // The set names each kind once, in the order in which the kinds first appear.
  const kinds = new Set(entries.map((entry) => toolTimelineKindTitle(entry, resultFor(entry), language)));
  return [...kinds].join(language === "zh-CN" ? "、" : ", ");
}

function groupKey(entry: TaskTimelineEntry, result: EntryResult): string {
  const source = toolTimelineSource(entry, result);
  // An empty group id in the entry gives way to the one in the result.
  const groupId = entry.toolRef?.groupId || result?.groupId;
  // A service outranks a group id, and an entry with neither is keyed by its own id. The turn
  // stands in front, so groups don't run across turns.
  return `${entry.turnMessageId}:${source ? `source:${source.id}` : groupId ? `group:${groupId}` : entry.id}`;
}

/**
 * The order of the checks is the precedence: a pending entry hides a running one, and a running
 * one hides an earlier failure.
 */
function sourceGroupState(entries: Entries): keyof typeof sourceGroupTitles {
  const waiting = entries.filter(({ status }) => status === "pending");
  if (waiting.some(({ approvalRef }) => approvalRef?.approvalKind === "wecom_authorization")) {
    return "waitingForAuthorization";
  }
  if (waiting.length > 0) return "waiting";
  if (entries.some(isActiveEntry)) return "active";
  // Only later entries can settle an earlier one. A failure followed by a success of the same call
  // reads as completed, while a success followed by a failure reads as failed.
  const unresolved = entries.filter(
    (entry, index) => !entries.slice(index + 1).some((later) => resolves(later, entry)),
  );
  if (unresolved.some(({ status }) => status === "failed")) return "failed";
  // The service may have carried out what the end of the application cut off.
  if (unresolved.some(({ systemNotice }) => systemNotice?.code === INTERRUPTED_NOTICE)) return "interrupted";
  if (unresolved.some(({ status }) => status === "cancelled" || status === "rejected")) return "cancelled";
  return "completed";
}

/** True when a later entry did what the earlier one was to do. */
function resolves(later: TaskTimelineEntry, earlier: TaskTimelineEntry): boolean {
  if (!isDoneEntry(later)) return false;
  const { toolId, actionId, operation, target } = earlier.toolRef ?? {};
  const approvalId = earlier.approvalRef?.approvalId;
  // Each pair needs a value on the earlier side first, or two missing ids would count as equal.
  return Boolean(
    (toolId && toolId === later.toolRef?.toolId) ||
      (actionId && actionId === later.toolRef?.actionId) ||
      (operation && target && operation === later.toolRef?.operation && target === later.toolRef.target) ||
      (approvalId && approvalId === later.approvalRef?.approvalId),
  );
}
