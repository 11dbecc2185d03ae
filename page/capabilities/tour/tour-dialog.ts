// The small dialog in the window's corner. It leaves the workbench usable, and shows a step of the tour or a gate's card.
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import type { WorkersAiSettings } from "../../../shared/publishing/cloudflare.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { type StatusTone, statusLabel } from "../catalog/card.ts";
import type { TourFlow } from "../connection-reads.ts";
import { marks, noticeLine } from "../connectors/dialog-parts.ts";
import { t } from "./texts.ts";
import { readWorkersAiForm, WORKERS_FORM_ID } from "./workers-ai-steps.ts";

export type ServiceAction =
  | "authorize-cloudflare"
  | "check-cloudflare"
  | "open-workers-ai"
  | "reopen-workers-ai"
  | "configure-workers-ai"
  | "connect-feishu";

export type TourAction =
  | ServiceAction
  | "dismiss"
  | `choose-${TourFlow}`
  | "confirm-pages"
  | "skip-flow"
  | "show-offer"
  | "start-replay"
  | `replay-${"next" | "back" | "complete"}`
  | `${"finish" | "fallback" | "cancel"}-contextual-gate`;

export interface TourButton {
  action: TourAction;
  label: string;
  disabled?: boolean;
}

export interface TourCard {
  /** The services that the card is about. */
  services: readonly TourFlow[];
  kicker: string;
  title: string;
  description?: string;
  status?: [text: string, tone: StatusTone] | undefined;
  note?: string;
  detail?: unknown;
  /** The current step, counted from 0. */
  progress?: { index: number; count: number };
  primary?: TourButton | undefined;
  secondary?: TourButton | undefined;
  back?: TourButton | undefined;
  later?: TourButton | undefined;
}

export interface TourDialog {
  /** Null hides the dialog. */
  render(card: TourCard | null, pending: TourAction | null, error: string): void;
  focus(): void;
}

export function createTourDialog(
  root: HTMLElement,
  run: (action: TourAction, form?: WorkersAiSettings) => void,
): TourDialog {
  let opener: Element | null = null;
  Object.assign(root, { role: "dialog", tabIndex: -1, hidden: true });
  root.setAttribute("aria-labelledby", "new-user-tour-title");
  root.setAttribute("aria-describedby", "new-user-tour-description");

  root.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLElement>("[data-tour-action][type=button]");
    if (button) run(button.dataset.tourAction as TourAction);
  });
  root.addEventListener("submit", (event) => {
    event.preventDefault();
    run("configure-workers-ai", readWorkersAiForm(event.target as HTMLFormElement));
  });
  root.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing) return;
    event.preventDefault();
    run("dismiss");
  });

  return {
    render(card, pending, error) {
      const heldFocus = root.contains(document.activeElement);
      root.hidden = !card;
      root.ariaBusy = String(pending !== null);
      // Nothing stays in the page of a closed card: its form may hold a token.
      draw(card ? content(card, pending, error, () => run("dismiss")) : nothing, root);
      root.classList.toggle("hidden", isInTheWay(card?.primary?.action));
      if (!heldFocus) return;
      if (!card) (opener as HTMLElement | null)?.focus({ preventScroll: true });
      else if (!root.contains(document.activeElement) || document.activeElement?.matches(":disabled")) root.focus();
    },
    focus() {
      if (!root.contains(document.activeElement)) opener = document.activeElement;
      root.focus();
    },
  };
}

/**
 * An offer would hide buttons of whatever the user does, so it is only on the start page while nothing is open beside it.
 * The settings start the replay, whose card then stays. A style sheet that asked all this of the page would do so at each
 * key that is typed.
 */
function isInTheWay(offer: TourAction | undefined): boolean {
  if (offer !== "choose-cloudflare" && offer !== "start-replay") return false;
  const shows = (selector: string) => document.querySelector(selector) !== null;
  return (
    (!shows(".settings-surface-open") && shows("#view-workbench:not(.active.is-empty-thread)")) ||
    shows("#permission-approval:not([hidden]), #approval-modal:not(.hidden), #harness-rail:not(.collapsed)") ||
    shows(".skills-surface-open .plugin-panel:not(.hidden)") ||
    (offer === "choose-cloudflare" && shows('.surface[role="dialog"]:not(.hidden)'))
  );
}

function content(card: TourCard, pending: TourAction | null, error: string, dismiss: () => void): TemplateResult {
  const button = (look: string, entry?: TourButton) => {
    if (!entry) return nothing;
    const submitsForm = entry.action === "configure-workers-ai";
    return html`<button
      type=${submitsForm ? "submit" : "button"}
      form=${submitsForm ? WORKERS_FORM_ID : nothing}
      class="button ${look}"
      data-tour-action=${entry.action}
      aria-busy=${pending === entry.action}
      ?disabled=${entry.disabled}
    >
      ${entry.label}
    </button>`;
  };
  const { progress } = card;
  // The close button stands outside the fieldset: it works while an action is pending.
  return html`<header class="dialog-head">
      <span class="tour-marks">${card.services.map((service) => marks[service])}</span>
      <div>
        <small>${card.kicker}${progress ? ` · ${progress.index + 1} / ${progress.count}` : nothing}</small>
        <h2 id="new-user-tour-title">${card.title}</h2>
      </div>
    </header>
    ${closeButton(t("close"), dismiss)}
    <fieldset ?disabled=${pending !== null}>
      <p id="new-user-tour-description" ?hidden=${!card.description}>${card.description}</p>
      <div aria-live="polite" ?hidden=${!card.status}>${card.status ? statusLabel(...card.status) : nothing}</div>
      ${card.detail} ${noticeLine(card.note ?? "")} ${noticeLine(error, "alert")}
      <div class="actions" ?hidden=${!card.primary}>${button("", card.secondary)}${button("primary", card.primary)}</div>
      <footer ?hidden=${!progress && !card.later}>
        ${progress ? progressDots(progress) : nothing} ${button("small quiet", card.back)}${button("small quiet", card.later)}
      </footer>
    </fieldset>`;
}

function progressDots({ index, count }: { index: number; count: number }): TemplateResult {
  const dots = Array.from({ length: count }, (_, at) => html`<i class=${at === index ? "active" : ""}></i>`);
  return html`<span class="tour-dots" role="img" aria-label="${t("progress")} ${index + 1} / ${count}">${dots}</span>`;
}
