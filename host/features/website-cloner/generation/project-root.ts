import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { pathOfFile } from "../project/path-key.ts";

const gameAnchors = ["package.json", "vite.config.js", "vite.config.ts", "game-gdd.md", "blueprint.json"];

const shortest = (paths: readonly string[]) => paths.toSorted((left, right) => left.length - right.length)[0] ?? null;

/**
 * The root of a game: the nearest folder with an anchor. The files' own anchors count, or a new game inside a web
 * project would be taken for that project.
 */
export function projectDirectoryFromWritePlan(files: readonly GeneratedFile[]): string | null {
  const start = shortest(files.map((file) => file.destinationDirectory).filter(Boolean));
  if (!start) return null;
  const planned = new Set(files.map(pathOfFile));
  const hasAnchor = (directory: string) =>
    gameAnchors.map((name) => join(directory, name)).some((path) => planned.has(path) || existsSync(path));
  const candidates = [start];
  while (candidates.length < 4) candidates.push(dirname(candidates.at(-1)!));
  return candidates.find(hasAnchor) ?? start;
}

export function nodeProjectDirectoryFromWritePlan(files: readonly GeneratedFile[]): string | null {
  const roots = files.flatMap(({ destinationDirectory, filename }) => {
    if (/^(?:package\.json|tsconfig\.json|index\.html|\w+\.config\.\w+)$/.test(filename)) return destinationDirectory;
    const isSource = /\.(?:[jt]sx?|css)$/.test(filename);
    return (isSource && /^(.+)[\\/]src(?:[\\/]|$)/.exec(destinationDirectory)?.[1]) || [];
  });
  return shortest(roots);
}
