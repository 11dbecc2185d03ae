import { needsReview, ready, textAdapter } from "../conversion/adapter.ts";

export const normalize = textAdapter((text) => ({
  markdownBody: text.replaceAll("\r\n", "\n"),
  quality: text.trim() ? ready() : needsReview("No readable text was found in this file."),
}));
