// The markup is a stranger's, so no pattern here may search the rest of the text again and again for an end that is missing.

const unseen = /<(script|style|template)\b.*?(?:<\/\1\s*>|$)|<!--.*?(?:-->|$)/gis;
const hiddenElement = /<(?=[a-z][^<>]*>)[^<>]*?(?:display\s*:\s*none|\bhidden\b)[^<>]*>.*?<\/[^<>]*>/gis;

/** The markup without scripts, styles, templates and comments. */
export const withoutUnseenMarkup = (content: string): string => content.replace(unseen, " ");

/** Entities are left as they are. */
export function sanitizeWebsiteEvidenceContent(content: string): string {
  const markup = withoutUnseenMarkup(content);
  const closed = markup.indexOf(">", markup.lastIndexOf("</")) + 1;
  const end = markup.includes("</") ? closed : 0;
  return (markup.slice(0, end).replace(hiddenElement, " ") + markup.slice(end))
    .replace(/[\u200b-\u200d\ufeff]/g, "")
    .replace(/<[^<>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}

const reportLines = [
  /Fetch URL contents completed\.?/gi,
  /Output:\s*#?\s*Web page fetch/gi,
  /(?:Requested|Final|Canonical) URL:\s*https?:\/\/\S+/gi,
  /Title:.*?(?=Official source used:|Canonical backfill applied:|$)/gim,
  /(?:Official source used|Canonical backfill applied):\s*(?:yes|no)/gi,
];

/** A fetch tool's result without the lines in which the tool reports on itself. */
export function sanitizeWebsiteClonerToolEvidenceContent(content: string): string {
  return reportLines.reduce((text, line) => text.replace(line, ""), content).trim();
}

/** The form in which labels are compared. */
export const normalizeEvidenceLabel = (label: string): string =>
  label
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, "");
