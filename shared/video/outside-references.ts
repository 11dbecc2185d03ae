// Texts that would load something from outside a video's project. Scenes and their props may hold none, so the clip
// editor tests the user's texts with the same patterns. Both expect a trimmed text.

/** Where a reference can begin: at the text's start, or inside CSS's `url(` or `@import`. */
const START = String.raw`(?:^|(?:url\(|@import)\s*["']?\s*)`;

const EXTERNAL_RESOURCE = new RegExp(
  [
    String.raw`[a-z0-9]:\/\/`,
    String.raw`${START}\/\/[\w[-]`,
    // "Data: 42" and "File:Report" are ordinary labels.
    String.raw`${START}(?:data:[\w.+-]+\/|data:[;,]|(?:file|https?|wss?|ftp):[\\/]|(?:blob|javascript):\S)`,
  ].join("|"),
  "i",
);

const ABSOLUTE_PATH = new RegExp(String.raw`${START}(?:~?\/[a-z_.~]|[a-z]:[\\/]|\\\\[\w.?])`, "i");

/** Models write these on nearly every `<svg>`. They are names, and nothing is loaded from them. */
const XML_NAMESPACES = ["http://www.w3.org/2000/svg", "http://www.w3.org/1999/xlink", "http://www.w3.org/1999/xhtml"];

export const containsExternalResource = (text: string): boolean =>
  EXTERNAL_RESOURCE.test(text) && !XML_NAMESPACES.includes(text);

/** A lone "/", "/ 100" and "/月" are ordinary texts. */
export const containsAbsolutePath = (text: string): boolean => ABSOLUTE_PATH.test(text);
