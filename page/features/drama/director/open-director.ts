/*
 * Connects the director desk with a project's workspace: it names the shot, saves through the
 * host's calls and passes each answer to `accept`. The workspace keeps the function that removes
 * the open desk, so there is one at a time.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { showProject } from "../results/show-project.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { accept, type DramaWorkspace } from "../studio/workspace.ts";
import { openDramaDirector } from "./director-desk.ts";
import { t } from "./texts.ts";

/** Opens the director desk for one shot. What it saves reaches the studio at once. */
export function openDirector(
  workspace: DramaWorkspace,
  { id: projectId, episodes }: DramaProjectDocument,
  shotId: string,
  episodeId: string,
): void {
  const { api, panel } = workspace;
  // Counts within the episode: the second shot has position 1 and is shown as "02".
  const position = episodes.find(({ id }) => id === episodeId)?.shotIds.indexOf(shotId) ?? -1;
  // Must come before the new desk opens, which would otherwise find the studio already inert and
  // leave it so at the end.
  workspace.directorDispose?.();
  workspace.directorDispose = openDramaDirector({
    container: panel,
    projectId,
    shotId,
    shotLabel: t("shot", { number: String(position + 1).padStart(2, "0") }),
    ensure: api.ensurePromptCorvantaDramaDirector,
    async save(document) {
      accept(workspace, await api.savePromptCorvantaDramaDirection({ projectId, shotId, document }));
    },
    async capture(dataUrl) {
      accept(workspace, await api.savePromptCorvantaDramaFrame({ projectId, shotId, dataUrl }));
    },
    onClose() {
      workspace.directorDispose = undefined;
      // Looked up at closing, as the project may have gone from the list since the desk was
      // opened.
      const project = workspace.projects.find(({ id }) => id === projectId);
      if (project) showProject(workspace, project);
      scheduleRefresh(workspace);
    },
  });
  scheduleRefresh(workspace);
}
