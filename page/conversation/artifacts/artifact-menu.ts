// An open menu of a file, with its submenu and its keys.
import { walkMenu } from "../../controls/floating/menu.ts";
import { type Attributes, button, element, icon } from "../element.ts";
import { type Point, placeWithinWindow } from "./floating-place.ts";
import { actionIcons, type MenuEntry, menuText } from "./menu-entries.ts";

export interface ArtifactMenu {
  /**
   * Counts the submenu too. It is no descendant of the menu, so a press in it would otherwise pass
   * for one outside.
   */
  contains(node: Node | null): boolean;
  remove(): void;
}

export interface ArtifactMenuOptions {
  choose(entry: MenuEntry): void;
  /** The user wants out, by Escape or Tab. */
  leave(): void;
}

/** Below this width of the window a submenu takes the place of its menu. */
const NARROW_WINDOW_PX = 520;
const SUBMENU_WIDTH_PX = 224;

export function openArtifactMenu(
  entries: readonly MenuEntry[],
  at: Point,
  { choose, leave }: ArtifactMenuOptions,
): ArtifactMenu {
  let submenu: { list: HTMLElement; trigger: HTMLElement } | undefined;

  // A plain entry is chosen by click. One with entries of its own opens them by click or by the
  // pointer alone, and is not itself passed to `choose`.
  function item(entry: MenuEntry): HTMLElement {
    const { label, action, submenu: inner } = entry;
    const attributes = { role: "menuitem", "data-artifact-action": action };
    if (!inner) {
      const plain = button(attributes, icon(actionIcons[action]), label);
      plain.addEventListener("click", () => choose(entry));
      return plain;
    }
    const popup = { "aria-haspopup": "menu", "aria-expanded": "false" };
    const trigger = button({ ...attributes, ...popup }, icon("ri-more-2-line"), label, icon("ri-arrow-right-s-line"));
    for (const event of ["click", "pointerover"]) trigger.addEventListener(event, () => openSubmenu(trigger, inner));
    return trigger;
  }

  function show(attributes: Attributes, items: HTMLElement[], place: Point): HTMLElement {
    const list = element("div", { role: "menu", ...attributes }, ...items);
    list.addEventListener("keydown", onKey);
    // The list has to be in the page before its first button can take the focus.
    document.body.append(list);
    placeWithinWindow(list, place);
    list.querySelector("button")?.focus({ preventScroll: true });
    return list;
  }

  function openSubmenu(trigger: HTMLElement, inner: readonly MenuEntry[]): void {
    // A click usually follows a pointerover that has opened the submenu already, and then does
    // nothing.
    if (submenu) return;
    trigger.ariaExpanded = "true";
    const items = inner.map(item);
    const { left, right, top } = trigger.getBoundingClientRect();
    // In a window 1000 px wide, a trigger with its right edge at 700 gets the submenu at 704; with
    // its edge at 800 the submenu would reach 1024, so it goes to the left side.
    let place = { x: right + SUBMENU_WIDTH_PX > innerWidth ? left - SUBMENU_WIDTH_PX : right + 4, y: top - 7 };
    if (innerWidth < NARROW_WINDOW_PX) {
      const back = button(
        { role: "menuitem", "data-artifact-back": true },
        icon("ri-arrow-left-s-line"),
        menuText("back"),
      );
      back.addEventListener("click", closeSubmenu);
      items.unshift(back);
      // Read before the menu is hidden, because a hidden element reports offsets of 0.
      place = { x: menu.offsetLeft, y: menu.offsetTop };
      menu.hidden = true;
    }
    const attributes = {
      class: "menu artifact-context-submenu",
      "data-artifact-submenu": true,
      "aria-label": menuText("with"),
    };
    submenu = { list: show(attributes, items, place), trigger };
  }

  function closeSubmenu(): void {
    if (!submenu) return;
    const { list, trigger } = submenu;
    submenu = undefined;
    list.remove();
    // The menu has to show again before the focus, since a trigger in a hidden menu can't take it.
    menu.hidden = false;
    trigger.ariaExpanded = "false";
    trigger.focus({ preventScroll: true });
  }

  function onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    // Tab isn't prevented: once `leave` has put the focus back on the file's element, the browser
    // moves on from there.
    if (event.key === "Tab") leave();
    else walkMenu(event);
    const action = actionOfKey(event);
    if (!action) return;
    event.preventDefault();
    // The window's own Escape would close something else as well.
    event.stopPropagation();
    action();
  }

  // Escape and the arrow left step back from a submenu; without one, Escape leaves the menu and
  // the arrow does nothing. The arrow right clicks the trigger, so it takes the same way as the
  // pointer.
  function actionOfKey({ key, target }: KeyboardEvent): (() => void) | undefined {
    if (key === "Escape") return submenu ? closeSubmenu : leave;
    if (key === "ArrowLeft") return submenu && closeSubmenu;
    const opensSubmenu = key === "ArrowRight" && target instanceof HTMLElement && target.ariaHasPopup;
    return opensSubmenu ? () => target.click() : undefined;
  }

  const items = entries.flatMap((entry, index) => {
    // The index keeps a separator from standing at the top when the first entry is one of these
    // two.
    const beginsGroup = index > 0 && (entry.action === "save-as" || entry.action === "reveal");
    return beginsGroup
      ? [element("div", { role: "separator", class: "artifact-context-separator" }), item(entry)]
      : item(entry);
  });
  const menu = show({ class: "menu artifact-context-menu", "data-artifact-context-menu": true }, items, at);
  // Pointing at a plain item closes the submenu, but its trigger is excepted, or the submenu would
  // close under the pointer that opened it.
  menu.addEventListener("pointerover", ({ target }) => {
    if (target instanceof Element && target.closest("[role=menuitem]:not([aria-haspopup])")) closeSubmenu();
  });

  return {
    contains: (node) => menu.contains(node) || submenu?.list.contains(node) === true,
    remove() {
      // The submenu hangs on the body beside the menu, so removing the menu alone would leave it
      // behind.
      submenu?.list.remove();
      menu.remove();
    },
  };
}
