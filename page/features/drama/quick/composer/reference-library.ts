/*
 * Builds the modal in which the references of a draft are searched, chosen, uploaded or sent off
 * to be made. Its state lives in the variables of one function, and every change to them ends in
 * draw, which renders the whole content again. The choice is a copy of the draft's ids that only
 * apply writes back, so closing in any other way drops it. An upload is different: the new asset
 * joins the screen's assets at once and stays there even if the choice is cancelled.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { createModal, showModalOnce } from "../../../../controls/floating/modal.ts";
import { icon } from "../../../../controls/icon.ts";
import { closeButton } from "../../../../controls/panels/panel-head.ts";
import { tabList } from "../../../../controls/panels/tabs.ts";
import { studioPlace } from "../../../prompt-studio/look/places.ts";
import { assetImage } from "../../asset-image.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaNote } from "../../look/screen.ts";
import { attachCorvantaClickGuidance } from "../../studio/click-guidance.ts";
import { MAX_QUICK_REFERENCES } from "../draft.ts";
import { isSeen, rememberSeen } from "../hints.ts";
import type { MaterialKind, QuickScreen } from "../quick-screen.ts";
import { changeDraft } from "./change-draft.ts";
import { t } from "./texts.ts";
import "../../../prompt-studio/references/picker/reference-picker.css";

/** The example characters that ship. */
export const isBuiltin = ({ assetId }: DramaAssetRevision): boolean => assetId.startsWith("builtin-");

/** Lets the user choose the references of a draft, which changes only when the choice is applied. */
export function openReferenceLibrary(screen: QuickScreen, opened: MaterialKind): void {
  // A Set keeps the order of insertion, which becomes the order in the draft. It may also hold ids
  // whose assets aren't offered any more: these take up places among the nine but are missing from
  // the summary.
  const selected = new Set(screen.options.draft.assetRevisionIds);
  let kind = opened;
  let query = "";
  let notice = "";
  let isUploading = false;

  // During an upload this callback leaves the dialog open.
  const dialog = createModal("dialog drama-wide reference-picker", () => isUploading || dialog.close());
  // Read anew on each call, because an upload puts a new options object on the screen.
  const assets = () => screen.options.assets;

  function choose({ id }: DramaAssetRevision): void {
    notice = "";
    // delete tells whether the id was there, so one click takes a chosen asset out and another
    // puts it back, now at the end. With nine chosen, a tenth leaves the Set as it is and only
    // sets the notice.
    if (!selected.delete(id)) {
      if (selected.size < MAX_QUICK_REFERENCES) selected.add(id);
      else notice = t("full");
    }
    draw();
  }

  // The flag is drawn before the wait, so that the lists and most buttons are disabled while the
  // host works. The new picture gets the kind of the open tab.
  async function upload(): Promise<void> {
    isUploading = true;
    notice = "";
    draw();
    try {
      const asset = await screen.options.onUploadAsset!(kind);
      // The host may return nothing, and then the library and the choice stay as they were. An
      // asset whose id is already known replaces the old entry and moves to the end, so no id is
      // listed twice.
      if (asset)
        screen.options = { ...screen.options, assets: [...assets().filter(({ id }) => id !== asset.id), asset] };
      if (asset && selected.size < MAX_QUICK_REFERENCES) selected.add(asset.id);
      else if (asset) notice = t("full.uploaded");
    } catch (error) {
      // A failure becomes the notice in the header, and the choice made so far is kept.
      notice = dramaAuthoringErrorMessage(error);
    }
    // Reached after success and failure alike. Without it the dialog would stay disabled.
    isUploading = false;
    draw();
  }

  function apply(): void {
    dialog.close();
    changeDraft(screen, { assetRevisionIds: [...selected] });
  }

  /** The image studio returns what is made there to this draft. */
  function makeOne(): void {
    // Once this is remembered, later openings no longer attach the click guidance to the button.
    rememberSeen("inspiration");
    // The choice is written to the draft before the user leaves, as it would be lost with the
    // dialog.
    apply();
    const { draft, onCreateMaterial } = screen.options;
    onCreateMaterial?.({ kind, draftId: draft.id, projectId: draft.projectId });
  }

  function group(title: string, members: DramaAssetRevision[]): TemplateResult | typeof nothing {
    // An empty group loses its heading too.
    if (members.length === 0) return nothing;
    return html`<p>${title}</p>
      <div class="drama-choices">${repeat(members, ({ id }) => id, card)}</div>`;
  }

  const card = (asset: DramaAssetRevision) => {
    const isSelected = selected.has(asset.id);
    // aria-pressed is an ordinary attribute, so it is written out as "true" or "false" and is
    // there in both states.
    return html`<button
      type="button"
      class="drama-choice"
      data-drama-quick-asset=${asset.id}
      aria-label=${asset.name}
      aria-pressed=${isSelected}
      @click=${() => choose(asset)}
    >
      <span class="drama-frame">${assetImage(screen.options.images, asset)}</span>
      ${isSelected ? html`<span class="check" aria-hidden="true">${icon("check")}</span>` : nothing}
      <b>${asset.name}</b>
      ${asset.revision > 1 ? html`<small>${t("revision", { revision: asset.revision })}</small>` : nothing}
    </button>`;
  };

  function draw(): void {
    // An empty query matches every name. The search tells upper from lower case and covers only
    // the open tab.
    const matches = assets().filter((asset) => asset.kind === kind && asset.name.includes(query));
    // Counts over both tabs whatever the query, so eight characters and one scene read the same
    // from either tab.
    const count = (wanted: MaterialKind) =>
      assets().filter((asset) => selected.has(asset.id) && asset.kind === wanted).length;
    // A notice takes the place of the line about the limit. Changing the tab clears the query, and
    // live makes the search box follow.
    render(
      html`<header>
          <div>
            <h2>${t("library")}</h2>
            ${notice ? dramaNote(notice, "danger") : html`<p>${t("limit")}</p>`}
          </div>
          ${closeButton(t("library.close"), () => dialog.close())}
        </header>
        <fieldset class="reference-picker-source" ?disabled=${isUploading}>
          ${tabList<MaterialKind>({
            name: "drama-quick-library",
            label: t("library"),
            value: kind,
            options: (["character", "scene"] as const).map((value) => ({ value, label: t(value) })),
            choose(next) {
              kind = next;
              query = "";
              draw();
            },
          })}
          <input
            type="search"
            class="input"
            placeholder=${t("search")}
            aria-label=${t("search")}
            .value=${live(query)}
            @input=${(event: Event) => {
              query = (event.target as HTMLInputElement).value;
              draw();
            }}
          />
        </fieldset>
        <fieldset class="reference-picker-list" ?disabled=${isUploading}>
          ${group(t("builtin"), matches.filter(isBuiltin))}
          ${group(
            t(`own.${kind}`),
            matches.filter((asset) => !isBuiltin(asset)),
          )}
          ${matches.length === 0 ? studioPlace({ icon: "photo-search", title: t("noMatch") }) : nothing}
        </fieldset>
        <footer>
          ${dramaAction({
            ...{ label: t("inspiration"), icon: "sparkles", large: true, disabled: isUploading, run: makeOne },
            marks: { "data-drama-quick-inspiration": "" },
          })}
          ${dramaAction({
            ...{ label: t("upload"), icon: "upload", large: true, busy: isUploading, run: () => void upload() },
            disabled: !screen.options.onUploadAsset,
          })}
          <p role="status" data-drama-quick-selection-summary>
            ${t("summary", { characters: count("character"), scenes: count("scene") })}
          </p>
          ${dramaAction({
            ...{ label: t("cancel"), large: true, disabled: isUploading, run: () => dialog.close() },
            marks: { "data-drama-quick-library-cancel": "" },
          })}
          ${dramaAction({
            ...{ kind: "primary", large: true, disabled: isUploading, run: apply },
            label: selected.size > 0 ? t("use.count", { count: selected.size }) : t("use"),
            marks: { "data-drama-quick-apply-assets": "" },
          })}
        </footer>`,
      dialog,
    );
    // The dialog is the container of the rendering and not part of the template, so its own
    // attribute is set by hand.
    dialog.ariaBusy = String(isUploading);
  }

  dialog.ariaLabel = t("library");
  dialog.dataset.dramaQuickLibrary = opened;
  // Drawn before it is shown, so that the modal opens with its content and the button looked up
  // below exists.
  draw();
  showModalOnce(dialog);
  // When the screen's signal aborts, the dialog closes without applying the choice.
  screen.options.whileShown?.().addEventListener("abort", () => dialog.close());
  const inspiration = dialog.querySelector<HTMLElement>("[data-drama-quick-inspiration]")!;
  if (!isSeen("inspiration")) attachCorvantaClickGuidance(inspiration);
}
