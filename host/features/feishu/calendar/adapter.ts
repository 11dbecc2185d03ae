/*
 * Turns the calendar answers of the Lark client into agenda projections, and agenda mutations into
 * client commands. A pull checks the window, lists the occurrences, in halves where needed, and
 * marks each event as owned or external by the registry. A push handles its mutations one after
 * another: a create is wrapped in a durable receipt that is written before the command and
 * completed after it, while an update or delete first needs the event to be in the registry. The
 * runner and the registry must belong to the same profile, whose account also labels the
 * projections.
 */
import { hash } from "node:crypto";
import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import { type AgendaCalendarProjection, UNTITLED_EVENT } from "../../../../shared/agenda/source-state.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import {
  type AgendaCalendarMutation,
  assertAgendaCalendarMutationContract,
  membersOf,
} from "../../agenda/items/contracts.ts";
import { calendarEvent } from "../client/answers.ts";
import { MAX_WINDOW_SECONDS } from "../client/command-table.ts";
import { LarkRefusal } from "../client/failure.ts";
import { sameProfile, type VerifiedLarkProfileContext } from "../client/profile.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import { invalidInput, policyError, schemaError, uncertainWrite } from "../errors.ts";
import type { DurableOwnedCalendarEventRegistry } from "./owned-events.ts";
import { canBeCached } from "./projection-cache.ts";

export const CALENDAR_TIMEOUT_MS = 30_000;
/**
 * The one service code that makes a listing split its period. Every other failure is passed on.
 */
const TOO_MANY_OCCURRENCES = 193104;

/** Both bounds belong to it. */
export interface CalendarWindow {
  windowStart: string;
  windowEnd: string;
}

export interface PulledEvents {
  events: AgendaCalendarProjection[];
  /** How many events were left out because they can't be read. */
  unreadableCount: number;
}

/**
 * "applied" stands for an update, a fresh create and a create that was answered from its receipt
 * without sending anything.
 */
export interface CalendarPushResult {
  mutationId: string;
  status: "applied" | "deleted";
  eventId: string;
}

type MutationOf<Kind> = Extract<AgendaCalendarMutation, { kind: Kind }>;

/**
 * Drops the fraction of a second, since the commands take whole seconds. Text that is no date
 * gives NaN, which the window check in pull has to catch.
 */
const secondsOf = (time: string) => Math.floor(Date.parse(time) / 1000);

/** Reads the calendars of one account, and writes the events that this application owns. */
export class FeishuCalendarAdapter {
  readonly context: VerifiedLarkProfileContext;
  readonly #runner: LarkCliCommandRunner;
  readonly #ownedEvents: DurableOwnedCalendarEventRegistry;
  readonly #now: () => string;

  constructor(runner: LarkCliCommandRunner, ownedEvents: DurableOwnedCalendarEventRegistry, now: () => string) {
    // With two different profiles, events written through one account would be recorded as owned
    // by another.
    if (!sameProfile(runner.profile, ownedEvents.context)) throw policyError("calendar-runner-profile");
    this.context = ownedEvents.context;
    this.#runner = runner;
    this.#ownedEvents = ownedEvents;
    this.#now = now;
  }

  /** An event that can't be read is left out: one odd invitation must not cost the user the whole calendar. */
  async pull(calendarId: string, { windowStart, windowEnd }: CalendarWindow): Promise<PulledEvents> {
    const [start, end] = [secondsOf(windowStart), secondsOf(windowEnd)];
    // Written as a negated condition on purpose: a comparison with NaN is false, so an unreadable
    // bound is refused too. The direct form, "end < start or too long", would let it pass.
    if (!(end >= start && end - start <= MAX_WINDOW_SECONDS))
      throw invalidInput("agenda.invalidCalendarWindow", "calendar-instance-window");
    const listed = await this.#listInstances(calendarId, start, end);
    // Read once for the whole pull. If the registry can't be read this set is empty, and the
    // events come out as "external" instead of failing the pull.
    const ownedIds = await this.#ownedEvents.ownedEventIds(calendarId);
    const { accountId } = this.context;
    const updatedAt = this.#now();

    // Returns a list of one or none, so that flattening the results drops what can't be read or
    // can't be cached.
    function projectEvent(instance: unknown): AgendaCalendarProjection[] {
      const event = calendarEvent.safeParse(instance).data;
      if (!event) return [];
      const { event_id: eventId, summary, start_time, end_time } = event;
      const place = membersOf(event.location).name;
      const projection: AgendaCalendarProjection = {
        projectionId: `feishu_calendar:${accountId}:${calendarId}:${eventId}`,
        source: "feishu_calendar",
        accountId,
        calendarId,
        eventId,
        title: isNonBlank(summary) ? summary : UNTITLED_EVENT,
        start: new Date(start_time.instant).toISOString(),
        end: new Date(end_time.instant).toISOString(),
        timezone: start_time.timezone ?? AGENDA_TIMEZONE,
        allDay: start_time.allDay,
        location: isNonBlank(place) ? place : null,
        organizerLabel: null,
        ownership: ownedIds.has(eventId) ? "corvanta" : "external",
        remoteRevision: null,
        cacheState: "fresh",
        updatedAt,
      };
      return canBeCached(projection) ? [projection] : [];
    }
    // Cancelled events go before the count is taken; otherwise they would be reported as
    // unreadable.
    const instances = listed.filter((instance) => membersOf(instance).status !== "cancelled");
    const events = (await mapInSlices(instances, projectEvent)).flat();
    // Each instance gives at most one projection, so the difference is the number that was
    // dropped.
    return { events, unreadableCount: instances.length - events.length };
  }

  /** Feishu refuses a period with too many occurrences, which then comes in halves. */
  async #listInstances(calendarId: string, start: number, end: number): Promise<unknown[]> {
    const args = { calendarId, startTime: String(start), endTime: String(end) };
    try {
      return (await this.#runner.run({ command: "calendar.events", args, timeoutMs: CALENDAR_TIMEOUT_MS })).data.items;
    } catch (error) {
      // A period of a single second can't be halved any more. Without that check the recursion
      // would call itself with the same bounds for ever.
      if (!(error instanceof LarkRefusal) || error.serviceCode !== TOO_MANY_OCCURRENCES || start === end) throw error;
    }
    const middle = Math.floor((start + end) / 2);
    const firstHalf = await this.#listInstances(calendarId, start, middle);
    // Both bounds are inclusive, so the second half starts one second later: 0 to 9 becomes 0 to 4
    // and 5 to 9. The halves are joined as they come, without comparing their events.
    return [...firstHalf, ...(await this.#listInstances(calendarId, middle + 1, end))];
  }

  /** The first failure ends the batch; what was written before it stays. */
  async pushCalendar(mutations: readonly AgendaCalendarMutation[]): Promise<CalendarPushResult[]> {
    const results: CalendarPushResult[] = [];
    for (const mutation of mutations) {
      // Checked right before its own turn and not for the whole batch up front, so an invalid
      // third mutation is found after the first two were written.
      assertAgendaCalendarMutationContract(mutation);
      if (mutation.accountId !== this.context.accountId) throw policyError("calendar-profile-account");
      results.push(await (mutation.kind === "create" ? this.#create(mutation) : this.#change(mutation)));
    }
    return results;
  }

  /**
   * The order matters: the receipt is stored, then the command is sent, then the receipt is
   * completed. If the process ends in between, the pending receipt is left to stop a second
   * create.
   */
  async #create(mutation: MutationOf<"create">): Promise<CalendarPushResult> {
    const { mutationId, calendarId } = mutation;
    // The same text is hashed and sent, so the receipt vouches for exactly what went out.
    const data = eventPayload(mutation);
    const request = { mutationId, calendarId, payloadHash: hash("sha256", data) };
    const begun = await this.#ownedEvents.beginCreate(request);
    if (begun.kind === "replay") return { mutationId, status: "applied", eventId: begun.eventId };
    const args = { calendarId, idempotencyKey: begun.idempotencyKey, data };
    // Any failure counts as uncertain, even a plain refusal, because the event may exist although
    // no usable answer came back. Passing the original error on would invite a retry that creates
    // it twice.
    const answer = await this.#runner
      .run({ command: "calendar.create", args, timeoutMs: CALENDAR_TIMEOUT_MS })
      .catch(async () => {
        // A receipt that stays pending blocks a repeat just as well.
        await this.#ownedEvents.markCreateUncertain(request).catch(() => {});
        throw uncertainWrite("calendar-create-uncertain");
      });
    const { event_id: eventId } = answer.data.event;
    // If this write fails, the receipt stays pending, and a repeat ends as an uncertain write
    // instead of a second event.
    await this.#ownedEvents.completeCreate(request, eventId);
    return { mutationId, status: "applied", eventId };
  }

  /** Feishu's events have no revision, so whoever changed the event last wins. */
  async #change(mutation: MutationOf<"update" | "delete">): Promise<CalendarPushResult> {
    const { mutationId, kind, calendarId, eventId } = mutation;
    const target = { calendarId, eventId };
    const timeoutMs = CALENDAR_TIMEOUT_MS;
    // Trusts the registry and not the ownership the mutation claims. An unreadable registry gives
    // an empty set, so nothing may be changed until it can be read again.
    if (!(await this.#ownedEvents.ownedEventIds(calendarId)).has(eventId)) throw policyError("calendar-owned-registry");
    if (kind === "delete") {
      await this.#runner.run({ command: "calendar.delete", args: target, timeoutMs });
      // Forgotten after the service has deleted it. The other way round, a failed delete would
      // leave an event that this application may no longer touch.
      await this.#ownedEvents.forget(target);
      return { mutationId, status: "deleted", eventId };
    }
    const args = { ...target, data: eventPayload(mutation) };
    const { event } = (await this.#runner.run({ command: "calendar.update", args, timeoutMs })).data;
    // An answer about another event doesn't show that the right one was changed.
    if (event.event_id !== eventId) throw schemaError("calendar-write-event");
    return { mutationId, status: "applied", eventId };
  }
}

/** Its hash is stored in the receipt, so the order of its members must never change. */
function eventPayload({ title, start, end, allDay, timezone, location }: MutationOf<"create" | "update">): string {
  // An all-day event keeps the date as written, with no conversion: "2025-03-01T00:00:00+08:00"
  // gives 2025-03-01, although that instant is still 28 February in UTC. With a time of day, the
  // same text becomes the timestamp "1740758400" and keeps its time zone.
  const timeOf = (time: string) =>
    allDay ? { date: time.slice(0, 10), timezone: "UTC" } : { timestamp: String(secondsOf(time)), timezone };
  // A missing location is undefined, which JSON leaves out. A null and a blank location therefore
  // give the same text and the same hash.
  return JSON.stringify({
    summary: title,
    start_time: timeOf(start),
    end_time: timeOf(end),
    location: isNonBlank(location) ? { name: location } : undefined,
  });
}
