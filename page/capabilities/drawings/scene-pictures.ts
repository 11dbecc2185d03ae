// One family of shapes: sheets of paper, a disc behind them, and one solid thing that tells the scene.
import { html, type SVGTemplateResult, svg } from "lit-html";

/**
 * The disc comes first so that the shapes cover it. They must be made with `svg`, not `html`,
 * because a nested template is parsed on its own and its elements would otherwise land in the HTML
 * namespace and not be drawn.
 */
const picture = (shapes: SVGTemplateResult) =>
  html`<svg class="drawing" viewBox="0 0 132 88" aria-hidden="true"><circle class="halo" cx="78" cy="56" r="46" />${shapes}</svg>`;

/**
 * Later shapes cover earlier ones, so the order inside a scene matters. In all but "reaching" a
 * large sheet ends at y 92, for example 24 + 68, and its lower edge falls outside the view box's
 * height of 88. The header in "planning" repeats the sheet's left edge, width and corner radius (5
 * + 66 + 5 = 76), so both have to change together. The templates are built once, when the module
 * loads, and can be drawn in several places.
 */
export const scenePictures = {
  writing: picture(svg`<rect class="body" x="38" y="24" width="46" height="62" rx="5" transform="rotate(-9 61 55)" />
    <rect class="paper" x="48" y="18" width="50" height="74" rx="5" />
    <rect class="deep" x="56" y="28" width="22" height="5" rx="2.5" />
    <path class="rule" d="M58 43h30M58 52h30M58 61h22M58 70h14" />
    <path class="deep" d="m108 30 8 6-22 30-11 5 3-11Z" /><path class="body" d="m110 27 3-4a3 3 0 0 1 4 0l3 2a3 3 0 0 1 1 4l-3 4Z" />`),
  analysis: picture(svg`<rect class="paper" x="30" y="24" width="76" height="68" rx="5" />
    <path class="body" d="M40 88V68h10v20ZM56 88V58h10v30ZM72 88V64h10v24Z" /><path class="deep" d="M88 88V48h10v40Z" />
    <path class="rule" d="m42 54 16-12 14 6 14-12" />
    <circle class="body" cx="108" cy="26" r="14" /><path class="deep" d="M108 26V12a14 14 0 0 1 13 19Z" />`),
  building: picture(svg`<rect class="deep" x="28" y="22" width="80" height="70" rx="5" />
    <path class="paper" d="M35 30a2 2 0 1 0 0 .1ZM42 30a2 2 0 1 0 0 .1Z" />
    <path class="rule" d="m52 48-10 10 10 10M78 48l10 10-10 10M69 44l-8 28" />
    <rect class="paper" x="94" y="50" width="28" height="28" rx="5" /><path class="rule" d="m101 64 5 5 9-10" />`),
  reaching:
    picture(svg`<path class="paper" d="M42 48 86 26v56L42 68Z" /><rect class="deep" x="32" y="46" width="16" height="24" rx="5" />
    <path class="deep" d="m50 72 11 3 3 13H54Z" /><rect class="body" x="83" y="22" width="8" height="64" rx="4" />
    <path class="rule" d="m100 40 11-7M102 54h14M100 68l11 7" />`),
  planning: picture(svg`<rect class="paper" x="32" y="24" width="76" height="68" rx="5" />
    <path class="deep" d="M32 29a5 5 0 0 1 5-5h66a5 5 0 0 1 5 5v9H32Z" /><path class="rule" d="M48 19v9M92 19v9" />
    <rect class="body" x="40" y="46" width="28" height="7" rx="3.5" /><rect class="deep" x="54" y="59" width="32" height="7" rx="3.5" />
    <rect class="body" x="72" y="72" width="28" height="7" rx="3.5" />`),
};
