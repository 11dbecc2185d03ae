/*
 * Passes text through with Windows line ends made plain newlines, and marks blank text for review.
 */
import { textAdapter } from "../conversion/adapter.ts";
import { needsReview, ready } from "../conversion/source-quality.ts";

export const normalize = textAdapter((text) => ({
  markdownBody: text.replaceAll("\r\n", "\n"),
  quality: text.trim() ? ready() : needsReview({ code: "no_text" }),
}));
