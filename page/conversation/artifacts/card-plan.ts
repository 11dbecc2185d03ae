// Which of a turn's files share a project's card, which get one of their own, and which wait behind "more".

import { displayNameForPath } from "../../../shared/paths.ts";
import { cloudflarePublishSourceForArtifact } from "../../../shared/publishing/publish-source.ts";

const LEAST_PROJECT_FILES = 3;
const FULL_CARDS = 4;
const VISIBLE_CARDS = 8;

export interface ProjectGroup<File> {
  rootPath: string;
  displayName: string;
  /** The first file that showed the folder to be a project. */
  publishPath: string;
  files: File[];
}

export interface ArtifactCardDisplayPlan<File> {
  projectGroups: ProjectGroup<File>[];
  files: (File & { compact: boolean })[];
  hiddenFiles: (File & { compact: boolean })[];
}

export function artifactCardDisplayPlan<File extends { path: string }>(
  files: readonly File[],
): ArtifactCardDisplayPlan<File> {
  const projects = new Map<string, ProjectGroup<File>>();
  for (const { path } of files) {
    const source = cloudflarePublishSourceForArtifact(path);
    if (source?.kind !== "node-project" || projects.has(source.sourcePath)) continue;
    const { sourcePath: rootPath, displayName } = source;
    const members = files.filter((file) => pathBelow(rootPath, file.path) !== undefined);
    projects.set(rootPath, { rootPath, displayName, publishPath: path, files: members });
  }
  const projectGroups = [...projects.values()].filter((group) => group.files.length >= LEAST_PROJECT_FILES);
  const grouped = new Set(projectGroups.flatMap((group) => group.files));
  const rank = ({ path }: File) => (cloudflarePublishSourceForArtifact(path) ? 0 : 1);
  const single = files
    .filter((file) => !grouped.has(file))
    .sort((left, right) => rank(left) - rank(right))
    .map((file, index) => ({ ...file, compact: index >= FULL_CARDS }));
  return { projectGroups, files: single.slice(0, VISIBLE_CARDS), hiddenFiles: single.slice(VISIBLE_CARDS) };
}

/** The file's name where it isn't under the root. */
export const relativeArtifactPath = (rootPath: string, path: string): string =>
  pathBelow(rootPath, path) || displayNameForPath(path);

/** Empty for the root itself, undefined outside it. */
export function pathBelow(rootPath: string, path: string): string | undefined {
  const root = `${rootPath.replaceAll("\\", "/").replace(/\/+$/, "")}/`;
  const unified = path.replaceAll("\\", "/");
  return `${unified}/`.toLowerCase().startsWith(root.toLowerCase()) ? unified.slice(root.length) : undefined;
}
