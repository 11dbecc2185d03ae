import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { isTooLong, type TextBound } from "../../../../../shared/video/clip-customization/text-room.ts";
import { enteredText } from "../panel-state.ts";
import { refusedText } from "./text-problems.ts";
import { t } from "./texts.ts";

interface TextRules extends TextBound {
  required: boolean;
  /** The text is still the template's. */
  isSample?: boolean | undefined;
}

export function textInput(
  label: string,
  value: string,
  { required, isSample, ...bound }: TextRules,
  change: (text: string) => void,
): unknown {
  const isInvalid = (required && !value.trim()) || isTooLong(value, bound) || refusedText(value) !== undefined;
  const input = html`<input
    class="input"
    autocomplete="off"
    aria-label=${label}
    aria-invalid=${isInvalid}
    .value=${live(value)}
    @input=${(event: Event) => change(enteredText(event))}
  />`;
  // Always both, so that the input keeps its focus when the first key ends the sample.
  return html`<label class="reelmark-text">${input}<small ?hidden=${!isSample}>${t("sample")}</small></label>`;
}
