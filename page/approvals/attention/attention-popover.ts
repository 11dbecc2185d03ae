/*
 * Draws the bell and its list of waiting records into one root element. Each render reads the
 * records anew; the browser's toggle event reports opening and closing to followToggle, which
 * updates the flags and draws again. Choosing a row closes the list and passes the record's id to
 * the open callback, which does the rest.
 */
import { render as draw, html, nothing } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { TaskAttentionRecord, TaskAttentionTarget } from "../../../shared/attention/records.ts";
import { countLabel } from "../../../shared/attention/wording.ts";
import { safeMediaContentPolicyMessage } from "../../../shared/media/content-policy.ts";
import { icon } from "../../controls/icon.ts";
import { attentionIcon, displayCopy } from "./display-copy.ts";
import { t } from "./texts.ts";

export const POPOVER_COLLAPSED_RECORD_LIMIT = 5;

interface PopoverOptions {
  /** The records that need attention. */
  waiting(): TaskAttentionRecord[];
  placeOf(target: TaskAttentionTarget): string;
  open(id: string): void;
}

/** The bell and its list. The browser opens the list, closes it at Escape or a press elsewhere, and returns the focus. */
export function createAttentionPopover(root: HTMLElement, { waiting, placeOf, open }: PopoverOptions) {
  // Follows the browser's popover state and is set only by its toggle event.
  let isOpen = false;
  let isExpanded = false;

  function render(): void {
    // Newest change first, so the collapsed list shows the latest records.
    const records = waiting().sort((a, b) => b.updatedAtMs - a.updatedAtMs);
    const { length } = records;
    // How many records the collapsed list leaves out: 7 records give 2, and 5 or fewer give zero
    // or less, which also removes the expand button.
    const surplus = length - POPOVER_COLLAPSED_RECORD_LIMIT;
    // Once the records fit the limit, the list counts as collapsed again; otherwise it would be
    // expanded already when their number grows later.
    isExpanded &&= surplus > 0;
    const shown = isExpanded ? records : records.slice(0, POPOVER_COLLAPSED_RECORD_LIMIT);
    // Drawing into the same root updates the existing elements, so an open popover stays open. The
    // rows are keyed by id, so a row's button moves along with its record when the order changes.
    draw(
      html`<button
          id="task-attention-toggle"
          type="button"
          class="icon-button small"
          popovertarget="task-attention-popover"
          aria-haspopup="dialog"
          aria-expanded=${isOpen}
          aria-label=${length === 0 ? t("bellQuiet") : t("bellCount", { count: countLabel(length) })}
          data-tooltip=${t("bell")}
        >
          ${icon("bell")}
          <span id="task-attention-popover-count" ?hidden=${length === 0}></span>
        </button>
        <div id="task-attention-popover" class="menu" popover role="dialog" tabindex="-1" aria-label=${t("bell")} @toggle=${followToggle}>
          <header>
            <h2>${t("heading")}</h2>
            <button
              id="task-attention-popover-close"
              type="button"
              class="icon-button small"
              aria-label=${t("closePopover")}
              data-tooltip=${t("closePopover")}
              @click=${close}
            >
              ${icon("x")}
            </button>
          </header>
          <div id="task-attention-popover-list">${repeat(shown, ({ id }) => id, row)}</div>
          <p id="task-attention-popover-empty" ?hidden=${length > 0}>${t("nothingWaits")}</p>
          ${surplus > 0 ? expandButton(surplus) : nothing}
        </div>`,
      root,
    );
  }

  function row(record: TaskAttentionRecord) {
    const { id, status, target } = record;
    const { title, message } = displayCopy(record);
    // Closing first lets the browser hand the focus back before open() starts, so that it isn't
    // taken from whatever gets opened.
    const choose = () => {
      close();
      open(id);
    };
    return html`<button
      type="button"
      class="list-row attention-entry ${safeMediaContentPolicyMessage(message) ? "is-moderation" : ""}"
      data-status=${status}
      aria-label=${t("rowLabel", { title, message })}
      aria-description=${placeOf(target)}
      @click=${choose}
    >
      <i class=${attentionIcon(target, status)} aria-hidden="true"></i>
      <span class="attention-words"><strong>${title}</strong><span>${message}</span><small>${placeOf(target)}</small></span>
      ${icon("chevron-right")}
    </button>`;
  }

  // The count is the surplus, not the total, and stays the same in both states.
  function expandButton(count: number) {
    const toggle = () => {
      isExpanded = !isExpanded;
      render();
    };
    return html`<button
      id="task-attention-popover-expand"
      type="button"
      class="button quiet small"
      aria-expanded=${isExpanded}
      aria-label=${t(isExpanded ? "collapseLabel" : "expandLabel", { count })}
      @click=${toggle}
    >
      ${t(isExpanded ? "collapse" : "expand", { count })}
      <i class="ti ti-${isExpanded ? "chevron-up" : "chevron-down"}" aria-hidden="true"></i>
    </button>`;
  }

  // Looked up at each use, since the element doesn't exist before the first render; until then
  // close() does nothing.
  const popover = () => root.querySelector<HTMLElement>("[popover]");

  // Runs however the list was opened or closed, by the bell, Escape, a press elsewhere or close().
  // It has to render, because aria-expanded is drawn from isOpen.
  function followToggle({ newState }: ToggleEvent): void {
    isOpen = newState === "open";
    document.body.classList.toggle("attention-list-open", isOpen);
    // Reset in both directions, so each opening starts with the collapsed list.
    isExpanded = false;
    render();
    // The tabindex of -1 lets the popover itself take the focus, so no row is focused at first.
    if (isOpen) popover()?.focus();
  }

  // Sets no flag itself; the toggle event that follows does.
  function close(): void {
    popover()?.hidePopover();
  }

  return { render, close, isOpen: () => isOpen };
}
