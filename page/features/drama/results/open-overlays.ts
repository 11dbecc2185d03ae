// What is opened over the studio, and how it hands its project back. The studio's own poll rests meanwhile.
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { type ImageUse, openDramaImageCanvas, type ShotTarget } from "../image-canvas/image-canvas.ts";
import { withImage } from "../image-canvas/use-image.ts";
import { openDramaSettlement } from "../overview/overview.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { dramaReferenceError } from "../studio/reference-error.ts";
import { accept, current, type DramaWorkspace } from "../studio/workspace.ts";
import { openDramaTutorial } from "../tutorial/tutorial.ts";
import { generate } from "./generate-shots.ts";
import { showProject } from "./show-project.ts";
import { t } from "./texts.ts";

/** Shows the creative overview of the selected episode over the studio. */
export function openDeliveryBoard(workspace: DramaWorkspace, project: DramaProjectDocument): void {
  const { panel, api, images, professional } = workspace;
  const episodeId = workspace.episodeId ?? project.episodes[0]?.id;
  // Called first by the three handlers that leave the overview: continuing, editing a shot and
  // closing. `onProject` doesn't call it, because the overview stays open then.
  const forget = () => {
    workspace.settlementDispose = undefined;
    // The head offers its ways again, also if the price is declined.
    workspace.updateTaskNotice();
  };
  workspace.professionalController?.dismissHints();
  // An overview that is still open is taken down first. Its dispose function would otherwise be
  // overwritten and there would be no way left to remove it.
  workspace.settlementDispose?.();
  workspace.settlementDispose = openDramaSettlement({
    container: panel,
    project,
    api,
    images,
    episodeId,
    ...(professional && {
      // The saved project has to be in the workspace before `generate` starts, which reads its
      // shots from there. If the episode is no longer in it, the list of shots is empty.
      onContinue(saved) {
        forget();
        accept(workspace, saved);
        const episode = saved.episodes.find(({ id }) => id === episodeId);
        void generate(workspace, episode?.shotIds ?? []);
      },
      onEditShot(saved, shotId) {
        forget();
        accept(workspace, saved);
        // From the results there is no canvas yet.
        if (workspace.professionalController) workspace.professionalController.updateProject(saved);
        else workspace.render();
        // The controller is looked up again instead of being held in a constant, since the render
        // above may only just have created it.
        workspace.professionalController?.editShot(shotId, true);
        scheduleRefresh(workspace);
      },
    }),
    // The overview stays open here, so the canvas beneath it is brought up to date but no other
    // screen is drawn.
    onProject(newer) {
      accept(workspace, newer);
      workspace.professionalController?.updateProjects(workspace.projects);
      workspace.updateTaskNotice();
      scheduleRefresh(workspace);
    },
    onClose() {
      forget();
      // The overview may have handed over newer versions while it was open, so the project from
      // its opening is only the fallback.
      showProject(workspace, newest(workspace, project));
      scheduleRefresh(workspace);
      // Has to follow `showProject`, which draws the elements that are looked for here.
      panel.querySelector<HTMLElement>("[data-professional-summary], [data-drama-delivery-board]")?.focus();
    },
  });
  scheduleRefresh(workspace);
}

/** Shows the image canvas over the studio; with a target, its pictures can be used in that shot. */
export function openCanvas(workspace: DramaWorkspace, project: DramaProjectDocument, target?: ShotTarget): void {
  const { panel, api, images, imageBilling, professional, onChooseInspiration } = workspace;
  // Remembered before the canvas opens and can take the focus, so that closing it leads back to
  // where the user was.
  const opener = document.activeElement;
  const forget = () => {
    workspace.canvasDispose = undefined;
    workspace.updateTaskNotice();
  };
  workspace.professionalController?.dismissHints();
  workspace.canvasDispose?.();
  workspace.canvasDispose = openDramaImageCanvas({
    container: panel,
    project,
    api,
    images,
    billing: imageBilling,
    target,
    onChooseInspiration,
    returnLabel: t(target ? "toShot" : professional ? "toCanvas" : "toDrama"),
    // Only stored for now. The screen beneath is drawn again when the canvas closes.
    onProject: (newer) => accept(workspace, newer),
    ...(target && { onUseImage: (id: string, use: ImageUse) => bindImage(workspace, project, target, id, use) }),
    // The newer project is accepted before the overview opens, so closing that one finds this
    // version in the workspace.
    onSettlement(newer) {
      forget();
      accept(workspace, newer);
      openDeliveryBoard(workspace, newer);
    },
    onClose() {
      forget();
      showProject(workspace, newest(workspace, project));
      scheduleRefresh(workspace);
      if (opener instanceof HTMLElement) opener.focus();
    },
  });
  scheduleRefresh(workspace);
}

/**
 * Puts a picture into one shot and saves the project. It builds on the unsaved draft of the
 * professional canvas if there is one, so edits made there aren't lost. Each refusal is thrown
 * before the save, so nothing is half changed.
 */
async function bindImage(
  workspace: DramaWorkspace,
  opened: DramaProjectDocument,
  { episodeId, shotId }: ShotTarget,
  assetRevisionId: string,
  use: ImageUse,
): Promise<void> {
  const stored = newest(workspace, opened);
  const draft = workspace.professionalController?.getDraft() ?? stored;
  const shot = draft.shots.find(({ id }) => id === shotId);
  // The shot or its place in the episode may have gone since the canvas was opened, so both are
  // looked up again.
  const isListed = draft.episodes.find(({ id }) => id === episodeId)?.shotIds.includes(shotId);
  if (!shot || !isListed) throw new Error(t("shotGone"));
  // These two come from the workspace, not from the draft: the image canvas has handed its newer
  // projects there, while the draft may not yet know the picture that is about to be used.
  const { assetRevisions, canvas } = stored;
  const changed = withImage(shot, assetRevisions, assetRevisionId, use);
  const refusal = dramaReferenceError(changed, changed.referenceBindings);
  if (refusal) throw new Error(refusal);
  // `shot` was found in this same array, so comparing by identity swaps it and leaves the order of
  // the others alone.
  const shots = draft.shots.map((other) => (other === shot ? changed : other));
  await workspace.screens.saveProfessional(workspace, { ...draft, assetRevisions, canvas, shots });
}

/**
 * The workspace's version of a project, found by its id, or the given one if the workspace doesn't
 * hold it.
 */
const newest = ({ projects }: DramaWorkspace, project: DramaProjectDocument): DramaProjectDocument =>
  projects.find(({ id }) => id === project.id) ?? project;

/** Opens the tutorial unless one is open. */
export function showTutorial(workspace: DramaWorkspace): void {
  if (workspace.tutorial) return;
  const { panel, professional } = workspace;
  workspace.professionalController?.dismissHints();
  workspace.tutorial = openDramaTutorial(panel, {
    mode: professional ? "professional" : "quick",
    resolveMedia: (file) => tutorialFile(workspace, file),
    onClose() {
      workspace.tutorial = undefined;
      // Whoever has seen the tutorial needs no first hint.
      if (panel.querySelector("[data-drama-quick-hint]")) workspace.render();
      // With no project open, the user goes on in the brief. This comes after the render, which
      // may have drawn that field anew.
      if (!current(workspace)) panel.querySelector<HTMLElement>("[data-drama-quick-brief]")?.focus();
    },
  });
}

async function tutorialFile(workspace: DramaWorkspace, file: string): Promise<string> {
  const { api, page } = workspace;
  // The promise is kept, not its result, so files asked for at the same time share one request.
  workspace.tutorialMedia ??= api.getPromptCorvantaDramaTutorialMedia().catch((error) => {
    // The next file asks again.
    workspace.tutorialMedia = undefined;
    // Thrown on, so that the file which is waiting fails too. Otherwise the `await` below would
    // yield undefined and have no `files` to take.
    throw error;
  });
  const { files } = await workspace.tutorialMedia;
  // Only the listing's own names count. A name such as `constructor` would otherwise find
  // something inherited.
  const path = Object.hasOwn(files, file) ? files[file] : undefined;
  if (!path) throw new Error(t("tutorialFileGone"));
  return file.endsWith(".mp4") ? page.filmAddress(path) : page.pictureAddress(path);
}
