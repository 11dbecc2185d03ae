/*
 * Checks a patch of unknown shape and merges it into an item. `validateAgendaPatch` tests the
 * keys, then each given field by the table `checks`, and hands back a deep copy.
 * `applyAgendaPatch` lays that copy over the item and tests the schedule again, because start and
 * end may come from different sides. Refusals share one message key and differ in the diagnostics
 * id, which names the field.
 */
import { AGENDA_STATUSES, type AgendaItem } from "../../../../shared/agenda/item.ts";
import { type AgendaPatch, PATCH_FIELDS } from "../../../../shared/agenda/mutations.ts";
import { hasExactKeys, isNonBlank, isOneOf, isRecord, isText, isTextList } from "../../../../shared/rules.ts";
import { isTimeZone } from "../../../../shared/zoned-time.ts";
import { invalidInput } from "../refusals.ts";
import {
  areExcludedStarts,
  endFitsStart,
  isOptionalText,
  isOptionalTimestamp,
  isReminderOffset,
} from "./item-rules.ts";

type Check = (value: unknown) => boolean;

/**
 * Null clears the whole member. A record must bring its full set of keys, so `{ accountId: "a" }`
 * alone is refused and not merged into the old context.
 */
function nullOrRecord(keys: string[], isValid: (record: Record<string, unknown>) => boolean): Check {
  return (value) => value === null || (isRecord(value) && hasExactKeys(value, keys) && isValid(value));
}

/**
 * In `recurrence` the zone is checked before the excluded starts, whose offsets are worked out in
 * it.
 */
const checks: Record<keyof AgendaPatch, Check> = {
  title: isNonBlank,
  body: isText,
  agendaStatus: isOneOf(AGENDA_STATUSES),
  scheduledStart: isOptionalTimestamp,
  scheduledEnd: isOptionalTimestamp,
  dueAt: isOptionalTimestamp,
  tags: isTextList,
  fieldContext: nullOrRecord(
    ["accountId", "siteId", "routeGroupId"],
    ({ accountId, siteId, routeGroupId }) =>
      isNonBlank(accountId) && isOptionalText(siteId) && isOptionalText(routeGroupId),
  ),
  recurrence: nullOrRecord(
    ["rrule", "timezone", "excludedStarts", "readOnly"],
    ({ rrule, timezone, excludedStarts, readOnly }) =>
      isNonBlank(rrule) &&
      isTimeZone(timezone) &&
      areExcludedStarts(excludedStarts, timezone) &&
      typeof readOnly === "boolean",
  ),
  reminder: nullOrRecord(
    ["offsetMinutes", "channel", "remoteManaged"],
    ({ offsetMinutes, channel, remoteManaged }) =>
      isReminderOffset(offsetMinutes) && channel === "in_app_windows" && typeof remoteManaged === "boolean",
  ),
  // A marker that is either true or left out; `false` is refused.
  isDueAllDay: (value) => value === true,
};
const fields = [...PATCH_FIELDS, "isDueAllDay"] as const;

const invalidPatch = (field: string) => invalidInput("agenda.invalidPatch", `agenda-patch-${field}`);

/** Returns a copy that shares nothing with the value. */
export function validateAgendaPatch(value: unknown): AgendaPatch {
  if (!isRecord(value) || !hasExactKeys(value, [], fields)) throw invalidPatch("keys");
  const refused = fields.find((field) => Object.hasOwn(value, field) && !checks[field](value[field]));
  if (refused) throw invalidPatch(refused);
  const patch: AgendaPatch = structuredClone(value);
  // A patch with an end but no start can't be judged yet, as the start is in the item.
  const { scheduledStart, scheduledEnd = null } = patch;
  if (scheduledStart && !endFitsStart({ scheduledStart, scheduledEnd })) throw invalidPatch("scheduledEnd");
  if (patch.tags) patch.tags = [...new Set(patch.tags)];
  return patch;
}

export function applyAgendaPatch(item: AgendaItem, patch: unknown, now: string, revision: string): AgendaItem {
  // The marker is taken out here so that it doesn't end up as a member of the item.
  const { isDueAllDay, ...changes } = validateAgendaPatch(patch);
  const patched = { ...item, ...changes, updatedAt: now, revision };
  if (!endFitsStart(patched)) throw invalidPatch("scheduledEnd");
  // Looks at the merged due date, so the marker alone also works on a date the item already had.
  // `sourceRef` is copied, since the old item still shares it.
  if (isDueAllDay && patched.sourceRef && patched.dueAt)
    patched.sourceRef = { ...patched.sourceRef, allDayDueAt: patched.dueAt };
  return patched;
}
