/*
 * Shows the dialog in which files are picked, named and saved as assets. Its state lives in one
 * upload object: picking fills it, the fields write into it, and savePicked() takes saved paths
 * out of it and leaves a message there. draw() shows that object and is also registered with the
 * library, so progress appears whenever the library is drawn. The dialog closes by itself only
 * when everything has been saved.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { DRAMA_ASSET_KINDS, type DramaAssetKind } from "../../../../../shared/drama/asset-records.ts";
import { displayNameForPath } from "../../../../../shared/paths.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { createModal } from "../../../../controls/floating/modal.ts";
import { icon } from "../../../../controls/icon.ts";
import { createAssetImages } from "../../asset-image.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { assetPreview, filmPreview } from "../preview.ts";
import { type AssetLibrary, showDialog } from "../state.ts";
import { t as assetText } from "../texts.ts";
import { type AssetUpload, mimeTypeOf, savePicked } from "./save-picked.ts";
import { t } from "./texts.ts";

/** Lets the user choose files and saves them as assets. What was picked is forgotten when the dialog closes. */
export function openUploadDialog(library: AssetLibrary): void {
  if (library.busy) return;
  const upload: AssetUpload = { picked: [], name: "", kind: "character", status: "" };
  const images = createAssetImages(library.thumbnailAddress);
  // One element for each path, kept between drawings.
  const films = new Map<string, HTMLElement>();
  let isPicking = false;
  const dialog = createModal("dialog drama-upload", (cause) => {
    // A stray press beside the dialog must not throw away what was picked.
    if (cause.type !== "pointerdown" || upload.picked.length === 0) close();
  });
  // Wrapped so that a click event isn't passed on to the dialog as its return value.
  const close = () => dialog.close();

  async function pick(): Promise<void> {
    // A new pick during a save would replace the list that the save is shortening, and a second
    // picker must not open over the first.
    if (library.busy || isPicking) return;
    isPicking = true;
    try {
      const choose = library.api.pickPromptCorvantaDramaAssets;
      if (!choose) throw new Error(t("pick.noService"));
      const paths = await choose();
      // An empty answer leaves the earlier pick as it was. Otherwise the new files replace it;
      // they aren't added to it.
      if (paths.length > 0) {
        // A file may have changed since it was picked before.
        forgetPreviews();
        Object.assign(upload, { picked: paths, status: "" });
      }
    } catch (error) {
      upload.status = dramaAuthoringErrorMessage(error);
    }
    isPicking = false;
    // The user may have closed the dialog while the picker was open.
    if (dialog.open) draw();
  }

  function forgetPreviews(): void {
    images.drop();
    films.clear();
  }

  async function save(): Promise<void> {
    // A refusal, such as for an unsupported format, only sets the status and draws nothing, so the
    // dialog is drawn below. After a partial save the files that are left stay picked and can be
    // saved again.
    const isSaved = await savePicked(library, upload);
    if (isSaved) close();
    else if (dialog.open) draw();
  }

  function file(path: string): TemplateResult {
    const name = displayNameForPath(path);
    // A file of unknown format is still shown, with a sign in place of a picture; saving then
    // refuses the whole pick.
    const mimeType = mimeTypeOf(path) ?? "";
    return html`<figure data-tooltip=${name}>
      ${mimeType.startsWith("video/") ? film(path) : assetPreview(images, { id: path, uri: path, name, mimeType })}
      <figcaption>${name}</figcaption>
    </figure>`;
  }

  function film(path: string): HTMLElement {
    // A new element at each drawing would load the film from the start with every change of the
    // status.
    const preview = films.get(path) ?? filmPreview(library.api, path);
    films.set(path, preview);
    return preview;
  }

  function draw(): void {
    const { busy } = library;
    const { picked, name, kind, status } = upload;
    const count = picked.length;
    dialog.ariaBusy = String(busy);
    render(
      html`<h2>${t("title")}</h2>
        <form @submit=${submit}>
          <fieldset ?disabled=${busy}>
            <button
              type="button"
              class="drama-upload-pick"
              data-drama-assets-pick
              aria-label=${count > 0 ? t("picked.label", { count }) : nothing}
              @click=${pick}
            >
              ${
                count > 0
                  ? html`<span class="drama-upload-files" data-drama-picked-files>${repeat(picked, (path) => path, file)}</span>
                      <span>${t("picked", { count })}</span>`
                  : html`${icon("photo-plus")}<b>${t("pick")}</b><small>${t("pick.hint")}</small>`
              }
            </button>
            <label class="field">
              <span class="label">${t("name")}</span>
              <input
                class="input"
                data-drama-assets-name
                placeholder=${t("name.hint")}
                .value=${name}
                @input=${(event: Event) => (upload.name = (event.target as HTMLInputElement).value)}
              />
            </label>
            <label class="field">
              <span class="label">${t("kind")}</span>
              ${selectControl({
                label: t("kind"),
                value: kind,
                options: DRAMA_ASSET_KINDS.map((value) => ({ value, label: assetText(value) })),
                choose: (chosen) => (upload.kind = chosen as DramaAssetKind),
              })}
            </label>
          </fieldset>
        </form>
        <p role="status">${status}</p>
        <div class="actions">
          <button type="button" class="button" @click=${close}>${t("close")}</button>
          <button type="button" class="button primary" data-drama-assets-save ?disabled=${busy} @click=${save}>
            ${t(library.project === undefined ? "save" : "save.inProject")}
          </button>
        </div>`,
      dialog,
    );
  }

  // The save button stands outside the form, so this answers the Enter key in the name field.
  // Without preventDefault() the browser would send the form and load the page anew.
  function submit(event: Event): void {
    event.preventDefault();
    void save();
  }

  dialog.ariaLabel = t("title");
  // Runs however the dialog is closed, so the pictures are dropped in each case.
  dialog.addEventListener("close", images.drop);
  showDialog(library, dialog, draw);
}
