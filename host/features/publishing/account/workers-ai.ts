/*
 * Chooses the credentials for Workers AI, builds its address, and tests the stored settings by
 * embedding one sentence. A test first clears what is left of the older provider entry, then notes
 * the settings it runs with, and compares them again before it records its outcome. The host
 * carries the shared state: config, pasted token, preferences and provider settings. A failed test
 * comes back as a message in the user's language, while missing credentials are reported by
 * throwing.
 */
import type { WorkersAiTestResult } from "../../../../shared/publishing/cloudflare.ts";
import { type TextCatalogue, textReader } from "../../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { classifyKnowledgeBaseFailure } from "../../knowledge/index/failure-category.ts";
import { readCloudflareSettings } from "../settings.ts";
import { untested } from "./config-record.ts";
import type { CloudflareCredentials } from "./connector/connector.ts";

const NOT_CONFIGURED = "请先在 Cloudflare 设置中配置 Workers AI Account ID 与 API Token。";
const LEGACY_PROVIDER_ID = "cloudflare-workers-ai";

const texts = {
  notConfigured: { "zh-CN": NOT_CONFIGURED, "en-US": "Enter your account ID and an API token for Workers AI." },
  changed: {
    "zh-CN": "Workers AI 设置已更改，请重新测试当前配置。",
    "en-US": "The settings were changed meanwhile. Test them again.",
  },
  failed: {
    "zh-CN": "Workers AI 测试失败（{category}），请检查配置与服务状态。",
    "en-US": "Check the account ID, the token and Cloudflare's status ({category}).",
  },
} satisfies TextCatalogue;

/** Embeddings always use the pasted token; transcription uses it only where there is no connector. */
export async function requireWorkersAiCredentials(
  host: CorvantaBackendHost,
  purpose: "embedding" | "transcription" = "embedding",
): Promise<CloudflareCredentials> {
  const isTranscription = purpose === "transcription";
  // Stays false for embeddings, so no connector is even looked up for them.
  const connector = isTranscription && (await host.findCloudflareConnector());
  if (connector) {
    const credentials = await connector.resolveCredentials().catch(() => null);
    // A connector that gives no credentials ends the request here: the pasted token doesn't step
    // in for it.
    if (!credentials) throw new Error("Cloudflare 连接已失效，请在连接器中重新连接。");
    return credentials;
  }
  const { cloudflareConfig: config, manualCloudflareToken: apiToken } = host;
  // Only transcription may fall back on the general account ID; an embedding needs the one entered
  // for Workers AI.
  const accountId = config.workersAccountId ?? (isTranscription ? config.accountId : null);
  // Transcription fails with this code too. An account ID without a token, or the reverse, counts
  // as not configured.
  if (!accountId || !apiToken) throw Object.assign(new Error(NOT_CONFIGURED), { code: "embedding_not_configured" });
  return { accountId, apiToken };
}

/** Where an account's Workers AI is reached: "/v1/embeddings" or "/run/" and a model follow it. */
export async function workersAiAddress(host: CorvantaBackendHost, accountId: string): Promise<string> {
  const { apiBase } = await readCloudflareSettings(host.options.standIns);
  return `${apiBase}/accounts/${encodeURIComponent(accountId)}/ai`;
}

/** Never rejects. The outcome is recorded only if the settings are still the tested ones. */
export async function testCloudflareWorkersAi(host: CorvantaBackendHost): Promise<WorkersAiTestResult> {
  host.applyCloudflareWorkersAiEmbeddingRoute();
  const testedAt = new Date().toISOString();
  // Taken before the request, since the host's settings may be replaced while it runs. If another
  // model is saved meanwhile, for example, the vector's length says nothing about the new
  // settings.
  const { workersAccountId, workersAiEmbeddingModel: model } = host.cloudflareConfig;
  const token = host.manualCloudflareToken;
  const isCurrent = () =>
    host.cloudflareConfig.workersAccountId === workersAccountId &&
    host.cloudflareConfig.workersAiEmbeddingModel === model &&
    host.manualCloudflareToken === token;
  const t = textReader(texts, () => host.preferences.language);
  const failure = (message: string) => ({ ok: false, model, vectorDimension: null, message, testedAt });
  try {
    const [vector] = await host.embedLlmWikiTexts(["Corvanta Workers AI embedding connection test."]);
    if (!isCurrent()) return failure(t("changed"));
    // Null if no vector came back; the message then leaves the dimension out.
    const vectorDimension = vector?.length ?? null;
    host.updateCloudflareConfig({ workersAiLastTestAt: testedAt, workersAiVectorDimension: vectorDimension });
    const message = vectorDimension ? `Workers AI 可用，向量维度 ${vectorDimension}。` : "Workers AI 可用。";
    return { ok: true, model, vectorDimension, message, testedAt };
  } catch (error) {
    // Wipes the result of an earlier test, but not the state of newer settings, which this test
    // never tried.
    if (isCurrent()) host.updateCloudflareConfig(untested);
    const category = classifyKnowledgeBaseFailure(error);
    return failure(category === "configuration" ? t("notConfigured") : t("failed", { category }));
  }
}

/** Ends the knowledge base's cool-down, and removes the provider entry in which earlier releases kept the token. */
export function applyCloudflareWorkersAiEmbeddingRoute(host: CorvantaBackendHost): void {
  host.llmWikiEmbeddingUnavailableUntilMs = 0;
  const settings = host.providerSettings;
  const { modelBindings } = settings;
  const providers = settings.providers.filter(({ id }) => id !== LEGACY_PROVIDER_ID);
  const isBound = modelBindings.embedding.providerId === LEGACY_PROVIDER_ID;
  // With neither a leftover entry nor a binding to it, nothing is written.
  if (!isBound && providers.length === settings.providers.length) return;
  // A binding to the removed provider would point at nothing, so it goes back to unbound.
  const embedding = isBound ? { providerId: null, model: "" } : modelBindings.embedding;
  host.providerSettings = host.providerService.updateSettings({
    ...settings,
    providers,
    modelBindings: { ...modelBindings, embedding },
  });
}
