// Requests to the media site, and the login that they need. The account is checked before and after each.
import { safeSupportId } from "../../../../shared/account/support-id.ts";
import { originOf } from "../../../../shared/media/origins.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readCappedBody } from "../../../core/http/read-body.ts";
import type { ServiceFetch } from "../service-fetch.ts";
import type { Account, CurrentAccount, SiteSession } from "./current-account.ts";
import { refusalOf, SyncError } from "./sync-error.ts";

const ORIGIN = originOf("mediaSite");
const TIMEOUT_MS = 15_000;
const KiB = 1024;

export interface SiteRequest {
  method: "GET" | "POST" | "PUT";
  path: string;
  body?: object;
  maxBodyBytes?: number;
  maxAnswerBytes?: number;
}

/** Shared by the requests that have one fresh login between them. */
export interface RetryMarker {
  used?: true;
}

export class SiteClient {
  readonly #fetch: ServiceFetch;
  readonly #current: CurrentAccount;

  constructor(fetch: ServiceFetch, current: CurrentAccount) {
    this.#fetch = fetch;
    this.#current = current;
  }

  /**
   * Logs in first if the account has no session. A first 401 drops the session and repeats the
   * request once after a fresh login, so one call can send it twice. A 403 drops the session too,
   * but is thrown at once.
   */
  async authorized(
    account: Account,
    request: SiteRequest,
    retry: RetryMarker = {},
  ): Promise<{ accountId: string; data: unknown }> {
    const session = await this.#authenticate(account);
    const { ok, status, data } = await this.#request(account, request, session);
    // The key is read again before the answer counts, so even a good answer is given up when the
    // key was replaced meanwhile.
    await this.#current.assertCurrent(account);
    if (ok) return { accountId: session.accountId, data };
    // Two requests can fail on the same old session. The comparison keeps the later one from
    // throwing away the session that the earlier one has just renewed.
    if ((status === 401 || status === 403) && account.session === session) account.session = undefined;
    if (status !== 401 || retry.used) throw refusalOf(status);
    // Set before the repeat, so that a second 401 is thrown instead of starting another round. A
    // caller that passes one marker to several requests gets one repeat for all of them.
    retry.used = true;
    return this.authorized(account, request, retry);
  }

  async #authenticate(account: Account): Promise<SiteSession> {
    if (account.session) return account.session;
    // Requests that start together wait for the same login. It is forgotten on failure as well, so
    // the next request can try again; on success `#login` has stored the session by then.
    account.login ??= this.#login(account).finally(() => {
      account.login = undefined;
    });
    return account.login;
  }

  async #login(account: Account): Promise<SiteSession> {
    const { apiKey, siteId } = account;
    const login = { method: "POST", path: "/api/auth/login", body: { apiKey, siteId } } as const;
    const { ok, status, headers, data } = await this.#request(account, login);
    if (!ok) throw refusalOf(status);
    await this.#current.assertCurrent(account);

    const { user, csrfToken } = isRecord(data) ? data : {};
    const proof = isRecord(user) ? user : {};
    // An answer that names no site counts as "production", so it fails for a key of any other
    // site.
    if ((proof.siteId ?? "production") !== siteId) throw new SyncError("identity_mismatch");
    const accountId = safeSupportId(proof.accountId);
    if (!accountId) throw new SyncError("identity_unavailable");
    // Without a `verifiedId` the id is compared with itself and passes. With "another" on record,
    // an answer of "7" is a mismatch.
    if ((account.verifiedId ?? accountId) !== accountId) throw new SyncError("identity_mismatch");
    const cookie = sessionCookie(headers);
    if (!cookie || !isText(csrfToken) || !/^[\w-]{1,256}$/.test(csrfToken)) throw new SyncError("unavailable");
    // Stored only after every check above, so a login that fails halfway leaves no session behind.
    account.session = { accountId, cookie, csrfToken };
    return account.session;
  }

  /**
   * A refusal is returned with `ok: false`, for the caller to judge by its status. Only an answer
   * that can't be used is thrown here.
   */
  async #request(account: Account, request: SiteRequest, session?: SiteSession) {
    const { method, path, maxBodyBytes = 16 * KiB, maxAnswerBytes = 64 * KiB } = request;
    await this.#current.assertCurrent(account);
    const body = request.body && JSON.stringify(request.body);
    // The limit is in bytes of UTF-8, not characters, and is checked before anything is sent.
    if (body && Buffer.byteLength(body) > maxBodyBytes) throw new SyncError("invalid_request");
    const headers = {
      accept: "application/json",
      ...(body && { "content-type": "application/json" }),
      ...siteHeaders(session),
    };
    // One signal covers both the request and the reading of its body, so a slow body doesn't get a
    // time limit of its own.
    const signal = AbortSignal.any([account.lifetime.signal, AbortSignal.timeout(TIMEOUT_MS)]);
    const answer = await this.#fetch(ORIGIN + path, { method, headers, body, signal, ...UNATTACHED })
      .then((response) => readAnswer(response, maxAnswerBytes, signal))
      // Whether it was the network, the time limit or the body, the page can only try again later.
      .catch(() => null);
    // Has to come before the test for null: a change of account aborts the request, which also
    // gives null, and would otherwise be reported as "unavailable".
    this.#current.check(account);
    if (!answer) throw new SyncError("unavailable");
    return answer;
  }
}

/**
 * With "manual" a redirect isn't followed, so neither the key in a login's body nor the session
 * cookie travels on to another address.
 */
const UNATTACHED = { redirect: "manual", credentials: "omit" } as const;

/**
 * Needs only the session and its own time limit, so it still works when the lifetime of the
 * account has already been aborted.
 */
export async function revokeSession(fetch: ServiceFetch, session: SiteSession): Promise<void> {
  const request = { method: "DELETE", headers: siteHeaders(session), signal: AbortSignal.timeout(TIMEOUT_MS) };
  await fetch(`${ORIGIN}/api/auth/session`, { ...request, ...UNATTACHED })
    .then(({ body }) => body?.cancel())
    // A session that isn't revoked expires by itself.
    .catch(() => {});
}

function siteHeaders(session?: SiteSession): Record<string, string> {
  return { origin: ORIGIN, ...(session && { cookie: session.cookie, "x-vidora-csrf": session.csrfToken }) };
}

/** Null for an answer that can't be trusted or is too long. */
async function readAnswer(response: Response, maxBytes: number, signal: AbortSignal) {
  const { ok, status, headers, redirected, url } = response;
  // A `Response` that was built by hand has an empty `url`, which tells nothing about its origin
  // and is let through.
  const isElsewhere = redirected || (status >= 300 && status < 400) || (url !== "" && new URL(url).origin !== ORIGIN);
  if (isElsewhere || !ok) {
    // The body of a refusal is never read. Cancelling it frees the connection, and the status
    // alone decides the error.
    await response.body?.cancel();
    return isElsewhere ? null : { ok, status, headers, data: undefined };
  }
  const bytes = await readCappedBody(response, maxBytes, signal);
  if (!bytes) return null;
  // Bytes that aren't UTF-8 throw here, as broken JSON does below; `#request` turns both into
  // "unavailable". An empty body is no error and gives undefined.
  const text = new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  return { ok, status, headers, data: text ? (JSON.parse(text) as unknown) : undefined };
}

/**
 * Keeps only the name and value, without attributes such as `Path`. The value must end after at
 * most 128 characters, so a longer one doesn't match at all, rather than being cut.
 */
function sessionCookie(headers: Headers): string | undefined {
  return headers
    .getSetCookie()
    .filter((value) => value.length <= 4096)
    .map((value) => /^vidora_session=[\w-]{1,128}(?=;|$)/.exec(value)?.[0])
    .find(Boolean);
}
