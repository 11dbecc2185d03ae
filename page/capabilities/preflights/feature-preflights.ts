// Which feature asks for which capability.
import { connectionFor, isBound, isConnectedFeishuAccount } from "../../../shared/agenda/source-connection.ts";
import { isTranscriptionConnected, isWorkersAiConnected } from "../../../shared/publishing/cloudflare.ts";
import {
  type FeishuGateSource,
  type MeetingSource,
  needsDocumentsOnly,
  type PublishSource,
} from "../gates/capability-truth.ts";
import { createPreflight, type PreflightRequest, type PreflightServices } from "./preflight.ts";

/**
 * What the caller of a preflight supplies. `isReady` and the gate are left out because the
 * controllers below set them.
 */
type Continuations = Pick<PreflightRequest, "restore" | "fallback" | "isActive">;

/** The gate is an offer, made once: without Workers AI the skill searches by words. */
export function createLlmWikiComposerOnboardingController({ gates, reads }: PreflightServices) {
  const { request, invalidate } = createPreflight(gates);
  let wasOffered = false;
  // The flag is asked first, so after the offer the configuration isn't read again. Without
  // Workers AI the first request gives false and opens the gate, and the second gives true. A
  // failed read leaves the flag unset, so the next request checks anew.
  async function isReady(): Promise<boolean> {
    if (wasOffered || isWorkersAiConnected(await reads.cfGetConfig())) return true;
    wasOffered = true;
    return false;
  }
  return {
    invalidate,
    request: (continuations: Continuations) =>
      request({
        ...continuations,
        isReady,
        gate: { capability: "cloudflare.workers_ai", source: "doz-ariz.composer", mode: "soft" },
      }),
  };
}

export function createFeishuAccountPreflightController({ gates, reads }: PreflightServices) {
  const { request, invalidate } = createPreflight(gates);
  // Documents alone need a connected account: the task connection decides if there is one, and the
  // plain login counts only when there is none. Other sources need a task connection that is
  // bound, and a login isn't enough for them.
  async function hasAccount(gateSource: FeishuGateSource): Promise<boolean> {
    const tasks = connectionFor(await reads.agendaGetConnections(), "feishu_task");
    // A task that is saved while Feishu is offline waits for the next sync.
    if (!needsDocumentsOnly(gateSource)) return tasks !== undefined && isBound(tasks);
    return tasks ? isConnectedFeishuAccount(tasks) : reads.hasFeishuLogin();
  }
  return {
    invalidate,
    request: (source: FeishuGateSource, restore: () => unknown, isActive?: () => boolean) =>
      request({
        // The source is closed over here because `isReady` takes no arguments, yet the check
        // depends on which feature asks.
        isReady: () => hasAccount(source),
        restore,
        isActive,
        gate: { capability: "feishu.account", source, mode: "hard" },
      }),
  };
}

/**
 * Both ways end in the same `restore`: called below when access is already authorized, or by the
 * gate later on.
 */
export function createCloudflarePublishPreflightController<Artifact>(
  { gates, reads }: PreflightServices,
  openCloudflareFromArtifact: (artifact: Artifact) => unknown,
) {
  const { request } = createPreflight(gates);
  const isReady = async () => (await reads.cfGetConfig()).authStatus === "authorized";
  // False means a gate is open or a newer request took over, so nothing more happens here. No
  // `isActive` is passed, so only a newer request can supersede this one. A failed check rejects
  // to the caller.
  return async function requestCloudflarePublish(artifact: Artifact, origin: PublishSource): Promise<void> {
    const restore = () => openCloudflareFromArtifact(artifact);
    if (
      !(await request({
        isReady,
        restore,
        gate: { capability: "cloudflare.authorization", source: origin, mode: "hard" },
      }))
    )
      return;
    // The request dropped only a gate of its own. This also closes one that another feature
    // opened, before the artifact is shown.
    gates.cancel();
    await restore();
  };
}

/** The meeting starts only on "ready"; after a gate the user presses its control again. */
export function createMeetingWorkersAiSetupRequester(
  { gates, reads }: PreflightServices,
  setRuntimeError: (lead: string, error: unknown) => void,
) {
  const { request, invalidate } = createPreflight(gates);
  const isReady = async () => isTranscriptionConnected(await reads.cfGetConfig());
  return {
    invalidate,
    // "gated" covers each outcome but readiness: an open gate, a superseded request and a failed
    // check. A caller needs no catch for the check, since its failure is reported here.
    async request({ source, ...continuations }: Continuations & { source: MeetingSource }): Promise<"ready" | "gated"> {
      try {
        if (
          await request({
            ...continuations,
            isReady,
            gate: { capability: "cloudflare.workers_ai", source, mode: "soft" },
          })
        )
          return "ready";
      } catch {
        // The host's own words may quote a credential.
        setRuntimeError("Failed to check Workers AI configuration", new Error("configuration check failed"));
      }
      return "gated";
    },
  };
}
