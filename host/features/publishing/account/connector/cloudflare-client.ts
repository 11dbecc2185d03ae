// The connector's requests to the authorization server and the API.
import { z } from "zod";
import type {
  CloudflareAccount,
  CloudflareCapabilityState,
  CloudflareConnectorSnapshot,
} from "../../../../../shared/publishing/cloudflare.ts";
import type { CloudflareSettings } from "../../settings.ts";
import { Account, type CloudflareOAuthCredential } from "../credential-store.ts";

/**
 * Milliseconds for one request, so a listing of several pages may take longer in all.
 */
const REQUEST_TIMEOUT_MS = 15_000;
/**
 * Bounds the loop in `fetchAccounts` whatever total the server reports: at 50 a page, at most
 * 5,000 entries are asked for.
 */
const MAX_ACCOUNT_PAGES = 100;

/**
 * An answer without a refresh token counts as unusable, since the next renewal needs one. A scope
 * of the wrong type is read as absent and doesn't spoil the tokens.
 */
const TokenAnswer = z.object({
  access_token: z.string().min(1),
  refresh_token: z.string().min(1),
  expires_in: z.number(),
  scope: z.string().optional().catch(undefined),
});

const AccountPage = z.object({
  result: z.array(Account),
  result_info: z.object({ total_pages: z.number() }).optional().catch(undefined),
});

export interface Tokens {
  accessToken: string;
  refreshToken: string;
  /**
   * The moment of expiry in milliseconds on the client's own clock, not a duration.
   */
  expiresAt: number;
  /**
   * Absent if the answer names no scope. A renewal spreads the tokens over the old credential,
   * which then keeps its scopes.
   */
  scopes?: string[];
}

export interface ClientOptions {
  settings: CloudflareSettings;
  fetch?: typeof fetch;
  now?(): number;
}

export type CloudflareClient = ReturnType<typeof createCloudflareClient>;

export function createCloudflareClient({ settings, fetch: send = fetch, now = Date.now }: ClientOptions) {
  // The signal is made for each call, because its time starts to run at once. It comes after the
  // spread, so it wins over a signal in `init`.
  const fetchWithTimeout = (address: string, init: RequestInit) =>
    send(address, { ...init, signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) });

  const postForm = (path: string, members: Record<string, string>) =>
    fetchWithTimeout(settings.authorizationServer + path, {
      method: "POST",
      headers: { "content-type": "application/x-www-form-urlencoded" },
      body: new URLSearchParams({ client_id: settings.clientId, ...members }).toString(),
    });

  /** Returns null when the API can't be reached. */
  const apiFetch = (path: string, accessToken: string) =>
    fetchWithTimeout(settings.apiBase + path, { headers: { authorization: `Bearer ${accessToken}` } }).catch(
      () => null,
    );

  // The clock is handed out so that a caller compares `expiresAt` with the same time that it was
  // made from.
  return {
    now,

    /** Rejects only when the server can't be reached; an unusable answer has no tokens. */
    async requestTokens(grant: Record<string, string>): Promise<{ status: number; tokens: Tokens | null }> {
      const response = await postForm("/oauth2/token", grant);
      // A body that isn't JSON becomes null, which the schema refuses, so both kinds of bad answer
      // leave `data` undefined.
      const { data } = TokenAnswer.safeParse(await response.json().catch(() => null));
      if (!response.ok || !data) return { status: response.status, tokens: null };
      // `expires_in` counts seconds: 3600 received at 1,000,000 gives 4,600,000. Without a scope
      // the key is left out altogether, as an undefined value would overwrite the stored scopes
      // when spread.
      const tokens = {
        accessToken: data.access_token,
        refreshToken: data.refresh_token,
        expiresAt: now() + data.expires_in * 1000,
        ...(data.scope !== undefined && { scopes: data.scope.split(" ").filter(Boolean) }),
      };
      return { status: response.status, tokens };
    },

    /** Returns true if the server confirmed it. */
    revoke: (token: string): Promise<boolean> =>
      postForm("/oauth2/revoke", { token, token_type_hint: "refresh_token" }).then(
        ({ ok }) => ok,
        () => false,
      ),

    /** One bad page or entry fails the whole listing. */
    async fetchAccounts(accessToken: string): Promise<CloudflareAccount[]> {
      // Keyed by id, so an account that turns up on two pages is listed once. The credential's
      // schema refuses duplicate ids.
      const accounts = new Map<string, CloudflareAccount>();
      for (let page = 1; page <= MAX_ACCOUNT_PAGES; page++) {
        const response = await apiFetch(`/accounts?page=${page}&per_page=50`, accessToken);
        if (!response?.ok) throw new Error("The accounts could not be listed.");
        const { result, result_info } = AccountPage.parse(await response.json());
        for (const account of result) accounts.set(account.id, account);
        // Without a total the current page counts as the last. A total of 3 ends the loop after
        // page 3, and a total of 0 after page 1.
        if (page >= (result_info?.total_pages ?? page)) break;
      }
      return [...accounts.values()];
    },

    /** `isRefused` tells that the API takes the token for nothing at all: the authorization may have been revoked. */
    async probeCapabilities({ accountId, accessToken, scopes }: CloudflareOAuthCredential): Promise<{
      capabilities: CloudflareConnectorSnapshot["capabilities"];
      isRefused: boolean;
    }> {
      // Holds one entry for each request sent. A scope that was never granted sends none and adds
      // none.
      const refusals: boolean[] = [];
      async function probe(scope: string, path: string): Promise<{ state: CloudflareCapabilityState }> {
        if (!scopes.includes(scope)) return { state: "needs-permission" };
        const response = await apiFetch(`/accounts/${accountId}${path}`, accessToken);
        // Only the status counts, and the list of models is long.
        response?.body?.cancel().catch(() => {});
        // No response at all is no refusal: like a 404 or a 500 it makes the capability
        // "unavailable".
        const isRefused = response?.status === 401 || response?.status === 403;
        refusals.push(isRefused);
        if (response?.ok) return { state: "available" };
        return { state: isRefused ? "needs-permission" : "unavailable" };
      }
      const [pages, r2, workersAi] = await Promise.all([
        probe("pages:write", "/pages/projects"),
        probe("workers:write", "/r2/buckets"),
        probe("ai:write", "/ai/models/search"),
      ]);
      // `every` is true of an empty list, hence the test of the length. Answers of 200, 403 and
      // 404 give false, so one missing permission doesn't make the whole token look refused.
      return { capabilities: { pages, r2, workersAi }, isRefused: refusals.length > 0 && refusals.every(Boolean) };
    },
  };
}
