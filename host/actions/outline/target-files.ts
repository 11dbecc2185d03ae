/*
 * Picks the files worth showing for a task. Changed files come first and need no match; sampled
 * files follow, ranked by how many keywords their paths and names contain. The reason given for a
 * sampled file depends on its score and rank.
 */
import type { OutlineTargetFile } from "../../../shared/agent/execution-outline.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { extractKeywords } from "./task-mode.ts";

/** Files that are changed already, then those that best match the words of a text. */
export function deriveTargetFiles({ git, sampleFiles }: WorkspaceContext, text: string): OutlineTargetFile[] {
  const keywords = extractKeywords(text);
  const changed = git.changedFiles
    .slice(0, 4)
    .map((path): OutlineTargetFile => ({ path, reason: "Already changed in the working tree.", category: "changed" }));
  // The sort is stable, so files with equal scores keep their sample order. Category and reason
  // are set before changed files are filtered out, so the primary entry can disappear.
  const sampled = sampleFiles
    .map(({ path }) => ({ path, score: scoreTarget(path, keywords) }))
    .sort((left, right) => right.score - left.score)
    .slice(0, 5)
    .map(({ path, score }, position): OutlineTargetFile => {
      return { path, reason: reasonFor(score, position), category: position === 0 ? "primary" : "related" };
    })
    .filter(({ path }) => !changed.some((file) => file.path === path));
  // With four changed files, two places remain for sampled ones.
  return [...changed, ...sampled].slice(0, 6);
}

/** A keyword in the file's name counts double. */
function scoreTarget(path: string, keywords: string[]): number {
  const hits = (text: string) => keywords.filter((keyword) => text.toLowerCase().includes(keyword)).length;
  return hits(path) + hits(displayNameForPath(path));
}

function reasonFor(score: number, position: number): string {
  if (score > 0) return "Matches keywords from the current task.";
  return position === 0
    ? "Likely entry point or top-level file in the selected workspace."
    : "Nearby workspace file worth inspecting before implementation.";
}
