/*
 * Opens the studio: reads projects and assets from the host into `workspace`, settles which
 * project is selected, and draws. It draws even if reading fails, but polling and the loading of
 * `videoBilling` start only after a success.
 */
import type { PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import { ownVideoModel } from "../own-model.ts";
import { keptStory } from "../professional/unsaved-work.ts";
import { hasContent } from "../quick/draft.ts";
import { isStudioCovered } from "./layers.ts";
import { scheduleRefresh } from "./project-poll.ts";
import { selectProject } from "./projects.ts";
import { status } from "./status.ts";
import type { DramaWorkspace } from "./workspace.ts";

/** Reads all that the studio shows, and shows it. What can't be read stays as it was. */
export async function openPromptCorvantaDramaProject(workspace: DramaWorkspace): Promise<void> {
  workspace.isOpen = true;
  // Comes before drawing and polling, because a hidden panel gets no head controls and no poll.
  workspace.panel.hidden = false;
  try {
    await readStudio(workspace);
  } catch (error) {
    // Drawing a fresh screen clears the status, so the error is written after it.
    workspace.render();
    return status(workspace, error);
  }
  workspace.render();
  scheduleRefresh(workspace);
  void workspace.videoBilling.load().then(
    () => showOwnModel(workspace),
    () => {},
  );
}

/** The composer names the model that will make the film. A finished one may be playing, which another drawing ends. */
function showOwnModel(workspace: DramaWorkspace): void {
  const { videoBilling, professional, currentProjectId, render } = workspace;
  if (ownVideoModel(videoBilling) && !professional && !currentProjectId && !isStudioCovered(workspace)) render();
}

async function readStudio(workspace: DramaWorkspace): Promise<void> {
  const { api, quickDraftState, quickAssets } = workspace;
  // Read before the list: a change between the two calls leaves an older version here, so a later
  // poll reads the list again instead of missing it.
  const version = await api.getPromptCorvantaDramaVersion();
  // Of these three only the list can fail the opening; the other two fall back to "not available"
  // and no assets.
  const [list, director, defaults] = await Promise.all([
    api.listPromptCorvantaDramaProjects(),
    api.getPromptCorvantaDramaDirectorStatus().catch(() => ({ available: false })),
    api.ensurePromptCorvantaDramaDefaultAssets().catch(() => ({ assets: [] })),
  ]);
  workspace.directorAvailable = director.available;
  // After the default ones: they are in the library too, perhaps changed.
  const library = await api.listPromptCorvantaDramaAssets();
  workspace.quickAssets = newestOfEach([...defaults.assets, ...(library ?? quickAssets)]);

  workspace.projects = list.projects;
  workspace.listVersion = version;
  const { projects, professional, professionalContext, currentProjectId } = workspace;
  const isDrafting = hasContent(quickDraftState);
  if (projects.length > 0 || professional || isDrafting) workspace.entryRequired = false;
  if (!projects.some(({ id }) => id === currentProjectId)) {
    // Without a listed selection the last project is taken, unless there is something to stay at:
    // a draft with content, a kept story in professional mode, or a remembered professional place
    // in quick mode.
    const hasPlace = professional ? keptStory() !== "" : professionalContext !== undefined;
    const staysAtDraft = isDrafting || hasPlace;
    selectProject(workspace, staysAtDraft ? undefined : projects.at(-1));
  }
}

/**
 * The last asset with an id wins but keeps the place of the first: a1, b1, a2 becomes a2, b1.
 */
const newestOfEach = (assets: readonly PromptCorvantaAsset[]): PromptCorvantaAsset[] => [
  ...new Map(assets.map((asset) => [asset.id, asset])).values(),
];
