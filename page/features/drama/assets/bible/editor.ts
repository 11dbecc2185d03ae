/*
 * Shows one dialog in two states: first a form with the asset's written settings, then, after
 * saving, what the new revision means. `impact` decides between them and is set only by a
 * successful save. That save also puts the revision into `library.assets` and selects it, and then
 * hands over to checkImpact. `draw` reads `library.busy`, `status` and `impact` each time, so a
 * change to them shows at the next render.
 */
import { html, render, type TemplateResult } from "lit-html";
import type { DramaAssetBible, DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { createModal } from "../../../../controls/floating/modal.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { type AssetLibrary, showDialog, whileBusy } from "../state.ts";
import { selectAsset } from "../usage.ts";
import { BIBLE_FIELDS, type BibleImpact, checkImpact } from "./impact.ts";
import { impactActions, impactView } from "./impact-view.ts";
import { t } from "./texts.ts";

const LONGEST_FIELD = 4_000;

/** Edits the written settings of an asset. They become a new revision, to which the user may then move shots. */
export function openBibleEditor(library: AssetLibrary, opened: DramaAssetRevision): void {
  if (library.busy) return;
  let impact: BibleImpact | undefined;
  let status = "";
  const dialog = createModal("dialog drama-bible", close);

  function close(): void {
    dialog.close();
  }

  async function save(): Promise<void> {
    const { revisePromptCorvantaDramaAsset: revise } = library.api;
    // Once `impact` is set the revision exists, and a second save would make another.
    if (library.busy || impact || !revise) return;
    // Read before the library gets busy: the fieldset is then disabled, and FormData leaves out
    // disabled fields, whose missing values would be read as the text "null".
    const bible = readBible(dialog);
    await whileBusy(library, async () => {
      status = t("saving");
      library.render();
      try {
        const saved = await revise({ assetRevisionId: opened.id, bible });
        // The answer may come after the screen or the dialog has gone, and then nothing here is
        // touched.
        if (!library.alive || !dialog.open) return;
        // Filtered first, so that a revision that is already in the list doesn't appear twice.
        library.assets = [...library.assets.filter(({ id }) => id !== saved.id), saved];
        const isOpen = () => dialog.open;
        impact = { opened, saved, preview: undefined, shown: [], ticked: [], status: "", isOpen, close };
        selectAsset(library, saved.id);
      } catch (error) {
        status = dramaAuthoringErrorMessage(error);
      }
    });
    // Runs after whileBusy has ended. A failed save leaves `impact` undefined, so the form stays,
    // with the error below it.
    if (impact) await checkImpact(library, impact);
  }

  function draw(): void {
    const { busy } = library;
    dialog.ariaBusy = String(busy);
    render(
      html`<h2>${impact ? t("impact.title") : t("title", { name: opened.name })}</h2>
        <p>${t(impact ? "impact.help" : "help")}</p>
        ${
          impact
            ? impactView(library, impact)
            : html`<form @submit=${(event: Event) => event.preventDefault()}>
                <fieldset ?disabled=${busy}>${fields(opened.bible)}</fieldset>
              </form>`
        }
        <p role="status">${impact ? impact.status : status}</p>
        <div class="actions">
          <button type="button" class="button" data-drama-bible-close ?disabled=${busy} @click=${close}>
            ${t(impact ? "later" : "cancel")}
          </button>
          ${impact ? impactActions(library, impact) : saveButton()}
        </div>`,
      dialog,
    );
  }

  const saveButton = (): TemplateResult =>
    html`<button
      type="button"
      class="button primary"
      data-drama-bible-save
      ?disabled=${library.busy || !library.api.revisePromptCorvantaDramaAsset}
      @click=${save}
    >
      ${t("save")}
    </button>`;

  dialog.dataset.dramaBibleDialog = "";
  dialog.ariaLabel = t("label");
  showDialog(library, dialog, draw);
  dialog.querySelector("textarea")?.focus();
}

/**
 * lit-html sets a property only when the bound value has changed. `opened.bible` stays the same
 * while the dialog is open, so a redraw keeps what the user has typed.
 */
const fields = (bible: DramaAssetBible = {}): TemplateResult =>
  html`${BIBLE_FIELDS.map(
    (name) =>
      html`<label class="field">
        <span class="label">${t(name)}</span>
        <textarea
          class="input"
          name=${name}
          rows="2"
          maxlength=${LONGEST_FIELD}
          data-drama-bible-field=${name}
          .value=${bible[name] ?? ""}
        ></textarea>
      </label>`,
  )}
  <label class="check">
    <input type="checkbox" name="locked" data-drama-bible-locked .checked=${bible.locked ?? false} />${t("locked")}
  </label>
  <p>${t("locked.hint")}</p>`;

/** An emptied field is left out, so that the new revision has none. */
function readBible(dialog: HTMLElement): DramaAssetBible {
  const values = new FormData(dialog.querySelector("form")!);
  // FormData holds a checkbox only while it is ticked, so its presence is the value.
  const bible: DramaAssetBible = { locked: values.has("locked") };
  for (const name of BIBLE_FIELDS) {
    // A field with nothing but spaces counts as empty.
    const text = String(values.get(name)).trim();
    if (text !== "") bible[name] = text;
  }
  return bible;
}
