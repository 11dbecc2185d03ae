/*
 * Brings a wait to the point where its held work can be tried: it reads the connector's status,
 * logs in if needed, then stores the resulting binding in the wait's payload. Both payload writes
 * come after a fresh isStillWanted test, because the wait may end during a login. Returning false
 * leaves connectionRequired set, so a later check starts again from the status.
 */
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { isWecomAuthorizationUrl } from "../../../../shared/wecom/authorization-url.ts";
import { isWecomAuthorizationRequired } from "../../../../shared/wecom/user-messages.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { isStillWanted } from "./running-check.ts";
import { updateWaitPayload } from "./update-wait.ts";

/** Logs in for a wait that needs it. Returns true if the held work can be tried. */
export async function connectForWait(host: Host, wait: ApprovalRequest, signal: AbortSignal): Promise<boolean> {
  const { id, sessionId, wecomAuthorization: payload } = wait;
  if (!payload?.connectionRequired) return true;
  const connector = host.wecomWorkspaceConnector;
  const status = await waitForAbortableProvider(connector.connectionStatus(), signal);
  // A fingerprint that differs from the recorded one means the binding was already replaced, so no
  // second login is forced.
  const reauthorize = payload.reauthorize && status.connected && status.fingerprint === payload.bindingFingerprint;
  if (!status.connected || reauthorize) {
    if (status.errorCode && !isWecomAuthorizationRequired(status.errorCode)) return false;
    const { outcome } = await connector.execute(
      { operation: "auth.connect", parameters: {} },
      {
        signal,
        sessionId,
        approved: true,
        operationId: `wecom-connect-${id}`,
        reauthorize,
        // Nobody may be at the desk, so later logins only renew the link on the card.
        opensBrowser: !payload.browserOpened,
        onAuthorizationUrl(authorizationUrl) {
          if (!isWecomAuthorizationUrl(authorizationUrl) || !isStillWanted(host, wait)) return;
          updateWaitPayload(host, sessionId, { authorizationUrl, browserOpened: true }, "link");
        },
      },
    );
    if (outcome !== "succeeded") return false;
  }
  // Read only after the login, because tryHeldWork compares this value with the connector's
  // fingerprint and fails the wait if they differ.
  const bindingFingerprint = await host.storedWecomBinding();
  if (!bindingFingerprint || !isStillWanted(host, wait)) return false;
  updateWaitPayload(
    host,
    sessionId,
    { bindingFingerprint, connectionRequired: false, reauthorize: false },
    "connected",
  );
  return true;
}
