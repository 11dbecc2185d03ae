import { element, setAttribute } from "../element.ts";
import { placeWithinWindow } from "./floating-place.ts";

const GAP_PX = 8;
/** What a tooltip needs above its target besides its own height. */
const HEADROOM_PX = 20;

let shownCount = 0;

/** Shows a file's whole path at the element that names it. Returns the function that takes it away. */
export function showPathTooltip(target: HTMLElement, path: string): () => void {
  const id = `artifact-path-tooltip-${++shownCount}`;
  const attributes = {
    id,
    role: "tooltip",
    class: "tooltip artifact-path-tooltip",
    "data-artifact-path-tooltip": true,
  };
  const tooltip = document.body.appendChild(element("div", attributes, path));
  const formerDescription = target.getAttribute("aria-describedby");
  target.removeAttribute("title");
  target.setAttribute("aria-describedby", id);

  const { left, top, bottom, width } = target.getBoundingClientRect();
  const fitsAbove = top >= tooltip.offsetHeight + HEADROOM_PX;
  placeWithinWindow(tooltip, {
    x: left + (width - tooltip.offsetWidth) / 2,
    y: fitsAbove ? top - tooltip.offsetHeight - GAP_PX : bottom + GAP_PX,
  });
  return () => {
    tooltip.remove();
    setAttribute(target, "aria-describedby", formerDescription);
  };
}
