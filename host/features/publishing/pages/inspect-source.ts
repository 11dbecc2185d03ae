/*
 * Settles which source a publish request means, then tells from the disk what would be published
 * and what stands in the way. The kind of the source picks a branch, which hands a label, an
 * action and an ordered list of conditions to one shared builder; the first condition that doesn't
 * hold becomes the blocking reason. The check before a deployment runs the same inspection and
 * throws that reason, so what a user is shown and what is refused can't drift apart.
 */
import { basename, join } from "node:path";
import { type CloudflarePublishSource, isHtmlArtifactPath } from "../../../../shared/publishing/publish-source.ts";
import type { PagesDeployRequest } from "../../../../shared/publishing/runs.ts";
import { nullableText } from "../account/config-record.ts";
import {
  buildCommandOf,
  isFile,
  isFolder,
  isViteProject,
  looksLikeNextStaticExportProject,
  outputDirectoryOf,
} from "./node-project.ts";

export interface PagesSourceInspection {
  source: Omit<CloudflarePublishSource, "buildCommand" | "outputDirectory"> & {
    /**
     * Null for a page or a built site, which run no build, and for a project in which no build
     * command was found.
     */
    buildCommand: string | null;
    outputDirectory: string | null;
  };
  detectedLabel: string;
  actionLabel: string;
  canDeploy: boolean;
  /**
   * These don't block: `canDeploy` depends on the blocking reason alone.
   */
  warnings: string[];
  blockingReason: string | null;
}

export function normalizePagesSource({ source, sourceHtmlPath }: PagesDeployRequest): CloudflarePublishSource {
  const sourcePath = nullableText(source?.sourcePath);
  // A source without a usable path counts as none, so the page's path gets its turn. The path
  // comes after the spread to replace the raw one.
  if (source && sourcePath) return { ...source, origin: source.origin ?? "manual-picker", sourcePath };
  const page = nullableText(sourceHtmlPath);
  if (page) return { kind: "html-file", origin: "manual-picker", sourcePath: page, displayName: basename(page) };
  throw new Error("Please choose an HTML file, project folder, or built site directory to publish.");
}

/** Only reads. A source of an unknown kind counts as a web project. */
export function inspectCloudflarePagesSource(source: CloudflarePublishSource): PagesSourceInspection {
  const { kind, sourcePath: path } = source;
  if (kind === "html-file") {
    return inspection(source, "HTML page", "Will publish this file as index.html", [
      [isFile(path), "HTML file does not exist."],
      [isHtmlArtifactPath(path), "Please choose a .html or .htm file."],
    ]);
  }
  if (kind === "built-static-directory") {
    return inspection(source, "Built static site", "Will publish this directory to Pages", [
      [isFolder(path), "Built site directory does not exist."],
      [isFile(join(path, "index.html")), "Built site directory must contain index.html."],
    ]);
  }
  // Both are worked out before the conditions are looked at, so also for a folder that doesn't
  // exist.
  const buildCommand = buildCommandOf(path);
  const outputDirectory = outputDirectoryOf(path, source.outputDirectory);
  const action = `Will run ${buildCommand ?? "the build command"} and publish ${basename(outputDirectory)}`;
  return {
    ...inspection(source, projectLabel(path), action, [
      [isFolder(path), "Project folder does not exist."],
      [isFile(join(path, "package.json")), "Project folder must contain package.json."],
      [buildCommand !== null, "package.json must contain a build script."],
    ]),
    source: { ...source, buildCommand, outputDirectory },
    warnings: isFolder(join(path, "node_modules"))
      ? []
      : ["Dependencies are not installed yet; Corvanta will run npm/pnpm/yarn install before build."],
  };
}

export function assertDeployable(source: CloudflarePublishSource): void {
  const { blockingReason } = inspectCloudflarePagesSource(source);
  if (blockingReason) throw new Error(blockingReason);
}

function inspection(
  source: CloudflarePublishSource,
  detectedLabel: string,
  actionLabel: string,
  conditions: [holds: boolean, otherwise: string][],
): PagesSourceInspection {
  // The order of the conditions decides the message: a missing site folder has no index.html
  // either, but is reported as missing.
  const blockingReason = conditions.find(([holds]) => !holds)?.[1] ?? null;
  const view = { ...source, buildCommand: null, outputDirectory: source.outputDirectory ?? null };
  return { source: view, detectedLabel, actionLabel, canDeploy: !blockingReason, warnings: [], blockingReason };
}

function projectLabel(project: string): string {
  // Asked first, so a project that passes both tests is labelled as Next.
  if (looksLikeNextStaticExportProject(project)) return "Next static export project";
  return isViteProject(project) ? "React/Vite project" : "Node project";
}
