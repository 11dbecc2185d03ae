/*
 * Lets a request id stand for one install or removal. The first call publishes its binding under
 * the id, and a later call passes only with the same binding. The work runs again on each call
 * that passes, so replaying an earlier outcome is up to the work.
 */
import type { SkillPackageIdentity } from "../../../shared/skills/skill-package.ts";
import { safeRoot } from "../packages/package-paths.ts";
import { ensureLibraryFolder, libraryPath, publishOnce, readLibraryJson } from "./library-files.ts";
import { withLock } from "./library-lock.ts";
import { assertRequestId } from "./receipts.ts";

export type SkillRequestBinding =
  | { kind: "install"; targetPath: string; identity: SkillPackageIdentity }
  | { kind: "remove"; targetPath: string; digest: string };

/** Binds the request id to this request for ever, and runs the work under the id's lock. */
export async function withSkillRequest<Result>(
  root: string,
  requestId: string,
  binding: SkillRequestBinding,
  work: () => Promise<Result>,
): Promise<Result> {
  assertRequestId(requestId);
  await ensureLibraryFolder(await safeRoot(root), "requests");
  const path = libraryPath(root, "requests", `${requestId}.json`);
  const text = JSON.stringify(binding);
  await publishOnce(path, text);
  // Compared as text, so the same fields in another key order conflict too.
  if ((await readLibraryJson(root, path)) !== text) throw new Error("SKILL_REQUEST_ID_CONFLICT");
  return withLock(root, `.request-${requestId}`, async () => {}, work);
}
