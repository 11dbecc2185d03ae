// The product's mark makes room for its name. Open the page to see the scene running; `render-opening.ts` films it.
import { render as draw, html } from "lit-html";
import { wordmark } from "../../page/settings/login/wordmark.ts";

declare global {
  /** Shows the scene as it is at a time, in milliseconds. */
  var showMoment: (time: number) => void;
}

const glide = "cubic-bezier(0.3, 0, 0.1, 1)";

draw(html`<div id="stage">${wordmark()}</div>`, document.body);
await document.fonts.ready;

const lockup = document.querySelector(".wordmark") as HTMLElement;
const [mark, name] = lockup.children as unknown as [SVGElement, HTMLElement];
const toCentre = (lockup.offsetWidth - mark.clientWidth) / 2;

const scene = [
  mark.animate({ transform: [`translateX(${toCentre}px)`, "none"] }, { duration: 560, easing: glide, fill: "both" }),
  name.animate(
    { opacity: [0, 1], transform: [`translateX(${toCentre / 2}px)`, "none"] },
    { delay: 140, duration: 460, easing: glide, fill: "both" },
  ),
];

globalThis.showMoment = (time) => {
  for (const animation of scene) {
    animation.pause();
    animation.currentTime = time;
  }
};
