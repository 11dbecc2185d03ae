// Whether a file belongs to something that can be published as a site.
import { displayNameForPath } from "../paths.ts";

export interface CloudflarePublishSource {
  /** A page with its site, a project that is built first, or a folder that is built already. */
  kind: "html-file" | "node-project" | "built-static-directory";
  origin: "artifact-card" | "manual-picker";
  /** The page, or the folder. */
  sourcePath: string;
  displayName: string;
  buildCommand?: string;
  outputDirectory?: string;
}

const projectFile = /^(?:package(?:-lock)?\.json|pnpm-lock\.yaml|yarn\.lock|vite\.config\.m?[tj]s)$/i;

export const isHtmlArtifactPath = (path: string): boolean => /\.html?$/i.test(path.trim());

export function cloudflarePublishSourceForArtifact(artifactPath: string): CloudflarePublishSource | null {
  const path = artifactPath.trim();
  const name = displayNameForPath(path);
  if (isHtmlArtifactPath(path)) return cardSource("html-file", path, name);
  const root = projectFile.test(name)
    ? parentDirectoryOf(path)
    : (projectRootBeforeSegment(path, "src") ?? projectRootBeforeSegment(path, "public"));
  return nodeProjectSource(root);
}

function nodeProjectSource(root: string | null): CloudflarePublishSource | null {
  return root ? cardSource("node-project", root, displayNameForPath(root)) : null;
}

function cardSource(
  kind: CloudflarePublishSource["kind"],
  sourcePath: string,
  displayName: string,
): CloudflarePublishSource {
  return { kind, origin: "artifact-card", sourcePath, displayName };
}

export function parentDirectoryOf(path: string): string {
  return path.slice(0, Math.max(0, path.replaceAll("\\", "/").lastIndexOf("/")));
}

function projectRootBeforeSegment(path: string, segment: string): string | null {
  const at = path.search(new RegExp(`[\\\\/]${segment}[\\\\/]`, "i"));
  return at > 0 ? path.slice(0, at) : null;
}
