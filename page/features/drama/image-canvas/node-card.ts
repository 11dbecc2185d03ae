/*
 * Draws the card of one canvas node and wires its controls. The card keeps no state of its own: it
 * reads the draft, and which reference lists are open is kept on the canvas. Edits made in its
 * controls run through one function that changes the draft by node id and then calls
 * canvas.changed, which redraws and plans a save. Generating, cancelling and starting over are
 * handed to generate.ts with the node's id, while removal and the choice of an inspiration are
 * handled here.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import { DRAMA_RATIOS, type DramaRatio } from "../../../../shared/drama/asset-records.ts";
import {
  DRAMA_IMAGE_RESOLUTIONS,
  type DramaCanvasNode,
  type DramaImageResolution,
  UNCONFIRMED_IMAGE,
} from "../../../../shared/drama/canvas-records.ts";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { assetImage } from "../asset-image.ts";
import { assetLabel } from "../asset-label.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { dramaAction } from "../look/action.ts";
import { imageNode } from "../look/production.ts";
import { dramaNote } from "../look/screen.ts";
import { type ShotTone, shotState } from "../look/shot-frame.ts";
import { dramaStatusLabel } from "../status-labels.ts";
import { openDramaDeleteConfirmation } from "../studio/delete-confirmation.ts";
import type { CanvasDraft } from "./draft.ts";
import { cancelNode, generateNode, priceOf, startOver } from "./generate.ts";
import type { ImageCanvas } from "./image-canvas.ts";
import { imageSettings, pixelHint } from "./image-settings.ts";
import { t } from "./texts.ts";

/**
 * The record is keyed by the node's status type, so a new status doesn't compile until it has a
 * tone here.
 */
const tones: Readonly<Record<DramaCanvasNode["status"], ShotTone>> = {
  draft: "neutral",
  queued: "progress",
  running: "progress",
  succeeded: "success",
  failed: "danger",
  cancelled: "neutral",
};

/** One picture of the canvas, from its description to the finished work. */
export function imageNodeCard(canvas: ImageCanvas, node: DramaCanvasNode): TemplateResult {
  const { options, draft } = canvas;
  const { id, status, title, prompt, errorMessage } = node;
  // While a generation is under way the card offers to stop it instead of removing the node, and
  // the generate button is disabled. The text fields stay editable.
  const isRunning = isDramaGenerationUnderWay(status);
  // Undefined until the node has a finished picture that the project knows. It decides between the
  // picture and the empty frame, and between "generate" and "generate again".
  const result = draft.project.assetRevisions.find((asset) => asset.id === node.assetRevisionId);
  // Goes by id and passes only the changed fields. The call of changed must follow the edit,
  // because it redraws from the draft and starts the timer for saving.
  const edit = (changes: Partial<DramaCanvasNode>) => {
    draft.edit(id, changes);
    canvas.changed();
  };
  // Each keystroke redraws the card. live() compares with what the field holds now instead of the
  // value drawn last, so a field that already matches the draft isn't written to again. A prompt
  // of nothing but spaces counts as missing: it disables generating and brings up the tooltip.
  return imageNode({
    name: html`<input
      aria-label=${t("name")}
      maxlength="120"
      .value=${live(title)}
      @input=${(event: Event) => edit({ title: (event.target as HTMLInputElement).value })}
    />`,
    state: shotState(dramaStatusLabel(status === "draft" ? undefined : status), tones[status]),
    tools: isRunning
      ? dramaAction({ label: t("stop"), icon: "player-stop", iconOnly: true, run: () => void cancelNode(canvas, id) })
      : dramaAction({ label: t("remove"), icon: "x", iconOnly: true, run: () => removeNode(canvas, node) }),
    frame: {
      media: result && assetImage(options.images, result, result.name),
      busy: isRunning,
      empty: isRunning ? undefined : t("empty"),
    },
    prompt: html`<textarea
      aria-label=${t("prompt")}
      placeholder=${t("promptHint")}
      .value=${live(prompt)}
      @input=${(event: Event) => edit({ prompt: (event.target as HTMLTextAreaElement).value })}
      @wheel=${keepWheel}
    ></textarea>`,
    references: references(canvas, node, edit),
    settings: settings(canvas, node, edit),
    hint: pixelHint(imageSettings(node, draft.project)),
    error: status === "failed" && errorMessage ? failure(canvas, id, errorMessage) : nothing,
    actions: html`${dramaAction({
      label: t("inspiration"),
      icon: "bulb",
      kind: "quiet",
      hidden: !options.onChooseInspiration,
      run: () => void chooseInspiration(canvas, node),
    })}
    ${dramaAction({
      label: `${t(result ? "generateAgain" : "generate")}${priceOf(canvas, node)}`,
      icon: "sparkles",
      disabled: isRunning || !prompt.trim(),
      tooltip: prompt.trim() ? undefined : t("promptMissing"),
      run: () => void generateNode(canvas, id),
    })}`,
  });
}

function failure(canvas: ImageCanvas, id: string, message: string): TemplateResult {
  // The one message compared by its exact value is the order whose outcome is unknown. It gets a
  // warning and a way to start over, whereas other messages are put into words for the user and
  // shown as an error.
  if (message !== UNCONFIRMED_IMAGE) return dramaNote(dramaAuthoringErrorMessage(message), "danger");
  return html`${dramaNote(t("unconfirmed"), "warning")}
    <div class="drama-buttons">${dramaAction({ label: t("startOver"), run: () => void startOver(canvas, id) })}</div>`;
}

type Edit = (changes: Partial<DramaCanvasNode>) => void;

function settings({ options, draft }: ImageCanvas, node: DramaCanvasNode, edit: Edit): TemplateResult {
  // The selects show the settings that take effect, including defaults, but a choice writes just
  // its own field. A node without a ratio thus goes on following the project's ratio after its
  // model or resolution is changed.
  const { model, aspectRatio, resolution } = imageSettings(node, draft.project);
  const same = (values: readonly string[]) => values.map((value) => ({ value, label: value }));
  const models = options.billing.models().map(({ id, label }) => ({ value: id, label }));
  return html`<div class="drama-triple">
    ${selectControl({
      label: t("model"),
      value: model,
      // Before the account's models are known, the node's own is all there is to choose.
      options: models.some(({ value }) => value === model)
        ? models
        : [...models, { value: model, label: velmoraMediaModel(model)?.label ?? model }],
      choose: (imageModel) => edit({ imageModel }),
    })}
    ${selectControl({
      label: t("ratio"),
      value: aspectRatio,
      options: same(DRAMA_RATIOS),
      choose: (ratio) => edit({ aspectRatio: ratio as DramaRatio }),
    })}
    ${selectControl({
      label: t("resolution"),
      value: resolution,
      options: same(DRAMA_IMAGE_RESOLUTIONS),
      choose: (size) => edit({ resolution: size as DramaImageResolution }),
    })}
  </div>`;
}

/** Pictures of the project, and those that other nodes make. Only an open list is drawn: there is one in every card. */
function references(canvas: ImageCanvas, node: DramaCanvasNode, edit: Edit): TemplateResult | typeof nothing {
  // The browser keeps the open state of the details element, and openReferences mirrors it so that
  // the boxes can be left out of closed lists.
  const { draft, openReferences } = canvas;
  const { nodes, project } = draft;
  // With a single node, which is this one, and no assets in the project, there is nothing to refer
  // to.
  if (nodes.length === 1 && project.assetRevisions.length === 0) return nothing;
  const count = node.referenceAssetRevisionIds.length + node.referenceNodeIds.length;
  const toggle = ({ currentTarget }: Event) => {
    if ((currentTarget as HTMLDetailsElement).open) openReferences.add(node.id);
    else openReferences.delete(node.id);
    // The toggle event comes after the element has opened or closed, so the boxes need another
    // draw to appear or go.
    canvas.draw();
  };
  return html`<details class="disclosure" @toggle=${toggle}>
    <summary>${icon("chevron-right")}${count ? t("referenceCount", { count }) : t("references")}</summary>
    ${openReferences.has(node.id) ? referenceBoxes(draft, node, edit) : nothing}
  </details>`;
}

function referenceBoxes({ nodes, project }: CanvasDraft, node: DramaCanvasNode, edit: Edit): TemplateResult {
  const { referenceAssetRevisionIds, referenceNodeIds } = node;
  // Pictures that nodes have made are already offered through those nodes, so they are left out of
  // the project's images below. The set includes this node's own result.
  const drawn = new Set(nodes.map(({ assetRevisionId }) => assetRevisionId));
  // A picture already referred to is listed even if a node made it, as the user couldn't untick it
  // otherwise.
  const images = project.assetRevisions.filter(
    ({ id, mimeType }) => mimeType.startsWith("image/") && (!drawn.has(id) || referenceAssetRevisionIds.includes(id)),
  );
  // Hands on a new array and leaves the old one as it is. With "a" and "b" chosen, ticking "c"
  // gives a, b, c, and unticking "a" gives b. New choices go to the end, so the order is that of
  // choosing.
  const box = (label: string, chosen: string[], id: string, choose: (ids: string[]) => void) =>
    html`<label>
      <input
        type="checkbox"
        .checked=${live(chosen.includes(id))}
        @change=${({ target }: Event) =>
          choose((target as HTMLInputElement).checked ? [...chosen, id] : chosen.filter((other) => other !== id))}
      />${label}
    </label>`;
  // A node can't refer to itself. A node without a title is listed by its id. The two kinds of
  // reference go into separate fields, so each box passes on its own list.
  return html`<div class="references" @wheel=${keepWheel}>
    ${nodes
      .filter(({ id }) => id !== node.id)
      .map(({ id, title }) =>
        box(t("ofCanvas", { name: title || id }), referenceNodeIds, id, (ids) => edit({ referenceNodeIds: ids })),
      )}
    ${images.map((image) =>
      box(assetLabel(image), referenceAssetRevisionIds, image.id, (ids) => edit({ referenceAssetRevisionIds: ids })),
    )}
  </div>`;
}

/** What scrolls by itself keeps the wheel from zooming the canvas. */
function keepWheel(event: WheelEvent): void {
  // If everything fits, there is nothing to scroll and the event goes on to the canvas.
  const { scrollHeight, clientHeight } = event.currentTarget as HTMLElement;
  if (scrollHeight > clientHeight) event.stopPropagation();
}

function removeNode(canvas: ImageCanvas, { id, title, prompt, assetRevisionId }: DramaCanvasNode): void {
  // Used both directly and as the answer to the confirmation. Calling changed afterwards redraws
  // the board and plans the save.
  const remove = async () => {
    canvas.draft.remove(id);
    canvas.changed();
  };
  // A node with neither a description nor a picture goes without a question, as nothing would be
  // lost. Spaces alone don't count as a description.
  if (!prompt.trim() && !assetRevisionId) return void remove();
  openDramaDeleteConfirmation({
    title: t("removeTitle", { name: title }),
    description: t("removeText"),
    confirmLabel: t("remove"),
    onConfirm: remove,
  });
}

/**
 * Doesn't run through canvas.act, so the canvas isn't locked while the user chooses. It can
 * therefore change or close before the answer comes.
 */
async function chooseInspiration(canvas: ImageCanvas, { id, title }: DramaCanvasNode): Promise<void> {
  const { options, draft } = canvas;
  try {
    const prompt = await options.onChooseInspiration?.({
      projectId: draft.project.id,
      ...options.target,
      nodeId: id,
      category: "image",
      label: title,
    });
    // Null means that nothing was picked, and undefined that there is no chooser. The node is
    // looked up again because it may have been removed in the meantime.
    if (typeof prompt !== "string" || canvas.isClosed || !draft.node(id)) return;
    draft.edit(id, { prompt });
    canvas.changed();
  } catch (error) {
    canvas.say(dramaAuthoringErrorMessage(error));
  }
}
