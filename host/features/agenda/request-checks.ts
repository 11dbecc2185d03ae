// What the page sends is checked before anything is read or locked.
import { CLOSEOUT_ACTION_KINDS } from "../../../shared/agenda/closeout.ts";
import { RESOLUTION_KINDS } from "../../../shared/agenda/conflicts.ts";
import { isAgendaTimestamp } from "../../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationKind } from "../../../shared/agenda/mutations.ts";
import { EXTERNAL_AGENDA_SOURCES } from "../../../shared/agenda/source-connection.ts";
import { isNonBlank, isOneOf, isRecord, isText } from "../../../shared/rules.ts";
import { isCalendarDate, isTimeZone } from "../../../shared/zoned-time.ts";
import { assertAgendaMutationContract, membersOf } from "./items/contracts.ts";
import { isAgendaItemId } from "./items/item-id.ts";
import { isOptionalText } from "./items/item-rules.ts";
import { invalidInput } from "./refusals.ts";

/**
 * A time that is left out is read as null before it is checked, so leaving it out and sending null
 * come to the same.
 */
function isCloseoutAction(value: unknown): boolean {
  const { itemId, expectedRevision, kind, scheduledStart = null, scheduledEnd = null } = membersOf(value);
  const hasTimes = isOptionalText(scheduledStart) && isOptionalText(scheduledEnd);
  return isAgendaItemId(itemId) && isNonBlank(expectedRevision) && isOneOf(CLOSEOUT_ACTION_KINDS)(kind) && hasTimes;
}

/**
 * Only a merge needs a patch, and here it just has to be a record. With the other kinds a patch is
 * ignored.
 */
function isResolution(value: unknown): boolean {
  const { kind, expectedLocalRevision, patch } = membersOf(value);
  return isOneOf(RESOLUTION_KINDS)(kind) && isNonBlank(expectedLocalRevision) && (kind !== "merge" || isRecord(patch));
}

/**
 * The key and the id are what `checkRequest` passes to `invalidInput` when the value fails.
 */
type Rule = readonly [isValid: (value: unknown) => boolean, messageKey: string, diagnosticsId: string];

/**
 * Shared, so that `anchorDate` and `date` are refused in the same way.
 */
const dateRule: Rule = [isCalendarDate, "agenda.invalidDate", "agenda-host-date"];

/** By the name of the request's member. */
const rules = {
  anchorDate: dateRule,
  date: dateRule,
  now: [isAgendaTimestamp, "agenda.invalidTimestamp", "agenda-host-timestamp"],
  timezone: [isTimeZone, "agenda.invalidTimezone", "agenda-host-timezone"],
  memoryMode: [isOneOf(["none", "store"]), "agenda.invalidMemoryMode", "agenda-host-complete"],
  remoteDisposition: [
    isOneOf([undefined, "keep_remote", "delete_remote"]),
    "agenda.invalidRemoteDelete",
    "agenda-host-remote-delete",
  ],
  actions: [
    (value) => Array.isArray(value) && value.every(isCloseoutAction),
    "agenda.invalidCloseoutActions",
    "agenda-host-closeout",
  ],
  resolution: [isResolution, "agenda.invalidConflictResolution", "agenda-host-conflict-resolution"],
  text: [isText, "agenda.invalidTodoText", "agenda-host-todo-parse"],
  candidateId: [isNonBlank, "agenda.invalidTodoCandidate", "agenda-host-todo-confirm"],
  historySearch: [
    (value) => value === undefined || isText(value),
    "agenda.invalidHistorySearch",
    "agenda-host-history-search",
  ],
  cursor: [isOptionalText, "agenda.invalidOperationLogCursor", "agenda-host-operation-log"],
  source: [isOneOf(EXTERNAL_AGENDA_SOURCES), "agenda.invalidSource", "agenda-host-source"],
  accountId: [isNonBlank, "agenda.invalidAccount", "agenda-host-source"],
  conflictId: [isNonBlank, "agenda.invalidConflictId", "agenda-host-conflict"],
} satisfies Record<string, Rule>;

/**
 * Checks only the members that are named, in the order given, and throws at the first that fails:
 * with "date" and "timezone" both wrong, only the date is reported. The type of `names` admits
 * just members that the request has and `rules` covers. The request is returned as it came, so a
 * call can be wrapped around it.
 */
export function checkRequest<Request extends object>(
  request: Request,
  ...names: (keyof Request & keyof typeof rules)[]
): Request {
  for (const name of names) {
    // `satisfies` leaves each rule its own narrow type. The annotation brings them back to one
    // shape that can be called with an unknown value.
    const [isValid, messageKey, diagnosticsId]: Rule = rules[name];
    // The declared type proves nothing about what the page really sent, so the member is read
    // through `membersOf`.
    if (!isValid(membersOf(request)[name])) throw invalidInput(messageKey, diagnosticsId);
  }
  return request;
}

/**
 * The contract comes first, because `kind` can be relied on only once the mutation's shape is
 * known to hold. The second check ties the mutation to the operation that was called: a
 * well-formed mutation of another kind is still refused.
 */
export function checkMutation(request: { mutation: AgendaMutation }, kind: AgendaMutationKind): AgendaMutation {
  const { mutation } = membersOf(request);
  assertAgendaMutationContract(mutation);
  if (mutation.kind !== kind) throw invalidInput("agenda.invalidMutationKind", "agenda-host-mutation-kind");
  return mutation;
}
