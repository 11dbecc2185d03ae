import type { DramaProjectDocument, DramaShot, DramaVideoTier } from "../../../../shared/drama/project-records.ts";
import type { DramaProjectSave, DramaShotUpdate } from "../../../../shared/drama/requests.ts";
import { accept, current, type DramaWorkspace, episodeShots } from "../studio/workspace.ts";

/** Saves the editor of the results screen, or the draft of the professional canvas. */
export async function savePlan(workspace: DramaWorkspace): Promise<void> {
  const { professionalController, api, screen, episodeId } = workspace;
  if (professionalController) return void (await professionalController.save());
  const project = current(workspace);
  if (!project) return;
  const save = planOf(screen.body, project, episodeShots(workspace));
  accept(workspace, await api.savePromptCorvantaDramaProject({ ...save, ...(episodeId && { episodeId }) }));
  workspace.dirty = false;
}

/** What the fields of the editor hold. */
export function planOf(
  editor: HTMLElement,
  project: DramaProjectDocument,
  shots: readonly DramaShot[],
): DramaProjectSave {
  return {
    projectId: project.id,
    title: fieldValue(editor, "[data-drama-project-title]"),
    brief: fieldValue(editor, "[data-drama-project-brief]"),
    ratio: fieldValue(editor, "[data-drama-project-ratio]") as DramaProjectSave["ratio"],
    shots: shots.flatMap((shot) => {
      const row = editor.querySelector<HTMLElement>(`[data-drama-shot-row="${CSS.escape(shot.id)}"]`);
      return row ? { ...shotOf(row, shot), takeId: rechosenTake(row, project) } : [];
    }),
  };
}

/** Undefined for a take that was in the cut: there may be a newer one by now, which a mere edit of texts must not replace. */
function rechosenTake(row: HTMLElement, { timeline }: DramaProjectDocument): string | undefined {
  const chosen = fieldValue(row, "[data-drama-take]");
  return timeline.clips?.some(({ takeId }) => takeId === chosen) ? undefined : chosen || undefined;
}

function shotOf(row: HTMLElement, shot: DramaShot): DramaShotUpdate {
  const field = (name: string) => fieldValue(row, `[data-drama-shot-${name}]`) ?? "";
  const checked = [...row.querySelectorAll<HTMLInputElement>("[data-drama-ref]:checked")];
  return {
    shotId: shot.id,
    prompt: field("prompt"),
    subtitle: field("subtitle"),
    durationMs: Number(field("seconds")) * 1000,
    mode: field("mode") as DramaVideoTier,
    channel: field("channel"),
    assetRevisionIds: shot.referenceBindings?.length
      ? shot.assetRevisionIds
      : checked.map(({ dataset }) => dataset.dramaRef!),
    referenceMode: shot.referenceMode,
    referenceBindings: shot.referenceBindings,
  };
}

/** The value of the first field that a selector finds. */
export const fieldValue = (place: HTMLElement, selector: string) =>
  place.querySelector<HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement>(selector)?.value;
