import { html, type TemplateResult } from "lit-html";

/** Each has its colours in the tokens, under `data-tint`. */
export const tints = ["sky", "mint", "amber", "coral", "violet", "lime"] as const;
export type Tint = (typeof tints)[number];

/** The same name always gets the same one of the choices; `aspect` makes two choices of one name independent. */
export function pickFor<Choice>(name: string, aspect: string, choices: readonly Choice[]): Choice {
  let hash = 0x811c9dc5;
  for (const letter of aspect + name) hash = Math.imul(hash ^ letter.codePointAt(0)!, 0x01000193);
  return choices[(hash >>> 12) % choices.length]!;
}

/** The tile of an app, a skill or a connector. */
export function catalogMark(iconClass: string, tint: Tint): TemplateResult {
  return html`<span class="catalog-mark" data-tint=${tint} aria-hidden="true"><i class=${iconClass}></i></span>`;
}
