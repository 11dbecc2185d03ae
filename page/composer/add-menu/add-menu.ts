// The menu behind the composer's add button: files, an expert or a skill.
import { html, nothing, render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import { icon } from "../../controls/icon.ts";
import { type CapabilityTab, expertRows, type MenuExpert, type MenuSkill, skillRows } from "./capability-list.ts";
import { addMenuPosition } from "./menu-position.ts";
import { t } from "./texts.ts";

/** A missing callback disables the rows that need it. */
export interface AddMenuOptions {
  trigger: HTMLButtonElement;
  getExperts(): readonly MenuExpert[];
  getSkills(): readonly MenuSkill[];
  onSelect?(mode: "general"): void;
  onSelectExpert?(expertId: string, prompt?: string): void;
  onSelectSkill?(skillId: string): void;
  onOpenCatalog?(tab: CapabilityTab): void;
}

/**
 * A window of 599 pixels gets the single layout from the start; at 600 the space beside the menu
 * is measured first.
 */
const NARROW_WINDOW = 600;
const MAX_RECENT_EXPERTS = 6;

/**
 * The element is made once and is in the document only while the menu is open, so
 * `menu.isConnected` serves as the open flag.
 */
export function createComposerAddMenu(options: AddMenuOptions): { close(): void; destroy(): void } {
  const { trigger } = options;
  const menu = document.createElement("div");
  menu.id = "composer-add-menu";
  menu.className = "composer-add-menu composer-capability-menu";
  // Null while the root panel stands alone.
  let tab: CapabilityTab | null = null;
  let query = "";
  /** A list takes the place of the root panel instead of standing beside it. */
  let single = false;
  // Newest first, and held only as long as this menu exists.
  let recentExpertIds: string[] = [];

  const focus = (selector: string) => menu.querySelector<HTMLElement>(selector)?.focus();

  // The menu has to be in the document before it is drawn, because position() measures it and a
  // detached element has no size. `single` is worked out anew, since position() may have set it
  // last time. With `tab` at null, the next list counts as a change and starts with an empty
  // query.
  function open(): void {
    if (trigger.disabled) return;
    tab = null;
    single = innerWidth < NARROW_WINDOW;
    document.body.append(menu);
    trigger.ariaExpanded = "true";
    draw();
    focus("button:enabled");
  }

  // Leaves the focus alone, as it also serves a click elsewhere and a resize. Closing twice does
  // no harm.
  function close(): void {
    menu.remove();
    trigger.ariaExpanded = "false";
  }

  // The callback runs last, so it finds the menu closed, and if it moves the focus the trigger
  // doesn't take it back.
  function finish(choice?: () => void): void {
    close();
    trigger.focus();
    choice?.();
  }

  function showList(next: CapabilityTab | null): void {
    // A list that hovering has opened keeps its query when it is then entered.
    if (next !== tab) query = "";
    tab = next;
    draw();
  }

  function enterList(next: CapabilityTab): void {
    showList(next);
    focus("input");
  }

  function leaveList(): void {
    // Remembered because showList(null) clears `tab`, and the focus should return to the row that
    // opened the list.
    const left = tab;
    showList(null);
    focus(`[data-tab=${left}]`);
  }

  /** Called for each move: a pointer that merely rests where the menu opens must not close a list that a key has opened. */
  function hover(next: CapabilityTab | null): void {
    if (single || next === tab) return;
    // Drawing also measures: position() sets `single` when the list doesn't fit, which is what the
    // check below looks at. It stays set until the menu is opened again, so further hovering does
    // nothing.
    showList(next);
    // The list found no room beside the menu, and must not take its place under a passing pointer.
    if (single) showList(null);
  }

  function chooseExpert(id: string): void {
    // Looked up again, since the experts may have changed after the row was drawn. If this one
    // can't be started any more, the list is redrawn and the menu stays open.
    const expert = options.getExperts().find((one) => one.id === id);
    if (!expert?.canStart) {
      draw();
      return;
    }
    // A set keeps the first occurrence, so choosing "b" from ["a", "b"] gives ["b", "a"]. Beyond
    // six the oldest falls off.
    recentExpertIds = [...new Set([id, ...recentExpertIds])].slice(0, MAX_RECENT_EXPERTS);
    // Blank prompts are passed over; with no other the callback gets undefined.
    const prompt = expert.starterPrompts.find((text) => text.trim() !== "");
    finish(() => options.onSelectExpert?.(id, prompt));
  }

  function chooseSkill(id: string): void {
    // The same check against the current list as for experts, including whether the skill still
    // suits a conversation.
    const isOffered = options.getSkills().some((skill) => skill.id === id && isConversationSkill(skill));
    if (isOffered) finish(() => options.onSelectSkill?.(id));
    else draw();
  }

  function draw(): void {
    // Must be read before rendering: once the focused row is removed, the focus is no longer
    // inside the menu.
    const heldFocus = menu.contains(document.activeElement);
    menu.dataset.layout = single ? "single" : "dual";
    // The key rebuilds the panel when the tab changes. The search field isn't bound to `query`, so
    // a reused one would still show the old text after the query was cleared.
    render([rootPanel(), tab ? keyed(tab, listPanel(tab)) : nothing], menu);
    // The row that had the focus is gone.
    if (heldFocus && !menu.contains(document.activeElement)) focus(tab ? "input" : "button:enabled");
    position();
  }

  function rootPanel() {
    const listRow = (name: CapabilityTab, iconName: string) =>
      html`<button
        type="button"
        role="menuitem"
        data-tab=${name}
        aria-haspopup="menu"
        aria-expanded=${tab === name}
        aria-controls="composer-add-${name}"
        @click=${() => enterList(name)}
        @pointermove=${() => hover(name)}
      >
        ${icon(iconName)}<span>${t(name)}</span>${icon("chevron-right")}
      </button>`;
    return html`<div class="menu" role="menu" aria-label=${t("add")} ?hidden=${single && tab !== null}>
      <button
        type="button"
        role="menuitem"
        ?disabled=${!options.onSelect}
        @click=${() => finish(() => options.onSelect?.("general"))}
        @pointermove=${() => hover(null)}
      >
        ${icon("paperclip")}<span>${t("general")}</span>
      </button>
      ${listRow("experts", "brain")} ${listRow("skills", "sparkles")}
    </div>`;
  }

  function listPanel(name: CapabilityTab) {
    const search = ({ target }: Event) => {
      query = (target as HTMLInputElement).value.trim().toLowerCase();
      draw();
    };
    const rows =
      name === "experts"
        ? expertRows(options.getExperts(), query, recentExpertIds, options.onSelectExpert && chooseExpert)
        : skillRows(options.getSkills(), query, options.onSelectSkill && chooseSkill);
    return html`<div id="composer-add-${name}" class="menu composer-capability-panel" role="menu" aria-label=${t(name)}>
      <button type="button" role="menuitem" ?hidden=${!single} @click=${leaveList}>
        ${icon("chevron-left")}<span>${t("back")}</span>
      </button>
      <input type="search" placeholder=${t(`${name}.search`)} aria-label=${t(`${name}.search`)} @input=${search} />
      <div class="composer-capability-list">${rows}</div>
      <button
        type="button"
        role="menuitem"
        class="composer-capability-more"
        ?disabled=${!options.onOpenCatalog}
        @click=${() => finish(() => options.onOpenCatalog?.(name))}
      >
        <span>${t(`${name}.more`)}</span>${icon("arrow-up-right")}
      </button>
    </div>`;
  }

  // Runs after each drawing, because the rows decide the sizes. Without a `child` in the answer
  // there is no room beside the menu.
  function position(): void {
    const beside = single ? null : menu.querySelector<HTMLElement>(".composer-capability-panel");
    const sizeOf = ({ offsetWidth: width, offsetHeight: height }: HTMLElement) => ({ width, height });
    const { left, top, child } = addMenuPosition(
      trigger.getBoundingClientRect(),
      sizeOf(menu),
      beside && sizeOf(beside),
      {
        width: innerWidth,
        height: innerHeight,
      },
    );
    Object.assign(menu.style, { left: `${left}px`, top: `${top}px` });
    if (!beside) return;
    if (child) Object.assign(beside.style, { left: `${child.left}px`, top: `${child.top}px` });
    else {
      // Draws once more in the single layout. That round has no panel beside the menu and returns
      // before this point, so it can't repeat.
      single = true;
      draw();
    }
  }

  function handleKey(event: KeyboardEvent): void {
    // During input method composition the arrows and Escape belong to the input method.
    if (event.isComposing) return;
    const target = event.target as HTMLElement;
    const { key } = event;
    // Tab goes on from the trigger.
    if (key === "Tab") {
      finish();
      return;
    }
    // The search field has no data-tab and is left out of the ArrowLeft selector, so there both
    // arrows still move the caret.
    if (key === "Escape") finish();
    else if (key === "ArrowRight" && target.dataset.tab) enterList(target.dataset.tab as CapabilityTab);
    else if (key === "ArrowLeft" && target.matches(".composer-capability-panel :not(input)")) leaveList();
    else if (key === "ArrowDown" || key === "ArrowUp") moveFocus(target, key === "ArrowDown" ? 1 : -1);
    else return;
    // A handled key goes no further: the page doesn't scroll, and an Escape that closes the menu
    // doesn't reach handlers above it.
    event.preventDefault();
    event.stopPropagation();
  }

  // The trigger, the document and the window outlive this menu, so their listeners are removed
  // together through one signal.
  const joined = new AbortController();
  const { signal } = joined;
  trigger.ariaHasPopup = "menu";
  trigger.ariaExpanded = "false";
  trigger.setAttribute("aria-controls", menu.id);
  trigger.addEventListener("click", () => (menu.isConnected ? close() : open()), { signal });
  trigger.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "ArrowDown") return;
      event.preventDefault();
      open();
    },
    { signal },
  );
  menu.addEventListener("keydown", handleKey);
  // The trigger is exempt, because a press on it would close the menu here and the click that
  // follows would open it again.
  document.addEventListener(
    "pointerdown",
    ({ target }) => menu.contains(target as Node) || trigger.contains(target as Node) || close(),
    { signal },
  );
  // The position and the layout were worked out for the old window size.
  addEventListener("resize", close, { signal });

  return {
    close,
    destroy() {
      close();
      joined.abort();
    },
  };
}

function moveFocus(from: HTMLElement, step: number): void {
  const panel = from.closest("[role=menu]");
  // Keeps to the panel that holds the focus, so the arrows don't cross from the root panel into
  // the list.
  const stops = [...(panel?.querySelectorAll<HTMLElement>(":is(button, input):enabled:not([hidden])") ?? [])];
  // Wraps at both ends: with three stops, down from index 2 gives 3 % 3 = 0, and up from index 0
  // gives -1, which `at` reads as the last. With no stops the index is NaN, `at` finds nothing and
  // the focus stays.
  stops.at((stops.indexOf(from) + step) % stops.length)?.focus();
}
