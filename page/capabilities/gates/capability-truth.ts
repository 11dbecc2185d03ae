// What a feature may ask for, and when it has it.
import { type AgendaSourceConnection, isConnectedFeishuAccount } from "../../../shared/agenda/source-connection.ts";
import {
  type CloudflareConfig,
  isTranscriptionConnected,
  isWikiEmbeddingConnected,
} from "../../../shared/publishing/cloudflare.ts";

export type Capability = "cloudflare.authorization" | "cloudflare.workers_ai" | "feishu.account" | "feishu.docs_read";
export type PublishSource = `${"artifact" | "html-studio" | "cloudflare"}.publish`;
export type MeetingSource = `meeting.${"live" | "file"}-transcribe`;
export type FeishuGateSource =
  "agenda.feishu-sync" | "feishu-doc.composer" | "doz-ariz.feishu-import" | "field-sales.feishu-import";
export type GateSource =
  PublishSource | MeetingSource | FeishuGateSource | "doz-ariz.semantic-search" | "doz-ariz.composer";
export type GateStep = "authorize" | "workers-ai" | "configure" | "connect";

export interface GateRequest {
  capability: Capability;
  source: GateSource;
  /** A soft gate also offers the feature's fallback. */
  mode: "hard" | "soft";
}

export interface CapabilityTruth {
  cloudflareAuthorized: boolean;
  transcriptionConnected: boolean;
  wikiEmbeddingConnected: boolean;
  /**
   * True as soon as the configuration has any OAuth status, whatever it says.
   */
  cloudflareOAuthManaged: boolean;
  feishuAccountConnected: boolean;
  /**
   * deriveContextualCapabilityTruth leaves this out, and a missing value counts as no login.
   */
  hasFeishuLogin?: boolean;
  feishuDocsRead: boolean | "unknown";
}

export function deriveContextualCapabilityTruth(
  config: CloudflareConfig,
  connections: readonly AgendaSourceConnection[],
  feishuDocsRead: CapabilityTruth["feishuDocsRead"] = "unknown",
): CapabilityTruth {
  return {
    cloudflareAuthorized: config.authStatus === "authorized",
    transcriptionConnected: isTranscriptionConnected(config),
    wikiEmbeddingConnected: isWikiEmbeddingConnected(config),
    cloudflareOAuthManaged: config.workersAiOAuthStatus !== undefined,
    feishuAccountConnected: connections.some(isConnectedFeishuAccount),
    feishuDocsRead,
  };
}

/** The knowledge base needs a token of its own for embeddings; the browser authorization doesn't serve it. */
const isKnowledgeSource = (source: GateSource) => source.startsWith("doz-ariz.");

/** Documents ask for their own permissions, so they work also where the company allows nothing else. */
export const needsDocumentsOnly = (source: GateSource): boolean => source !== "agenda.feishu-sync";

/**
 * The source matters as well as the capability: the same capability can rest on different
 * connections for different features.
 */
export function requiredCapabilityIsReady({ capability, source }: GateRequest, truth: CapabilityTruth): boolean {
  switch (capability) {
    case "cloudflare.authorization":
      return truth.cloudflareAuthorized;
    case "cloudflare.workers_ai":
      return isKnowledgeSource(source) ? truth.wikiEmbeddingConnected : truth.transcriptionConnected;
    case "feishu.account":
      // A mere login is enough for the features that work with documents. Synchronizing the agenda
      // needs the connected account itself.
      return truth.feishuAccountConnected || (truth.hasFeishuLogin === true && needsDocumentsOnly(source));
    case "feishu.docs_read":
      // The comparison with true is needed because "unknown" is a truthy string and would
      // otherwise pass as a granted permission.
      return truth.feishuDocsRead === true;
  }
}

/**
 * Meant for a capability that isn't ready; the gate controller tests that first, both when it
 * opens a gate and when it refreshes one.
 */
export function targetedSetupStartStep({ capability, source }: GateRequest, truth: CapabilityTruth): GateStep {
  switch (capability) {
    case "cloudflare.authorization":
      return "authorize";
    case "cloudflare.workers_ai":
      // Knowledge features go straight to the token step, even without an authorization. For
      // "meeting.live-transcribe" it depends: authorized and not managed by OAuth gives
      // "workers-ai", while authorized and managed gives "authorize", as does no authorization at
      // all.
      return isKnowledgeSource(source) || (truth.cloudflareAuthorized && !truth.cloudflareOAuthManaged)
        ? "workers-ai"
        : "authorize";
    case "feishu.account":
      return "connect";
    case "feishu.docs_read":
      // With an account there is nothing left to connect, and the gate's card treats "configure"
      // for this capability as done.
      return truth.feishuAccountConnected ? "configure" : "connect";
  }
}
