// Logs are never read in the page: the file manager shows them.
import type { DramaWorkspace } from "../studio/workspace.ts";
import { t } from "./texts.ts";

/** Rejects with a sentence for the user. */
export async function openAuthoringLog(workspace: DramaWorkspace, projectId: string, taskId: string): Promise<void> {
  const { path } = await workspace.api.getPromptCorvantaDramaAuthoringLog({ projectId, taskId });
  if (!path) throw new Error(t("authoringLog.none"));
  await reveal(workspace, path);
}

/** Rejects with a sentence for the user. */
export async function openGenerationLog(workspace: DramaWorkspace, projectId: string, logId: string): Promise<void> {
  const { path } = await workspace.api.getPromptCorvantaDramaGenerationLog({ projectId, logId });
  if (!path) throw new Error(t("generationLog.none"));
  await reveal(workspace, path);
}

async function reveal({ page }: DramaWorkspace, path: string): Promise<void> {
  if (!(await page.api.revealArtifactForSpectacle(path))) throw new Error(t("log.notShown"));
}
