// Asks a model to sum up what was really read, so that it neither browses again nor invents.
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { trimOutput } from "../../../core/cut-text.ts";
import {
  extractGroundedWebReadableText,
  extractGroundedWebSearchEvidenceData,
  type GroundedSearchEvidence,
} from "./grounded-evidence.ts";
import { compactGroundedWebReadableText, extractGroundedWebTitle } from "./page-lines.ts";

/**
 * The extracted text comes last and is cut by itself at 24,000 characters, so a long file can
 * never push out the instructions.
 */
export function buildAttachmentSummaryPrompt(
  userRequest: string,
  attachment: Pick<PromptAttachmentSnapshot, "name" | "path"> | undefined,
  extractedText: string,
): string {
  // An empty name falls through to the path, and a missing attachment to the plain word.
  return [
    `User request: ${userRequest}`,
    `Attachment: ${attachment?.name || attachment?.path || "attachment"}`,
    "You already have the real extracted file contents below.",
    "Do not claim you are still reading the file, and do not invent unseen content.",
    "Answer the user directly in the requested language with a concise, faithful summary.",
    "Produce ONLY the summary text. Do NOT call any tools.",
    "Do NOT attempt to save, write, or export any file yourself; any save step is handled separately by the host.",
    "",
    "Extracted contents:",
    trimOutput(extractedText, 24_000),
  ].join("\n");
}

/**
 * The title is looked for in the whole Markdown. The body goes through three steps whose order
 * matters: the readable text is taken out, menus and repeated lines are dropped, and only then is
 * it cut at 2,200 characters, so that menus do not use up the room.
 */
export function buildWebSummaryPrompt(userRequest: string, sourceLabel: string, markdown: string): string {
  return [
    `User request: ${userRequest}`,
    `Web source: ${sourceLabel}`,
    `Web title: ${extractGroundedWebTitle(markdown, sourceLabel)}`,
    "You already have grounded fetched content below from the local runtime.",
    "Do not claim you are still browsing or searching.",
    "Do not dump raw fetch metadata back to the user.",
    "Answer directly in the user language and stay faithful to the fetched evidence.",
    "Return a concise summary, not a transcript dump.",
    "Prefer 3-5 sentences or a short paragraph unless the user asked for a different length.",
    "",
    "Fetched web content:",
    trimOutput(compactGroundedWebReadableText(extractGroundedWebReadableText(markdown)), 2_200),
  ].join("\n");
}

/**
 * Reads the sources back from rendered Markdown instead of taking them as data, so it depends on
 * the format that renderWebSearchMarkdown writes. Text in another form, such as a bare Hello,
 * gives no sources, and the prompt then asks the model to say that none were found.
 */
export function buildWebSearchSummaryPrompt(userRequest: string, sourceLabel: string, markdown: string): string {
  const evidence = extractGroundedWebSearchEvidenceData(markdown);
  const { length } = evidence.sources;
  // The number told is that of all sources, though the list at the end stops at eight: with ten
  // hits the model reads of ten and sees Page 1 to Page 8.
  return [
    `User request: ${userRequest}`,
    `Web source: ${sourceLabel}`,
    "You already have grounded web search results below from the local runtime.",
    "This is a search results list, not fetched page body text.",
    `There are ${length} grounded sources.`,
    length > 0
      ? "Do not say the search results are empty or unavailable. If snippets are thin, summarize what the source list establishes and say that deeper technical details require fetching source pages."
      : "If there are no sources, clearly say the search returned no grounded sources.",
    "Answer directly in the user language. Mention the strongest official or high-quality sources by name.",
    "Return a concise summary plus a short source note.",
    "",
    "Grounded search evidence:",
    renderGroundedSearchEvidenceForPrompt(evidence),
  ].join("\n");
}

export function renderGroundedSearchEvidenceForPrompt({ query, sources }: GroundedSearchEvidence): string {
  const lines = [`Query: ${query}`, `Result count: ${sources.length}`];
  // Sources keep the order they came in, so whatever should be seen must already stand among the
  // first eight.
  for (const [index, source] of sources.slice(0, 8).entries()) {
    const { title, url, domain, sourceClass, isOfficial, publishedAt, snippet } = source;
    lines.push(
      `${index + 1}. ${title}`,
      `   URL: ${url}`,
      `   Domain: ${domain || "(unknown)"}`,
      `   Source class: ${sourceClass}${isOfficial ? " (official)" : ""}`,
    );
    // A missing date or snippet leaves out its whole line, while an empty domain keeps its line
    // with a filler.
    if (publishedAt) lines.push(`   Published: ${publishedAt}`);
    if (snippet) lines.push(`   Snippet: ${snippet}`);
  }
  return lines.join("\n");
}
