/*
 * Runs the service operations of the tour against the host and keeps the facts from which the
 * tour's state is derived: the Cloudflare configuration, the connections, the preferences and a
 * failure mark for each service. Operations pass through one queue and update the facts as they
 * finish; the state is computed anew at each call. Progress changes only the copy held here, and
 * the caller has to save the patch that it gets back.
 */
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import settings from "../../../resources/gateway.json" with { type: "json" };
import { isConnectedFeishuAccount } from "../../../shared/agenda/source-connection.ts";
import { mergeTour } from "../../../shared/preferences/desktop-preferences.ts";
import {
  type NewUserTourPreferences,
  normalizeNewUserTourPreferences,
} from "../../../shared/preferences/new-user-tour.ts";
import {
  type CloudflareConfig,
  isWorkersAiConnected,
  type WorkersAiSettings,
} from "../../../shared/publishing/cloudflare.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { errorReason } from "../../../shared/text/error-message.ts";
import type { TourFlow } from "../connection-reads.ts";
import { feishuFailureText } from "../connectors/feishu/failure-text.ts";
import { sanitizeNewUserTourError } from "./mask-secrets.ts";
import { nextNewUserTourPreferences, type ProgressAction, type TourPatch } from "./tour-progress.ts";
import { deriveNewUserTourState, type TourFacts } from "./tour-state.ts";

export type TourApi = Pick<
  CorvantaApi,
  | "cfGetConfig"
  | "cfAuthorize"
  | "cfCheckStatus"
  | "cfSaveConfig"
  | "cfTestWorkersAi"
  | "agendaGetConnections"
  | "connectFeishu"
  | "openExternalUrl"
>;

export type TourController = ReturnType<typeof createNewUserTourController>;

/** Connects Cloudflare and Feishu. Its operations run one after the other, and one that is asked for twice runs once. */
export function createNewUserTourController(api: TourApi, initialPreferences: NewUserTourPreferences) {
  const facts: TourFacts = {
    config: null,
    connections: [],
    preferences: initialPreferences,
    needsAttention: { cloudflare: false, feishu: false },
  };
  const inTurn = createSerialQueue();
  // The operations that are queued or under way, by key.
  const running = new Map<string, Promise<unknown>>();

  // A second call with the same key gets the promise of the first, and its own operation is
  // dropped. Two tests started in quick succession both report on the first form. The key is freed
  // on success and on failure, so a later call runs again.
  function once<Result>(key: string, operation: () => Promise<Result>): Promise<Result> {
    if (!running.has(key))
      running.set(
        key,
        inTurn(operation).finally(() => running.delete(key)),
      );
    return running.get(key) as Promise<Result>;
  }

  /** A failure marks its service, and leaves here only with a masked message. */
  function onService<Result>(
    key: string,
    service: TourFlow,
    operation: () => Promise<Result>,
    sensitive?: unknown,
  ): Promise<Result> {
    return once(key, async () => {
      // Cleared when the operation's turn comes, not when it is asked for, so an earlier mark
      // lasts while it waits in the queue.
      facts.needsAttention[service] = false;
      try {
        return await operation();
      } catch (error) {
        facts.needsAttention[service] = true;
        throw new Error(sanitizeNewUserTourError(error, sensitive));
      }
    });
  }

  function takeAuthorization(config: CloudflareConfig): CloudflareConfig {
    facts.config = config;
    // An authorization that ends otherwise isn't an error: the call resolves, and the mark alone
    // shows that something is left to do.
    facts.needsAttention.cloudflare = config.authStatus !== "authorized";
    return config;
  }

  function applyProgress(action: ProgressAction, now: string): TourPatch {
    const patch = nextNewUserTourPreferences(action, now);
    // Merges the patch into the present preferences and normalizes the result, so members that the
    // patch doesn't name keep their values.
    facts.preferences = normalizeNewUserTourPreferences(mergeTour(facts.preferences, patch));
    return patch;
  }

  async function saveAndTest(request: WorkersAiSettings) {
    // A save replaces the publishing names too, so it has to carry the present ones.
    const { d1DatabaseName, r2BucketName, projectName } = await api.cfGetConfig();
    // The form is spread last, so its values win over the publishing names read before.
    await api.cfSaveConfig({ d1DatabaseName, r2BucketName, projectName, ...request });
    const result = await api.cfTestWorkersAi();
    // A refused test arrives as a result. Throwing turns it into a failure that marks the service
    // and has its message masked.
    if (!result.ok) throw new Error(result.message);
    // Reads the configuration again, so that the facts hold what the host stored and the
    // connection is judged by that, not by the test's answer alone.
    facts.config = await api.cfGetConfig();
    if (!isWorkersAiConnected(facts.config)) throw new Error("Workers AI configuration did not pass verification");
    return result;
  }

  return {
    state: () => deriveNewUserTourState(facts),
    config: () => facts.config,
    preferences: () => facts.preferences,
    setPreferences(preferences: NewUserTourPreferences) {
      facts.preferences = normalizeNewUserTourPreferences(preferences);
    },
    applyProgress,

    load: () =>
      once("load", async () => {
        // Both reads have to succeed before either fact changes. A failed load leaves the earlier
        // facts and marks in place.
        [facts.config, facts.connections] = await Promise.all([api.cfGetConfig(), api.agendaGetConnections()]);
        facts.needsAttention = { cloudflare: false, feishu: false };
      }),

    authorizeCloudflare: () => onService("authorize", "cloudflare", () => api.cfAuthorize().then(takeAuthorization)),

    checkCloudflare: () => onService("check", "cloudflare", () => api.cfCheckStatus().then(takeAuthorization)),

    openWorkersAi: () =>
      onService("open", "cloudflare", async () => {
        if (!(await api.openExternalUrl(settings.workersAiPage))) throw new Error("Could not open Workers AI");
        applyProgress({ type: "completeStep", flow: "cloudflare", step: "workers-ai" }, new Date().toISOString());
      }),

    // The form is passed a second time as the sensitive value, so a token that an error message
    // quotes is masked before it leaves.
    testWorkersAi: (request: WorkersAiSettings) => onService("test", "cloudflare", () => saveAndTest(request), request),

    connectFeishu: () =>
      onService("connect", "feishu", async () => {
        // Prefers the connector's own wording for a known failure and falls back to the plain
        // reason. The new error still passes through the masking.
        const { accountId } = await api.connectFeishu().catch((error) => {
          throw new Error(feishuFailureText(errorReason(error)) ?? errorReason(error));
        });
        facts.connections = await api.agendaGetConnections();
        // Looks for the very account that was just connected. Another Feishu account that is
        // already connected doesn't count as confirmation.
        const confirmed = facts.connections.find((one) => isConnectedFeishuAccount(one) && one.accountId === accountId);
        if (!confirmed) throw new Error("Feishu connection was not confirmed");
        return confirmed;
      }),
  };
}
