/*
 * Draws the panel in which a picture is chosen, turned into a model and looked at. The state lives
 * in one Voxelle object: mount creates it with renderPanel as its callback, and the functions
 * below read its fields and return templates without keeping anything themselves. Clicks and
 * dropped files go back to methods of that object or to runGenerate. A task kept from an earlier
 * window is taken up at mount, so a run can be under way without a chosen picture.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { documentationForPlugin } from "../../../../shared/window/documentation-pages.ts";
import { icon } from "../../../controls/icon.ts";
import { panelHead } from "../../../controls/panels/panel-head.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import type { Panel, PanelServices } from "../../panel.ts";
import { readingPlace, studioPlace } from "../../prompt-studio/look/places.ts";
import { studioLayout, studioSection } from "../../prompt-studio/look/studio-layout.ts";
import { dropZone, filePicker } from "../pictures/drop-zone.ts";
import { ALLOWED_TYPES, formatFileSize } from "./picture-rules.ts";
import { resumeTask, runGenerate } from "./run.ts";
import { t } from "./texts.ts";
import { Voxelle, type VoxelleApi } from "./voxelle.ts";
import "../creative.css";
import "./panel.css";

type Services = Pick<PanelServices, "back" | "close"> & { api: VoxelleApi };

export function mount(root: HTMLElement, page: Services): Panel {
  const voxelle = new Voxelle(page.api, renderPanel);
  // The picker and the drop zone both end in handleFiles. The joined list, image/jpeg,image/png
  // and so on, concerns the picker alone; dropped files don't pass through it, and runGenerate
  // checks the type once more.
  const picker = filePicker("voxelle-file", ALLOWED_TYPES.join(), (files) => voxelle.handleFiles(files));
  const pick = () => picker.click();
  // Has to stay below picker and pick. With a kept task the run goes on up to its first wait
  // before this call returns, and a render on the way reads both constants, which would throw if
  // they weren't set yet.
  void resumeTask(voxelle);

  function renderPanel(): void {
    const layout = studioLayout({
      step: "results",
      prompt: studioSection(t("picture"), pictureField(voxelle, pick)),
      setup: html`<p class="voxelle-advice"><b>${t("advice")}</b> ${t("adviceText")}</p>`,
      foot: foot(voxelle),
      stage: html`<div class="voxelle-stage">${progressBlock(voxelle)} ${previewArea(voxelle)}</div>`,
    });
    render([head(page), layout, picker], root);
  }

  return { render: renderPanel };
}

function head({ back, close }: Services) {
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "cube",
    helpPage: documentationForPlugin("plugin-voxelle"),
    tools: html`<button type="button" id="voxelle-panel-close" class="button quiet small" @click=${() => back()}>
      ${icon("arrow-left")} ${t("back")}
    </button>`,
    close,
  });
}

function pictureField(voxelle: Voxelle, pick: () => void): TemplateResult {
  const { selectedFile: file, selectedPreviewUrl } = voxelle;
  const size = file ? formatFileSize(file.size) : "";
  return html`${dropZone({
    id: "voxelle-drop-zone",
    label: t("pick"),
    hasSource: file !== undefined,
    take: (files) => voxelle.handleFiles(files),
    pick,
    content: file
      ? html`<span class="picture"><img src=${selectedPreviewUrl} alt=${file.name} /></span>
            <p><span>${file.name} · ${size}</span></p>`
      : html`<p><b>${t("dropHere")}</b><span>${t("dropHint")}</span></p>`,
  })}
    <button type="button" id="voxelle-pick" class="button" @click=${pick}>${icon("photo-plus")} ${t("pick")}</button>
    <p id="voxelle-source-summary" hidden>${file ? t("chosen", { name: file.name, size }) : t("nothingChosen")}</p>`;
}

function foot(voxelle: Voxelle): TemplateResult {
  const { status, isMuted, selectedFile, isRunning, model, progress } = voxelle;
  // The progress above the model tells of every later step.
  const isOutdated = status[0] === "checking" && progress.stage !== "validate";
  // A run begins with the status checking at the stage validate, where this line is visible. At
  // the stage upload the status is still checking, so the line hides until another status, such as
  // runFailed, is set. That one shows at whatever stage the progress has reached.
  return html`<p
      id="voxelle-status"
      class="studio-status ${isMuted ? "muted" : ""}"
      role="status"
      data-tone=${isMuted ? "neutral" : "warning"}
      ?hidden=${isOutdated}
    >
      ${t(...status)}
    </p>
    <button
      type="button"
      id="voxelle-generate"
      class="button generate-button ${model ? "" : "primary"}"
      ?disabled=${!selectedFile || isRunning}
      aria-busy=${isRunning ? "true" : nothing}
      @click=${() => void runGenerate(voxelle)}
    >
      ${isRunning ? nothing : icon("cube")}<span>${t("generate")}</span>
    </button>
    <button type="button" id="voxelle-reset" class="button quiet" @click=${() => voxelle.resetPanel()}>${t("reset")}</button>`;
}

function progressBlock({ progress: { stage, percent, body } }: Voxelle): TemplateResult {
  // Progress above 70 moves by quarters: 70.25 is shown as 70% and 70.5 as 71%. The limits keep
  // the bar inside its track, and text and width use the same string, so they can't differ.
  const shown = `${Math.min(100, Math.max(0, Math.round(percent)))}%`;
  return html`<section id="voxelle-progress" data-state=${stage} aria-hidden=${stage === "idle"}>
    <b id="voxelle-progress-title">${t(`${stage}Title`)}</b>
    <span id="voxelle-progress-percent">${shown}</span>
    <i><i id="voxelle-progress-fill" style="width: ${shown}"></i></i>
    <p id="voxelle-progress-body">${t(body)}</p>
  </section>`;
}

/**
 * The state blank, set at the start of a run, matches none of the cases, so no notice covers the
 * stage then. The viewer's container comes ready-made from voxelle and is placed in every state,
 * with the guide or a notice after it.
 */
function previewArea(voxelle: Voxelle): TemplateResult {
  const { preview, model, viewerContainer } = voxelle;
  return html`<section id="voxelle-preview">
      ${model ? toolbar(model) : nothing} ${viewerContainer}
      ${preview === "empty" ? studioPlace({ icon: "cube", title: t("previewEmpty") }) : nothing}
      ${preview === "chosen" ? studioPlace({ icon: "cube", title: t("previewChosen") }) : nothing}
      ${preview === "loading" ? readingPlace(t("loading")) : nothing}
      ${preview === "guide" ? renderTutorial(voxelle) : nothing}
    </section>
    <footer id="voxelle-result-actions" ?hidden=${!model}>
      <button type="button" id="voxelle-preview-guide" class="button quiet" @click=${() => voxelle.showGuide()}>
        ${icon("hand-move")} ${t("guide")}
      </button>
      <button type="button" id="voxelle-download" class="button ${preview === "guide" ? "" : "primary"}" @click=${() => voxelle.downloadCurrentPly()}>
        ${icon("download")} ${t("download")}
      </button>
    </footer>`;
}

function toolbar({ fileName, summary }: NonNullable<Voxelle["model"]>): TemplateResult {
  // Without a summary the line just says what kind of file it is. With one, 40000 vertices read
  // 40,000 in English, the colour is named only if the model has it, and format is the header's
  // whole line.
  const facts = summary
    ? [
        t("vertices", { count: summary.vertexCount.toLocaleString(currentLanguage()) }),
        ...(summary.hasFdcColor ? [t("fdcColor")] : []),
        summary.format,
      ]
    : [t("plyFile")];
  return html`<header><b>${fileName}</b><span>${facts.join(" · ")}</span></header>`;
}

function renderTutorial(voxelle: Voxelle): TemplateResult {
  const item = (glyph: string, text: string) => html`<li>${icon(glyph)} ${text}</li>`;
  return html`<div class="voxelle-guide">
    <h3>${t("guide")}</h3>
    <ul>
      ${item("rotate-3d", t("guideTurn"))} ${item("zoom-in", t("guideZoom"))} ${item("arrows-move", t("guidePan"))}
    </ul>
    <button type="button" class="button primary" @click=${() => voxelle.dismissTutorial()}>${t("guideStart")}</button>
  </div>`;
}
