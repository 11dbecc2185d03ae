/*
 * Builds the brand logo as a labelled span that holds two images, one for the light and one for
 * the dark theme. Both are in the document at once, so a change of theme is a matter for the
 * stylesheet and needs no new element.
 */
import "./brand-mark.css";

const logos = {
  compact: {
    light: new URL("../../../../../resources/brand/vidora-compact-light.svg", import.meta.url).href,
    dark: new URL("../../../../../resources/brand/vidora-compact-dark.svg", import.meta.url).href,
  },
  horizontal: {
    light: new URL("../../../../../resources/brand/vidora-horizontal-light.svg", import.meta.url).href,
    dark: new URL("../../../../../resources/brand/vidora-horizontal-dark.svg", import.meta.url).href,
  },
};
/**
 * Width and height in pixels, set on the images so that the browser knows their proportions before
 * they load.
 */
const sizes = { compact: [128, 128], horizontal: [1024, 202] } as const;

/** The mark of the media studios. Its style shows the logo of the current theme. */
export function renderCorvantaVidoraBrand(document: Document, options: { compact?: boolean } = {}): HTMLElement {
  const variant = options.compact === true ? "compact" : "horizontal";
  const brand = document.createElement("span");
  brand.dataset.corvantaVidoraBrand = variant;
  brand.role = "img";
  brand.ariaLabel = "Corvanta Vidora";
  for (const theme of ["light", "dark"] as const) {
    const logo = document.createElement("img");
    [logo.width, logo.height] = sizes[variant];
    logo.src = logos[variant][theme];
    // The images are hidden from assistive technology because the span already carries the name;
    // otherwise it could be announced more than once.
    logo.alt = "";
    logo.ariaHidden = "true";
    logo.decoding = "async";
    logo.draggable = false;
    logo.dataset.brandTheme = theme;
    logo.dataset.brandVariant = variant;
    brand.append(logo);
  }
  return brand;
}
