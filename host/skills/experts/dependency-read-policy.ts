// An expert's turn may read the files of its verified packages, although they lie outside the workspace.
import type { ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import { resolveToolPath } from "../../agent/policy/policy-context.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isSamePath } from "../packages/package-paths.ts";
import { packageFolderOf } from "../registry/skill-entries.ts";
import { loadedSkill, ownedExpertDependency } from "./dependency-facts.ts";

/** Ties a policy to the expert's turn and the operation that built it; does nothing for any other turn. */
export function registerExpertPolicyContext(
  host: CorvantaBackendHost,
  policy: ToolPolicyContext,
  sessionId: string,
  turnMessageId: string | null,
): void {
  const entry = ownedExpertDependency(host, sessionId, turnMessageId);
  if (entry) host.expertDependencyTurnByPolicyContext.set(policy, entry);
}

/** The policy for one `read_file` call: with the path as an attachment if it is such a file, else unchanged. */
export async function expertDependencyReadPolicy(
  host: CorvantaBackendHost,
  policy: ToolPolicyContext,
  sessionId: string,
  requestedPath: string,
): Promise<ToolPolicyContext> {
  const builtBy = host.expertDependencyTurnByPolicyContext.get(policy);
  const path = builtBy && resolveToolPath(requestedPath, policy.workspacePath);
  if (!path) return policy;
  const ownedPackages = () => {
    const entry = ownedExpertDependency(host, sessionId, host.runtimeTurnMessageIdForSession(sessionId));
    const isOwn = entry?.turnMessageId === builtBy.turnMessageId && entry.operationId === builtBy.operationId;
    return isOwn ? entry.packages : null;
  };

  const listing = ownedPackages()?.find(({ files }) => files.some((file) => isSamePath(file, path)));
  const skill = listing && (await loadedSkill(host, listing.identity));
  // The operation may have changed during the inspection.
  if (!skill || !ownedPackages() || !isSamePath(packageFolderOf(skill) ?? "", listing.root)) return policy;
  return { ...policy, attachmentPaths: [...policy.attachmentPaths, path] };
}
