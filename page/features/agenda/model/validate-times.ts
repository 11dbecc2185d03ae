/*
 * Checks the editor's start and deadline and returns a message for each field at fault, so an
 * empty object means that both pass. The texts are turned into instants for comparison, while the
 * question whether a field has changed is settled on the texts. The checks run in a fixed order,
 * and a later message for a field replaces an earlier one.
 */
import { defineTexts } from "../../../texts/texts.ts";
import type { AgendaEditorFields, TimeField } from "./editor-fields.ts";
import { agendaIsoToLocalInput, agendaLocalDateTimeToIso } from "./local-times.ts";

export const timeErrorText = defineTexts({
  invalidStart: { "zh-CN": "请选择有效的开始时间", "en-US": "Choose a date and a time for the start" },
  invalidDue: { "zh-CN": "请选择有效的截止时间", "en-US": "Choose a date and a time for the deadline" },
  pastStart: { "zh-CN": "开始时间不能早于当前时间", "en-US": "The start can't be in the past" },
  pastDue: { "zh-CN": "截止时间不能早于当前时间", "en-US": "The deadline can't be in the past" },
  dueBeforeStart: { "zh-CN": "截止时间不能早于开始时间", "en-US": "The deadline can't be before the start" },
});

export type TimeErrors = Partial<Record<TimeField, string>>;

/**
 * An original that is left out compares as null, so for a new item each filled field counts as
 * changed.
 */
interface TimeContext {
  now: string;
  originalScheduledStart?: string | null | undefined;
  originalDueAt?: string | null | undefined;
}

/** NaN for a missing or invalid time, which makes every comparison with it false. */
const instantOf = (text: string | null) => Date.parse(agendaLocalDateTimeToIso(text) ?? "");

/** A past time passes if it is unchanged, or if it is the start of something that is still going on. */
export function validateAgendaEditorTimes(
  fields: Pick<AgendaEditorFields, TimeField>,
  context: TimeContext,
): TimeErrors {
  const now = Date.parse(context.now);
  const start = instantOf(fields.scheduledStart);
  const due = instantOf(fields.dueAt);
  // Both sides are cut to the minute, so the seconds of a stored time don't count as a change.
  const hasStartChanged = fields.scheduledStart !== agendaIsoToLocalInput(context.originalScheduledStart);
  const hasDueChanged = fields.dueAt !== agendaIsoToLocalInput(context.originalDueAt);

  const errors: TimeErrors = {};
  if (fields.scheduledStart && Number.isNaN(start)) errors.scheduledStart = timeErrorText("invalidStart");
  if (fields.dueAt && Number.isNaN(due)) errors.dueAt = timeErrorText("invalidDue");
  // Written as a negation so that a missing deadline, which is NaN, doesn't excuse a past start.
  if (hasStartChanged && start < now && !(due > now)) errors.scheduledStart = timeErrorText("pastStart");
  if (hasDueChanged && due < now) errors.dueAt = timeErrorText("pastDue");
  // Comes last to win over `pastDue`. Equal times pass.
  if (start > due) errors.dueAt = timeErrorText("dueBeforeStart");
  return errors;
}
