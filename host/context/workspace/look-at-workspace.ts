/*
 * Joins the scan of a folder with a look into its package.json for a build script; the two run
 * side by side.
 */
import { join } from "node:path";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { collectWorkspaceContext } from "./workspace-context.ts";

const largestPackageFile = 1024 * 1024;

/** What lies in the folder, and whether its package can be built. */
export async function lookAtWorkspace(host: CorvantaBackendHost, workspacePath: string): Promise<WorkspaceContext> {
  // An empty path must not reach `findBuildScript`: joined with it, "package.json" would be
  // relative to the process's own folder. The scan answers an empty path with an empty context.
  const [context, hasBuildScript] = await Promise.all([
    collectWorkspaceContext(workspacePath),
    workspacePath !== "" && findBuildScript(host, workspacePath),
  ]);
  return { ...context, hasBuildScript };
}

async function findBuildScript(host: CorvantaBackendHost, workspacePath: string): Promise<boolean> {
  const path = join(workspacePath, "package.json");
  const { bytes } = await host.readProjectFile(workspacePath, path, largestPackageFile);
  try {
    // Without bytes an empty text is parsed, which throws and so ends as false, like broken JSON.
    const description: unknown = JSON.parse(bytes?.toString() ?? "");
    return isRecord(description) && isRecord(description.scripts) && isNonBlank(description.scripts.build);
  } catch {
    return false;
  }
}
