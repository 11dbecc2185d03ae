/**
 * Matches up to and including 680 pixels, so 681 counts as wide.
 */
export const narrowWindow = matchMedia("(max-width: 680px)");
