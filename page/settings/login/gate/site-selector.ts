/*
 * Puts a small choice of gateway sites behind a link: a help button that opens it and a radio
 * group. Clicks and keys both go through choose, which stores the site, redraws and tells
 * onChange; setValue stores and redraws silently. All state lives in the closure, and each change
 * has to be followed by render to be seen.
 */
import { render as draw, html } from "lit-html";
import { type VelmoraSiteId, velmoraSite, velmoraSiteIds } from "../../../../shared/account/sites.ts";
import { icon } from "../../../controls/icon.ts";
import { t } from "../texts.ts";

export interface SiteSelector {
  value(): VelmoraSiteId;
  /** Chooses a site without telling `onChange`. */
  setValue(id: VelmoraSiteId | undefined): void;
  setDisabled(disabled: boolean): void;
  dispose(): void;
}

export interface SiteSelectorOptions {
  /** The link to the chosen site, behind which the choice is placed. */
  anchor: HTMLElement;
  onChange(id: VelmoraSiteId): void;
}

/** Which gateway a key belongs to. Nearly everybody's is the first, so the choice opens only when asked for. */
export function mountVelmoraSiteSelector({ anchor, onChange }: SiteSelectorOptions): SiteSelector {
  const row = anchor.ownerDocument.createElement("div");
  row.className = "velmora-site-row";
  // The row takes the link's place first and then the link moves into it; the other way round, the
  // place would be lost.
  anchor.replaceWith(row);
  row.append(anchor);
  // Ties the help button to the group through aria-controls: "velmora-login-register" gives
  // "velmora-login-register-sites".
  const optionsId = `${anchor.id || "velmora-register"}-sites`;
  let selected: VelmoraSiteId = "production";
  let isDisabled = false;
  let isOpen = false;

  function render(): void {
    // An unusual choice has to stay in sight.
    if (selected === "test") isOpen = true;
    anchor.dataset.velmoraOrigin = velmoraSite(selected).origin;
    // The link is already in the row, and lit-html draws behind it without removing it.
    draw(
      html`<button
          type="button"
          class="velmora-site-help icon-button small"
          data-velmora-site-help
          aria-label=${t("login.sites.choose")}
          data-tooltip=${t("login.sites.choose")}
          aria-controls=${optionsId}
          aria-expanded=${isOpen}
          ?disabled=${isDisabled}
          @click=${toggle}
        >
          ${icon("help-circle")}
        </button>
        <div
          id=${optionsId}
          class="velmora-site-options"
          data-velmora-site-options
          role="radiogroup"
          aria-label=${t("login.sites")}
          ?hidden=${!isOpen}
        >
          ${velmoraSiteIds.map(
            (id) =>
              html`<button
                type="button"
                role="radio"
                data-velmora-site=${id}
                aria-checked=${id === selected}
                tabindex=${id === selected ? 0 : -1}
                ?disabled=${isDisabled}
                @click=${() => choose(id)}
              >
                ${t(`login.site.${id}`)}
              </button>`,
          )}
        </div>`,
      row,
    );
  }

  function choose(id: VelmoraSiteId): void {
    // Choosing the selected site again does nothing, so onChange hears only of real changes.
    if (isDisabled || id === selected) return;
    selected = id;
    // Drawn before onChange, so the caller finds the row and value() up to date.
    render();
    onChange(id);
  }

  function toggle(): void {
    // While test is selected, render opens the choice again at once.
    isOpen = !isOpen;
    render();
  }

  function siteOfKey(key: string): VelmoraSiteId | undefined {
    if (key === "Home") return "production";
    if (key === "End") return "test";
    // With two sites both arrows lead to the other one. Any other key gives undefined and is left
    // to the browser.
    if (key === "ArrowLeft" || key === "ArrowRight") return selected === "test" ? "production" : "test";
  }

  row.addEventListener("keydown", (event) => {
    // Keys pressed while an input method composes text belong to that method.
    if (event.isComposing) return;
    if (event.key === "Escape") {
      event.preventDefault();
      // Closing the choice uses the key up, so that nothing further out reacts to the same Escape.
      event.stopPropagation();
      isOpen = false;
      render();
      // The focused radio may just have been hidden, so the focus goes to the button that opens
      // the group again.
      row.querySelector<HTMLElement>("[data-velmora-site-help]")?.focus();
      return;
    }
    // Home, End and the arrows count only within the group, not on the help button or the link.
    const isInGroup = (event.target as Element).closest("[data-velmora-site-options]") !== null;
    const site = siteOfKey(event.key);
    if (isDisabled || !isInGroup || !site) return;
    event.preventDefault();
    choose(site);
    // Only the checked radio can be reached with Tab, so the focus moves along with the check
    // mark.
    row.querySelector<HTMLElement>("[aria-checked=true]")?.focus();
  });

  render();
  return {
    value: () => selected,
    setValue(id) {
      // Looking the site up turns undefined into the id of an actual site.
      selected = velmoraSite(id).id;
      render();
    },
    setDisabled(disabled) {
      isDisabled = disabled;
      render();
    },
    dispose() {
      // Moves the link out of the row to the row's place; the listener goes with the row.
      row.replaceWith(anchor);
      delete anchor.dataset.velmoraOrigin;
    },
  };
}
