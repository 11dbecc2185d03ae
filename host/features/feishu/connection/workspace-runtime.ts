// The one client stack of the host, which calendar, tasks and documents share.
import { join } from "node:path";
import { createSignal } from "../../../../shared/signal.ts";
import type { SecretBox } from "../../../core/storage/secret-box.ts";
import { LarkCliCommandRunner, type LarkClient } from "../client/runner.ts";
import { type RuntimeManagerOptions, VerifiedLarkRuntimeManager } from "../client/runtime-manager.ts";
import { FileAuthorizationAttemptStore } from "./attempt-file.ts";
import { FeishuAuthorizationCoordinator } from "./authorization-coordinator.ts";
import { type FeishuCapability, FeishuCapabilityBroker } from "./capabilities.ts";
import { LarkConfigurationService } from "./configuration.ts";
import { FeishuConnectionService } from "./connection-service.ts";
import { LastConnection } from "./last-connection.ts";
import type { AuthorizationDomain, FeishuAuthorizationStatus } from "./status.ts";

export interface WorkspaceRuntimeOptions extends RuntimeManagerOptions {
  agendaRoot: string;
  secretBox: SecretBox;
  openAuthorizationUrl(url: string): Promise<void>;
  now(): string;
}

export type FeishuWorkspaceRuntime = ReturnType<typeof createDesktopFeishuWorkspaceRuntime>;

/** Reads, starts and downloads nothing by itself. */
export function createDesktopFeishuWorkspaceRuntime(options: WorkspaceRuntimeOptions) {
  const { agendaRoot, secretBox, now, lifetime } = options;
  const profile = { profileId: "corvanta-agenda", configRoot: join(agendaRoot, "lark-config") };
  const authFolder = join(agendaRoot, "lark-auth");
  const installer = new VerifiedLarkRuntimeManager(options);
  const client: LarkClient = { profile, executable: () => installer.ensureInstalled() };
  const runner = new LarkCliCommandRunner(client, lifetime);
  /** Tells when a page in the browser begins to wait for the user, and when none waits any more. */
  const consentPending = createSignal<boolean>();
  /** The page in the browser on which the running authorization waits for the user. */
  let waitingPage: string | null = null;

  async function openAuthorizationUrl(url: string): Promise<void> {
    waitingPage = url;
    await options.openAuthorizationUrl(url);
    consentPending.emit(true);
  }

  /** Whoever asks while a page waits joins its authorization, and may have closed the page. */
  async function reopenWaitingPage(): Promise<void> {
    if (waitingPage) await openAuthorizationUrl(waitingPage);
  }

  const configuration = new LarkConfigurationService(client, openAuthorizationUrl);
  const attempts = new FileAuthorizationAttemptStore(authFolder, profile, secretBox);
  const connection = new FeishuConnectionService({ runner, attempts, openAuthorizationUrl, now });
  const lastConnection = new LastConnection(authFolder, profile);
  const accountRead = createSignal<FeishuAuthorizationStatus | null>();
  let runningAuthorizations = 0;
  let isAccountInDoubt = true;

  function report(status: FeishuAuthorizationStatus | null): FeishuAuthorizationStatus | null {
    isAccountInDoubt = runningAuthorizations > 0;
    accountRead.emit(status);
    return status;
  }

  const coordinator = new FeishuAuthorizationCoordinator({
    connection,
    configuration,
    lifetime,
    async onAuthorized(status) {
      await lastConnection.write(status);
      report(status);
    },
  });

  async function restoreConnection(): Promise<FeishuAuthorizationStatus | null> {
    const last = await lastConnection.read();
    if (!last) return null;
    const status = (await configuration.isConfigured(lifetime)) ? await connection.restore() : null;
    if (status) return report(await lastConnection.replace(last, status));
    // The login has run out, but the account stays the user's until they disconnect it.
    isAccountInDoubt = true;
    return null;
  }

  async function connectDomains(domains: AuthorizationDomain[]): Promise<FeishuAuthorizationStatus> {
    runningAuthorizations++;
    isAccountInDoubt = true;
    const status = await coordinator.connect(domains).finally(() => {
      runningAuthorizations--;
      if (runningAuthorizations > 0) return;
      waitingPage = null;
      consentPending.emit(false);
    });
    isAccountInDoubt = runningAuthorizations > 0;
    return status;
  }

  const broker = new FeishuCapabilityBroker({
    readScopes: async () => (await restoreConnection())?.scopeLabels ?? [],
    authorizeDomains: connectDomains,
  });

  return {
    runner,
    consentPending,
    /** Reports the client's account whenever it has been read. An authorization may have signed in another one. */
    accountRead,
    /** True until the account has been read: at first, from the start of an authorization, and once the login has run out. */
    isAccountInDoubt: () => isAccountInDoubt,
    /** The account as it was last read. Runs no command. */
    lastConnection: () => lastConnection.read(),
    /** Asks Feishu, but starts no authorization. Returns null when nobody is signed in. */
    restoreConnection,
    async connectDomains(domains: AuthorizationDomain[]): Promise<FeishuAuthorizationStatus> {
      await reopenWaitingPage();
      return connectDomains(domains);
    },
    /** Ends an authorization that waits for the user, or is being prepared. A connected account stays so. */
    cancelAuthorization: () => coordinator.disconnect(),
    authorizationCancelled: () => coordinator.cancelled,
    async disconnect(): Promise<void> {
      await Promise.all([coordinator.disconnect(), lastConnection.write(null)]);
      report(null);
    },
    async ensureCapabilities(capabilities: FeishuCapability[], signal: AbortSignal): Promise<void> {
      await reopenWaitingPage();
      await broker.ensure(capabilities, signal);
    },
  };
}
