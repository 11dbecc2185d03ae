/*
 * Works out what the tour shows from facts passed in: the Cloudflare config, the agenda
 * connections, the saved preferences and a flag for each flow that needs attention. Nothing is
 * loaded or stored here, so the same facts give the same state. The two predicates at the end
 * decide whether an offer is due; the discovery one takes the derived state as well as the
 * preferences.
 */
import { type AgendaSourceConnection, isConnectedFeishuAccount } from "../../../shared/agenda/source-connection.ts";
import type { NewUserTourPreferences } from "../../../shared/preferences/new-user-tour.ts";
import { type CloudflareConfig, isWorkersAiConnected } from "../../../shared/publishing/cloudflare.ts";
import type { TourFlow } from "../connection-reads.ts";

export type FlowStatus = "needs_attention" | "connected" | "skipped" | "not_started" | "in_progress";
export type CloudflareStep = NonNullable<NewUserTourPreferences["cloudflare"]["lastCompletedStep"]>;

export interface TourState {
  allConnected: boolean;
  recommendedFlow: TourFlow;
  cloudflare: { status: FlowStatus; nextStep: CloudflareStep | "done" };
  feishu: { status: FlowStatus; nextStep: "connect" | "done" };
}

export interface TourFacts {
  config: CloudflareConfig | null;
  connections: readonly AgendaSourceConnection[];
  preferences: NewUserTourPreferences;
  needsAttention: Record<TourFlow, boolean>;
}

export function deriveNewUserTourState({ config, connections, preferences, needsAttention }: TourFacts): TourState {
  const isAuthorized = config?.authStatus === "authorized";
  const isConnected = {
    cloudflare: isAuthorized && isWorkersAiConnected(config),
    feishu: connections.some(isConnectedFeishuAccount),
  };

  // The order of the checks is the priority: a flow that needs attention reports that even when it
  // is connected, and a connected flow is never shown as skipped.
  function statusOf(flow: TourFlow): FlowStatus {
    if (needsAttention[flow]) return "needs_attention";
    if (isConnected[flow]) return "connected";
    if (preferences[flow].skippedAt) return "skipped";
    // An authorized config counts as progress by itself, so Cloudflare is "in_progress" even with
    // no step saved.
    return preferences[flow].lastCompletedStep || (flow === "cloudflare" && isAuthorized)
      ? "in_progress"
      : "not_started";
  }

  // The saved step is the last one completed, so the answer is the one after it. Authorized with
  // nothing saved counts as "authorize" and gives "pages"; "pages" gives "workers-ai"; a later
  // step gives "configure". Without authorization the flow starts over, whatever was saved.
  function nextCloudflareStep(): CloudflareStep | "done" {
    if (!isAuthorized) return "authorize";
    if (isConnected.cloudflare) return "done";
    const completed = preferences.cloudflare.lastCompletedStep ?? "authorize";
    if (completed === "authorize") return "pages";
    return completed === "pages" ? "workers-ai" : "configure";
  }

  // With both services connected recommendedFlow is still "feishu", so look at allConnected first.
  return {
    allConnected: isConnected.cloudflare && isConnected.feishu,
    recommendedFlow: isConnected.cloudflare ? "feishu" : "cloudflare",
    cloudflare: { status: statusOf("cloudflare"), nextStep: nextCloudflareStep() },
    feishu: { status: statusOf("feishu"), nextStep: isConnected.feishu ? "done" : "connect" },
  };
}

export const shouldShowLegacyReplayOffer = ({ replay }: NewUserTourPreferences): boolean =>
  replay.offerStatus === "pending";

/** Of a user whose account is connected. */
export function shouldShowNewUserTourDiscovery(preferences: NewUserTourPreferences, state: TourState): boolean {
  return !state.allConnected && preferences.autoPromptDismissedAt === null && preferences.lastFlow === null;
}
