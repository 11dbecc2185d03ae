/*
 * Publishes Cloudflare Pages sites for a host and answers the questions around that: which files
 * would go out, where a source was published before, and which folder the user picks. A deploy
 * runs inside `whilePublishing`, which supplies the abort signal; it reads the Wrangler status
 * first and publishes only afterwards. What it learns about the authorization goes into the host's
 * Cloudflare config, which later steps read. Preview and deploy look files up through the same
 * finder.
 */
import {
  type CloudflarePublishSource,
  cloudflarePublishSourceForArtifact,
  isHtmlArtifactPath,
} from "../../../../shared/publishing/publish-source.ts";
import {
  authorizationRequirement,
  otherAccount,
  type PagesDeployAnswer,
  type PagesDeployRequest,
  type SourcePreview,
} from "../../../../shared/publishing/runs.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { askAboutKeys } from "../ask-about-keys.ts";
import { pickerTexts } from "../picker-texts.ts";
import { inTurnOfProject, whilePublishing } from "../runs.ts";
import { siteOfFolder, siteOfPage } from "../site/page-site.ts";
import { readWranglerStatus, unauthorized } from "../wrangler/read-status.ts";
import { CloudflareAuthorizationRequiredError } from "../wrangler/run-wrangler.ts";
import { type DeployHooks, deployCloudflarePagesSite, recordsFolderOf } from "./deploy.ts";
import { earlierAddressOf } from "./earlier-address.ts";
import { outputDirectoryOf } from "./node-project.ts";
import { checkFiles, type FindSiteFile } from "./site-files.ts";

/**
 * An undefined real path makes `checkFiles` hold the file back.
 */
const siteFileFinder =
  (host: CorvantaBackendHost): FindSiteFile =>
  (folder, path) =>
    host.findProjectFile(folder, path, Infinity).realPath;

/** A missing authorization is an answer, not a failure: the page offers to authorize. */
export function deployCloudflarePages(
  host: CorvantaBackendHost,
  request: PagesDeployRequest,
  hooks: DeployHooks = {},
): Promise<PagesDeployAnswer> {
  // Read once, before the run begins, so both attempts of a deploy use the same workspace even if
  // the active project changes meanwhile.
  const workspacePath = host.activeProject.path || null;
  async function deploy(signal: AbortSignal): Promise<PagesDeployAnswer> {
    const wrangler = await host.resolveWranglerRuntimeForUse(signal);
    const status = await readWranglerStatus(wrangler);
    // The status read takes no signal, so a stop during it takes effect here, before the config is
    // touched.
    signal.throwIfAborted();
    if (host.updateCloudflareConfig(status).authStatus === "unauthorized") return authorizationRequirement;
    if (request.unfinishedId && host.isOfOtherAccount(request.unfinishedId, wrangler)) return otherAccount;
    try {
      const result = await deployCloudflarePagesSite(
        wrangler,
        { ...request, workspacePath },
        {
          ...hooks,
          language: host.preferences.language,
          findFile: siteFileFinder(host),
          siteOfPage: (page) => siteOfPage(host, page),
          mayPublish: (doubtful) => askAboutKeys(host, doubtful, signal),
          noteDeploy: host.noteDeploy,
          inTurnOfProject: (project, work) => inTurnOfProject(host, project, signal, work),
        },
      );
      // A finished deploy proves the authorization, whatever the status read before it said.
      host.updateCloudflareConfig({ authStatus: "authorized", lastCheckedAt: new Date().toISOString() });
      return result;
    } catch (error) {
      // Only this error becomes an answer. Any other, a stop included, rejects the whole run.
      if (!(error instanceof CloudflareAuthorizationRequiredError)) throw error;
      host.updateCloudflareConfig({ ...unauthorized, lastCheckedAt: new Date().toISOString() });
      return authorizationRequirement;
    }
  }
  return whilePublishing(host, "deploy", async (signal) => {
    const answer = await deploy(signal);
    // Compared by identity, so `deploy` must return the shared `authorizationRequirement` object
    // itself. For any other answer no connector is looked up.
    const connector = answer === authorizationRequirement && (await host.findCloudflareConnector());
    if (!connector) return answer;
    // The connector renews what was refused, or forgets it: otherwise the page would find nothing to authorize.
    const { authStatus } = host.applyCloudflareConnectorSnapshot(await connector.check());
    // There is one retry at most: the second answer is returned as it is, even if it asks for
    // authorization again.
    return authStatus === "authorized" ? deploy(signal) : answer;
  });
}

export async function previewCloudflarePagesSource(
  host: CorvantaBackendHost,
  { kind, sourcePath }: CloudflarePublishSource,
): Promise<SourcePreview> {
  const isPage = kind === "html-file";
  const unbuilt = isPage && host.unbuiltProjectOf(sourcePath)?.path;
  if (unbuilt) return { files: [], lastUrl: null, unbuilt };
  // A Node project has no site before its build, so its file list stays empty, but its last
  // address is still looked up.
  const site =
    kind === "node-project" ? null : await (isPage ? siteOfPage(host, sourcePath) : siteOfFolder(sourcePath));
  const files = site ? await checkFiles(site, siteFileFinder(host)) : [];
  return {
    files: files.filter(({ realPath }) => realPath).map(({ path }) => path),
    lastUrl: await lastAddressOf(host, { kind, sourcePath }),
  };
}

/** For each file of a card, where what its card publishes was published the last time. */
export function findPublishedAddresses(host: CorvantaBackendHost, paths: string[]): Promise<(string | null)[]> {
  const sources = paths.map((path) =>
    cloudflarePublishSourceForArtifact(isHtmlArtifactPath(path) ? host.shownPageOf(path) : path),
  );
  // The results keep the order of `paths`, and a path without a source keeps its place with a
  // null.
  return Promise.all(sources.map((source) => source && lastAddressOf(host, source)));
}

function lastAddressOf(
  host: CorvantaBackendHost,
  source: Pick<CloudflarePublishSource, "kind" | "sourcePath">,
): Promise<string | null> {
  const { kind, sourcePath } = source;
  // No folder name is passed on here, so a project's default counts: a Vite project in
  // `/work/shop` without a Next static export is looked up under `/work/shop/dist`.
  const publicDirectory =
    kind === "node-project" ? outputDirectoryOf(sourcePath) : (host.builtSiteOf(sourcePath) ?? sourcePath);
  return earlierAddressOf({ sourcePath, publicDirectory }, recordsFolderOf(source, host.activeProject.path || null));
}

export function pickCloudflarePagesProjectFolder(host: CorvantaBackendHost): Promise<string | null> {
  return desktopOf(host).chooseFolder(pickerTexts.project[host.preferences.language]);
}

export function pickCloudflarePagesBuiltDirectory(host: CorvantaBackendHost): Promise<string | null> {
  return desktopOf(host).chooseFolder(pickerTexts.builtSite[host.preferences.language]);
}
