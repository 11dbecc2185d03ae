/*
 * Turns texts into vectors through the account's Workers AI endpoint, which is addressed as an
 * OpenAI-compatible provider. The host carries the one piece of shared state, the time until which
 * calls are refused: a failed request sets it, and a later call reads it before it does anything
 * else. Attempts that get past that check are logged when they start and again when they end.
 */
import type { ProviderConfig } from "../../../../shared/providers/provider-settings.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requestOpenAICompatibleEmbeddings } from "../../../providers/transport/embeddings.ts";
import { classifyKnowledgeBaseFailure } from "../index/failure-category.ts";

const ROUTE = "cloudflare-workers-ai";
const COOL_DOWN_MS = 30_000;

const failureWithCode = (code: string, message: string) => Object.assign(new Error(message), { code });

export function embeddingModelOf(host: CorvantaBackendHost): string {
  return host.cloudflareConfig.workersAiEmbeddingModel;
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
    // This stands inside the try so that missing credentials are classified and logged like a
    // failed request.
    const provider = await embeddingProvider(host);
    const vectors = await requestOpenAICompatibleEmbeddings(provider, provider.model, texts, { timeoutMs: 45_000 });
    log({ phase: "done", durationMs: Date.now() - startedAt, vectorDimension: vectors[0]?.length ?? 0 });
    return vectors;
  } catch (error) {
    const failureCategory = classifyKnowledgeBaseFailure(error);
    // These two categories start no pause, so a user who has just entered the missing credentials
    // can search at once. Others, such as "authorization" or "rate_limited", close the route for
    // 30 seconds, counted from the failure and not from the start of the call.
    if (failureCategory !== "configuration" && failureCategory !== "request_limit") {
      host.llmWikiEmbeddingUnavailableUntilMs = Date.now() + COOL_DOWN_MS;
    }
    log({ phase: "failed", durationMs: Date.now() - startedAt, failureCategory });
    throw error;
  }
}

async function embeddingProvider(host: CorvantaBackendHost): Promise<ProviderConfig> {
  const access = await host.requireWorkersAiCredentials("embedding");
  return {
    id: ROUTE,
    kind: "openai-compatible",
    name: "Cloudflare Workers AI",
    baseUrl: `${await host.workersAiAddress(access.accountId)}/v1`,
    apiKey: access.apiToken,
    model: embeddingModelOf(host),
    enabled: true,
  };
}
