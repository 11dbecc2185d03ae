// One authorization in the browser: the authorization code flow with PKCE and a callback on the loopback address.
import { createHash, randomBytes } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import {
  type CloudflareConnectorSnapshot,
  disconnectedCloudflare,
} from "../../../../../shared/publishing/cloudflare.ts";
import type { CloudflareSettings } from "../../settings.ts";
import { type Connection, errorSnapshot } from "./connection.ts";
import { type Outcome, type PageLook, respond } from "./result-page.ts";

const CALLBACK_PATH = "/oauth/callback";

export interface AuthorizationOptions extends PageLook {
  settings: CloudflareSettings;
  /** Opens an address in the system browser; rejects if it can't. */
  openExternal(address: string): Promise<void>;
  callbackPort?: number;
  timeoutMs?: number;
}

export interface Authorization {
  /**
   * Resolves on success, failure, timeout and cancelling alike; it never rejects. How it went is
   * read from the connection's snapshot.
   */
  readonly ended: Promise<void>;
  /** Restores the state from before the attempt. */
  cancel(): void;
  /** Only the first end counts. */
  end(snapshot: CloudflareConnectorSnapshot): void;
}

/**
 * Takes the connection over, listens on the loopback address and returns before the browser is
 * open. From there the control runs from `openBrowser` through `receive` to `redeem`, and
 * whichever step finishes or fails first calls `end`.
 */
export function startAuthorization(connection: Connection, options: AuthorizationOptions): Authorization {
  const { settings, callbackPort = 8976, timeoutMs = 180_000 } = options;
  // The state comes back with the callback and shows that it belongs to this attempt. Of the
  // verifier the browser's address carries only the SHA-256; the verifier itself goes out with the
  // code in `redeem`.
  const state = randomBytes(32).toString("base64url");
  const verifier = randomBytes(32).toString("base64url");
  const ownsConnection = connection.takeOver();
  // An earlier error is not worth restoring, so cancelling then leads back to the disconnected
  // state.
  const previousSnapshot = connection.snapshot.phase === "error" ? disconnectedCloudflare() : connection.snapshot;
  let previousCredential = connection.credential;
  // A credential renewed during the attempt replaces the one to go back to; otherwise cancelling
  // would bring back tokens that are out of date.
  const stopFollowing = connection.renewed.on((credential) => {
    previousCredential = credential;
  });
  const { promise: ended, resolve } = Promise.withResolvers<void>();
  let hasEnded = false;
  let hasWritten = false;
  let redirectAddress = "";
  /** The browser waits for it until the attempt has ended, so its page shows the real outcome. */
  let heldResponse: ServerResponse | undefined;
  // Asked again after each wait in `redeem`, since the attempt may have been cancelled or another
  // may have taken the connection over meanwhile.
  const isCurrent = () => !hasEnded && ownsConnection();

  connection.snapshot = { ...disconnectedCloudflare(), phase: "authorizing" };
  const timer = setTimeout(() => end(errorSnapshot("Cloudflare authorization timed out.")), timeoutMs);
  // A port that is already in use arrives as an "error" event and ends the attempt.
  const server = createServer(receive)
    .on("error", () => end(errorSnapshot()))
    .listen(callbackPort, "127.0.0.1", openBrowser);

  function end(snapshot: CloudflareConnectorSnapshot, outcome: Outcome = "failure"): void {
    if (hasEnded) return;
    // Set before anything else, so that a later timeout, error or cancel changes nothing.
    hasEnded = true;
    connection.snapshot = snapshot;
    clearTimeout(timer);
    stopFollowing();
    if (heldResponse) respond(heldResponse, outcome, options);
    server.close();
    resolve();
  }

  function openBrowser(): void {
    // The attempt may have ended before the server was listening; then no browser is opened.
    if (hasEnded) return void server.close();
    // The port is read from the server, so a `callbackPort` of 0, which lets the system choose,
    // works too. The same address must be sent again with the code.
    redirectAddress = `http://localhost:${(server.address() as AddressInfo).port}${CALLBACK_PATH}`;
    const query = new URLSearchParams({
      client_id: settings.clientId,
      redirect_uri: redirectAddress,
      response_type: "code",
      scope: settings.scopes.join(" "),
      state,
      code_challenge: createHash("sha256").update(verifier).digest("base64url"),
      code_challenge_method: "S256",
    });
    options.openExternal(`${settings.authorizationServer}/oauth2/auth?${query}`).catch(() => end(errorSnapshot()));
  }

  function receive(request: IncomingMessage, response: ServerResponse): void {
    const address = URL.parse(request.url ?? "", "http://localhost");
    if (address?.pathname !== CALLBACK_PATH) {
      response.writeHead(404).end();
    } else if (hasEnded || heldResponse || address.searchParams.get("state") !== state) {
      // A wrong state gets the failure page but doesn't end the attempt, so the genuine callback
      // can still arrive. A second callback ends up here too.
      respond(response, "failure", options);
    } else {
      heldResponse = response;
      // Only stops new connections; the held one stays open for the answer that `end` gives.
      server.close();
      redeem(address.searchParams).catch(() => end(errorSnapshot()));
    }
  }

  async function redeem(query: URLSearchParams): Promise<void> {
    // The user declined, so the earlier state returns and the credential is left untouched.
    if (query.get("error") === "access_denied") return end(previousSnapshot, "cancelled");
    const code = query.get("code");
    if (query.has("error") || !code) return end(errorSnapshot());
    const { client, store } = connection;
    const grant = { grant_type: "authorization_code", code, redirect_uri: redirectAddress, code_verifier: verifier };
    const { tokens } = await client.requestTokens(grant);
    if (!isCurrent()) return;
    if (!tokens) return end(errorSnapshot());
    const { scopes = [] } = tokens;
    // Tokens that name no scopes count as having none, which fails if any scope is required.
    if (!settings.requiredScopes.every((scope) => scopes.includes(scope))) {
      return end(errorSnapshot("Cloudflare did not grant the required permissions."));
    }
    const accounts = await client.fetchAccounts(tokens.accessToken);
    if (!isCurrent()) return;
    const [first, second] = accounts;
    if (!first) return end(errorSnapshot());
    // A single account is chosen at once. With two or more it stays null until one is selected.
    const candidate = { ...tokens, scopes, accounts, accountId: second ? null : first.id };
    await connection.queueStorage(async () => {
      // The attempt may have ended while this waited in the queue; then nothing must be written.
      if (!isCurrent()) return;
      // Set before the write, because a cancel during it must also put the earlier credential back
      // on the disk.
      hasWritten = true;
      await store.write(candidate);
      // Adopted only once it is stored, so a failed write doesn't leave the connection with a
      // credential that a restart would lose.
      if (isCurrent()) connection.adopt(candidate);
    });
    if (isCurrent()) await connection.updateCapabilities();
    if (isCurrent()) end(connection.snapshot, "success");
  }

  function cancel(): void {
    if (hasEnded) return;
    // Must come before `save`, so that the earlier credential is the one in place when it is
    // called.
    connection.credential = previousCredential;
    // Nobody waits for it, and the next write makes up for a failure.
    if (hasWritten) connection.save().catch(() => {});
    end(previousSnapshot, "cancelled");
  }

  return { ended, cancel, end };
}
