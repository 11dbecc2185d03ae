// An expert's picture is put together from a few shapes that the id chooses, so that a new expert needs no asset.
import { html, nothing, svg, type TemplateResult } from "lit-html";
import { pickFor, tints } from "./mark.ts";

const fringe = "M14.5 21c-.6-7.5 3.3-11.5 9.5-11.5s10.1 4 9.5 11.5c-2.2-1.4-3.8-3.4-4.7-5.8-3.3 3.2-8.3 5.1-14.3 5.8Z";
const crop = "M14.5 21c-1-7 2.5-11.5 9.5-11.5s10.5 4.5 9.5 11.5l-2.5-5h-14Z";

/**
 * Each style has two layers: `behind` is drawn before the body and the face, `front` after them.
 * Long hair and buns therefore need a `behind`, while short styles leave it empty.
 */
const hairs = [
  { behind: nothing, front: svg`<path d=${fringe} />` },
  { behind: nothing, front: svg`<path d=${crop} /><path d="M17 13c1-5 9-7 16-5-1 4-4 6-8 6Z" />` },
  {
    behind: svg`<path d="M12 22a12 12.5 0 0 1 24 0v8a3 3 0 0 1-3 3H15a3 3 0 0 1-3-3Z" />`,
    front: svg`<path d=${fringe} />`,
  },
  {
    behind: svg`<circle cx="24" cy="8.5" r="4" />`,
    front: svg`<path d="M14.5 22c-.7-8 3.5-11.5 9.5-11.5s10.2 3.5 9.5 11.5c-4.5-1-7.7-3.2-9.5-6.5-1.8 3.3-5 5.5-9.5 6.5Z" />`,
  },
  {
    behind: svg`<circle cx="15" cy="18" r="4" /><circle cx="33" cy="18" r="4" />`,
    front: svg`<circle cx="18.5" cy="13.5" r="4" /><circle cx="24" cy="12" r="4.3" /><circle cx="29.5" cy="13.5" r="4" />`,
  },
  { behind: svg`<path d="M12.5 21a11.5 11.5 0 0 1 23 0l1.5 18H11Z" />`, front: svg`<path d=${crop} />` },
];

/**
 * Each collar starts at y 34, where the top of the body's curve lies, so the two have to move
 * together.
 */
const collars = [
  svg`<path class="paper" d="M20 34h8l-4 7Z" />`,
  svg`<path class="paper" d="M19 34h10a5 5 0 0 1-10 0Z" />`,
  svg`<path class="paper" d="m18.5 34 5.5 2-3 4ZM29.5 34 24 36l3 4Z" />`,
];

const eyes = svg`<circle class="deep" cx="20.3" cy="23" r="1" /><circle class="deep" cx="27.7" cy="23" r="1" />`;
/**
 * The lenses are centred on the eyes: the path starts at x 23.2 with radius 2.9, which gives 20.3,
 * and the bridge of 1.6 leads to 27.7 for the other.
 */
const glasses = svg`<path class="stroke" d="M23.2 23a2.9 2.9 0 1 1-5.8 0 2.9 2.9 0 0 1 5.8 0h1.6a2.9 2.9 0 1 1 5.8 0 2.9 2.9 0 0 1-5.8 0" />`;

export function expertPortrait(expertId: string): TemplateResult {
  // Picked once, so that both layers come from the same style. The choice depends on the list's
  // length and order: adding or moving an entry changes the looks of existing experts.
  const hair = pickFor(expertId, "hair", hairs);
  return html`<span class="expert-avatar" data-tint=${pickFor(expertId, "tint", tints)} aria-hidden="true"
    ><svg class="drawing" viewBox="0 0 48 48">
      <g class="deep">${hair.behind}</g>
      <path class="body" d="M7 50c0-10 6-16 17-16s17 6 17 16Z" />
      ${pickFor(expertId, "collar", collars)}
      <ellipse class="paper" cx="24" cy="22.5" rx="9" ry="10" />
      <g class="deep">${hair.front}</g>
      ${eyes} ${pickFor(expertId, "glasses", [nothing, nothing, glasses])}
      <path class="stroke" d="M22 27.8q2 1.6 4 0" /></svg
  ></span>`;
}
