import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface TaskCard {
  /** "01", "02" … */
  number: string;
  state: "draft" | "queued" | "generating" | "completed" | "failed";
  stateLabel: string;
  selected?: boolean;
  expanded?: boolean;
  /** Small icon buttons, made by `iconAction`. */
  actions?: unknown;
  /**
   * The prompt field and whatever its editor puts around it. Hand over the same element at every drawing: it is then
   * left alone, and with it the caret and a text composition.
   */
  field: unknown;
  /** The assistant, below the field. */
  assistant?: unknown;
  error?: string | undefined;
}

/** One thing to make. The list that holds such cards has the class "task-cards". */
export function taskCard(card: TaskCard): TemplateResult {
  return html`<header>
      <span class="number">${card.number}</span>
      <span class="state" data-state=${card.state}>${card.stateLabel}</span>
      <div class="actions">${card.actions}</div>
    </header>
    ${card.field}
    ${card.error ? html`<p class="error" role="alert">${icon("alert-circle")}${card.error}</p>` : nothing}
    ${card.assistant ?? nothing}`;
}

export interface IconAction {
  label: string;
  icon: string;
  disabled?: boolean | undefined;
  busy?: boolean | undefined;
  pressed?: boolean | undefined;
  /** Opens a menu. */
  menu?: boolean | undefined;
  /** Adds something: one thing, also for a double click. */
  adds?: boolean | undefined;
  run(event: Event): void;
}

/** A small button that only shows its icon. Its label is its tooltip and its name. */
export function iconAction({
  label,
  icon: glyph,
  disabled,
  busy,
  pressed,
  menu,
  adds,
  run,
}: IconAction): TemplateResult {
  return html`<button
    type="button"
    class="icon-button small"
    aria-label=${label}
    data-tooltip=${label}
    aria-pressed=${pressed ?? nothing}
    aria-haspopup=${menu ? "menu" : nothing}
    aria-busy=${busy ? "true" : nothing}
    ?data-once=${adds}
    ?disabled=${disabled}
    @click=${run}
  >
    ${icon(glyph)}
  </button>`;
}
