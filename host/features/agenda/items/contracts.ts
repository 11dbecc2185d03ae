// The records that enter the agenda from the page or from a connector. Where a member may be null, it must be present.
import { type AgendaErrorEnvelope, isAgendaErrorEnvelope } from "../../../../shared/agenda/errors.ts";
import { isAgendaTimestamp } from "../../../../shared/agenda/item.ts";
import { AGENDA_MUTATION_KINDS, type AgendaMutation } from "../../../../shared/agenda/mutations.ts";
import { isNonBlank, isOneOf, isRecord, isTimestamp } from "../../../../shared/rules.ts";
import { invalidInput } from "../refusals.ts";
import { isAgendaItemId } from "./item-id.ts";
import { isOptionalText } from "./item-rules.ts";

/**
 * Both the status type and the check of an acknowledgement are made from this list, so a new
 * status needs adding only here.
 */
const PUSH_STATUSES = ["applied", "conflict", "deleted", "failed"] as const;

export interface AgendaPushResult {
  mutationId: string;
  status: (typeof PUSH_STATUSES)[number];
  remoteItemId: string | null;
  remoteRevision: string | null;
  error: AgendaErrorEnvelope | null;
}

export interface AgendaPushAcknowledgement {
  /** The revision that the push was made from. */
  expectedLocalRevision: string;
  result: AgendaPushResult;
}

/**
 * Needed to create or update an event; a deletion gets by with the event's id.
 */
interface CalendarEventFields {
  title: string;
  timezone: string;
  allDay: boolean;
  location: string | null;
  start: string;
  end: string;
}

/** A write to a Feishu calendar event that this application owns. */
export type AgendaCalendarMutation = {
  mutationId: string;
  accountId: string;
  calendarId: string;
  /**
   * The contract check demands this exact value, so a record without it is refused before it
   * counts as a calendar mutation.
   */
  ownership: "corvanta";
} & (
  | ({ kind: "create"; eventId: null } & CalendarEventFields)
  | ({ kind: "update"; eventId: string } & CalendarEventFields)
  | { kind: "delete"; eventId: string }
);

/**
 * Turns anything but a record into an empty one, so the checks below can unpack null or a string.
 * The members are then undefined and the check refuses them, where unpacking null itself would
 * throw a TypeError.
 */
export const membersOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/**
 * Looks at the envelope only: a patch has to be null or a record, and what is in it isn't examined
 * here.
 */
export function assertAgendaMutationContract(value: unknown): asserts value is AgendaMutation {
  const { mutationId, kind, itemId, expectedRevision, patch, requestedAt } = membersOf(value);
  // A new item has neither id nor revision yet, so both must be null, and undefined won't do.
  // Other kinds have to name the item and the revision they started from.
  const isValid =
    isNonBlank(mutationId) &&
    isOneOf(AGENDA_MUTATION_KINDS)(kind) &&
    (kind === "create"
      ? itemId === null && expectedRevision === null
      : isAgendaItemId(itemId) && isNonBlank(expectedRevision)) &&
    (patch === null || isRecord(patch)) &&
    isTimestamp(requestedAt);
  if (!isValid) throw invalidInput("agenda.invalidMutation", "agenda-mutation-contract");
}

export function assertAgendaCalendarMutationContract(value: unknown): asserts value is AgendaCalendarMutation {
  // What isn't named here gathers in `event`, which is where the title, the times and the other
  // event fields end up.
  const { mutationId, accountId, calendarId, ownership, kind, eventId, ...event } = membersOf(value);
  // The event fields are skipped for a deletion, so it passes with or without them. The eventId
  // must be null for a creation and filled in otherwise.
  const isValid =
    [mutationId, accountId, calendarId].every(isNonBlank) &&
    ownership === "corvanta" &&
    isOneOf(["create", "update", "delete"])(kind) &&
    (kind === "create" ? eventId === null : isNonBlank(eventId)) &&
    (kind === "delete" || isCalendarEvent(event));
  if (!isValid) throw invalidInput("agenda.invalidCalendarMutation", "agenda-calendar-mutation-contract");
}

function isCalendarEvent({ title, timezone, allDay, location, start, end }: Record<string, unknown>): boolean {
  // Compares instants and not texts, so offsets may differ: 10:00+08:00 is before 03:00Z. An event
  // that ends when it starts is refused, also when it lasts all day.
  const hasTimes = isAgendaTimestamp(start) && isAgendaTimestamp(end) && Date.parse(start) < Date.parse(end);
  return (
    hasTimes && isNonBlank(title) && isNonBlank(timezone) && typeof allDay === "boolean" && isOptionalText(location)
  );
}

export function assertAgendaPushAcknowledgementContract(value: unknown): asserts value is AgendaPushAcknowledgement {
  const { expectedLocalRevision, result } = membersOf(value);
  // The inner result goes through membersOf as well, so a missing one is refused as invalid input
  // like any other bad member.
  const { mutationId, status, remoteItemId, remoteRevision, error } = membersOf(result);
  // An absent error is undefined and fails, since only null or a proper envelope passes.
  const isValid =
    isNonBlank(expectedLocalRevision) &&
    isNonBlank(mutationId) &&
    isOneOf(PUSH_STATUSES)(status) &&
    isOptionalText(remoteItemId) &&
    isOptionalText(remoteRevision) &&
    (error === null || isAgendaErrorEnvelope(error));
  if (!isValid) throw invalidInput("agenda.invalidPushAcknowledgement", "agenda-push-acknowledgement-contract");
}
