/*
 * Draws the composer's model button and a menu of two levels: rows that show the current model and
 * effort, and a pane of choices behind each row. Three variables in the closure hold what is open,
 * and whatever changes them draws again. Account and preference are read afresh on each draw, so
 * the page can call `render` whenever its state changes. Moves between levels draw first and focus
 * second, since the element to focus may not exist before.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { icon } from "../../controls/icon.ts";
import { offeredModel } from "../models/effective-preference.ts";
import { compactModelLabel, formatModelPreference } from "../models/model-labels.ts";
import { reasoningLabelForEffort } from "../models/reasoning.ts";
import { modelPane, type PaneView, reasoningPane } from "./model-panes.ts";
import { t } from "./texts.ts";

type Pane = "model" | "reasoning";

export interface ModelMenuOptions {
  account(): AccountBootstrap | null;
  current(): ModelPreference | null;
  /** The model of the user's own provider, while prompts go there instead of to the account. */
  ownRoute(): string | null;
  pick(preference: ModelPreference): void;
  /** Brings the account's models up to date, which are drawn as they were until then. */
  refresh(): void;
}

const rowIds: Record<Pane, string> = { model: "composer-model-row", reasoning: "composer-reasoning-row-trigger" };

/** The composer's button that names the thread's model, and its menu. */
export function createModelMenu(root: HTMLElement, options: ModelMenuOptions): { render(): void } {
  let isOpen = false;
  // Null stands for the upper level, the rows, and has a meaning only while the menu is open.
  let pane: Pane | null = null;
  // Closing the menu leaves this as it is, so an unfolded group is still unfolded at the next
  // opening.
  let otherModelsExpanded = false;

  // The listener sits on the root, which stays while its content is redrawn.
  root.addEventListener("keydown", handleKey);
  document.addEventListener("pointerdown", closeFromOutside);
  // Catches the focus leaving by Tab, which no pointer event reports.
  document.addEventListener("focusin", closeFromOutside);

  function render(): void {
    const account = options.account();
    const ownRoute = options.ownRoute();
    // An own route leaves no account preference to choose, which disables the button, hides its
    // chevron and keeps the menu from being drawn.
    const current = ownRoute ? null : options.current();
    const summary = current ? formatModelPreference(current, account?.catalog ?? null) : (ownRoute ?? t("model.none"));
    draw(
      html`<button
          id="composer-model-trigger"
          type="button"
          class="button quiet small"
          aria-haspopup="menu"
          aria-expanded=${isOpen}
          data-tooltip=${isOpen ? nothing : t("trigger")}
          ?disabled=${!current}
          @click=${() => (isOpen ? close() : open())}
        >
          <span id="composer-model-summary">${summary}</span>
          <i class="ti ti-chevron-down" aria-hidden="true" ?hidden=${!current}></i>
        </button>
        ${isOpen && account && current ? menu(account, current) : nothing}`,
      root,
    );
  }

  function menu(account: AccountBootstrap, current: ModelPreference): TemplateResult {
    const view: PaneView = { account, current, otherModelsExpanded, toggleOtherModels, back: closePane, pick };
    return html`<div id="composer-model-menu" class="menu" role="menu" aria-label=${t("menu")}>
      ${pane ? { model: modelPane, reasoning: reasoningPane }[pane](view) : rows(view)}
    </div>
    <span id="composer-model-catalog-status" class="unseen" role="status">${t("catalog")}</span>`;
  }

  // A reset goes straight to `options.pick`, as no pane is open that would have to close first.
  // Without account defaults it does nothing.
  function rows({ account: { catalog, defaults }, current }: PaneView): TemplateResult {
    return html`${row("model", compactModelLabel(current.modelId, catalog))}
      ${row("reasoning", reasoningLabelForEffort(current.reasoningEffort))}
      <div role="separator"></div>
      <button id="composer-model-reset" type="button" role="menuitem" @click=${() => defaults && options.pick(defaults)}>
        ${t("reset")}
      </button>`;
  }

  function row(opened: Pane, value: string): TemplateResult {
    return html`<button id=${rowIds[opened]} type="button" role="menuitem" @click=${() => openPane(opened)}>
      ${t(opened)}<small id="composer-${opened}-current">${value}</small>
      ${icon("chevron-right")}
    </button>`;
  }

  // lit-html draws synchronously, so the selector already searches the new content.
  function renderAndFocus(selector: string): void {
    render();
    root.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
  }

  function open(): void {
    const account = options.account();
    // The model that is in use is never folded away.
    otherModelsExpanded ||= account !== null && offeredModel(account, options.current()?.modelId)?.family === "other";
    isOpen = true;
    pane = null;
    renderAndFocus(`#${rowIds.model}`);
    // Comes after the drawing, so the menu appears at once with the models known so far.
    options.refresh();
  }

  function close(): void {
    isOpen = false;
    renderAndFocus("#composer-model-trigger");
  }

  // Unlike `close`, this leaves the focus alone, because the user has just moved it elsewhere.
  function closeFromOutside({ target }: Event): void {
    if (!isOpen || root.contains(target as Node)) return;
    isOpen = false;
    render();
  }

  function openPane(opened: Pane): void {
    pane = opened;
    renderAndFocus("[aria-checked=true]");
  }

  // The opener has to be read before `pane` is cleared, or the reasoning pane would hand the focus
  // to the model row.
  function closePane(): void {
    const opener = rowIds[pane ?? "model"];
    pane = null;
    renderAndFocus(`#${opener}`);
  }

  function toggleOtherModels(): void {
    otherModelsExpanded = !otherModelsExpanded;
    render();
  }

  // Returns to the rows and keeps the menu open, so the effort can be set right after the model.
  function pick(preference: ModelPreference): void {
    closePane();
    options.pick(preference);
  }

  function handleKey(event: KeyboardEvent): void {
    // While an input method is composing, these keys belong to it.
    if (!isOpen || event.isComposing) return;
    const act = {
      Escape: pane ? closePane : close,
      ArrowDown: () => moveFocus(1),
      ArrowUp: () => moveFocus(-1),
    }[event.key];
    // Other keys keep their usual effect, so Enter still presses the focused button.
    if (!act) return;
    event.preventDefault();
    act();
  }

  // In a pane the arrows visit only the choices and skip the back row. With three stops, a step
  // down from index 2 gives 3 % 3 = 0, the first; a step up from 0 gives -1, which `at` reads as
  // the last. If the focus is on none of them, either arrow goes to the first.
  function moveFocus(step: number): void {
    const stops = [...root.querySelectorAll<HTMLElement>(pane ? ".choices button" : "[role=menuitem]")];
    const index = stops.indexOf(document.activeElement as HTMLElement);
    stops.at(index < 0 ? 0 : (index + step) % stops.length)?.focus();
  }

  return { render };
}
