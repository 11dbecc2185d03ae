import { BOOTSTRAP_VARIANTS } from "./library-documents.ts";

const LAST_VARIANT = "corvanta-desktop-library-last-variant";

/** Which of the public library's opening feeds a page begins with: never the same as the page before it. */
export function randomPageVariant(): number {
  const drawn = Math.floor(Math.random() * BOOTSTRAP_VARIANTS);
  try {
    const variant = sessionStorage.getItem(LAST_VARIANT) === String(drawn) ? (drawn + 1) % BOOTSTRAP_VARIANTS : drawn;
    sessionStorage.setItem(LAST_VARIANT, String(variant));
    return variant;
  } catch {
    return drawn;
  }
}
