import type { ProviderConfig } from "../../../../shared/providers/provider-settings.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requestOpenAICompatibleEmbeddings } from "../../../providers/transport/embeddings.ts";
import { classifyKnowledgeBaseFailure } from "../index/failure-category.ts";

export interface WorkersAiAccess {
  /** The origin of Cloudflare's API. */
  endpoint: string;
  accountId: string;
  apiToken: string;
  embeddingModel?: string;
}

const ROUTE = "cloudflare-workers-ai";
const COOL_DOWN_MS = 30_000;

const failureWithCode = (code: string, message: string) => Object.assign(new Error(message), { code });

export function embeddingModelOf(host: CorvantaBackendHost): string {
  return host.options.workersAiAccess?.()?.embeddingModel?.trim() || "@cf/baai/bge-m3";
}

/** After the service has failed, calls fail at once for a while, so that questions don't each wait for it. */
export async function embedLlmWikiTexts(host: CorvantaBackendHost, texts: string[]): Promise<number[][]> {
  const startedAt = Date.now();
  if (startedAt < host.llmWikiEmbeddingUnavailableUntilMs) {
    throw failureWithCode("embedding_route_cooldown", "Workers AI embedding route is temporarily unavailable.");
  }
  const log = (details: object) =>
    host.logLlmWikiDebug("embedding", { route: ROUTE, inputCount: texts.length, ...details });
  log({ phase: "start" });
  try {
    const provider = embeddingProvider(host);
    const vectors = await requestOpenAICompatibleEmbeddings(provider, provider.model, texts, { timeoutMs: 45_000 });
    log({ phase: "done", durationMs: Date.now() - startedAt, vectorDimension: vectors[0]?.length ?? 0 });
    return vectors;
  } catch (error) {
    const failureCategory = classifyKnowledgeBaseFailure(error);
    if (failureCategory !== "configuration" && failureCategory !== "request_limit") {
      host.llmWikiEmbeddingUnavailableUntilMs = Date.now() + COOL_DOWN_MS;
    }
    log({ phase: "failed", durationMs: Date.now() - startedAt, failureCategory });
    throw error;
  }
}

function embeddingProvider(host: CorvantaBackendHost): ProviderConfig {
  const access = host.options.workersAiAccess?.();
  if (!access?.accountId || !access.apiToken)
    throw failureWithCode("embedding_not_configured", "Workers AI is not configured.");
  return {
    id: ROUTE,
    kind: "openai-compatible",
    name: "Cloudflare Workers AI",
    baseUrl: `${access.endpoint}/client/v4/accounts/${encodeURIComponent(access.accountId)}/ai/v1`,
    apiKey: access.apiToken,
    model: embeddingModelOf(host),
    enabled: true,
  };
}
