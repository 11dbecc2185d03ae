/*
 * Draws a searchable list of commands, threads and plugins into a modal dialog and runs the entry
 * that the user picks. The open flag, the query and the selected index live in the shared state;
 * opening and closing only change these and leave the render to the caller. Typing and the arrow
 * keys write to the same fields and redraw the palette alone, while running an entry closes it and
 * renders first. The matches are worked out anew for each draw and each handled key, so the index
 * is fitted to the current list and not to an earlier one.
 */
import { render as draw, html } from "lit-html";
import { closeMenu } from "../../../controls/floating/menu.ts";
import { bindModalDismiss, showModal } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import { el } from "../../elements.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { t } from "../texts.ts";
import { matchingPaletteEntries, type PaletteEntry } from "./entries.ts";

/**
 * Limits the rows that are drawn and, in handleKey, how far ArrowDown goes. With 25 matches the
 * selection stops at index 9, the last row on screen.
 */
const mostShown = 10;

/** Starts with an empty search each time. The caller renders, as with the next one. */
export function openCommandPalette(): void {
  closeMenu();
  state.commandPaletteOpen = true;
  state.commandPaletteQuery = "";
  state.commandPaletteSelection = 0;
}

export function closeCommandPalette(): void {
  state.commandPaletteOpen = false;
}

export function listenToCommandPalette(): void {
  bindModalDismiss(el.commandPalette, () => {
    closeCommandPalette();
    render();
  });
}

export function renderCommandPalette(): void {
  if (!state.commandPaletteOpen) return;
  const matches = matchingPaletteEntries();
  // The list may have shrunk since the index was stored: 7 with 3 matches becomes 2. Without
  // matches the inner minimum is -1, which the outer maximum lifts to 0.
  const selection = Math.max(0, Math.min(state.commandPaletteSelection, matches.length - 1));
  state.commandPaletteSelection = selection;
  draw(
    html`<label class="palette-search">
        ${icon("search")}
        <input
          type="text"
          role="combobox"
          aria-expanded="true"
          aria-controls="command-palette-results"
          aria-activedescendant="palette-result-${selection}"
          aria-label=${t("palette.search")}
          placeholder=${t("palette.search")}
          autocomplete="off"
          spellcheck="false"
          .value=${state.commandPaletteQuery}
          @input=${search}
          @keydown=${handleKey}
        />
        <kbd>Esc</kbd>
      </label>
      <ul id="command-palette-results" role="listbox" aria-label=${t("palette.search")}>
        ${
          matches.length === 0
            ? html`<li class="empty-list">${t("palette.noMatch")}</li>`
            : matches.slice(0, mostShown).map((entry, index) => result(entry, index, index === selection))
        }
      </ul>`,
    el.commandPalette,
  );
  // Each keystroke comes through here again, so the dialog is opened and the input focused only
  // the first time.
  if (el.commandPalette.open) return;
  el.commandPalette.ariaLabel = t("palette.search");
  showModal(el.commandPalette);
  el.commandPalette.querySelector("input")?.focus();
}

const icons: Record<PaletteEntry["group"], string> = {
  Commands: "terminal-2",
  Desktop: "layout-dashboard",
  Threads: "message",
  Plugins: "apps",
};

/**
 * The rows stay out of the tab order because the focus remains in the input, which points to the
 * selected row through aria-activedescendant. The id built here must therefore keep the form used
 * there.
 */
const result = (entry: PaletteEntry, index: number, isSelected: boolean) =>
  html`<li role="presentation">
    <button
      type="button"
      role="option"
      id="palette-result-${index}"
      class="list-row palette-result"
      aria-selected=${isSelected}
      tabindex="-1"
      data-palette-action=${entry.key}
      data-palette-index=${index}
      @click=${() => run(entry)}
    >
      <i class="ti ti-${icons[entry.group]}" aria-hidden="true"></i>
      <strong>${entry.title}</strong>
      <span class="chip">${t(`palette.${entry.group}`)}</span>
      <span class="detail">${entry.detail}</span>
    </button>
  </li>`;

function search(event: InputEvent): void {
  state.commandPaletteQuery = (event.target as HTMLInputElement).value;
  // A new query gives a new list, in which the old index would stand for an unrelated entry.
  state.commandPaletteSelection = 0;
  renderCommandPalette();
}

function handleKey(event: KeyboardEvent): void {
  // While an input method composes text, Enter and the arrows belong to it and must not run or
  // move anything.
  if (event.isComposing) return;
  const matches = matchingPaletteEntries();
  const selection = state.commandPaletteSelection;
  if (event.key === "ArrowDown") select(Math.max(0, Math.min(selection + 1, mostShown - 1, matches.length - 1)));
  else if (event.key === "ArrowUp") select(Math.max(0, selection - 1));
  else if (event.key !== "Enter") return;
  else if (matches.length > 0) run(matches[Math.min(selection, matches.length - 1)]!);
  // Reached by the two arrows and Enter only. It keeps the arrows from moving the text cursor;
  // other keys have returned above and go on to the input.
  event.preventDefault();
}

function select(index: number): void {
  state.commandPaletteSelection = index;
  renderCommandPalette();
}

/** The palette is gone before the entry runs, so that it covers nothing of what opens. */
function run(entry: PaletteEntry): void {
  closeCommandPalette();
  render();
  entry.run();
}
