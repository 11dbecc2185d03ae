/*
 * Keeps the selection of calendars in an account file and hands it to the sync service. A listing
 * asks the client for the calendars, reconciles the stored selection with them and remembers their
 * ids. Selecting needs such a listing to have come first, while a refresh makes one itself if
 * there is none. These steps share one queue, so none of them sees another's half-done change.
 */
import { z } from "zod";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { AccountFile } from "../account-file.ts";
import { sameProfile, type VerifiedLarkProfileContext } from "../client/profile.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import { readOnlyError } from "../errors.ts";
import { type CalendarListEntry, discoverCalendars } from "./discover-calendars.ts";
import { CalendarIds, canonicalSelection, selectionError } from "./selection.ts";
import type { CalendarRefresh, CalendarSyncService } from "./sync-service.ts";

const Selection = z.strictObject({ selectedCalendarIds: CalendarIds });

/** Decides which of the account's calendars the agenda shows: the stored selection, or else the primary ones. */
export class FeishuCalendarSourceService {
  readonly #runner: LarkCliCommandRunner;
  readonly #sync: CalendarSyncService;
  readonly #file: AccountFile<z.infer<typeof Selection>>;
  readonly #enqueue = createSerialQueue();
  /**
   * Null as long as there is no listing to check a selection against. #list sets it, and a refresh
   * that finds no file clears it.
   */
  #availableIds: Set<string> | null = null;

  constructor(
    runner: LarkCliCommandRunner,
    context: VerifiedLarkProfileContext,
    sync: CalendarSyncService,
    folder: string,
  ) {
    if (!sameProfile(runner.profile, context)) throw readOnlyError("calendar-source-profile");
    const parse = (content: unknown) => Selection.safeParse(content).data;
    this.#runner = runner;
    this.#sync = sync;
    this.#file = new AccountFile({ folder, context, name: "calendar-selection", parse });
  }

  listCalendars(): Promise<(CalendarListEntry & { selected: boolean })[]> {
    return this.#enqueue(() => this.#list());
  }

  setSelectedCalendarIds(calendarIds: readonly string[]): Promise<string[]> {
    return this.#enqueue(async () => {
      if (!this.#availableIds) throw selectionError("calendar-selection-not-listed");
      const selectedCalendarIds = canonicalSelection(calendarIds);
      // An empty selection passes, since `every` holds for an empty list. It is stored, and
      // refresh() then refuses it for having no ids.
      if (!this.#areAvailable(selectedCalendarIds)) throw selectionError("calendar-selection-unavailable");
      await this.#file.write({ selectedCalendarIds });
      return selectedCalendarIds;
    });
  }

  async refresh(now: string): Promise<CalendarRefresh> {
    const selection = await this.#enqueue(async () => {
      // Calls #list directly, because listCalendars() would queue behind this very task and both
      // would wait forever.
      if (!this.#availableIds) await this.#list();
      const stored = await this.#file.read();
      // Without a file the next refresh lists again, which falls back to the primary calendars.
      if (!stored) this.#availableIds = null;
      const ids = stored?.selectedCalendarIds ?? [];
      if (ids.length === 0 || !this.#areAvailable(ids)) throw selectionError("calendar-selection-refresh");
      return ids;
    });
    // Runs outside the queue: a newer refresh must reach the sync service while an older one is
    // still pulling, or it couldn't supersede it.
    return this.#sync.refresh(selection, now);
  }

  #areAvailable(calendarIds: string[]): boolean {
    return calendarIds.every((id) => this.#availableIds?.has(id));
  }

  async #list() {
    const calendars = await discoverCalendars(this.#runner);
    const availableIds = new Set(calendars.map(({ calendarId }) => calendarId));
    const stored = (await this.#file.read())?.selectedCalendarIds;
    // With "a", "b" and "c" stored and only "a" and "c" still there, "a" and "c" stay. With only
    // "b" stored and gone, nothing is kept and the primary calendars take over.
    const kept = stored?.filter((id) => availableIds.has(id)) ?? [];
    const primaryIds = calendars.filter(({ primary }) => primary).map(({ calendarId }) => calendarId);
    // An empty selection that the user made stays empty; one whose calendars have all gone doesn't.
    const selection = kept.length > 0 || stored?.length === 0 ? kept : canonicalSelection(primaryIds);
    // Without a file and without primary calendars both sides are "", so nothing is written. An
    // empty list in the file would otherwise pass for the user's own choice.
    if (selection.join("\0") !== (stored ?? []).join("\0")) await this.#file.write({ selectedCalendarIds: selection });
    // Set only after the write, so a listing that fails on the way leaves the former ids in place.
    this.#availableIds = availableIds;
    return calendars.map((calendar) => ({ ...calendar, selected: selection.includes(calendar.calendarId) }));
  }
}
