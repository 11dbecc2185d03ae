/*
 * Builds the lit templates for the request form, the output settings and the foot button from the
 * state held in the workbench. Nothing is kept here between drawings, so what a control shows
 * comes from workbench fields or its tools. Handlers pass the user's input back by writing a field
 * or by calling a function from the work folder, and the settings then ask for a new drawing
 * through workbench.changed(). While isBusy is true, the text area, the mode and preset buttons
 * and the selects are disabled.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { IMAGE_TO_UI_ASSET_BUDGET } from "../../../../shared/image-to-ui/limits.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { generateFoot } from "../../prompt-studio/look/generate-foot.ts";
import { addTile, referenceTile } from "../../prompt-studio/look/pictures.ts";
import { settingField, settingGrid, studioSection } from "../../prompt-studio/look/studio-layout.ts";
import { iconAction } from "../../prompt-studio/look/task-card.ts";
import { presets } from "../presets.ts";
import { imageToUiStackOptions } from "../stacks.ts";
import { t } from "../texts.ts";
import { cancelGeneration, generate } from "../work/generation.ts";
import { acceptedPictures, addPreset, chooseMode, selectFiles } from "../work/uploads.ts";
import type { Workbench } from "../work/workbench.ts";
import { projectList, versionList } from "./history.ts";
import { assetTool, rewriteTool } from "./tools.ts";

/** What to make, or what to change about the version that is shown. */
export function composer(workbench: Workbench): TemplateResult {
  // Both branches bind their text area to the same workbench.requirement, so the text does not
  // depend on which form is on screen; only its label and placeholder differ.
  return workbench.isRefinable ? continuation(workbench) : creation(workbench);
}

/**
 * The reference pictures belong to image mode and leave the form in text mode. A preset counts as
 * pressed while its full text occurs in workbench.prompt, so there is no separate list of chosen
 * presets to keep in step. The video chip has no click handler, which leaves "image" and "text" as
 * the modes that reach chooseMode.
 */
function creation(workbench: Workbench) {
  return html`<div class="mode-choice" role="group" aria-label=${t("modes")}>
      ${modeButton(workbench, "image", t("fromImage"))} ${modeButton(workbench, "text", t("fromText"))}
      <button type="button" class="filter-chip" data-image-to-ui-mode="video" data-tooltip=${t("comingSoon")} disabled>
        ${t("fromVideo")}
      </button>
    </div>
    ${workbench.mode === "image" ? references(workbench) : nothing}
    ${studioSection(
      t("requirement"),
      html`${requirementCard(workbench, workbench.mode === "image" ? t("describeMore") : t("describe"))}
        <div class="filter-chips" role="group" aria-label=${t("presets")}>
          ${presets().map(
            ({ label, prompt }) =>
              html`<button
                type="button"
                class="filter-chip"
                data-image-to-ui-preset
                data-tooltip=${prompt}
                aria-pressed=${workbench.prompt.includes(prompt)}
                ?disabled=${workbench.isBusy}
                @click=${() => addPreset(workbench, prompt)}
              >
                ${label}
              </button>`,
          )}
        </div>`,
    )}`;
}

function continuation(workbench: Workbench) {
  const { tools, isBusy, isDirty } = workbench;
  const { selection } = tools;
  // The button stays pressed through both stages of picking: while the capture is open for
  // drawing, and afterwards while a selection exists. Unsaved edits disable it, as does a busy
  // workbench.
  const region = iconAction({
    label: t("pickRegion"),
    icon: "crop",
    busy: tools.working === "capture",
    pressed: tools.capture !== null || selection !== null,
    disabled: isBusy || isDirty,
    // An open capture decides what a click does. With one, the click drops the region; without
    // one, even if a selection already exists, it starts a new capture. The promise is not awaited
    // here.
    run: () => (tools.capture ? tools.dropRegion() : void tools.captureRevision()),
  });
  return studioSection(
    t("change"),
    html`${requirementCard(workbench, t("describeChange"))}
    ${
      selection
        ? html`<p class="image-to-ui-region">
            ${icon("crop")}<span>${t("region", { width: selection.rect.width, height: selection.rect.height })}</span>
            ${iconAction({ label: t("removeRegion"), icon: "x", run: () => tools.dropRegion() })}
          </p>`
        : nothing
    }`,
    region,
  );
}

function modeButton(workbench: Workbench, mode: Workbench["mode"], label: string) {
  return html`<button
    type="button"
    class="filter-chip"
    data-image-to-ui-mode=${mode}
    aria-pressed=${workbench.mode === mode}
    ?disabled=${workbench.isBusy}
    @click=${() => chooseMode(workbench, mode)}
  >
    ${label}
  </button>`;
}

/**
 * The file dialog and dropping files both end in take, so they share one path into selectFiles.
 * The visible tile stands in for the hidden file input.
 */
function references(workbench: Workbench) {
  const { inputs, pictures, isBusy, isUploading } = workbench;
  // The spread copies the files into an array at once. That matters for the change handler below,
  // which clears the input right afterwards and thereby empties its own list. A null or missing
  // list becomes an empty array.
  const take = (files: FileList | null | undefined) => void selectFiles(workbench, [...(files ?? [])]);
  // The hidden input is looked up from the clicked element through the enclosing section, so the
  // tile and the input must stay within the same section. If either lookup finds nothing, the
  // click has no effect.
  const pick = (event: Event) =>
    (event.currentTarget as Element).closest("section")?.querySelector<HTMLInputElement>("input[type=file]")?.click();
  function drop(event: DragEvent): void {
    // Without this the browser would handle the dropped file itself, for instance by opening it in
    // place of the page. The dragover handler below cancels the default too, because that is what
    // makes the row accept a drop.
    event.preventDefault();
    take(event.dataTransfer?.files);
  }
  // Inputs and pictures are paired by position: the input at index 1 shows pictures[1], so both
  // lists must keep the same order. A picture that is not there yet gives an empty src, and an
  // unnamed input gets a general alt text.
  const tiles = inputs.map(({ name }, index) =>
    referenceTile({ name, media: html`<img src=${pictures[index] ?? ""} alt=${name || t("reference")} />` }),
  );
  return studioSection(
    t("references"),
    html`<input
        type="file"
        multiple
        hidden
        accept=${acceptedPictures}
        ?disabled=${isBusy}
        @change=${({ target }: Event) => {
          const input = target as HTMLInputElement;
          take(input.files);
          // The same files can be chosen again.
          input.value = "";
        }}
      />
      <div
        class="reference-row"
        data-state=${isUploading ? "uploading" : nothing}
        @dragover=${(event: DragEvent) => event.preventDefault()}
        @drop=${drop}
      >
        ${tiles}
        ${addTile({
          label: t(isUploading ? "uploading" : inputs.length > 0 ? "replaceUploads" : "upload"),
          hint: t(isUploading ? "uploadingHint" : "uploadHint"),
          disabled: isBusy,
          pick,
        })}
      </div>`,
  );
}

/**
 * The text area is bound with live, which compares against what the element really contains.
 * Typing changes the element behind lit's back, so a plain binding could skip a write when the
 * requirement returns to the value drawn last, and the old typing would remain visible.
 */
function requirementCard(workbench: Workbench, placeholder: string) {
  return html`<div class="task-cards">
    <article class="task-card selected image-to-ui-requirement">
      <textarea
        aria-label=${workbench.isRefinable ? t("change") : t("requirement")}
        placeholder=${placeholder}
        ?disabled=${workbench.isBusy}
        .value=${live(workbench.requirement)}
        @input=${({ target }: Event) => {
          workbench.requirement = (target as HTMLTextAreaElement).value;
        }}
      ></textarea>
      ${rewriteTool(workbench)}
    </article>
  </div>`;
}

/** How to make it, and below that what was made before. */
export function setup(workbench: Workbench): TemplateResult {
  const { isBusy, isRefinable, environment, assetBudget, variantCount, document } = workbench;
  const options = imageToUiStackOptions();
  // The stack recorded with the shown revision wins over the one chosen for the next page. A
  // revision without generation data, or no revision, falls back to workbench.stack. The hint
  // under the select follows this same value.
  const stack = workbench.revision?.generation?.stack ?? workbench.stack;
  // The field is written before the redraw is requested, so that the new drawing reads the new
  // value.
  const change = (apply: () => void) => {
    apply();
    workbench.changed();
  };
  // One entry more than the budget, because zero is a choice as well: a limit of 3 would give the
  // values "0", "1", "2" and "3". They are strings for the select and are turned back into a
  // number when chosen.
  const budgets = Array.from({ length: IMAGE_TO_UI_ASSET_BUDGET + 1 }, (_, count) => ({
    value: String(count),
    label: count === 0 ? t("noAssets") : t("upTo", { count }),
  }));
  // The chosen stack is looked up among the options, which narrows the plain string to a known
  // value and keeps the current stack if there is no match. Variants are narrowed in a similar
  // way: "2" gives 2, anything else 1. History, asset tool and project list appear once a document
  // is open.
  return html`${studioSection(
    t("output"),
    settingGrid(html`
      <div class="wide">
        ${settingField(
          t("stack"),
          selectControl({
            label: t("stack"),
            value: stack,
            options,
            disabled: isBusy || isRefinable,
            choose: (value) =>
              change(() => {
                workbench.stack = options.find((option) => option.value === value)?.value ?? workbench.stack;
              }),
          }),
        )}
        <p class="image-to-ui-hint">${options.find(({ value }) => value === stack)?.hint}</p>
      </div>
      ${settingField(
        t("variants"),
        selectControl({
          label: t("variants"),
          value: String(variantCount),
          options: [
            { value: "1", label: t("oneVariant") },
            { value: "2", label: t("twoVariants") },
          ],
          disabled: isBusy,
          choose: (value) =>
            change(() => {
              workbench.variantCount = value === "2" ? 2 : 1;
            }),
        }),
      )}
      ${settingField(
        t("assets"),
        selectControl({
          label: t("assets"),
          value: String(assetBudget),
          options: budgets,
          disabled: isBusy || !environment.hasPictures,
          choose: (value) =>
            change(() => {
              workbench.assetBudget = Number(value);
            }),
        }),
      )}
    `),
  )}
  ${document ? [versionList(workbench), assetTool(workbench), projectList(workbench)] : nothing}`;
}

/** The accent button; while it works, the same place stops it. */
export function foot(workbench: Workbench): TemplateResult {
  const { job, status, isBusy, isRefinable, tools } = workbench;
  // Of the status tones only "error" is singled out; the others are drawn as neutral.
  const tone = status.tone === "error" ? "danger" : "neutral";
  // A running job takes precedence over the normal foot, including its status text and cost note.
  // Once cancelling has begun the button is disabled, so a second click cannot ask again.
  if (job) {
    return html`<button
      type="button"
      class="button generate-button"
      ?disabled=${job.isCancelling}
      @click=${() => cancelGeneration(workbench)}
    >
      ${icon("player-stop")}<span>${t(job.isCancelling ? "cancelling" : "stop")}</span>
    </button>`;
  }
  // Generation is also held back while one of the tools is working, even if the workbench itself
  // is not busy.
  return generateFoot({
    status: status.text,
    tone,
    costNote: t("costNote"),
    button: {
      label: t(isRefinable ? "refine" : "generate"),
      icon: "sparkles",
      disabled: isBusy || tools.working !== null,
      run: () => void generate(workbench),
    },
  });
}
