// What the page reads from the media site and writes to it. Every outcome is a record; nothing throws.
import { z } from "zod";
import { isLibrarySlug } from "../../../../shared/media/library.ts";
import type {
  VidoraAccountFavorites,
  VidoraAnswer,
  VidoraHistory,
  VidoraJobs,
} from "../../../../shared/media/vidora.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { count } from "../../../../shared/schemas.ts";
import type { CurrentAccount } from "./current-account.ts";
import { answered, parseRemoteJob, parseRemoteSummary } from "./remote-rows.ts";
import type { SiteClient, SiteRequest } from "./site-client.ts";
import { SyncError } from "./sync-error.ts";

const cursor = z
  .string()
  .regex(/^[\w-]{1,512}$/)
  .nullable();
const slugs = z.array(z.string().refine(isLibrarySlug)).max(1000);
/**
 * Strict, so a misspelt or extra member makes the whole request invalid instead of being ignored.
 */
const PageRequest = z.strictObject({ limit: z.int().min(1).max(100).default(50), cursor: cursor.optional() });
const FavoritesChange = z.strictObject({ slugs, expectedRevision: count });
const Favorites = z.object({ slugs, revision: count });

const FAVORITES = "/api/account-favorites";
const INVALID = { ok: false, code: "invalid_request" } as const;

/**
 * Both reads of pages and both calls for favourites end in `ask`, which captures the account anew
 * for each call and turns whatever is thrown into a code.
 */
export function createSiteLists(current: CurrentAccount, client: SiteClient) {
  async function ask<Members>(
    request: SiteRequest,
    read: (data: unknown, siteId: string) => Members,
  ): Promise<VidoraAnswer<Members>> {
    // `read` runs inside the `try` as well, so an answer of the wrong form becomes a record just
    // like a refused request.
    try {
      const account = await current.capture();
      const { accountId, data } = await client.authorized(account, request);
      return { ok: true, accountId, siteId: account.siteId, ...read(data, account.siteId) };
    } catch (error) {
      return { ok: false, code: error instanceof SyncError ? error.code : "unavailable" };
    }
  }

  async function readPage<Members>(path: string, list: string, input: unknown, project: (rows: unknown[]) => Members) {
    // Without input the first 50 rows are asked for. Input that doesn't fit is turned down before
    // the account is captured, so it causes no login.
    const asked = PageRequest.safeParse(input ?? {}).data;
    if (!asked) return INVALID;
    // A null cursor is left out like a missing one, so passing on the `nextCursor` of a last page
    // starts again at the first.
    const query = new URLSearchParams({ limit: String(asked.limit), ...(asked.cursor && { cursor: asked.cursor }) });
    return ask({ method: "GET", path: `${path}?${query}`, maxAnswerBytes: 512 * 1024 }, (data, siteId) => {
      const page = answered(z.looseObject({ nextCursor: cursor }), data);
      // The site may not send more than was asked for: with a limit of 50, a list of 51 rows fails
      // as a whole.
      const rows = answered(z.array(z.unknown()).max(asked.limit), page[list]);
      const isForeign = (row: unknown) => isRecord(row) && (row.siteId ?? "production") !== siteId;
      // One row of another site fails the page. A row that is no record passes here and is refused
      // by `project`.
      if (rows.some(isForeign)) throw new SyncError("identity_mismatch");
      return { ...project(rows), nextCursor: page.nextCursor };
    });
  }

  const readFavorites = (data: unknown) => answered(Favorites, data);

  return {
    // A row that gives null is dropped, so a page can hold fewer summaries than its limit and
    // still have a `nextCursor`.
    getVidoraSharedMediaHistory: (input?: unknown): Promise<VidoraHistory> =>
      readPage("/api/client-task-summaries", "summaries", input, (rows) => ({
        source: "desktop" as const,
        summaries: rows.flatMap((row) => parseRemoteSummary(row) ?? []),
      })),

    // Unlike a summary, no job is skipped: one malformed row fails the page.
    getVidoraSharedMediaJobs: (input?: unknown): Promise<VidoraJobs> =>
      readPage("/api/jobs", "jobs", input, (rows) => ({ source: "vidora" as const, jobs: rows.map(parseRemoteJob) })),

    getVidoraAccountFavorites: (): Promise<VidoraAccountFavorites> =>
      ask({ method: "GET", path: FAVORITES }, readFavorites),

    // The change carries the revision that it was based on; when the site answers with 409, the
    // caller gets "conflict" and should read the list again.
    async setVidoraAccountFavorites(input: unknown): Promise<VidoraAccountFavorites> {
      const body = FavoritesChange.safeParse(input).data;
      // The whole list travels with every change, so it may be as long as the answer.
      return body ? ask({ method: "PUT", path: FAVORITES, body, maxBodyBytes: 64 * 1024 }, readFavorites) : INVALID;
    },
  };
}
