/*
 * Renders the bar that hands a picture of the project to one shot, and carries out the handover.
 * The picture and its use are chosen in two menus, which store the choice on the canvas and redraw
 * it. Applying checks the shot and the picture first, asks before another frame is replaced, saves
 * the draft, and only then calls the host and closes the canvas.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { selectControl } from "../../../controls/choice.ts";
import { openDialog } from "../../../controls/floating/dialog.ts";
import { assetLabel } from "../asset-label.ts";
import { dramaAction } from "../look/action.ts";
import { dramaReferenceError } from "../studio/reference-error.ts";
import type { ImageCanvas, ImageUse } from "./image-canvas.ts";
import { t } from "./texts.ts";
import { replacedFrame, withImage } from "./use-image.ts";

const uses: readonly ImageUse[] = ["reference_image", "first_frame", "last_frame"];

/** Gives a finished image to the shot that the canvas was opened for. */
export function canvasFoot(canvas: ImageCanvas): TemplateResult | typeof nothing {
  const { options, draft } = canvas;
  const { target } = options;
  if (!target) return nothing;
  const { assetRevisions, episodes } = draft.project;
  const images = assetRevisions.filter(({ mimeType }) => mimeType.startsWith("image/"));
  // Without a choice, or when the chosen picture is gone, the last one in the list is taken. With
  // no pictures this is undefined, and the menu and the button are disabled.
  const asset = images.find(({ id }) => id === canvas.chosenAsset) ?? images.at(-1);
  const episode = episodes.find(({ id }) => id === target.episodeId);
  // Counted from 1 within the episode: index 2 becomes "03". A shot or episode that can't be found
  // gives "00".
  const number = String((episode?.shotIds.indexOf(target.shotId) ?? -1) + 1).padStart(2, "0");
  return html`<p>${t("forShot", { number })}</p>
    <div class="drama-buttons">
      ${selectControl({
        label: t("image"),
        value: asset?.id,
        options: images.map((image) => ({ value: image.id, label: assetLabel(image) })),
        disabled: images.length === 0,
        choose(id) {
          canvas.chosenAsset = id;
          canvas.draw();
        },
      })}
    </div>
    <div class="drama-buttons">
      ${selectControl({
        label: t("use"),
        value: canvas.chosenUse,
        options: uses.map((use) => ({ value: use, label: t(use) })),
        choose(use) {
          canvas.chosenUse = use as ImageUse;
          canvas.draw();
        },
      })}
    </div>
    ${dramaAction({
      label: t("apply"),
      // An empty board has another first step.
      kind: draft.nodes.length > 0 ? "primary" : "plain",
      large: true,
      disabled: images.length === 0,
      run: () => void canvas.act(() => applyImage(canvas, asset?.id)),
    })}`;
}

async function applyImage(canvas: ImageCanvas, assetRevisionId: string | undefined): Promise<void> {
  const { options, draft, chosenUse } = canvas;
  const { target, onUseImage, onClose } = options;
  const { shots, episodes, assetRevisions } = draft.project;
  const shot = shots.find(({ id }) => id === target?.shotId);
  const episode = episodes.find(({ id }) => id === target?.episodeId);
  if (!shot || !onUseImage || !episode?.shotIds.includes(shot.id)) throw new Error(t("shotGone"));
  const asset = assetRevisions.find(({ id }) => id === assetRevisionId);
  // A missing asset ends up here too, as the negation of undefined is true.
  if (!asset?.mimeType.startsWith("image/")) throw new Error(t("noImage"));

  // A trial copy, used just to learn whether the shot may have these references. The host gets the
  // asset's id and use, not this shot.
  const changed = withImage(shot, assetRevisions, asset.id, chosenUse);
  const refusal = dramaReferenceError(changed, changed.referenceBindings);
  if (refusal) throw new Error(refusal);
  if (replacedFrame(shot, asset.id, chosenUse) && !(await mayReplace(chosenUse))) return;
  // A failure in either step throws past remove(), so the canvas stays open with its draft.
  await canvas.saveIfDirty();
  await onUseImage(asset.id, chosenUse);
  canvas.remove();
  onClose();
}

function mayReplace(use: ImageUse): Promise<boolean> {
  const frame = t(use);
  const { form, answer } = openDialog({
    title: t("replaceTitle", { frame }),
    text: t("replaceText"),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "replace", label: t("replace", { frame }) },
    ],
  });
  const dialog = form.closest("dialog")!;
  dialog.role = "alertdialog";
  // In the order of the actions above. Focus goes to "cancel", so that pressing Enter right away
  // replaces nothing.
  const [cancel, replace] = dialog.querySelectorAll<HTMLElement>(".actions .button");
  replace!.dataset.canvasReplaceConfirm = "true";
  cancel!.focus();
  return answer.then((given) => given === "replace");
}
