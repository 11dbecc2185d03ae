// Writes findings down for the model and the thread. The summaries and others read these lines back by their beginnings,
// so the lines are fixed, and nothing that a page says may begin one of its own.
import type { GroundedFetchBundle, GroundedWebBundle } from "./grounded-bundle.ts";
import type { GroundedSource } from "./grounded-source.ts";

export function renderWebSearchMarkdown(bundle: GroundedWebBundle): string {
  return markdown([
    "# Web search results",
    "",
    `Query: ${bundle.query}`,
    ...scopeLines(bundle),
    ...findingLines(bundle),
    "",
    "## Ranked sources",
    "",
    ...renderGroundedSourcesMarkdown(bundle.sources),
  ]);
}

/**
 * Of the sources, the first alone is written out. The page text is handed over apart from the
 * lines, because each line is flattened and the text must keep its line breaks.
 */
export function renderWebFetchMarkdown(bundle: GroundedFetchBundle): string {
  const { requestedUrl, finalUrl, canonicalUrl, title, sources, contentMarkdown } = bundle;
  const lines = [
    "# Web page fetch",
    "",
    `Requested URL: ${requestedUrl}`,
    `Final URL: ${finalUrl}`,
    `Canonical URL: ${canonicalUrl}`,
    ...(title ? [`Title: ${title}`] : []),
    ...scopeLines(bundle),
    ...findingLines(bundle),
    "",
    "## Source",
    "",
    ...renderGroundedSourcesMarkdown(sources.slice(0, 1)),
    "## Readable content",
  ];
  return markdown(lines, contentMarkdown);
}

export function renderMergedMarkdown(bundle: GroundedWebBundle, fetchedContent: string): string {
  const lines = [
    "# Explicit URL fetch with supplemental search",
    "",
    `Query: ${bundle.query}`,
    `Explicit URL: ${bundle.explicitUrl}`,
    ...findingLines(bundle),
    "",
    "## Ranked sources",
    "",
    ...renderGroundedSourcesMarkdown(bundle.sources),
    "## Fetched explicit URL content",
  ];
  return markdown(lines, fetchedContent);
}

/**
 * Each source ends with an empty line, which sets it off from the next one and from the heading
 * that callers put after the list.
 */
export function renderGroundedSourcesMarkdown(sources: readonly GroundedSource[]): string[] {
  if (sources.length === 0) return ["(No grounded sources returned.)"];
  return sources.flatMap((source, index) => {
    const { title, url, canonicalUrl, publishedAt, rankReason, snippet } = source;
    const address = canonicalUrl || url;
    const lines = [
      `${index + 1}. [${title || address}](${address})`,
      `   - Source class: ${source.sourceClass}${source.isOfficial ? " (official)" : ""}`,
      `   - Domain: ${source.domain}`,
    ];
    // Both addresses are spelled out just where they differ; otherwise the link already shows the
    // one there is.
    if (canonicalUrl !== url) lines.push(`   - Original URL: ${url}`, `   - Canonical URL: ${canonicalUrl}`);
    if (publishedAt) lines.push(`   - Published: ${publishedAt}`);
    if (rankReason) lines.push(`   - Why ranked here: ${rankReason}`);
    if (snippet) lines.push(`   - Snippet: ${snippet}`);
    return [...lines, ""];
  });
}

/** The findings as the user reads them: the sources and the page's text, without the lines on how they were found. */
export function withoutReportLines(findings: string): string {
  // Text that doesn't begin with one of the three report titles isn't a report and goes back
  // unchanged.
  if (!/^# (?:Web search results|Web page fetch|Explicit URL fetch with supplemental search)\n/.test(findings)) {
    return findings;
  }
  // The first match is the report's own heading, as the lines above it are flattened and can't
  // start a line with a heading from a page. A like heading in the page text comes later and stays
  // part of the content.
  const heading = /^## (?:Readable content|Fetched explicit URL content)$/m.exec(findings);
  const content = heading ? findings.slice(heading.index + heading[0].length).trim() : "";
  // Without a heading, as in a search report, the slice covers the whole text. Title and snippet
  // lines are kept, and "   - Snippet: x" becomes "   - x".
  const sources = findings
    .slice(0, heading?.index)
    .split("\n")
    .filter((line) => /^(?:\d+\. \[| {3}- Snippet: )/.test(line))
    .map((line) => line.replace("- Snippet: ", "- "));
  // A single line means one source without a snippet, so its number is dropped: "1. [T](u)"
  // becomes "[T](u)".
  const list = sources.length === 1 ? sources[0]!.replace("1. ", "") : sources.join("\n");
  // If neither sources nor content are left, the report itself is returned rather than an empty
  // text.
  return [list, content].filter(Boolean).join("\n\n") || findings;
}

function scopeLines({ allowedDomains, blockedDomains }: GroundedWebBundle): string[] {
  const lines: string[] = [];
  if (allowedDomains.length > 0) lines.push(`Allowed domains: ${allowedDomains.join(", ")}`);
  if (blockedDomains.length > 0) lines.push(`Blocked domains: ${blockedDomains.join(", ")}`);
  return lines;
}

function findingLines({ officialSourceUsed, canonicalBackfillApplied }: GroundedWebBundle): string[] {
  return [
    `Official source used: ${officialSourceUsed ? "yes" : "no"}`,
    `Canonical backfill applied: ${canonicalBackfillApplied ? "yes" : "no"}`,
  ];
}

function markdown(lines: readonly string[], content?: string): string {
  // Undefined means that the report has no page text. An empty text adds just blank lines, which
  // the last trim removes.
  const closing = content === undefined ? [] : ["", content.trim()];
  return [...lines.map(inOneLine), ...closing].join("\n").trim();
}

function inOneLine(text: string): string {
  // A title such as "A", a line break and "## Source" becomes "A ## Source", so it can't pass for
  // a heading of the report.
  return text.replace(/[\r\n\u2028\u2029]+/g, " ");
}
