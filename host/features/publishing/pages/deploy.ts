import { lstat, mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join, parse } from "node:path";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import {
  type PagesDeployProgress,
  type PagesDeployRequest,
  type PagesDeployResult,
  RUN_STOPPED,
} from "../../../../shared/publishing/runs.ts";
import { projectOfPage } from "../html-studio/built-project.ts";
import { reachableAddress } from "../settings.ts";
import { WORKING_FOLDER } from "../site/own-folders.ts";
import type { Site } from "../site/page-site.ts";
import type { NotedDeploy } from "../unfinished/operations.ts";
import { findSiteAddress, readUploadCount, showsAuthorizationFailure } from "../wrangler/read-output.ts";
import { type CommandResult, complaintOf, outputOf, WRANGLER_STATUS_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { CloudflareAuthorizationRequiredError, runWranglerCommand } from "../wrangler/run-wrangler.ts";
import type { Wrangler } from "../wrangler/runtime.ts";
import {
  createFreshCloudflarePagesProjectName,
  DEPLOYMENT_RECORD,
  deploymentRecord,
  formatCloudflarePagesFailure,
} from "./deploy-texts.ts";
import { earlierAddressOf } from "./earlier-address.ts";
import { assertDeployable, normalizePagesSource } from "./inspect-source.ts";
import { prepareCloudflarePagesPublicDirectory } from "./prepare-source.ts";
import { copySite, type FindSiteFile, pageAddress } from "./site-files.ts";

const PROBE_TIMEOUT_MS = 10_000;
const ANSWERS = "HTTP 200";

export interface DeployHooks {
  onProgress?(progress: PagesDeployProgress): void;
  onDeployOutputLine?(line: string): void;
}

interface HostServices {
  /** Of the failures. */
  language: Language;
  findFile: FindSiteFile;
  siteOfPage(page: string): Promise<Site>;
  /** Asks about files that may hold a key. */
  mayPublish(doubtful: string[]): Promise<boolean>;
  noteDeploy(source: CloudflarePublishSource, freshName: string, unfinishedId?: string): NotedDeploy;
  inTurnOfProject<Result>(project: string, work: () => Promise<Result>): Promise<Result>;
}

export function requireWrangler(wrangler: Wrangler | null, language: Language): Wrangler {
  if (!wrangler) throw new Error(formatCloudflarePagesFailure("no-wrangler", language));
  return wrangler;
}

export async function deployCloudflarePagesSite(
  wranglerIfReady: Wrangler | null,
  request: PagesDeployRequest & { workspacePath: string | null },
  { noteDeploy, inTurnOfProject, ...hooks }: DeployHooks & HostServices,
): Promise<PagesDeployResult> {
  const wrangler = requireWrangler(wranglerIfReady, hooks.language);
  const source = normalizePagesSource(request);
  assertDeployable(source);
  const note = noteDeploy(
    source,
    createFreshCloudflarePagesProjectName(request.projectName || source.displayName || parse(source.sourcePath).name),
    request.unfinishedId,
  );
  try {
    const result = await inTurnOfProject(projectOf(source), () =>
      deployNoted(wrangler, source, request.workspacePath, note, hooks),
    );
    note.end();
    return result;
  } catch (error) {
    note.leave();
    throw error;
  }
}

/** A page or a folder may have been built in a project, which may be building it anew. */
function projectOf({ kind, sourcePath }: CloudflarePublishSource): string {
  if (kind === "node-project") return sourcePath;
  const page = kind === "html-file" ? sourcePath : join(sourcePath, "index.html");
  return projectOfPage(page)?.path ?? sourcePath;
}

async function deployNoted(
  wrangler: Wrangler,
  source: CloudflarePublishSource,
  workspacePath: string | null,
  note: NotedDeploy,
  { findFile, siteOfPage, mayPublish, ...hooks }: DeployHooks & Omit<HostServices, "noteDeploy" | "inTurnOfProject">,
): Promise<PagesDeployResult> {
  const { projectName } = note;
  const cwd = await createWorkingFolder(source, workspacePath, projectName);
  note.add({ workingFolder: cwd });

  hooks.onProgress?.({ stage: "preparing" });
  const { buildOutput, site, ...prepared } = await prepareCloudflarePagesPublicDirectory(source, cwd, {
    siteOfPage,
    signal: wrangler.signal,
    keepIn: note.folder,
    noteTraces: note.add,
  });
  // Wrangler obeys the settings that it finds above its folder, and a project's could bind the user's data to the site.
  const apart = join(note.folder, `site-${projectName}`);
  note.add({ siteCopy: apart });
  await mkdir(apart, { recursive: true });
  const folder = site.isWholeFolder ? join(apart, "site") : prepared.publicDirectory;
  async function publish() {
    const { withheld, doubtful } = await copySite(site, findFile, folder);
    if (doubtful.length > 0 && !(await mayPublish(doubtful))) throw new Error(RUN_STOPPED);
    return { steps: await uploadSite(wrangler, { folder, note, cwd: apart }, hooks), withheld };
  }
  const { steps, withheld } = await publish().finally(() => rm(apart, { recursive: true, force: true }));

  hooks.onProgress?.({ stage: "locating" });
  const output = [buildOutput, ...Object.values(steps).flatMap(({ stdout, stderr }) => [stdout, stderr])]
    .filter(Boolean)
    .join("\n");
  const url = pageAddress(site, reachableAddress(wrangler.settings, findSiteAddress(output, projectName)));
  const earlierUrl = await earlierAddressOf({ ...source, ...prepared }, dirname(cwd), projectName);
  const result = {
    projectName,
    sourceKind: source.kind,
    sourcePath: source.sourcePath,
    sourceOrigin: source.origin,
    ...prepared,
    withheld,
    deploymentRecordPath: join(cwd, DEPLOYMENT_RECORD),
    url,
    earlierUrl: earlierUrl && (await probe(earlierUrl)) === ANSWERS ? earlierUrl : null,
    smokeStatus: await probe(url),
    stdout: steps.deploy.stdout,
    stderr: steps.deploy.stderr,
  };
  await writeFile(result.deploymentRecordPath, deploymentRecord(result, output));
  return result;
}

/** In it, each deploy has a folder with its record. */
export const recordsFolderOf = (
  { kind, sourcePath }: Pick<CloudflarePublishSource, "kind" | "sourcePath">,
  workspacePath: string | null,
): string => join(workspacePath?.trim() || (kind === "html-file" ? dirname(sourcePath) : sourcePath), WORKING_FOLDER);

async function createWorkingFolder(
  source: CloudflarePublishSource,
  workspacePath: string | null,
  projectName: string,
): Promise<string> {
  const root = recordsFolderOf(source, workspacePath);
  // A project could lead the record and the copied page anywhere with a link of this name.
  if ((await lstat(root).catch(() => null))?.isSymbolicLink()) throw new Error(`The working folder is a link: ${root}`);
  await mkdir(join(root, projectName), { recursive: true });
  return join(root, projectName);
}

async function uploadSite(
  wrangler: Wrangler,
  { folder, note, cwd }: { folder: string; note: NotedDeploy; cwd: string },
  { onProgress, onDeployOutputLine, language }: DeployHooks & Pick<HostServices, "language">,
): Promise<Record<"auth" | "create" | "deploy", CommandResult>> {
  const { projectName } = note;
  onProgress?.({ stage: "uploading" });
  const auth = await runWranglerCommand(wrangler, ["whoami"], { cwd, timeoutMs: WRANGLER_STATUS_TIMEOUT_MS });
  if (showsAuthorizationFailure(outputOf(auth))) throw new CloudflareAuthorizationRequiredError();
  if (auth.code !== 0) throw new Error(formatCloudflarePagesFailure("auth", language, complaintOf(auth)));

  // Without "--force", wrangler makes a Worker in place of the project when it finds an agent's variables around it.
  const creation = ["pages", "project", "create", projectName, "--production-branch", "main", "--force"];
  const wasPublic = note.mayBePublic;
  note.add({ mayBePublic: true });
  const create = await runWranglerCommand(wrangler, creation, { cwd });
  if (create.code !== 0 && !/already exists|project.*exists|A project with.*already/i.test(outputOf(create))) {
    note.add({ mayBePublic: wasPublic || create.code === null });
    throw new Error(formatCloudflarePagesFailure("create", language, complaintOf(create)));
  }

  // Bundling would take in whatever file on this machine the site's worker imports.
  const upload = ["pages", "deploy", folder, "--project-name", projectName, "--no-bundle"];
  const deploy = await runWranglerCommand(wrangler, upload, {
    cwd,
    onStdoutLine(line) {
      const count = readUploadCount(line);
      if (count) onProgress?.({ stage: "uploading", count });
      onDeployOutputLine?.(line);
    },
  });
  if (deploy.code !== 0) throw new Error(formatCloudflarePagesFailure("deploy", language, complaintOf(deploy)));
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
