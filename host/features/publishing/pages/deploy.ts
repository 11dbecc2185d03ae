import { lstat, mkdir, writeFile } from "node:fs/promises";
import { dirname, join, parse } from "node:path";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import type { PagesDeployProgress, PagesDeployRequest, PagesDeployResult } from "../../../../shared/publishing/runs.ts";
import { reachableAddress } from "../settings.ts";
import { findSiteAddress, readUploadCount, showsAuthorizationFailure } from "../wrangler/read-output.ts";
import { type CommandResult, complaintOf, outputOf, WRANGLER_STATUS_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { CloudflareAuthorizationRequiredError, runWranglerCommand } from "../wrangler/run-wrangler.ts";
import type { Wrangler } from "../wrangler/runtime.ts";
import {
  createFreshCloudflarePagesProjectName,
  deploymentRecord,
  formatCloudflarePagesFailure,
} from "./deploy-texts.ts";
import { assertDeployable, normalizePagesSource } from "./inspect-source.ts";
import { prepareCloudflarePagesPublicDirectory } from "./prepare-source.ts";
import { type FindSiteFile, WORKING_FOLDER, withSiteFolder } from "./site-files.ts";

const PROBE_TIMEOUT_MS = 10_000;

export interface DeployHooks {
  onProgress?(progress: PagesDeployProgress): void;
  onDeployOutputLine?(line: string): void;
}

export async function deployCloudflarePagesSite(
  wrangler: Wrangler | null,
  request: PagesDeployRequest & { workspacePath: string | null },
  { findFile, ...hooks }: DeployHooks & { findFile: FindSiteFile },
): Promise<PagesDeployResult> {
  if (!wrangler) throw new Error("Cloudflare 部署运行时未就绪：未找到打包的 wrangler。");
  const source = normalizePagesSource(request);
  assertDeployable(source);
  const projectName = createFreshCloudflarePagesProjectName(
    request.projectName || source.displayName || parse(source.sourcePath).name,
  );
  const cwd = await createWorkingFolder(source, request.workspacePath, projectName);

  hooks.onProgress?.({ stage: "preparing" });
  const { buildOutput, ...prepared } = await prepareCloudflarePagesPublicDirectory(source, cwd, {
    findFile,
    signal: wrangler.signal,
  });
  const { steps, withheld } = await withSiteFolder(prepared.publicDirectory, findFile, async (site, withheld) => ({
    steps: await uploadSite(wrangler, { site, projectName, cwd }, hooks),
    withheld,
  }));

  hooks.onProgress?.({ stage: "locating" });
  const output = [buildOutput, ...Object.values(steps).flatMap(({ stdout, stderr }) => [stdout, stderr])]
    .filter(Boolean)
    .join("\n");
  const url = reachableAddress(wrangler.settings, findSiteAddress(output, projectName));
  const result = {
    projectName,
    sourceKind: source.kind,
    sourcePath: source.sourcePath,
    sourceOrigin: source.origin,
    ...prepared,
    withheld,
    deploymentRecordPath: join(cwd, "DEPLOYMENT.md"),
    url,
    smokeStatus: await probe(url),
    stdout: steps.deploy.stdout,
    stderr: steps.deploy.stderr,
  };
  await writeFile(result.deploymentRecordPath, deploymentRecord(result, output));
  return result;
}

async function createWorkingFolder(
  { kind, sourcePath }: CloudflarePublishSource,
  workspacePath: string | null,
  projectName: string,
): Promise<string> {
  const root = join(workspacePath?.trim() || (kind === "html-file" ? dirname(sourcePath) : sourcePath), WORKING_FOLDER);
  // A project could lead the record and the copied page anywhere with a link of this name.
  if ((await lstat(root).catch(() => null))?.isSymbolicLink()) throw new Error(`The working folder is a link: ${root}`);
  await mkdir(join(root, projectName), { recursive: true });
  return join(root, projectName);
}

async function uploadSite(
  wrangler: Wrangler,
  { site, projectName, cwd }: { site: string; projectName: string; cwd: string },
  { onProgress, onDeployOutputLine }: DeployHooks,
): Promise<Record<"auth" | "create" | "deploy", CommandResult>> {
  onProgress?.({ stage: "uploading" });
  const auth = await runWranglerCommand(wrangler, ["whoami"], { cwd, timeoutMs: WRANGLER_STATUS_TIMEOUT_MS });
  if (showsAuthorizationFailure(outputOf(auth))) throw new CloudflareAuthorizationRequiredError();
  if (auth.code !== 0) throw new Error(formatCloudflarePagesFailure("auth", complaintOf(auth)));

  // Without "--force", wrangler makes a Worker in place of the project when it finds an agent's variables around it.
  const creation = ["pages", "project", "create", projectName, "--production-branch", "main", "--force"];
  const create = await runWranglerCommand(wrangler, creation, { cwd });
  if (create.code !== 0 && !/already exists|project.*exists|A project with.*already/i.test(outputOf(create))) {
    throw new Error(formatCloudflarePagesFailure("create", complaintOf(create)));
  }

  const deploy = await runWranglerCommand(wrangler, ["pages", "deploy", site, "--project-name", projectName], {
    cwd,
    onStdoutLine(line) {
      const count = readUploadCount(line);
      if (count) onProgress?.({ stage: "uploading", count });
      onDeployOutputLine?.(line);
    },
  });
  if (deploy.code !== 0) throw new Error(formatCloudflarePagesFailure("deploy", complaintOf(deploy)));
  return { auth, create, deploy };
}

/** Never a failure: a new site takes some seconds to appear. */
async function probe(address: string): Promise<string> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) });
    await response.body?.cancel();
    return `HTTP ${response.status}`;
  } catch {
    return "unreachable";
  }
}
