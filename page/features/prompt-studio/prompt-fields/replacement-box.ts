/*
 * Draws a small form that asks for a new value and hands it to its owner through callbacks. The
 * typed text is kept only in the input element and read when the user submits or clicks. Enter
 * takes the same path as the first button, which submits the form; the second has to be a plain
 * button so that it doesn't submit as well.
 */
import { html, type TemplateResult } from "lit-html";
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  value: { "zh-CN": "把{label}替换为", "en-US": "Replace {label} with" },
  here: { "zh-CN": "替换此处", "en-US": "Replace here" },
  everywhere: { "zh-CN": "全部替换", "en-US": "Replace all" },
});

export interface ReplacementBox {
  label: string;
  replace(value: string, everywhere: boolean): void;
  close(): void;
}

export function replacementBox({ label, replace, close }: ReplacementBox): TemplateResult {
  const valueIn = (event: Event) => {
    // The event comes from the form or from a button in it; closest begins with the element
    // itself, so one lookup serves both.
    const box = (event.currentTarget as Element).closest("[data-prompt-customization-popover]")!;
    return box.querySelector<HTMLInputElement>("[data-prompt-customization-value]")!.value;
  };
  const submit = (event: SubmitEvent) => {
    // Otherwise the browser would send the form and leave the page.
    event.preventDefault();
    replace(valueIn(event), false);
  };
  const closeByKey = (event: KeyboardEvent) => {
    // During composition Escape belongs to the input method, so the box stays open.
    if (event.key !== "Escape" || event.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    close();
  };
  return html`<form
    data-prompt-customization-popover
    @click=${(event: Event) => event.stopPropagation()}
    @keydown=${closeByKey}
    @submit=${submit}
  >
    <span>${label}</span>
    <input class="input" data-prompt-customization-value autocomplete="off" aria-label=${t("value", { label })} />
    <button class="button small">${t("here")}</button>
    <button type="button" class="button small" @click=${(event: Event) => replace(valueIn(event), true)}>
      ${t("everywhere")}
    </button>
  </form>`;
}
