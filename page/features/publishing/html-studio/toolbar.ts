/*
 * Draws the studio's toolbar: three menus, the state of the preview, and buttons for reloading,
 * editing and saving. At each render the commands are worked out anew from the studio's state, and
 * the menus and buttons share these objects, so a command has the same label and is disabled in
 * the same cases wherever it appears. The toolbar keeps no state of its own; a choice changes the
 * studio or calls an action, and the next render shows the result.
 */
import { html, type TemplateResult } from "lit-html";
import { type MenuEntry, toggleMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { toggleEditing } from "./editing.ts";
import { pickSource, reloadPreview } from "./preview.ts";
import { discardChanges, saveHtmlStudioEdit } from "./save.ts";
import { type PreviewDevice, previewSizes } from "./scale.ts";
import type { PreviewState, Studio } from "./studio.ts";
import { type TextKey, t } from "./texts.ts";

/** What the toolbar asks of the panel and the window. */
export interface ToolbarActions {
  choosePicture(): void;
  reveal(): void;
  publish(): void;
}

/**
 * The Record type demands an icon for each key of previewSizes, so a new device doesn't compile
 * without one.
 */
const deviceIcons: Record<PreviewDevice, string> = {
  desktop: "ti ti-device-desktop",
  tablet: "ti ti-device-tablet",
  mobile: "ti ti-device-mobile",
};

/**
 * Editing isn't a preview state, but has its own caption here, because it takes the place of
 * "ready" while it lasts. The tone ends up in the dot's data-tone attribute.
 */
const captions: Record<PreviewState | "editing", [text: TextKey, tone: string]> = {
  empty: ["captionEmpty", "muted"],
  loading: ["captionLoading", "primary"],
  ready: ["captionReady", "success"],
  editing: ["stateEditing", "primary"],
  unbuilt: ["stateUnbuilt", "muted"],
  error: ["captionError", "danger"],
};

/**
 * Decides in one place what can be done at the moment. Nearly everything waits while a load or a
 * save runs; reveal needs no more than a valid path.
 */
function commandsOf(studio: Studio, actions: ToolbarActions) {
  const { isBusy, isValid, hasUnsavedChanges } = studio;
  const command = (label: TextKey, icon: string, enabled: boolean, choose: () => void) => ({
    label: t(label),
    icon,
    disabled: !enabled,
    choose,
  });
  // Choosing another page or publishing would leave the edits behind, so both wait until these are
  // saved or discarded.
  const mayLeavePage = !isBusy && !hasUnsavedChanges;
  // Publishing also needs a page that has been shown: one that is unbuilt or failed to load has a
  // valid path, but isn't ready.
  const mayPublish = mayLeavePage && isValid && studio.previewState === "ready";
  const toggleLabel = studio.editing ? "stopEditing" : "startEditing";
  // A running save comes first, so the label doesn't switch between copy and project while it
  // lasts.
  const saveLabel = studio.saving ? "saving" : studio.savesIntoProject ? "saveIntoProject" : "save";
  return {
    choose: command(isValid ? "chooseOther" : "choose", "ti ti-file-code", mayLeavePage, () => pickSource(studio)),
    toggle: command(toggleLabel, "ti ti-pencil", !isBusy && studio.isEditorAvailable, () => toggleEditing(studio)),
    replace: command("replace", "ti ti-photo", studio.canReplace, actions.choosePicture),
    save: command(saveLabel, "ti ti-device-floppy", !isBusy && hasUnsavedChanges, () => saveHtmlStudioEdit(studio)),
    discard: command("discard", "ti ti-arrow-back-up", !isBusy && hasUnsavedChanges, () => discardChanges(studio)),
    refresh: command("refresh", "ti ti-refresh", !isBusy && isValid, () => reloadPreview(studio)),
    reveal: command("reveal", "ti ti-folder-open", isValid, actions.reveal),
    publish: { ...command("publish", "ti ti-cloud-upload", mayPublish, actions.publish), detail: t("publishHint") },
  };
}

function deviceEntries(studio: Studio): MenuEntry[] {
  // The menu follows the order of previewSizes. The cast is needed because Object.keys returns
  // plain strings.
  return (Object.keys(previewSizes) as PreviewDevice[]).map((device) => ({
    label: t(device),
    icon: deviceIcons[device],
    detail: `${previewSizes[device].width} × ${previewSizes[device].height}`,
    checked: device === studio.previewDevice,
    choose() {
      studio.previewDevice = device;
      // The point belongs to the page as laid out at the old width, where the picture may have
      // been elsewhere.
      studio.contextPoint = null;
      studio.render();
    },
  }));
}

function menuButton(name: "edit" | "file" | "device", label: string, entries: MenuEntry[]): TemplateResult {
  // The currentTarget is the button itself, even if the click landed on the icon in it, so the
  // menu is attached to the whole button.
  const open = ({ currentTarget }: Event) => toggleMenu(currentTarget as Element, entries, t(`${name}Menu`));
  return html`<button type="button" class="button quiet small" data-html-studio-tool-menu=${name} aria-haspopup="menu" @click=${open}>
    ${label} ${icon("chevron-down")}
  </button>`;
}

export function toolbar(studio: Studio, actions: ToolbarActions): TemplateResult {
  const { choose, toggle, replace, save, discard, refresh, reveal, publish } = commandsOf(studio, actions);
  // Editing goes before the preview's state, which is still "ready" then.
  const [caption, tone] = captions[studio.editing ? "editing" : studio.previewState];
  // The step to highlight: save while there are unsaved edits, else the start of editing if it is
  // possible. Otherwise this is false, and no button is primary.
  const next = studio.hasUnsavedChanges ? save : !studio.editing && !toggle.disabled && toggle;
  // Compares the objects themselves, so the buttons must get the commands of this same commandsOf
  // call, not copies.
  const button = (id: string, command: typeof save) =>
    html`<button type="button" id=${id} class="button small ${command === next ? "primary" : ""}" ?disabled=${command.disabled} @click=${command.choose}>
      ${command.label}
    </button>`;
  // The device menu carries the current device's name as its label, while the other two have fixed
  // ones.
  return html`<div class="html-studio-toolbar">
    ${menuButton("edit", t("editMenu"), [toggle, replace, "separator", save, discard, "separator", choose])}
    ${menuButton("file", t("fileMenu"), [reveal, publish])}
    ${menuButton("device", t(studio.previewDevice), deviceEntries(studio))}
    <span id="html-studio-preview-status"><i id="html-studio-preview-status-dot" data-tone=${tone}></i>${t(caption)}</span>
    <button
      type="button"
      id="html-studio-preview-refresh"
      class="icon-button small"
      aria-label=${refresh.label}
      data-tooltip=${refresh.label}
      ?disabled=${refresh.disabled}
      @click=${refresh.choose}
    >
      ${icon("refresh")}
    </button>
    ${button("html-studio-prepare", toggle)} ${button("html-studio-save-edit", save)}
  </div>`;
}
