import type { ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import { pathRulesOf } from "../../core/path-identity.ts";
import { hostPlatform } from "../../core/platform.ts";

/** What the turn grants, together with the paths that Security Center vouches for in this one call. */
export interface FilePolicyContext extends ToolPolicyContext {
  fileAccessPaths?: string[];
}

/** The absolute path that a tool argument names; null for a relative one without a workspace. */
export function resolveToolPath(
  path: string,
  workspacePath: string | null | undefined,
  platform: NodeJS.Platform = hostPlatform(),
): string | null {
  const { isAbsolute, resolve } = pathRulesOf(platform);
  if (isAbsolute(path)) return resolve(path);
  return workspacePath ? resolve(workspacePath, path) : null;
}
