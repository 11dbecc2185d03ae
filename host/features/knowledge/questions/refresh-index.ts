import { mkdir } from "node:fs/promises";
import type { KnowledgeFailureCategory } from "../../../../shared/knowledge/questions.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { classifyKnowledgeBaseFailure } from "../index/failure-category.ts";

const LONGEST_WAIT_MS = 20_000;

/** Never fails: returns why some chunks have no vector. A refresh that takes too long goes on without its caller. */
export function refreshIndex(host: CorvantaBackendHost): Promise<KnowledgeFailureCategory | null> {
  const { promise: timeIsUp, resolve } = Promise.withResolvers<null>();
  const timer = setTimeout(resolve, LONGEST_WAIT_MS, null);
  const refreshed = host.knowledgeBase
    .reindex()
    .then(({ failureCategory }) => failureCategory ?? null, classifyKnowledgeBaseFailure);
  return Promise.race([refreshed, timeIsUp]).finally(() => clearTimeout(timer));
}

/** The folder is made when it is first needed. Without it, a new user's empty vault would count as unreadable. */
export async function ensureVault(host: CorvantaBackendHost): Promise<void> {
  // Where it can't be made, the search reports that.
  await mkdir(host.knowledgeBaseVaultDir, { recursive: true }).catch(() => {});
}
