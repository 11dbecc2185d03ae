import { type CloudflareConfig, DEFAULT_EMBEDDING_MODEL } from "../../../../shared/publishing/cloudflare.ts";
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { type Field, failure, notice, type Workbench } from "./workbench.ts";

const CLOUDFLARE_ONBOARDING_KEY = "corvanta.cloudflare.onboarded";

export function fieldValue({ typed, config }: Workbench, field: Field): string {
  const stored: Partial<Record<Field, string | null | undefined>> = {
    bucket: config?.r2BucketName,
    accountId: config?.workersAccountId ?? config?.accountId,
    model: config?.workersAiEmbeddingModel ?? DEFAULT_EMBEDDING_MODEL,
  };
  return typed[field] ?? stored[field] ?? "";
}

/** The guided steps vanish with the configuration after the one that completes them, so nothing moves under the user. */
export function takeConfig(bench: Workbench, config: CloudflareConfig): void {
  if (bench.config?.accountId !== config.accountId) forgetBuckets(bench);
  const showsGuide = readStoredValue(CLOUDFLARE_ONBOARDING_KEY) !== "true";
  bench.change({ config, showsGuide, hasConnector: bench.hasConnector || config.workersAiOAuthStatus !== undefined });
  if (bench.isAuthorized && bench.source) writeStoredValue(CLOUDFLARE_ONBOARDING_KEY, "true");
}

/** Another account may have a private bucket of the same name. What the user has refused stays refused. */
function forgetBuckets(bench: Workbench): void {
  bench.buckets = null;
  for (const [name, isPublic] of bench.publicBuckets) if (isPublic) bench.publicBuckets.delete(name);
}

export function showGuide(bench: Workbench): void {
  writeStoredValue(CLOUDFLARE_ONBOARDING_KEY, "");
  bench.change({ showsGuide: true });
}

export async function readConfig(bench: Workbench): Promise<void> {
  try {
    takeConfig(bench, await bench.page.api.cfGetConfig());
  } catch (error) {
    bench.say("authorization", failure("readFailed", error));
  }
}

export async function saveFields(bench: Workbench): Promise<void> {
  const sent = { ...bench.typed };
  const value = (field: Field) => fieldValue(bench, field).trim() || null;
  // A save replaces all three names, and the fields fall back on the configuration: it must have been read.
  bench.config ??= await bench.page.api.cfGetConfig();
  const config = await bench.page.api.cfSaveConfig({
    d1DatabaseName: bench.config.d1DatabaseName,
    projectName: bench.config.projectName,
    r2BucketName: value("bucket"),
    workersAccountId: value("accountId"),
    workersAiEmbeddingModel: value("model"),
    ...(value("token") && { workersAiApiToken: value("token") }),
  });
  for (const field of ["bucket", "accountId", "model", "token"] as const) {
    if (bench.typed[field] === sent[field]) delete bench.typed[field];
  }
  takeConfig(bench, config);
}

export function runSaveConfig(bench: Workbench): Promise<void> {
  return bench.run("save", "footer", "saveFailed", () => saveFields(bench).then(() => notice("saved", "info")));
}

export async function readUnfinished(bench: Workbench): Promise<void> {
  const runs = await bench.page.api.cfListUnfinished();
  // The window has told of a page's build when it opened.
  bench.change({ unfinished: runs.filter(({ kind }) => kind !== "page") });
}
