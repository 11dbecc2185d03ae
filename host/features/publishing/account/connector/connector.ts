/*
 * Turns the actions of the user into work on one shared `Connection` and answers each with the
 * snapshot that this work leaves behind. `connect` loads the stored credential and runs an
 * authorization, while `check` and `selectAccount` renew and probe the credential in force.
 * `cancel` and `disconnect` take the connection over, so that work still waiting finds itself
 * outdated and leaves the result alone. `resolveCredentials` hands out the token itself, not a
 * snapshot.
 */
import {
  type CloudflareConnectorSnapshot,
  disconnectedCloudflare,
  REVOKE_UNCONFIRMED,
} from "../../../../../shared/publishing/cloudflare.ts";
import { SingleFlight } from "../../../../core/single-flight.ts";
import type { CloudflareCredentialStore } from "../credential-store.ts";
import { type Authorization, type AuthorizationOptions, startAuthorization } from "./authorization.ts";
import { type ClientOptions, createCloudflareClient } from "./cloudflare-client.ts";
import { CloudflareConnectorError, Connection, errorSnapshot } from "./connection.ts";

export interface CloudflareCredentials {
  accountId: string;
  apiToken: string;
}

export type ConnectorAction = "getSnapshot" | "connect" | "check" | "cancel" | "disconnect";

export interface CloudflareConnector extends Record<ConnectorAction, () => Promise<CloudflareConnectorSnapshot>> {
  selectAccount(id: string): Promise<CloudflareConnectorSnapshot>;
  /** Null without a credential or a selected account. Rejects when a due renewal can't reach the server. */
  resolveCredentials(): Promise<CloudflareCredentials | null>;
}

export interface ConnectorOptions extends AuthorizationOptions, ClientOptions {
  store: CloudflareCredentialStore;
}

/** Links the user's own Cloudflare account through the system browser. */
export function createCloudflareConnectorService(options: ConnectorOptions): CloudflareConnector {
  const connection = new Connection(options.store, createCloudflareClient(options));
  const connecting = new SingleFlight<void>();
  // The latest attempt, through which `cancel` and `disconnect` reach it. Undefined until the
  // first one starts.
  let authorization: Authorization | undefined;

  async function authorize(): Promise<void> {
    // Taken before the load, so that a cancel or a disconnect during the wait keeps the attempt
    // from starting at all.
    const isCurrent = connection.watch();
    await connection.load();
    if (!isCurrent()) return;
    authorization = startAuthorization(connection, options);
    await authorization.ended;
  }

  // Probes at most twice: once with the credential at hand and, if every probe sent was refused,
  // once more after a renewal. A renewal that is refused as well forgets the credential, and
  // nothing is left to probe.
  async function check(): Promise<void> {
    try {
      if (!(await connection.validCredential())) return;
      const refused = await connection.updateCapabilities();
      // Revoked at Cloudflare, a token still looks valid here.
      if (refused && (await connection.renew(refused))) await connection.updateCapabilities();
    } catch (error) {
      // The snapshot shows it already.
      if (!(error instanceof CloudflareConnectorError)) throw error;
    }
  }

  async function selectAccount(accountId: string): Promise<void> {
    await connection.load();
    // An id outside the listed accounts is ignored, and the snapshot stays as it is.
    if (!connection.credential?.accounts.some(({ id }) => id === accountId)) return;
    // Set before the save, which writes whatever is in force at its turn. The new object also
    // makes a probe of the earlier choice drop its result.
    connection.credential = { ...connection.credential, accountId };
    try {
      await connection.save();
      // Reads the credential afresh, since a renewal may have replaced its tokens during the save.
      connection.adopt(connection.credential);
      await check();
    } catch {
      connection.snapshot = errorSnapshot();
    }
  }

  function cancel(): void {
    connection.takeOver();
    authorization?.cancel();
  }

  async function disconnect(): Promise<void> {
    // Loaded first, as the refresh token to revoke may so far be only on disk.
    await connection.load();
    const isCurrent = connection.takeOver();
    authorization?.end(disconnectedCloudflare());
    // Must be read before `adopt(null)` drops it.
    const refreshToken = connection.credential?.refreshToken;
    connection.adopt(null);
    try {
      await connection.save();
    } catch {
      // The file may still be there, so the snapshot doesn't claim a disconnection, and the token
      // isn't revoked.
      connection.snapshot = errorSnapshot();
      return;
    }
    if (!refreshToken || (await connection.client.revoke(refreshToken))) return;
    // The revocation may take a while. If somebody has taken over since, the message would land on
    // a snapshot that isn't about this disconnect.
    if (isCurrent()) connection.snapshot = { ...connection.snapshot, message: REVOKE_UNCONFIRMED };
  }

  async function snapshotAfter(work: unknown): Promise<CloudflareConnectorSnapshot> {
    await work;
    // A copy, so that a caller can't change the connection's state and later work doesn't change
    // what the caller holds.
    return structuredClone(connection.snapshot);
  }

  return {
    getSnapshot: () => snapshotAfter(connection.load()),
    connect: () => snapshotAfter(connecting.run(undefined, authorize)),
    check: () => snapshotAfter(check()),
    selectAccount: (id) => snapshotAfter(selectAccount(id)),
    cancel: () => snapshotAfter(cancel()),
    disconnect: () => snapshotAfter(disconnect()),
    async resolveCredentials() {
      const credential = await connection.validCredential();
      return credential?.accountId ? { accountId: credential.accountId, apiToken: credential.accessToken } : null;
    },
  };
}
