/*
 * Lets the user upload files as references of a shot. The import saves the draft first, hands that
 * saved project to the host, merges the answer and only then binds the new assets, followed by a
 * second save. `panel.notice` tells of the progress and ends empty or with the error.
 */
import type { TemplateResult } from "lit-html";
import type { DramaReferenceRole, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaReferenceError } from "../../studio/reference-error.ts";
import { setBindings } from "../board/episode-shots.ts";
import { bindingsOf, type ReferencePanel, shotOf, withReferences } from "./change-references.ts";
import { t } from "./texts.ts";

/** Adds files of the user to the project and to what a shot refers to. */
export function uploadButton(
  panel: ReferencePanel,
  shot: DramaShot,
  role: DramaReferenceRole,
  disabled = false,
): TemplateResult {
  return dramaAction({
    label: t(role === "reference_video" ? "uploadVideo" : "uploadPicture"),
    icon: "upload",
    kind: "quiet",
    hidden: !panel.canvas.options.onImportReferences,
    disabled,
    marks: { "data-import-reference": role },
    run: () => importReferences(panel, shot.id, role),
  });
}

function importReferences(panel: ReferencePanel, shotId: string, role: DramaReferenceRole): Promise<void> {
  const { canvas } = panel;
  const { onImportReferences } = canvas.options;
  return canvas.action(async () => {
    panel.notice = t("importing");
    canvas.update();
    try {
      const saved = await canvas.save();
      if (!saved || !onImportReferences) return;
      const { project, assetIds } = await onImportReferences(saved, role);
      if (!canvas.accepts(project.id)) return;
      canvas.merge(project);
      // Looked up after the merge, as the shot may have gone while the host was working.
      const shot = shotOf(canvas, shotId);
      if (!shot || assetIds.length === 0) return;
      const wanted = withReferences(bindingsOf(canvas, shot), role, assetIds);
      // Checked before anything is bound: a refused file stays in the project, but the shot keeps
      // its former references.
      const refusal = dramaReferenceError(shot, wanted);
      if (refusal) throw new Error(refusal);
      setBindings(shot, wanted);
      canvas.changed();
      await canvas.save();
      panel.notice = "";
    } catch (error) {
      panel.notice = dramaAuthoringErrorMessage(error);
      // Passed on so that `canvas.action` learns of the failure too.
      throw error;
    } finally {
      // Clears the progress text after an early return, but leaves an error standing.
      if (panel.notice === t("importing")) panel.notice = "";
    }
  });
}
