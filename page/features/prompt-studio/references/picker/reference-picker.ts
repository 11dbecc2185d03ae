// The dialog in which the user chooses a ready-made picture as a reference. It reports the choice and knows no tasks.
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { createModal, showModalOnce } from "../../../../controls/floating/modal.ts";
import { closeButton } from "../../../../controls/panels/panel-head.ts";
import { tabList } from "../../../../controls/panels/tabs.ts";
import { nearEnd } from "../../library/near-end.ts";
import { readingPlace, studioPlace } from "../../look/places.ts";
import type { LibraryPicture } from "../../studio/image-studio.ts";
import { matchPickerItems, type PickerItem, type PickerSource, type PickerTab, pickerItems } from "./picker-items.ts";
import { t } from "./texts.ts";
import { thumbnailImage } from "./thumbnail-image.ts";
import "./reference-picker.css";

const PAGE_SIZE = 13;

/**
 * The first values come from the opening call, and refresh() replaces some of them later. Only
 * initialTab is read just once, so that newer data can't switch the tab.
 */
export interface ReferencePickerOptions extends PickerSource {
  initialTab: PickerTab;
  targetMedia: "image" | "video";
  /** Whether the favourite pictures are being read, or couldn't be. */
  loading: boolean;
  loadFailed: boolean;
  retry(): void;
  /** Resolves to true if the picture was added, which closes the dialog. */
  onSelect(picture: LibraryPicture): Promise<boolean>;
  onClose(): void;
}

export interface ReferencePicker {
  close(): void;
  /** Shows newer data without moving what the user looks at. */
  refresh(next: Partial<ReferencePickerOptions>): void;
}

/**
 * The variables below are the dialog's whole state, and draw() renders everything from them.
 * Whoever changes one has to call draw() afterwards, or the change stays invisible.
 */
export function openPromptCorvantaReferencePicker(given: ReferencePickerOptions): ReferencePicker {
  let options = given;
  let tab = options.initialTab;
  let query = "";
  // A key and not the item, because pickerItems() makes new objects on each call.
  let selectedKey: string | undefined;
  let limit = PAGE_SIZE;
  // While true, no second addition, change of tab or further page is possible. Closing and
  // refresh() still work.
  let isAdding = false;
  let message = "";

  const dialog = createModal("dialog reference-picker", () => dialog.close());
  // Escape, the close button, close() and a successful addition all end here, so onClose is called
  // from this one place.
  dialog.addEventListener("close", () => {
    options.onClose();
  });

  const allItems = () => pickerItems(tab, options);
  // Looks through the whole tab and not just the matches, so that a choice outlives a search that
  // hides its card.
  const selected = () => allItems().find(({ key }) => key === selectedKey);

  // For a list with other contents: back to the first page, and to the top once the new cards are
  // drawn.
  function startOver(): void {
    limit = PAGE_SIZE;
    draw();
    dialog.querySelector(".reference-picker-list")?.scrollTo(0, 0);
  }

  function showTab(next: PickerTab): void {
    if (isAdding || next === tab) return;
    tab = next;
    query = "";
    selectedKey = undefined;
    startOver();
  }

  function search(text: string): void {
    query = text;
    startOver();
  }

  function clearSearch(): void {
    search("");
    // The pressed button usually disappears with the redraw, and the keyboard focus would be lost
    // with it.
    dialog.querySelector<HTMLElement>("input")?.focus();
  }

  function choose({ key }: PickerItem): void {
    selectedKey = key;
    message = "";
    draw();
  }

  // Called by a click on the button, or by nearEnd, which may still fire when the dialog is busy
  // or closed. With 60 items the limit goes 13, 26, 39, 52, 65; at 65 nothing is left to add and
  // the button goes away.
  function showMore(): void {
    if (isAdding || !dialog.open) return;
    limit += PAGE_SIZE;
    draw();
  }

  async function add(): Promise<void> {
    const item = selected();
    if (isAdding || !item) return;
    isAdding = true;
    message = t("preparing");
    draw();
    // Both outcomes become a text, so a rejection can't leave isAdding set. An empty text stands
    // for success.
    message = await options.onSelect(item.selection).then(
      (isAdded) => (isAdded ? "" : t("refused")),
      () => t("failed"),
    );
    isAdding = false;
    if (message === "") dialog.close();
    else if (dialog.open) draw();
  }

  function draw(): void {
    const items = matchPickerItems(allItems(), query);
    const isPartial = limit < items.length;
    const item = selected();
    // The chosen item may have vanished with newer data. Forgetting its key keeps it from being
    // chosen again unasked if it returns.
    if (!item) selectedKey = undefined;
    // Cards are keyed by item, so that a card keeps its element and its loaded thumbnail when a
    // search changes the list. live() compares the query with what the field really holds. The add
    // button stays enabled during an addition, as add() itself ignores a second press; so it keeps
    // the focus for another try.
    render(
      html`<header>
          <div>
            <h2>${t("title")}</h2>
            <p>${t("lead")}</p>
          </div>
          ${closeButton(t("close"), () => dialog.close())}
        </header>
        <fieldset class="reference-picker-source" ?disabled=${isAdding}>
          ${tabList<PickerTab>({
            name: "reference-picker",
            label: t("sources"),
            value: tab,
            options: (["characters", "favorites"] as const).map((value) => ({ value, label: t(value) })),
            choose: showTab,
          })}
          <input
            type="search"
            class="input"
            placeholder=${t("search.hint")}
            aria-label=${t("search")}
            .value=${live(query)}
            @input=${(event: Event) => search((event.target as HTMLInputElement).value)}
          />
        </fieldset>
        <fieldset class="reference-picker-list" ?disabled=${isAdding}>
          <p>${note()}</p>
          <div class="reference-picker-grid">
            ${repeat(items.slice(0, limit), ({ key }) => key, card)}
          </div>
          ${emptyPlace(items.length === 0)}
          ${isPartial ? html`<button type="button" class="button" @click=${showMore} ${nearEnd(showMore)}>${t("more")}</button>` : nothing}
        </fieldset>
        <footer>
          <p>${item ? t("chosen", { title: item.title }) : t("none")}</p>
          <p role="status">${message}</p>
          <button
            type="button"
            class="button primary"
            aria-busy=${isAdding}
            ?disabled=${!item}
            @click=${() => void add()}
          >
            ${isAdding ? t("adding") : t("add")}
          </button>
        </footer>`,
      dialog,
    );
    // render() fills only the inside of the dialog, so its own attribute is set by hand.
    dialog.ariaBusy = String(isAdding);
  }

  function note(): string {
    if (options.targetMedia === "video") return t("note.video");
    return t(tab === "favorites" ? "note.favorites" : "note.characters");
  }

  function card(item: PickerItem): TemplateResult {
    return html`<button
      type="button"
      class="reference-picker-card"
      aria-label=${t("choose", { title: item.title })}
      aria-pressed=${item.key === selectedKey}
      data-reference-picker-item=${item.key}
      @click=${() => choose(item)}
    >
      ${thumbnailImage(item.imageUrl, "")}
      <span class="title">${item.title}</span>
    </button>`;
  }

  // Loading and failure come before the check for emptiness, because they concern the favourite
  // pictures alone: favourite characters may already be listed above them. After that, an empty
  // list under a query means no match, and without one that the tab has nothing to offer.
  function emptyPlace(isEmpty: boolean): unknown {
    if (tab === "favorites" && options.loading) return readingPlace(t("favorites.loading"));
    if (tab === "favorites" && options.loadFailed) {
      const retry = { label: t("retry"), run: options.retry };
      return studioPlace({ icon: "photo-off", title: t("favorites.failed"), action: retry });
    }
    if (!isEmpty) return nothing;
    if (query.trim() !== "") return place("noMatch", clearSearch);
    return tab === "favorites"
      ? place("noFavorites", () => showTab("characters"))
      : place("noCharacters", () => showTab("favorites"));
  }

  // Has to come before the focus below, which needs the drawn close button.
  draw();
  showModalOnce(dialog);
  dialog.querySelector<HTMLElement>(".close")?.focus({ preventScroll: true });

  return {
    close: () => dialog.close(),
    // Page limit, query and choice are kept apart from the options, so they survive. After
    // closing, the data is taken over but not drawn.
    refresh(next) {
      options = { ...options, ...next };
      if (dialog.open) draw();
    },
  };
}

/**
 * The kind is the first part of three text keys: "noMatch" reads noMatch.title, noMatch.text and
 * noMatch.action.
 */
function place(kind: "noMatch" | "noFavorites" | "noCharacters", run: () => void): TemplateResult {
  const action = { label: t(`${kind}.action`), run };
  return studioPlace({ icon: "photo-search", title: t(`${kind}.title`), text: t(`${kind}.text`), action });
}
