import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import "./look.css";

export interface RatioChoice {
  /** For assistive technology; also the name of the radio buttons. */
  label: string;
  value: string;
  /** "16:9" and so on. Any other value is shown without its shape. */
  ratios: readonly (string | { value: string; label: string /** Why it can't be chosen. */; unsupported?: string })[];
  disabled?: boolean;
  choose(ratio: string): void;
}

/** Ratios to choose from, each drawn in its own proportion. */
export function ratioChoice({ label, value, ratios, disabled, choose }: RatioChoice): TemplateResult {
  return html`<div class="ratio-choice" role="radiogroup" aria-label=${label}>
    ${ratios.map((entry) => {
      const ratio = typeof entry === "string" ? { value: entry, label: entry, unsupported: undefined } : entry;
      return html`<label data-tooltip=${ratio.unsupported ?? nothing}>
        <input
          type="radio"
          name=${label}
          value=${ratio.value}
          .checked=${live(ratio.value === value)}
          ?disabled=${disabled || ratio.unsupported !== undefined}
          @change=${() => choose(ratio.value)}
        />
        ${ratioShape(ratio.value)}<span>${ratio.label}</span>
      </label>`;
    })}
  </div>`;
}

function ratioShape(ratio: string): unknown {
  const share = proportionOf(ratio);
  return share ? html`<i style="--ratio: ${share}" data-upright=${share < 1 ? "" : nothing}></i>` : nothing;
}

/** Width divided by height of a ratio such as "16:9"; undefined for any other text. */
export function proportionOf(ratio: string | undefined): number | undefined {
  const [width, height] = (ratio ?? "").split(/[:x×]/i).map(Number);
  return width && height && width > 0 && height > 0 ? width / height : undefined;
}
