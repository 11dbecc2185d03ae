// Puts the connector together from what the host has.
import { join } from "node:path";
import { feishuMembers } from "../../../bridge/channels/feishu.ts";
import { BROWSER_CONSENT_STEP } from "../../../shared/session/progress/runtime-step.ts";
import type { Signal } from "../../../shared/signal.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso as now } from "../../core/clock.ts";
import { clientArtifact } from "../../core/programs/clients/client-artifact.ts";
import { noSecureStorage } from "../../core/storage/secret-box.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import { desktopOf } from "../../host-desktop.ts";
import { vaultDirOf } from "../knowledge/vault/vault-dir.ts";
import { LarkAgendaSourceCoordinator } from "./agenda/source-coordinator.ts";
import { createDesktopFeishuWorkspaceRuntime } from "./connection/workspace-runtime.ts";
import { createFeishuWorkspaceConnector } from "./documents/connector.ts";
import { configurationError } from "./errors.ts";

/**
 * Builds one runtime and hands it to both the documents connector and the agenda coordinator, so
 * the two share its connection and its consent signal. The lifetime signal goes to the runtime
 * alone.
 */
export function assembleFeishu(host: Host, lifetime: AbortSignal) {
  const { storageLayout, standIns, secretBox = noSecureStorage } = host.options;
  // Without a storage layout, the data falls back to folders under the host's storage root. The
  // runtime and the agenda coordinator must get the same root, which is why it is worked out once
  // here.
  const agendaRoot = storageLayout?.pluginRoot("agenda") ?? join(host.storageRoot, "agenda");
  const runtime = createDesktopFeishuWorkspaceRuntime({
    runtimeRoot: storageLayout?.systemRuntimeRoot("lark-cli") ?? join(host.storageRoot, "runtimes", "lark-cli"),
    agendaRoot,
    // Passed as a function, so the client is looked up when the runtime asks for it and not while
    // the connector is being assembled.
    artifact: () => clientArtifact("feishu", standIns),
    openAuthorizationUrl: (url) => openInBrowser(host, url),
    secretBox,
    lifetime,
    now,
  });
  // Tells the page about changes of the pending consent. A host that has no page to send to drops
  // them.
  runtime.consentPending.on((isPending) =>
    host.options.sendToPage?.(feishuMembers.onFeishuConsentPending.channel, isPending),
  );
  return {
    hasLogin: async () => (await runtime.lastConnection()) !== null,
    cancelAuthorization: runtime.cancelAuthorization,
    documents: createFeishuWorkspaceConnector({
      runtime,
      vaultDir: vaultDirOf(host),
      now,
      // Must be called from within the work that waits, because the session is taken from the
      // execution context at that moment.
      followConsent: () => followConsent(host, runtime.consentPending),
    }),
    agenda: new LarkAgendaSourceCoordinator({
      runtime,
      agendaRoot,
      repository: host.agendaSyncRepository,
      onChange: () => host.agendaEvents.emit({ type: "snapshot-invalidated" }),
      log: (line) => host.options.writeDebugLog?.(line),
      now,
    }),
  };
}

/** Shows in the thread that its work waits for the browser, until the returned function is called. */
function followConsent(host: Host, consentPending: Signal<boolean>): () => void {
  const sessionId = executionContext.getStore();
  // Work outside a session has no thread to show a step in. The caller still gets a function, so
  // it can end the wait without a check.
  if (!sessionId) return () => {};
  let isWaiting = false;
  // Another thread may have opened the page.
  const show = (isPending: boolean) =>
    executionContext.run(sessionId, () => {
      // Lets through real changes alone. If the consent ends first, the closing call finds the
      // flag already false and pushes no second "done"; if it was never pending, no step appears
      // at all.
      if (isPending === isWaiting) return;
      isWaiting = isPending;
      // The id depends on the session alone, so the "done" step carries the same id as the
      // "pending" one before it.
      const id = BROWSER_CONSENT_STEP + sessionId;
      host.pushRuntimeStepWithId(id, "runtime", "Feishu authorization", "", isPending ? "pending" : "done");
    });
  const stopListening = consentPending.on(show);
  return () => {
    // Listening stops first, so no later signal can set the step to pending again after it was
    // closed.
    stopListening();
    show(false);
  };
}

async function openInBrowser(host: Host, url: string): Promise<void> {
  const { standIns } = host.options;
  // The practice client prints Feishu's addresses, which only its own page knows what to do with.
  const { practicePage } = standIns?.has("feishu") ? await standIns.settingsOf("feishu") : {};
  // The parameter encoding keeps the whole address in one "link" value, although it may hold its
  // own "?" and "&".
  const address = practicePage ? `${practicePage}?${new URLSearchParams({ link: url })}` : url;
  if (!(await desktopOf(host).openAddress(address))) throw configurationError("lark-browser");
}
