// The menus of the sidebar's settings button and of the title line.

import { render as draw, html } from "lit-html";
import { place } from "../../../controls/floating/menu.ts";
import { el } from "../../elements.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { t } from "../texts.ts";
import { menuItem } from "./app-menu.ts";
import { closeSmallMenus } from "./small-menus.ts";

export function listenToMenuButtons(): void {
  el.accountMenuButton.addEventListener("click", () => {
    // Drawn on each click and ahead of `toggle`, so the menu has its items by the time it is
    // placed.
    drawAccountMenu();
    toggle("accountMenuOpen", el.accountMenu, el.accountMenuButton);
  });
  el.topbarMenuButton.addEventListener("click", () => toggle("topbarMenuOpen", el.topbarMenu, el.topbarMenuButton));
}

function toggle(flag: "accountMenuOpen" | "topbarMenuOpen", menu: HTMLElement, button: HTMLElement): void {
  // Must be read before `closeSmallMenus`, which clears both flags. Read afterwards it would be
  // true each time, and a second click on the button could not close the menu.
  const opens = !state[flag];
  closeSmallMenus();
  state[flag] = opens;
  render();
  // Placed after the render that has seen the new flag; a menu that closes needs no place.
  if (opens) place(menu, button);
}

function drawAccountMenu(): void {
  draw(
    html`${menuItem({ action: "open-settings", key: "," })}
      <div role="separator"></div>
      ${menuItem({ action: "open-help" })} ${menuItem({ action: "show-shortcuts" })} ${menuItem({ action: "open-logs" })}
      <div role="separator"></div>
      ${menuItem({ action: "sign-out", detail: t("menu.sign-out.detail") })}`,
    el.accountMenu,
  );
}
