import { htmlToPlainText } from "../../../providers/web/native/html-text.ts";
import { ready, textAdapter } from "../conversion/adapter.ts";

export const normalize = textAdapter((html) => ({
  markdownBody: `## Source Text\n\n${htmlToPlainText(html)}`,
  quality: ready(),
}));
