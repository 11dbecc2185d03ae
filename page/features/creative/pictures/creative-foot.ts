import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "../../prompt-studio/look/look.css";

export interface CreativeFoot {
  /** Begins the ids of the status and the button. */
  name: string;
  status: string;
  hasFailed: boolean;
  label: string;
  icon: string;
  busy: boolean;
  disabled?: boolean;
  /** What it costs, or how long it takes. */
  note?: string;
  run(): void;
}

/** What happened last, and below it the one accent button of the panel. */
export function creativeFoot(foot: CreativeFoot): TemplateResult {
  return html`${statusLine(foot)}
    <button
      type="button"
      id="${foot.name}-generate"
      class="button primary generate-button"
      ?disabled=${foot.busy || foot.disabled}
      aria-busy=${foot.busy ? "true" : nothing}
      @click=${foot.run}
    >
      ${foot.busy ? nothing : icon(foot.icon)}<span>${foot.label}</span>
    </button>
    <p class="studio-cost" ?hidden=${!foot.note}>${foot.note}</p>`;
}

export const statusLine = ({ name, status, hasFailed }: Pick<CreativeFoot, "name" | "status" | "hasFailed">) =>
  html`<p id="${name}-status" class="studio-status" role="status" data-tone=${hasFailed ? "danger" : "neutral"}>${status}</p>`;
