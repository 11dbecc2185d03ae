import { copyFile, mkdir, readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { outputOf, WRANGLER_DEPLOY_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { assertDeployable } from "./inspect-source.ts";
import type { BuildWatch } from "./last-build.ts";
import { buildCommandOf, isFile, outputDirectoryOf, runNodeProjectBuild } from "./node-project.ts";
import type { FindSiteFile } from "./site-files.ts";

export interface PreparedFolder {
  publicDirectory: string;
  sourceHtmlPath: string | null;
  buildCommand: string | null;
  buildOutputDirectory: string | null;
  buildOutput: string;
}

interface Building extends Pick<BuildWatch, "keepIn" | "noteTraces"> {
  signal?: AbortSignal | undefined;
}

const unbuilt = { sourceHtmlPath: null, buildCommand: null, buildOutputDirectory: null, buildOutput: "" };

export async function prepareCloudflarePagesPublicDirectory(
  source: CloudflarePublishSource,
  deployRoot: string,
  { findFile, ...building }: { findFile: FindSiteFile } & Building,
): Promise<PreparedFolder> {
  assertDeployable(source);
  const { kind, sourcePath } = source;
  if (kind === "built-static-directory")
    return { ...unbuilt, publicDirectory: sourcePath, buildOutputDirectory: sourcePath };
  if (kind !== "html-file") return buildProject(source, building);

  const realPath = findFile(dirname(sourcePath), sourcePath);
  if (!realPath) throw new Error(`This file is protected, or is a link that leads out of its folder: ${sourcePath}`);
  const publicDirectory = join(deployRoot, "public");
  await mkdir(publicDirectory, { recursive: true });
  await copyFile(realPath, join(publicDirectory, "index.html"));
  return { ...unbuilt, publicDirectory, sourceHtmlPath: sourcePath };
}

async function buildProject(source: CloudflarePublishSource, building: Building): Promise<PreparedFolder> {
  const project = source.sourcePath;
  const buildCommand = buildCommandOf(project);
  const lastOutput = outputDirectoryOf(project, source.outputDirectory);
  const build = await runNodeProjectBuild(project, lastOutput, WRANGLER_DEPLOY_TIMEOUT_MS, building);
  // Both streams: a compiler reports on stdout, while any warning fills stderr.
  if (build.code !== 0) throw new Error(`Build failed: \n${outputOf(build).trim() || build.command}`);
  const output = outputDirectoryOf(project, source.outputDirectory);
  if (!isFile(join(output, "index.html"))) {
    const entries = (await readdir(project).catch(() => [])).slice(0, 12).join(", ");
    throw new Error(
      `Build output directory does not contain index.html: ${output}${entries && ` (project entries: ${entries})`}`,
    );
  }
  return {
    ...unbuilt,
    publicDirectory: output,
    buildOutputDirectory: output,
    buildCommand,
    buildOutput: outputOf(build),
  };
}
