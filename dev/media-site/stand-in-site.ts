// The media site: a login by gateway key, and for each account its task summaries and favourites.
import { createHash, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomicSync } from "../../host/core/storage/atomic-file.ts";
import { originOf } from "../../shared/media/origins.ts";
import type { VidoraTaskSummary } from "../../shared/media/vidora.ts";
import { isNonBlank, isTextList } from "../../shared/rules.ts";
import { type Answer, json } from "../gateway/answer.ts";
import { type LoopbackServer, type ServiceRequest, startLoopbackServer } from "../practice/loopback-server.ts";

/**
 * One account as its file holds it. Each request to an account parses the file anew, and the
 * handlers below change this object in place, so nothing of an account stays in memory between
 * requests.
 */
interface SiteAccount {
  favorites: { slugs: string[]; revision: number };
  /** Newest first. */
  summaries: VidoraTaskSummary[];
}

/** That of the practice gateway's one account. */
const accountId = "7";

const refusal = (status: number, error: string) => json({ error }, status);

/** Accounts last in `folder`. Sessions end with the server, as they expire on the real site. */
export function startStandInSite(folder: string): Promise<LoopbackServer> {
  // The key is the whole cookie pair, `vidora_session=` and token, so the Cookie header is looked
  // up as it arrives, without parsing. A header that carries a second cookie finds no session.
  const sessions = new Map<string, { csrfToken: string; file: string }>();
  mkdirSync(folder, { recursive: true });

  function login({ apiKey, siteId }: Record<string, unknown>): Answer {
    if (!isNonBlank(apiKey) || !apiKey.startsWith("sk-")) return refusal(401, "invalid_key");
    const [token, csrfToken] = [randomBytes(24).toString("base64url"), randomBytes(24).toString("base64url")];
    // The same site and key give the same name after a restart, which is how an account is found
    // again. The digest keeps the key itself out of the file name.
    const name = createHash("sha256").update(`${siteId} ${apiKey}`).digest("hex").slice(0, 16);
    sessions.set(`vidora_session=${token}`, { csrfToken, file: join(folder, `${name}.json`) });
    const headers = { "set-cookie": `vidora_session=${token}; Path=/; HttpOnly; Secure; SameSite=Strict` };
    return { ...json({ user: { accountId, siteId }, csrfToken }), headers };
  }

  // The order of the checks matters. The origin is checked even for a login, a login comes before
  // the session it has yet to create, and the CSRF token is compared before an account is read or
  // changed.
  return startLoopbackServer((request) => {
    const { cookie = "", origin, "x-vidora-csrf": csrfToken } = request.headers;
    if (origin !== originOf("mediaSite")) return refusal(403, "foreign_origin");
    if (routeOf(request) === "POST /api/auth/login") return login(JSON.parse(request.body));
    const session = sessions.get(cookie);
    if (!session) return refusal(401, "no_session");
    if (csrfToken !== session.csrfToken) return refusal(403, "csrf");
    if (routeOf(request) === "DELETE /api/auth/session") return json({ ended: sessions.delete(cookie) });

    const { file } = session;
    // An account without a file starts at revision 0, so its first change of favourites has to
    // expect 0.
    const account = existsSync(file)
      ? JSON.parse(readFileSync(file, "utf8"))
      : { favorites: { slugs: [], revision: 0 }, summaries: [] };
    const answer = answerAccount(account, request);
    // Reading, answering and writing happen without an await, so no other request can come between
    // them. A refused change is written back as it was read, since the handlers refuse before they
    // assign.
    if (request.method !== "GET") writeFileAtomicSync(file, JSON.stringify(account));
    return answer;
  }, originOf("mediaSite"));
}

const routeOf = ({ method, url }: ServiceRequest) => `${method} ${url.pathname}`;

function answerAccount(account: SiteAccount, request: ServiceRequest): Answer {
  switch (routeOf(request)) {
    case "GET /api/account-favorites":
      return json(account.favorites);
    case "PUT /api/account-favorites":
      return changeFavorites(account, JSON.parse(request.body));
    case "POST /api/client-task-summaries":
      return addSummary(account, JSON.parse(request.body));
    case "GET /api/client-task-summaries":
      return pageOf("summaries", account.summaries, request.url.searchParams);
    case "GET /api/jobs":
      // The practice site has no pages on which a job could be made.
      return pageOf("jobs", [], request.url.searchParams);
    default:
      return refusal(404, "not_found");
  }
}

function changeFavorites(account: SiteAccount, { slugs, expectedRevision }: Record<string, unknown>): Answer {
  if (!isTextList(slugs)) return refusal(400, "invalid_favorites");
  // Of two clients that both read revision 3, the first to write gets 4 and the second, still
  // expecting 3, gets 409. The comparison is strict, so the text "3" is refused too.
  if (expectedRevision !== account.favorites.revision) return refusal(409, "revision_conflict");
  // The new list replaces the old one whole. A slug given twice keeps its first place.
  account.favorites = { slugs: [...new Set(slugs)], revision: account.favorites.revision + 1 };
  return json(account.favorites);
}

function addSummary(account: SiteAccount, summary: VidoraTaskSummary): Answer {
  if (summary.version !== 1 || !summary.eventId || !summary.taskId) return refusal(400, "invalid_summary");
  const known = account.summaries.find(({ taskId }) => taskId === summary.taskId);
  // With sequence 5 known for a task, another event with 5 or less is stale and 6 is taken. The
  // known event itself may be sent again, so a client can repeat a request whose answer it missed.
  if (known && known.sequence >= summary.sequence && known.eventId !== summary.eventId)
    return refusal(409, "stale_sequence");
  // A task has one summary at most: the new one goes to the front and the known one drops out.
  account.summaries = [summary, ...account.summaries.filter((other) => other !== known)];
  return { status: 204, body: "" };
}

function pageOf(list: string, rows: readonly object[], query: URLSearchParams): Answer {
  const start = Number(query.get("cursor"));
  const end = start + Number(query.get("limit"));
  // The cursor is an offset into the rows. Five rows with a limit of 2 give the cursors "2" and
  // "4", then null.
  return json({ [list]: rows.slice(start, end), nextCursor: end < rows.length ? String(end) : null });
}
