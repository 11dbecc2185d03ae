/*
 * Keeps the events of one account's last refresh, in memory and in an account file. The first read
 * loads and checks the file, and later reads answer from memory. Both ways of changing the
 * document, a full replacement and a marking as stale, write the file before they touch memory, so
 * a failed write leaves readers with the former document. Stored content is taken or refused as a
 * whole: one malformed event, or one of another account or calendar, makes the check return null.
 */
import { z } from "zod";
import type { AgendaCalendarProjection } from "../../../../shared/agenda/source-state.ts";
import { nonEmptyText, text, timestamp } from "../../../../shared/schemas.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { AccountFile } from "../account-file.ts";
import type { VerifiedLarkProfileContext } from "../client/profile.ts";
import { schemaError } from "../errors.ts";
import { CalendarIds } from "./selection.ts";

const MAX_PROJECTIONS = 20_000;
const MAX_CACHE_BYTES = 32 * 1024 * 1024;

/**
 * Strict, so an event that ends the instant it starts is refused. A date that can't be parsed
 * gives NaN, and the comparison is then false as well.
 */
const isRange = (start: string, end: string) => Date.parse(start) < Date.parse(end);

const Projection = z
  .strictObject({
    projectionId: nonEmptyText,
    source: z.literal("feishu_calendar"),
    accountId: z.string(),
    calendarId: z.string(),
    eventId: nonEmptyText,
    title: nonEmptyText.max(4096),
    start: timestamp,
    end: timestamp,
    timezone: nonEmptyText.max(128),
    allDay: z.boolean(),
    location: text(4096).nullable(),
    organizerLabel: z.string().nullable(),
    ownership: z.enum(["external", "corvanta"]),
    remoteRevision: z.string().nullable(),
    cacheState: z.enum(["fresh", "stale"]),
    updatedAt: timestamp,
  })
  .refine(({ start, end }) => isRange(start, end));

const CacheDocument = z
  .strictObject({
    calendarIds: CalendarIds,
    windowStart: timestamp,
    windowEnd: timestamp,
    fetchedAt: timestamp,
    stale: z.boolean(),
    projections: z.array(Projection).max(MAX_PROJECTIONS),
  })
  .refine(({ windowStart, windowEnd }) => isRange(windowStart, windowEnd));

/** False for an event that the cache would refuse, and all others with it. */
export const canBeCached = (event: AgendaCalendarProjection): boolean => Projection.safeParse(event).success;

interface CacheDocument extends Omit<z.infer<typeof CacheDocument>, "projections"> {
  projections: AgendaCalendarProjection[];
}

/** The events of an account's last refresh, which the agenda shows also while Feishu is out of reach. */
export class CalendarProjectionCache {
  readonly context: VerifiedLarkProfileContext;
  readonly #file: AccountFile<CacheDocument>;
  readonly #loading = new SingleFlight<CacheDocument | null>();
  /**
   * `undefined` until the file has been read, null once it turned out to hold no usable document.
   * read() needs the difference, or it would go back to the file each time.
   */
  #document: CacheDocument | null | undefined;

  constructor(context: VerifiedLarkProfileContext, folder: string) {
    this.context = context;
    const parse = (content: unknown) => this.#check(content);
    this.#file = new AccountFile({ folder, context, name: "calendar-cache", parse, maxBytes: MAX_CACHE_BYTES });
  }

  async read(): Promise<Readonly<CacheDocument> | null> {
    if (this.#document !== undefined) return this.#document;
    const stored = await this.#loading.run(undefined, () => this.#file.read());
    // A #store that finished during the file read has already set a newer document, which `??=`
    // keeps.
    this.#document ??= stored;
    return this.#document;
  }

  /** Takes events that `canBeCached`. To check all of them again at once would hold the host. */
  async replace(fresh: Omit<CacheDocument, "stale">): Promise<void> {
    // The schema refuses a longer list when the file is loaded again, and the whole document would
    // go with it, so the limit has to hold before the write.
    if (fresh.projections.length > MAX_PROJECTIONS) throw schemaError("calendar-cache-limit");
    await this.#store({ ...fresh, stale: false });
  }

  /** Keeps only the events of these calendars. */
  async markStale(calendarIds: string[]): Promise<void> {
    const document = await this.read();
    if (!document) return;
    const projections = asStale(document.projections.filter(({ calendarId }) => calendarIds.includes(calendarId)));
    // The given ids become the document's own list, so they must be in canonical form, or the next
    // load refuses the file. Window and `fetchedAt` stay those of the last successful refresh.
    await this.#store({ ...document, calendarIds, stale: true, projections });
  }

  async #store(document: CacheDocument): Promise<void> {
    await this.#file.write(document);
    this.#document = document;
  }

  #check(content: unknown): CacheDocument | null {
    const document = CacheDocument.safeParse(content).data;
    // The flags must agree both ways: a stale document holds only stale events, a fresh one only
    // fresh ones. A document without events passes.
    const belongs = ({ accountId, calendarId, cacheState }: AgendaCalendarProjection) =>
      accountId === this.context.accountId &&
      document?.calendarIds.includes(calendarId) &&
      (cacheState === "stale") === document.stale;
    return document?.projections.every(belongs) ? document : null;
  }
}

/**
 * Copies each event, because the ones passed in may belong to the document that read() hands out.
 */
export const asStale = (projections: readonly AgendaCalendarProjection[]): AgendaCalendarProjection[] =>
  projections.map((projection) => ({ ...projection, cacheState: "stale" }));
