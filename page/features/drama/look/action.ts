import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { type Marks, marked } from "./marks.ts";
import "./look.css";

export interface DramaAction {
  label: string;
  /** The name of a Tabler glyph. */
  icon?: string | undefined;
  /** "primary" is the one thing to do next on a screen; "quiet" has no surface of its own. */
  kind?: "primary" | "plain" | "quiet" | "danger";
  /** Shows only the icon; the label is its tooltip and its name. */
  iconOnly?: boolean;
  /** The icon stands after the label: it leads on. */
  leads?: boolean;
  large?: boolean;
  disabled?: boolean | undefined;
  busy?: boolean | undefined;
  pressed?: boolean | undefined;
  hidden?: boolean | undefined;
  /** Why it is disabled, or what the short label means. */
  tooltip?: string | undefined;
  marks?: Marks | undefined;
  run(event: Event): void;
}

/** Every button of the drama screens. */
export function dramaAction(action: DramaAction): TemplateResult {
  const { label, kind = "plain", iconOnly = false, leads = false, large = false } = action;
  const glyph = action.icon && !(action.busy && !iconOnly) ? icon(action.icon) : nothing;
  const form = iconOnly ? "icon-button" : `button ${kind === "plain" ? "" : kind}`;
  return html`<button
    type="button"
    class="${form} ${large ? "" : "small"}"
    aria-label=${iconOnly ? label : nothing}
    data-tooltip=${action.tooltip ?? (iconOnly ? label : nothing)}
    aria-pressed=${action.pressed ?? nothing}
    aria-busy=${action.busy ? "true" : nothing}
    ?disabled=${action.disabled}
    ?hidden=${action.hidden}
    ${marked(action.marks)}
    @click=${action.run}
  >
    ${leads ? nothing : glyph}${iconOnly ? nothing : html`<span class="label">${label}</span>`}${leads ? glyph : nothing}
  </button>`;
}
