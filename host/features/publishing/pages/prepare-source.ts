/*
 * Turns a publish source into a site that is ready to deploy, together with the folder its files
 * belong to. A built folder is taken as it stands, a page is resolved through the caller's
 * `siteOfPage`, and a project is built first and then read from its output folder.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { type Site, siteOfFolder } from "../site/page-site.ts";
import { outputOf, WRANGLER_DEPLOY_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { assertDeployable } from "./inspect-source.ts";
import type { BuildWatch } from "./last-build.ts";
import { buildCommandOf, isFile, outputDirectoryOf, runNodeProjectBuild } from "./node-project.ts";

export interface PreparedSite {
  site: Site;
  /** Where the published files can be found later. */
  publicDirectory: string;
  sourceHtmlPath: string | null;
  buildCommand: string | null;
  buildOutputDirectory: string | null;
  buildOutput: string;
}

interface Building extends Pick<BuildWatch, "keepIn" | "noteTraces"> {
  signal?: AbortSignal | undefined;
}

/**
 * Spread first in each result, so that the fields named after it win.
 */
const unbuilt = { sourceHtmlPath: null, buildCommand: null, buildOutputDirectory: null, buildOutput: "" };

export async function prepareCloudflarePagesPublicDirectory(
  source: CloudflarePublishSource,
  deployRoot: string,
  { siteOfPage, ...building }: { siteOfPage(page: string): Promise<Site> } & Building,
): Promise<PreparedSite> {
  assertDeployable(source);
  const { kind, sourcePath } = source;
  if (kind === "built-static-directory")
    return {
      ...unbuilt,
      site: await siteOfFolder(sourcePath),
      publicDirectory: sourcePath,
      buildOutputDirectory: sourcePath,
    };
  if (kind !== "html-file") return buildProject(source, building);

  const site = await siteOfPage(sourcePath);
  // This only names the folder and creates nothing: with a `deployRoot` of `/tmp/d`, a page that
  // doesn't take its whole folder gets `/tmp/d/public`.
  const publicDirectory = site.isWholeFolder ? site.folder : join(deployRoot, "public");
  return { ...unbuilt, site, publicDirectory, sourceHtmlPath: sourcePath };
}

async function buildProject(source: CloudflarePublishSource, building: Building): Promise<PreparedSite> {
  const project = source.sourcePath;
  const buildCommand = buildCommandOf(project);
  const lastOutput = outputDirectoryOf(project, source.outputDirectory);
  const build = await runNodeProjectBuild(project, lastOutput, WRANGLER_DEPLOY_TIMEOUT_MS, building);
  // Both streams: a compiler reports on stdout, while any warning fills stderr.
  if (build.code !== 0) throw new Error(`Build failed: \n${outputOf(build).trim() || build.command}`);
  // Asked again, as the build may have changed the answer: a plain project with no output folder
  // gives `dist` before, but `build` once its script has created that one.
  const output = outputDirectoryOf(project, source.outputDirectory);
  // An exit code of 0 doesn't show that the build wrote a site into this folder.
  if (!isFile(join(output, "index.html"))) {
    // The names only help to explain the error, so a failed listing counts as empty and drops the
    // bracketed part.
    const entries = (await readdir(project).catch(() => [])).slice(0, 12).join(", ");
    throw new Error(
      `Build output directory does not contain index.html: ${output}${entries && ` (project entries: ${entries})`}`,
    );
  }
  return {
    ...unbuilt,
    site: await siteOfFolder(output),
    publicDirectory: output,
    buildOutputDirectory: output,
    buildCommand,
    buildOutput: outputOf(build),
  };
}
