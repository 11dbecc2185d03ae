// Takes the markdown of web findings apart again.
import type { GroundedSource } from "../grounded/grounded-source.ts";

export interface GroundedSearchEvidence {
  query: string;
  /** In the order of the markdown. */
  sources: (Pick<GroundedSource, "title" | "url" | "domain" | "isOfficial" | "snippet" | "publishedAt"> & {
    sourceClass: string;
  })[];
}

const searchFailureNote = /^>\s+Supplemental search failed/i;

export function extractGroundedWebSearchEvidenceData(markdown: string): GroundedSearchEvidence {
  const lines = linesOf(markdown);
  return {
    query: labelledValue("Query", lines) || "web search",
    sources: sourceEntries(lines).map(({ title, url, details }) => {
      const sourceClass = detailOf("Source class", details);
      return {
        title: decodeBasicHtmlEntities(title),
        url,
        domain: detailOf("Domain", details),
        sourceClass: sourceClass.replace(/\(official\)/i, "").trim() || "secondary",
        isOfficial: /official/i.test(sourceClass),
        snippet: decodeBasicHtmlEntities(detailOf("Snippet", details)),
        publishedAt: detailOf("Published", details) || null,
      };
    }),
  };
}

/** The best sources of a search in a few words each; empty when there are none. */
export function extractGroundedWebSearchEvidence(markdown: string): string {
  return extractGroundedWebSearchEvidenceData(markdown)
    .sources.slice(0, 5)
    .map(({ title, snippet, publishedAt }) =>
      [title && `Title: ${title}`, snippet && `Summary: ${snippet}`, publishedAt && `Published: ${publishedAt}`]
        .filter(Boolean)
        .join("\n"),
    )
    .filter((summary) => summary !== "")
    .join("\n\n");
}

/** What the page itself says; of a search, what its sources say. */
export function extractGroundedWebReadableText(markdown: string): string {
  const text = readableSection(markdown) || extractGroundedWebSearchEvidence(markdown) || markdown;
  const structure = [
    /^#/,
    /^\s*- (?:Source class|Domain|Original URL|Canonical URL|Published|Why ranked here):/i,
    /^(?:Query|Explicit URL|Requested URL|Final URL|Canonical URL|Title|Allowed domains):/i,
    /^(?:Official source used|Canonical backfill applied):/i,
    searchFailureNote,
    /^>\s+Reason:/i,
  ];
  return linesOf(text)
    .map((line) => (readSourceLink(line) || structure.some((form) => form.test(line)) ? "" : line))
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}

/** What follows the heading of the page's own text. */
export function readableSection(markdown: string): string {
  const lines = linesOf(markdown);
  const heading = /^##\s+(?:Readable content|Fetched explicit URL content)/i;
  const start = lines.findIndex((line) => heading.test(line));
  if (start < 0) return "";
  const [first = "", ...following] = lines.slice(start);
  // Only our own note ends it: the page has headings of its own.
  const end = following.findIndex((line) => searchFailureNote.test(line));
  return [first.replace(heading, ""), ...following.slice(0, end < 0 ? undefined : end)].join("\n").trim();
}

/** The value of the first line with that label; empty when there is none. */
export function labelledValue(label: string, lines: readonly string[]): string {
  const start = `${label}:`.toLowerCase();
  const line = lines.find((candidate) => candidate.slice(0, start.length).toLowerCase() === start);
  return line?.slice(start.length).trim() ?? "";
}

export function linesOf(markdown: string): string[] {
  return markdown.replaceAll("\r", "").trim().split("\n");
}

/** An ampersand that was escaped itself is decoded before the signs that it may stand for. */
export function decodeBasicHtmlEntities(text: string): string {
  return text
    .replace(/&#(?:x([\da-f]+)|(\d+));/gi, (reference, hexadecimal?: string, decimal?: string) => {
      const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
      const isCharacter = code < 0xd800 || (code > 0xdfff && code <= 0x10ffff);
      return isCharacter ? String.fromCodePoint(code) : reference;
    })
    .replace(/&quot;/gi, '"')
    .replace(/&apos;/gi, "'")
    .replace(/&amp;/gi, "&")
    .replace(/&lt;/gi, "<")
    .replace(/&gt;/gi, ">");
}

interface SourceEntry {
  title: string;
  url: string;
  details: string[];
}

/** The ranked sources with their lines. What a fetched page lists further down is none of them. */
function sourceEntries(lines: readonly string[]): SourceEntry[] {
  const start = lines.findIndex((line) => /^## +Ranked sources/i.test(line)) + 1;
  const entries: SourceEntry[] = [];
  if (start === 0) return entries;
  for (const line of lines.slice(start)) {
    if (/^##\s/.test(line)) break;
    const link = readSourceLink(line);
    if (link) entries.push({ ...link, details: [] });
    else entries.at(-1)?.details.push(line);
  }
  return entries;
}

/** Reads "1. [Title](address)". Both can hold brackets themselves, so the last ones close them. */
function readSourceLink(line: string): { title: string; url: string } | undefined {
  const start = /^\d+\.\s+\[/.exec(line)?.[0].length;
  const titleEnd = line.lastIndexOf("](");
  const end = line.lastIndexOf(")");
  if (start === undefined || titleEnd < start || end < titleEnd) return undefined;
  return { title: line.slice(start, titleEnd).trim(), url: line.slice(titleEnd + 2, end).trim() };
}

function detailOf(label: string, details: readonly string[]): string {
  return labelledValue(
    label,
    details.map((line) => line.replace(/^\s*- /, "")),
  );
}
