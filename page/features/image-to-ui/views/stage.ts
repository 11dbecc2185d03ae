/*
 * Draws the main area: a head with tabs and actions, a bar for the running job, and below them the
 * preview, the code or a notice. createStage owns the parts that outlive a drawing, namely the
 * preview frame, the code view and what is known about the current page. The caller first renders
 * template() and then calls update(), which passes the page to the frame and refreshes the code
 * view. The helpers below it are plain functions of the workbench.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { IMAGE_TO_UI_VIEWPORTS } from "../../../../shared/image-to-ui/limits.ts";
import { progressBar } from "../../../controls/content/progress.ts";
import { openMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { tabList } from "../../../controls/panels/tabs.ts";
import { elapsed } from "../../prompt-studio/look/elapsed.ts";
import { studioPlace } from "../../prompt-studio/look/places.ts";
import { stageHead } from "../../prompt-studio/look/studio-layout.ts";
import { iconAction } from "../../prompt-studio/look/task-card.ts";
import { detectInteractivePreview } from "../preview/interactive-page.ts";
import { createPreviewFrame } from "../preview/preview-frame.ts";
import { t } from "../texts.ts";
import { cancelGeneration } from "../work/generation.ts";
import { exportHtml, importProject, openInteractivePreview, saveRevision } from "../work/projects.ts";
import type { Workbench } from "../work/workbench.ts";
import { createCodeView } from "./code-view.ts";
import { projectList } from "./history.ts";
import { regionPicker } from "./region-picker.ts";

/**
 * Relies on the order of the shared list: the desktop size first, the phone size second.
 */
const viewports = { desktop: IMAGE_TO_UI_VIEWPORTS[0], phone: IMAGE_TO_UI_VIEWPORTS[1] };

export interface Stage {
  template(): TemplateResult;
  /** After each drawing. */
  update(): void;
}

/** The page at the size of a desktop or a phone, or its code. */
export function createStage(workbench: Workbench): Stage {
  // Created once for each stage and then placed into every drawing that has a revision, so the
  // same elements are reused instead of being built anew.
  const frame = createPreviewFrame(t("preview"));
  const codeView = createCodeView(workbench);
  // Remembers the last verdict together with the page it was made for. The starting value means
  // that an empty page needs no window and is not examined.
  let judged = { html: "", needsWindow: false };
  // Holds the page that crashed rather than a flag. As soon as workbench.html differs, the
  // comparison fails and the preview is tried again without any reset.
  let crashed: string | undefined;
  frame.onLeave((cause) => {
    // Other causes for leaving the page are ignored here.
    if (cause !== "crashed") return;
    crashed = workbench.html;
    workbench.changed();
  });

  function needsWindow(): boolean {
    // Both template() and update() ask this question, and drawings are frequent, so the page is
    // examined again only when its text has changed.
    if (judged.html !== workbench.html) {
      judged = { html: workbench.html, needsWindow: detectInteractivePreview(workbench.html) };
    }
    return judged.needsWindow;
  }

  function content() {
    const { revision, tab, tools, viewport } = workbench;
    if (!revision) return emptyStage(workbench);
    const { width, height } = viewports[viewport];
    // While nothing has crashed the variable is undefined, which equals no page text, not even an
    // empty one.
    const isCrashed = crashed === workbench.html;
    // An open capture suppresses the notice, because the region picker lies inside the page
    // element that a notice would hide. If a page both crashed and needs a window, the crash is
    // what gets reported.
    const showsNotice = tab === "preview" && !tools.capture && (isCrashed || needsWindow());
    // The frame stays in its place, since a frame that is moved loads its page again.
    return html`<div
        class="image-to-ui-page"
        style="--page-width:${width};--page-height:${height}"
        ?hidden=${tab === "code" || showsNotice}
      >
        <div class="page">${frame.dom}${tools.capture ? regionPicker(workbench) : nothing}</div>
      </div>
      ${codeView.dom} ${showsNotice ? (isCrashed ? crashNotice() : interactionNotice(workbench)) : nothing}`;
  }

  function crashNotice() {
    const loadAgain = () => {
      // Must be cleared before the redraw is requested; otherwise the notice would be drawn again
      // and update() would still withhold the page from the frame.
      crashed = undefined;
      workbench.changed();
    };
    return studioPlace({
      icon: "alert-triangle",
      title: t("pageCrashed"),
      action: { label: t("retry"), run: loadAgain },
    });
  }

  return {
    template: () => html`${head(workbench)} ${activityBar(workbench)}
      <div class="stage-body image-to-ui-stage">${content()}</div>`,
    update() {
      codeView.update();
      const { revision, tab, html: page } = workbench;
      // A crashed page, or one that needs its own window, is replaced by null so that it does not
      // run in the frame. On the code tab neither branch applies: the frame is left as it was, and
      // switching tabs does not by itself touch it.
      if (!revision) frame.show(null);
      else if (tab === "preview") frame.show(page === crashed || needsWindow() ? null : page);
    },
  };
}

function head(workbench: Workbench) {
  const { revision, tab, viewport, isBusy, isDirty } = workbench;
  // Tabs, sizes, saving and export all refer to a revision, so without one there is no head.
  if (!revision) return nothing;
  const tabs = tabList({
    name: "image-to-ui",
    label: t("views"),
    value: tab,
    options: [
      { value: "preview", label: t("preview") },
      { value: "code", label: t("code") },
    ],
    choose(chosen) {
      workbench.tab = chosen;
      workbench.changed();
    },
  });
  const size = (value: Workbench["viewport"], glyph: string) =>
    iconAction({
      label: t(value),
      icon: glyph,
      pressed: viewport === value,
      run() {
        workbench.viewport = value;
        workbench.changed();
      },
    });
  const sizes = html`<div role="group" class="image-to-ui-sizes" aria-label=${t("viewport")}>
    ${size("desktop", "device-desktop")}${size("phone", "device-mobile")}
  </div>`;
  // The button is shown on the code tab even when there is nothing to save, but it is disabled
  // until there are unsaved edits. On the preview tab it appears only with such edits.
  const save = html`<button
    type="button"
    class="button small"
    data-image-to-ui-save
    ?disabled=${isBusy || !isDirty}
    @click=${() => saveRevision(workbench)}
  >
    ${icon("device-floppy")}${t("save")}
  </button>`;
  return stageHead(
    tabs,
    html`${tab === "preview" ? sizes : nothing} ${isDirty || tab === "code" ? save : nothing}
      ${windowButton(workbench)} ${exportButton(workbench)}`,
  );
}

/** Calls attention to itself until the version has been tried. */
function windowButton(workbench: Workbench) {
  const { isBusy, isDirty, tab, previewed, revisionKey } = workbench;
  // The emphasis needs an idle, saved version on the preview tab whose key is not yet in
  // previewed. Once the key is in that set, the next drawing drops the emphasis.
  const isNext = tab === "preview" && !isBusy && !isDirty && !previewed.has(revisionKey);
  // A new key makes lit build a new button instead of updating the old one, so no state of the
  // element is carried over from one version to the next.
  return keyed(
    revisionKey,
    html`<button
      type="button"
      class="button small ${isNext ? "is-next-action" : ""}"
      ?disabled=${isBusy || isDirty}
      @click=${() => openInteractivePreview(workbench)}
    >
      ${icon("external-link")}${t("openPreview")}
    </button>`,
  );
}

function exportButton(workbench: Workbench) {
  // The menu is attached to the button itself, hence currentTarget: the click may have landed on
  // the icon inside it.
  const open = ({ currentTarget }: Event) =>
    openMenu(currentTarget as Element, [
      { label: t("exportHtml"), icon: "file-type-html", choose: () => void exportHtml(workbench) },
      { label: t("exportZip"), icon: "file-zip", choose: () => void workbench.tools.exportZip() },
    ]);
  return html`<button
    type="button"
    class="button small"
    data-image-to-ui-export
    aria-haspopup="menu"
    ?disabled=${workbench.isBusy || workbench.tools.working !== null}
    @click=${open}
  >
    ${icon("download")}${t("export")}
  </button>`;
}

function activityBar(workbench: Workbench) {
  const { job } = workbench;
  if (!job) return nothing;
  // The same text serves the status line and the progress bar, so both switch to "cancelling"
  // together.
  const text = job.isCancelling ? t("cancelling") : job.text;
  return html`<div class="image-to-ui-activity">
    <span role="status">${text}</span>
    <time>${t("elapsed")}${elapsed(job.since, 2)}</time>
    <button type="button" class="text-action" ?disabled=${job.isCancelling} @click=${() => cancelGeneration(workbench)}>
      ${t("stop")}
    </button>
    ${progressBar(text)}
  </div>`;
}

function emptyStage(workbench: Workbench) {
  // While the first version is being made, a blank page of fixed size holds the place. Otherwise
  // the user can import a project or open one from the list.
  if (workbench.job) {
    return html`<div class="image-to-ui-page" style="--page-width:1366;--page-height:900">
      <div class="page is-coming"><span class="working"></span><p>${t("generating")}</p></div>
    </div>`;
  }
  const action = { label: t("import"), run: () => void importProject(workbench) };
  return html`${studioPlace({ icon: "layout-collage", title: t("waiting"), text: t("waitingText"), action })}
  ${projectList(workbench)}`;
}

/**
 * Unsaved edits change the text to a request to save first. They also remove the action, as does a
 * busy workbench, so the window cannot be opened from here in either state.
 */
function interactionNotice(workbench: Workbench) {
  return html`${studioPlace({
    icon: "app-window",
    title: t("needsWindow"),
    text: workbench.isDirty ? t("saveBeforePreview") : t("needsWindowText"),
    action:
      workbench.isDirty || workbench.isBusy
        ? undefined
        : { label: t("openPreview"), run: () => void openInteractivePreview(workbench) },
  })}`;
}
