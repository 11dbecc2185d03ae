/*
 * Draws the offered constraints as checkboxes and hands the whole checked set to `choose` at each
 * change, so the selection is owned by the caller.
 */
import { html, type TemplateResult } from "lit-html";
import { defineTexts } from "../../../texts/texts.ts";
import { constraintLabel } from "./offered-constraints.ts";

const t = defineTexts({
  none: { "zh-CN": "尚未设置约束", "en-US": "There is nothing to keep yet" },
});

/** `choose` gets the checked constraints in the order of the offer. */
export function constraintList(
  offered: readonly string[],
  selected: readonly string[],
  choose: (constraints: string[]) => void,
): TemplateResult {
  if (offered.length === 0) return html`<p class="empty">${t("none")}</p>`;
  const toggle = (event: Event) => {
    const boxes = (event.currentTarget as HTMLElement).querySelectorAll("input");
    // Boxes are matched to constraints by position, so each label must hold exactly one input. A
    // selected constraint that isn't offered has no box and drops out here.
    choose(offered.filter((_, index) => boxes[index]!.checked));
  };
  return html`<div class="constraints" @change=${toggle}>${offered.map(
    (constraint) =>
      html`<label><input type="checkbox" .checked=${selected.includes(constraint)} />${constraintLabel(constraint)}</label>`,
  )}</div>`;
}
