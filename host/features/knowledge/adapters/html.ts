/*
 * Converts HTML to plain text under one heading and reports it ready without any notices.
 */
import { htmlToPlainText } from "../../../providers/web/native/html-text.ts";
import { textAdapter } from "../conversion/adapter.ts";
import { ready } from "../conversion/source-quality.ts";

export const normalize = textAdapter((html) => ({
  markdownBody: `## Source Text\n\n${htmlToPlainText(html)}`,
  quality: ready(),
}));
