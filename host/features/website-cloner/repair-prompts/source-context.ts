import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { textStart } from "../../../core/cut-text.ts";
import { distinctBy } from "../../../providers/web/distinct.ts";
import { DATA_MODULE, PAGE, projectPathKey, TYPES_MODULE } from "../project/path-key.ts";
import { projectText, type RepairedProject, withSlashes } from "./repaired-project.ts";

const mostCharacters = 120_000;

/** The source of the given and the shared files, with what the repair has already returned in place of what is on disk. */
export function websiteClonerBuildRepairSourceContext(
  project: RepairedProject,
  targetFiles: readonly string[],
  collectedByKey: ReadonlyMap<string, GeneratedFile>,
): string {
  const blocks: string[] = [];
  let budget = mostCharacters;
  for (const path of distinctBy([...targetFiles, TYPES_MODULE, DATA_MODULE, PAGE], projectPathKey)) {
    const content = collectedByKey.get(projectPathKey(path))?.content ?? projectText(project, path);
    if (content === undefined || budget <= 0) continue;
    blocks.push(`<<<FILE ${withSlashes(path)}>>>\n${textStart(content, budget)}\n<<<END FILE>>>`);
    budget -= content.length;
  }
  return blocks.join("\n\n");
}
