import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { enteredText } from "../panel-state.ts";
import { refusedText } from "./text-problems.ts";

interface TextRules {
  required: boolean;
  maxCharacters: number | null;
}

export function textInput(
  label: string,
  value: string,
  { required, maxCharacters }: TextRules,
  change: (text: string) => void,
): TemplateResult {
  const isInvalid =
    (required && !value.trim()) || value.length > (maxCharacters ?? Infinity) || refusedText(value) !== undefined;
  return html`<input
    class="input"
    autocomplete="off"
    aria-label=${label}
    aria-invalid=${isInvalid}
    .value=${live(value)}
    @input=${(event: Event) => change(enteredText(event))}
  />`;
}
