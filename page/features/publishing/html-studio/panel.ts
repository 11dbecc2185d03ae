/*
 * Builds the HTML studio's panel around one Studio object, which holds the state that the toolbar,
 * stage, footer and preview share. Code that changes this state asks the studio to draw, and
 * renderPanel then redraws the panel from it with lit-html. Events of the preview frame, the file
 * picker and the keyboard are passed on to the functions for loading, editing and saving. Drawing
 * is also the moment at which unsaved changes are stored, so a change that isn't followed by a
 * drawing isn't kept.
 */
import { html, nothing, render } from "lit-html";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { parentDirectoryOf } from "../../../../shared/publishing/publish-source.ts";
import { PLUGIN_IDS } from "../../../../shared/skills/plugin-ids.ts";
import { documentationForPlugin } from "../../../../shared/window/documentation-pages.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { closeMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { panelHead } from "../../../controls/panels/panel-head.ts";
import { neighbours } from "../../../conversation/neighbours.ts";
import type { Panel, PanelServices } from "../../panel.ts";
import { createUnsavedReport } from "../../unsaved-report.ts";
import { receiveEditorMessage, stepThroughEdits } from "./editing.ts";
import { acceptedPictures, replaceSelectedImage } from "./image-replace.ts";
import { createChangeKeeper } from "./kept-changes.ts";
import { loadPreview, previewLeft, previewLoaded, setSourcePath } from "./preview.ts";
import { saveHtmlStudioEdit } from "./save.ts";
import { createStage } from "./stage.ts";
import { type PreviewState, Studio, type StudioApi } from "./studio.ts";
import { type TextKey, t } from "./texts.ts";
import { type ToolbarActions, toolbar } from "./toolbar.ts";
import "./panel.css";

export interface HtmlStudioPanel extends Panel {
  /** Returns true if the file was taken. */
  edit(path: string): boolean;
}

type Services = Pick<PanelServices, "whileShown" | "reveal" | "back" | "close"> & { api: StudioApi };

export function mount(root: HTMLElement, page: Services): HtmlStudioPanel {
  // renderPanel is hoisted, but it uses constants that are assigned further down. The studio must
  // not draw before mount has got past them.
  const studio = new Studio(page.api, renderPanel);
  const picker = Object.assign(document.createElement("input"), {
    id: "html-studio-image-picker",
    type: "file",
    accept: acceptedPictures,
    hidden: true,
  });
  const actions: ToolbarActions = {
    choosePicture: () => picker.click(),
    reveal: () => page.reveal(parentDirectoryOf(studio.activeSourcePath)),
    publish() {
      const sourcePath = studio.activeSourcePath;
      const displayName = displayNameForPath(sourcePath);
      if (!studio.isValid) return studio.say("notHtmlToPublish");
      const source = { kind: "html-file", origin: "manual-picker", sourcePath, displayName } as const;
      neighbours.publishArtifact(source, "html-studio.publish");
    },
  };
  const reportUnsaved = createUnsavedReport(page.api, "html-studio");
  const keepChanges = createChangeKeeper(studio);
  const stage = createStage(studio, actions.choosePicture);

  studio.frame.onLoad(() => previewLoaded(studio));
  studio.frame.onLeave((cause) => previewLeft(studio, cause));
  studio.frame.onMessage((data) => receiveEditorMessage(studio, data));
  picker.addEventListener("change", () => {
    // The file is taken before the value is cleared, which empties the list. Clearing it lets the
    // same picture be chosen twice in a row, as the browser otherwise reports no change.
    const file = picker.files?.[0];
    picker.value = "";
    if (file) void replaceSelectedImage(studio, file);
  });

  function renderPanel(): void {
    // The call stores the changes as well as telling whether they are kept. Edits are therefore
    // reported as unsaved just when storing them failed or their pictures were too large, not
    // whenever there are some.
    reportUnsaved(!keepChanges());
    render([head(page), toolbar(studio, actions), stage.dom, footer(studio), picker], root);
    // Comes after render, which on the first drawing is what puts the stage into the panel.
    stage.update();
  }

  function handleKey(event: KeyboardEvent): void {
    const { target, ctrlKey, metaKey, altKey, shiftKey, isComposing } = event;
    // A control that goes when it was used, as the one for pictures, leaves the focus to the body.
    const isHere = target === document.body || (target instanceof Node && root.contains(target));
    // Ctrl and Cmd both count. Alt is left out, and so are keys that belong to an input method's
    // unfinished text.
    if (!isHere || (!ctrlKey && !metaKey) || altKey || isComposing) return;
    const key = event.key.toLowerCase();
    if (key === "s") void saveHtmlStudioEdit(studio);
    else if (key === "z" || key === "y") stepThroughEdits(studio, key === "y" || shiftKey ? "redo" : "undo");
    else return;
    // Reached for the handled keys alone, so other shortcuts, such as copying, keep their usual
    // effect.
    event.preventDefault();
  }

  return {
    render: renderPanel,
    show() {
      // The listener sits on the document because the focus may be on the body. The signal takes
      // it away again, so repeated showing doesn't make one key press act twice.
      document.addEventListener("keydown", handleKey, { signal: page.whileShown() });
      void refresh(studio);
    },
    hide: closeMenu,
    edit: (path) => setSourcePath(studio, path),
  };
}

/** The agent or another editor may have changed the page or its styles meanwhile. Only a changed page ends the editing. */
async function refresh(studio: Studio): Promise<void> {
  const { activeSourcePath: sourceHtmlPath, previewToken } = studio;
  if (!sourceHtmlPath) return;
  // A check that fails counts as a changed page, so the page is read again and the failure can
  // show up there.
  if (studio.editing && (await studio.api.isHtmlStudioPageCurrent({ sourceHtmlPath }).catch(() => false))) return;
  // Looked at after the wait, during which another load may have begun, the user may have typed,
  // or a save may have started. Reading the page now would throw that away.
  if (previewToken === studio.previewToken && !studio.hasUnsavedChanges && !studio.saving) void loadPreview(studio);
}

function head({ back, close }: Services) {
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "browser",
    helpPage: documentationForPlugin(PLUGIN_IDS.htmlStudio),
    tools: html`<button type="button" id="html-studio-panel-close" class="button quiet small" @click=${() => back()}>
      ${icon("arrow-left")} ${t("back")}
    </button>`,
    close,
  });
}

function footer(studio: Studio) {
  const fileName = studio.isValid ? displayNameForPath(studio.activeSourcePath) : t("noFile");
  return html`<footer class="html-studio-footer">
    <span id="html-studio-preview-footer-file">${fileName}</span>
    ${studio.isBuilding ? buildLine(studio) : nothing}
    <p id="html-studio-status" role="status">${studio.status()}</p>
    <p class="html-studio-hint" ?hidden=${studio.status() !== ""}>${hint(studio)}</p>
    <span id="html-studio-preview-footer-state">${t(`${studio.previewDevice}Preview`)} · ${t(stateLabel(studio))}</span>
  </footer>`;
}

function buildLine({ api }: Studio) {
  return progressLine({ text: t("building"), action: { label: t("stop"), run: () => api.stopHtmlStudioBuild() } });
}

/** Says what to do while editing, or why editing can't start. */
function hint({ editing, previewState, hasEditableContent }: Studio): string {
  if (editing) return t("editingHint");
  return previewState === "ready" && !hasEditableContent ? t("nothingEditable") : "";
}

/**
 * The Record type makes a new preview state without a label a compile error.
 */
const previewLabels: Record<PreviewState, TextKey> = {
  empty: "stateEmpty",
  loading: "stateLoading",
  ready: "stateReady",
  unbuilt: "stateUnbuilt",
  error: "stateError",
};

/**
 * The order decides. Changes stay unsaved while they are being saved, so saving comes first. An
 * edit made during a save leaves the file both saved and unsaved, and unsaved has to win. Saved
 * comes before editing, since editing may go on after a save.
 */
function stateLabel(studio: Studio): TextKey {
  if (studio.saving) return "stateSaving";
  if (studio.hasUnsavedChanges) return "stateUnsaved";
  if (studio.lastSaved?.editableHtmlPath === studio.activeSourcePath) return "stateSaved";
  return studio.editing ? "stateEditing" : previewLabels[studio.previewState];
}
