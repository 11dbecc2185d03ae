// The body of the guide: the row of categories, the cards of one of them, and the picker.
import { render as draw } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { creativeCategories } from "../catalog/creative.ts";
import { designCategories, legacyPreset, officeEntries, presetAction } from "../catalog/lookups.ts";
import { officeSceneCategories } from "../catalog/office.ts";
import type {
  ThreadStarterAction,
  ThreadStarterApp,
  ThreadStarterCategory,
  ThreadStarterPreset,
} from "../catalog/records.ts";
import { createThreadStarterPresetState, type DraftAccess, type ThreadStarterSelection } from "../preset-state.ts";
import { orderThreadStarterSessionItems } from "../session-order.ts";
import { t } from "../texts.ts";
import { categoryRow, refreshPageButtons } from "./category-row.ts";
import type { Controls } from "./controls.ts";
import { presetCard } from "./preset-cards.ts";
import { pickerRow } from "./preset-picker.ts";
import { createPresetPreview } from "./preset-preview.ts";

export type StarterMode = "office" | "design";

export interface CreativeViewInput extends DraftAccess {
  categoriesRoot: HTMLElement;
  cardsRoot: HTMLElement;
  controlsRoot: HTMLElement;
  composer: HTMLElement;
  focusComposer(): void;
  onLegacyAction(action: ThreadStarterAction): void;
}

export interface CreativeViewValue {
  sessionId: string | null;
  visible: boolean;
  disabled: boolean;
  /** While an input method composes a word in the composer. */
  composing: boolean;
  mode: StarterMode;
}

/**
 * For each mode, entries fill the row of buttons, categories are searched for the one whose cards
 * are shown, and selectable feeds the picker.
 */
const catalogs = {
  office: { entries: officeEntries, categories: officeSceneCategories, selectable: officeSceneCategories },
  design: { entries: designCategories, categories: designCategories, selectable: creativeCategories },
};
/**
 * Each id must exist among the categories of its mode, because refresh takes the search for it as
 * successful.
 */
const firstCategories = { office: "doc-process", design: "trending" };

/**
 * The owner passes its state to render; clicks, scrolling and resizing then work from the last
 * value given. Handlers change the state kept in this closure, and refresh draws all three roots
 * from it.
 */
export function createThreadStarterCreativeView(input: CreativeViewInput) {
  const { categoriesRoot, cardsRoot, controlsRoot } = input;
  const presets = createThreadStarterPresetState(input);
  const preview = createPresetPreview(input.composer);
  // One signal removes the listeners below and also marks the view as disposed, which render
  // checks first.
  const listening = new AbortController();
  let value: CreativeViewValue = { sessionId: null, visible: false, disabled: false, composing: false, mode: "design" };
  // A copy, because chooseEntry writes into it and the defaults must stay intact for the next
  // thread.
  let modeCategories = { ...firstCategories };
  /** Raised for every other thread or mode. It keys the buttons, so that those of an earlier one leave the document. */
  let epoch = 0;
  let isPickerOpen = false;

  const { signal } = listening;
  const refreshPages = () => refreshPageButtons(categoriesRoot, !isActive());
  // A new size can change both the page buttons and the place of an open picker, so it leads to a
  // full redraw.
  const resizing = new ResizeObserver(refresh);
  resizing.observe(cardsRoot);
  // Scroll events of an element do not bubble. Capturing lets the root hear those of the track
  // inside it.
  categoriesRoot.addEventListener("scroll", refreshPages, { capture: true, signal });
  cardsRoot.addEventListener("scroll", preview.clear, { signal });
  document.addEventListener("pointerdown", closePickerFromOutside, { signal });
  document.addEventListener("focusin", closePickerFromOutside, { signal });
  controlsRoot.addEventListener("keydown", closePickerByEscape, { signal });

  function isActive(): boolean {
    // The preset state must belong to the thread last rendered. While the two differ, the buttons
    // are disabled and clicks do nothing.
    return value.visible && !value.disabled && !value.composing && presets.snapshot().sessionId === value.sessionId;
  }

  function render(next: CreativeViewValue): void {
    if (signal.aborted) return;
    // The chosen categories last as long as the thread. A change of mode keeps them, so going back
    // to a mode shows the category left there.
    if (next.sessionId !== value.sessionId) modeCategories = { ...firstCategories };
    // Compared before value is overwritten, since afterwards there would be no difference to see.
    const isReplaced = next.sessionId !== value.sessionId || next.mode !== value.mode;
    if (isReplaced) epoch++;
    value = next;
    // Comes before the refresh below, so that the picker is already drawn closed.
    if (isReplaced || !isActive()) closeFloating();
    for (const root of [categoriesRoot, cardsRoot, controlsRoot]) {
      root.hidden = !value.visible;
      root.classList.toggle("thread-starter-composing", value.composing && !value.disabled);
    }
    refresh();
  }

  function refresh(): void {
    if (!value.visible) return;
    const { entries, categories, selectable } = catalogs[value.mode];
    const category = categories.find(({ id }) => id === modeCategories[value.mode])!;
    const controls: Controls = {
      disabled: !isActive(),
      selectedId: presets.selectedId(),
      click,
      choose,
      // The thread's id and the category's id both go into the ordering, so the cards and the
      // picker show a category in the same order.
      presetsOf: ({ id, examples }) => orderThreadStarterSessionItems(examples, value.sessionId, id),
      preview: (source, preset) => isActive() && !isPickerOpen && preview.show(source, preset),
      endPreview: preview.clear,
    };
    const picker = { row: controlsRoot, categories: selectable, isOpen: isPickerOpen, toggle: togglePicker };
    const cards = controls.presetsOf(category).map((preset) => presetCard(preset, controls));
    categoriesRoot.ariaLabel = t("categories");
    cardsRoot.ariaLabel = t("cards");
    draw(keyed(epoch, categoryRow(entries, category.id, controls, chooseEntry)), categoriesRoot);
    // The category is part of the key, so another category gets new card elements. Reused ones
    // could lack the picture that a failed load has removed.
    draw(keyed(`${epoch} ${category.id}`, cards), cardsRoot);
    draw(keyed(epoch, pickerRow({ ...picker, undo: presets.canUndo() ? undo : undefined }, controls)), controlsRoot);
    // Needs the finished row, since the page buttons depend on its measured width.
    refreshPages();
  }

  function click(act: (button: HTMLElement) => void) {
    return (event: Event) => {
      const button = event.currentTarget as HTMLElement;
      // Checked at the time of the click, because the state may have changed since the button was
      // drawn.
      if (!button.isConnected || !isActive()) return;
      act(button);
      // Redraws after the act, so the functions passed to click need only change state.
      refresh();
    };
  }

  function chooseEntry(entry: ThreadStarterCategory | ThreadStarterApp): void {
    if ("action" in entry) {
      input.onOfficeAction?.(entry.action);
      return;
    }
    modeCategories[value.mode] = entry.id;
    closeFloating();
  }

  function choose(preset: ThreadStarterPreset): void {
    closeFloating();
    // A legacy preset is handed to the owner as an action and leaves the selection as it was.
    if (legacyPreset(preset.id)) {
      input.onLegacyAction(presetAction(preset));
      return;
    }
    // Notes the epoch before selecting. If another thread or mode is rendered during the
    // selection, the focus is not pulled into the composer.
    const chosenIn = epoch;
    const isSelected = value.mode === "office" ? presets.selectOffice(preset.id) : presets.select(preset.id);
    if (isSelected && epoch === chosenIn && isActive()) input.focusComposer();
  }

  function undo(): void {
    if (presets.undo()) input.focusComposer();
  }

  function togglePicker(): void {
    preview.clear();
    isPickerOpen = !isPickerOpen;
  }

  function closeFloating(): void {
    preview.clear();
    isPickerOpen = false;
  }

  function closePickerFromOutside({ target }: Event): void {
    // Events inside the controls are left to the buttons there. Otherwise pressing the picker's
    // own button would close it here, and the click that follows would open it again.
    if (!isPickerOpen || controlsRoot.contains(target as Node)) return;
    isPickerOpen = false;
    refresh();
  }

  function closePickerByEscape(event: KeyboardEvent): void {
    if (event.key !== "Escape" || event.isComposing || !isPickerOpen) return;
    // Keeps this Escape from listeners further out, so that one press closes the picker and
    // nothing else.
    event.stopPropagation();
    // The focus moves to the picker's button first, because a focused option disappears with the
    // list.
    controlsRoot.querySelector<HTMLElement>("[aria-expanded]")?.focus();
    isPickerOpen = false;
    refresh();
  }

  return {
    render,
    syncDraft: refresh,
    snapshot: presets.snapshot,
    applyCard: presets.applyCard,
    restore(selection: ThreadStarterSelection): void {
      presets.restore(selection);
      refresh();
    },
    clear(): void {
      presets.clear();
      refresh();
    },
    dispose(): void {
      // Must run before the abort, after which render does nothing. Rendering as invisible hides
      // the roots and closes the preview and the picker.
      render({ ...value, visible: false });
      listening.abort();
      resizing.disconnect();
      preview.dispose();
    },
  };
}
