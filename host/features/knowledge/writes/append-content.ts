/*
 * Computes the full text of an article after a piece has been appended, and touches no disk. The
 * piece is first normalised, then a heading is settled from the caller's options, the folder's
 * defaults and the language. From there a blank article is built anew with front matter, a text
 * that already holds the piece stays, and otherwise the piece goes into its section or to the end.
 * Since the result depends on the old text handed in, a caller can run the append again over a
 * newer one.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";
import { lastSegment } from "../vault/article-id.ts";
import { englishHeadings, STARTER_TEMPLATES } from "../vault/starter-templates.ts";

export interface AppendOptions {
  /** The level-2 heading under which the fragment goes. */
  heading?: string | null;
  /** Title and tags count only for an article that the append creates. */
  title?: string | null;
  tags?: readonly string[];
}

/**
 * The slash at the end keeps a folder such as "10_Projects2/" from matching. The headings serve
 * existing articles too, the tags only new ones.
 */
const folderDefaults = [
  { folder: "00_Profile/", heading: "回答偏好", tags: ["profile"] },
  { folder: "10_Projects/", heading: null, tags: ["project"] },
  { folder: "20_Decisions/", heading: "决定", tags: ["decision"] },
];

function defaultsOf(articleId: string) {
  return folderDefaults.find(({ folder }) => articleId.startsWith(folder)) ?? { heading: null, tags: ["memory"] };
}

export function buildAppendWriteContent(
  articleId: string,
  oldContent: string,
  text: string,
  options: AppendOptions,
  language: Language = "zh-CN",
): string {
  const fragment = normalizeAppendFragment(text);
  if (!fragment) return oldContent;
  // A heading of mere spaces counts as none, so the folder's default applies.
  const heading = headingIn(oldContent, options.heading?.trim() || defaultsOf(articleId).heading, language);
  if (!oldContent.trim()) return buildCanonicalAppendArticle(articleId, heading, fragment, options, language);
  // Makes a repeated append harmless, wherever in the article the lines stand, not just under the
  // heading.
  if (holdsLines(oldContent, fragment)) return oldContent.endsWith("\n") ? oldContent : `${oldContent}\n`;
  return heading
    ? appendUnderMarkdownHeading(oldContent, heading, fragment)
    : `${oldContent.trimEnd()}\n\n${fragment}\n`;
}

/** Whole lines only: "50" stands in "500" too. */
const holdsLines = (content: string, fragment: string) =>
  `\n${content.replaceAll("\r\n", "\n")}\n`.includes(`\n${fragment}\n`);

/** The one of its two languages that the article has, else the user's. */
function headingIn(content: string, heading: string | null, language: Language): string | null {
  const english = heading && englishHeadings.get(heading);
  if (!english) return heading;
  const lines = content.split(/\r?\n/);
  // The given name is tried first, so it wins in an article that has both.
  const present = [heading, english].find((name) => lines.some((line) => isHeading(line, name)));
  return present ?? (language === "zh-CN" ? heading : english);
}

const isHeading = (line: string, name: string) => line.trim() === `## ${name}`;

/** A single plain line becomes a list item; otherwise Markdown would run it into the line before. */
export function normalizeAppendFragment(text: string): string {
  const fragment = text.replaceAll("\r\n", "\n").trim();
  // A marker counts only with white space after it: "3. x" stays as it is, while "-5 degrees"
  // becomes "- -5 degrees".
  const isPlainLine = fragment !== "" && !fragment.includes("\n") && !/^(?:[-*+>|]|#+|\d+[.)])\s/.test(fragment);
  return isPlainLine ? `- ${fragment}` : fragment;
}

function buildCanonicalAppendArticle(
  articleId: string,
  heading: string | null,
  fragment: string,
  options: AppendOptions,
  language: Language,
): string {
  // An article that collects memories must not be named after the first of them.
  const collection = STARTER_TEMPLATES[language].find((template) => template.articleId === articleId);
  const name = collection?.name || options.title?.trim() || lastSegment(articleId);
  // An empty list falls back to the folder's tags, but a list of blank tags ends up as no tags.
  const tags = (options.tags?.length ? options.tags : defaultsOf(articleId).tags)
    .map((tag) => tag.trim())
    .filter(Boolean);
  return writeFrontMatter({
    data: { name, tags, confidence: "medium", review_required: true },
    body: `# ${name}\n\n${heading ? `## ${heading}\n` : ""}${fragment}\n`,
  });
}

function appendUnderMarkdownHeading(content: string, heading: string, fragment: string): string {
  const lines = content.trimEnd().split(/\r?\n/);
  const start = lines.findIndex((line) => isHeading(line, heading));
  if (start < 0) return `${content.trimEnd()}\n\n## ${heading}\n${fragment}\n`;

  // A "### B" doesn't match, so a subsection belongs to the section and the fragment goes after
  // it.
  const next = lines.findIndex((line, index) => index > start && /^##\s/.test(line));
  if (next < 0) return `${lines.join("\n")}\n${fragment}\n`;
  // Skips the blank lines before the next heading, so that the fragment joins the text above. In
  // "## A", "x", "", "## C" this is index 1, and one blank line is put back before "## C".
  const lastFilled = lines.findLastIndex((line, index) => index < next && line.trim() !== "");
  return [...lines.slice(0, lastFilled + 1), fragment, "", ...lines.slice(next), ""].join("\n");
}
