import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface GenerateFoot {
  /** What just happened, or what keeps the button disabled. */
  status?: unknown;
  tone?: "neutral" | "warning" | "danger";
  /** What the price holds for and who settles it. */
  costNote?: unknown;
  /** For example "重试", beside a note that tells of a failed reading. */
  noteAction?: { label: string; disabled?: boolean; run(): void };
  button: GenerateButton;
}

export interface GenerateButton {
  label: string;
  /** The name of a Tabler glyph. */
  icon: string;
  /** Stands on the button, after the label. */
  price?: string;
  disabled?: boolean;
  busy?: boolean;
  /** Why it is disabled. */
  tooltip?: string;
  run(): void;
}

/** What a studio says before it spends money, and the button that spends it. */
export function generateFoot({ status, tone = "neutral", costNote, noteAction, button }: GenerateFoot): TemplateResult {
  return html`<p class="studio-status" role="status" data-tone=${tone} ?hidden=${!status}>${status}</p>
    ${generateButton(button)}
    <p class="studio-cost" ?hidden=${!costNote}>
      ${costNote}
      ${
        noteAction
          ? html`<button type="button" class="text-action" ?disabled=${noteAction.disabled} @click=${noteAction.run}>
              ${noteAction.label}
            </button>`
          : nothing
      }
    </p>`;
}

/** The one accent button of a studio. Its price is on it. */
export function generateButton(button: GenerateButton): TemplateResult {
  return html`<button
    type="button"
    class="button primary generate-button"
    ?disabled=${button.disabled}
    aria-busy=${button.busy ? "true" : nothing}
    data-tooltip=${button.tooltip ?? nothing}
    @click=${button.run}
  >
    ${button.busy ? nothing : icon(button.icon)}<span>${button.label}</span>
    ${button.price ? html`<span class="price">${button.price}</span>` : nothing}
  </button>`;
}
