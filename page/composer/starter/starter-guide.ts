// What an empty thread offers around its composer: a heading, two kinds of task, and their examples.
import { render as draw, html } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { helpButton } from "../../controls/panels/panel-head.ts";
import { brandMark } from "../../shell/places/brand-mark.ts";
import type { ThreadStarterAction } from "./catalog/records.ts";
import { decideAction } from "./decide-action.ts";
import type { DraftAccess } from "./preset-state.ts";
import { t } from "./texts.ts";
import { type CreativeViewValue, createThreadStarterCreativeView, type StarterMode } from "./view/creative-view.ts";

/**
 * onOfficeAction is left out because the guide supplies it from onAction, so scenes and the other
 * cards share one way to act and to refuse.
 */
export interface GuideOptions extends Omit<DraftAccess, "onOfficeAction"> {
  root: HTMLElement;
  examples: HTMLElement;
  controls: HTMLElement;
  composer: HTMLElement;
  /** Returns false if the action was refused. */
  onAction(action: ThreadStarterAction): boolean;
  focusComposer(): void;
}

const PRODUCT = "Corvanta";

/** Neither a skill nor a draft hides the guide: the selection and its undo act on just such drafts. */
export const canShowGuide = ({ ready, hasContent, busy }: Record<"ready" | "hasContent" | "busy", boolean>): boolean =>
  ready && !hasContent && !busy;

export function createThreadStarterGuide(options: GuideOptions) {
  const { root, examples, composer } = options;
  // Created once and given to the view as well as to the template, so redrawing the guide puts
  // back the same element with whatever the view drew in it.
  const categories = Object.assign(document.createElement("div"), {
    className: "thread-starter-categories",
    role: "group",
  });
  const view = createThreadStarterCreativeView({
    ...options,
    categoriesRoot: categories,
    cardsRoot: examples,
    controlsRoot: options.controls,
    onOfficeAction: options.onAction,
    onLegacyAction: applyLegacyAction,
  });
  // Changed only through update, which draws from the merged result, so the buttons and the view
  // work from the same value.
  let value: CreativeViewValue = { sessionId: null, visible: false, disabled: false, composing: false, mode: "office" };
  // The context is the one found after the write, since applying a card may itself bind a skill.
  // With the context from before it, pressing the card again might not count as "same".
  let lastApplied: { action: ThreadStarterAction; contextKey: string } | null = null;

  root.classList.add("thread-starter-guide");
  examples.classList.add("thread-starter-examples");
  composer.addEventListener("compositionstart", () => update({ composing: true }));
  composer.addEventListener("compositionend", () => update({ composing: false }));

  function render({
    sessionId,
    visible,
    disabled = false,
  }: {
    sessionId: string | null;
    visible: boolean;
    disabled?: boolean;
  }): void {
    const isOtherThread = sessionId !== value.sessionId;
    if (isOtherThread) lastApplied = null;
    // Another thread starts in "office"; a repeated render of the same thread keeps the mode. The
    // composing flag is not passed, so a render in the middle of a composition leaves it set.
    update({ sessionId, visible, disabled, mode: isOtherThread ? "office" : value.mode });
  }

  function update(changes: Partial<CreativeViewValue>): void {
    value = { ...value, ...changes };
    root.hidden = !value.visible;
    // A hidden guide keeps its last template, but the view is still told, so that it learns of the
    // change too.
    if (value.visible) draw(template(), root);
    view.render(value);
  }

  function template() {
    // Cuts the heading around the product name so that the logo can stand in its place: "Ask
    // Corvanta now" would give "Ask " and " now". If a translation lacks the name, the second part
    // is undefined and draws nothing.
    const [before, after] = t("heading").split(PRODUCT);
    return html`<div data-documentation-guides>${helpButton("overview", t("help"))}</div>
      <h2 aria-label=${t("heading")}>${before?.trimEnd()}<span class="thread-starter-logo">${brandMark()}${PRODUCT}</span>${after}</h2>
      <div
        class="thread-starter-modes ${value.composing && !value.disabled ? "thread-starter-composing" : ""}"
        role="group"
        aria-label=${t("modes")}
      >
        ${modeButton("office", "coffee")}${modeButton("design", "palette")}
      </div>
      ${categories}`;
  }

  function modeButton(mode: StarterMode, glyph: string) {
    return html`<button
      type="button"
      class="button quiet"
      aria-pressed=${mode === value.mode}
      ?disabled=${value.disabled || value.composing}
      @click=${() => value.visible && update({ mode })}
    >
      ${icon(glyph)}${t(mode)}
    </button>`;
  }

  function applyLegacyAction(action: ThreadStarterAction): void {
    const { text, contextKey } = options.getSnapshot();
    // Only "same" stops here, with the focus moved and nothing written. "confirm" is not put to
    // the user: it goes on to write just as "apply" does.
    if (decideAction(text, action, lastApplied?.action ?? null, contextKey, lastApplied?.contextKey) === "same") {
      options.focusComposer();
    } else if (action.kind !== "plugin") {
      const after = view.applyCard(action.prompt, () => options.onAction(action));
      // A refused card returns nothing, so the record of the last one that was applied stays.
      if (after) lastApplied = { action, contextKey: after.contextKey };
    }
  }

  function syncDraft(blocked = value.disabled): void {
    // Comes before the check for empty text, so a draft that is emptied while the guide is hidden
    // does not cost the selection.
    if (!value.visible) return;
    // A selected card writes nothing, so it must not outlast the last of its text.
    if (options.getSnapshot().text === "") view.clear();
    // A changed block has to go through update, because the mode buttons are disabled from the
    // same value; otherwise the view alone needs to follow.
    if (blocked === value.disabled) view.syncDraft();
    else update({ disabled: blocked });
  }

  return {
    render,
    syncDraft,
    snapshotSelection: view.snapshot,
    restoreSelection: view.restore,
    clearSelection: view.clear,
  };
}
