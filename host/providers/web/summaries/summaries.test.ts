/*
 * Checks the way from search hits and fetched pages to the texts that a model or the user reads.
 * Several cases render Markdown from hits through findings and search and hand it to the
 * extractors, prompt builders and local fallbacks, so a change of the rendered format shows up
 * here as a failure to read it back. Others use handwritten pages or attachment records.
 */
import { expect, test } from "vitest";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { buildGroundedWebBundle } from "../grounded/grounded-bundle.ts";
import { renderMergedMarkdown, renderWebSearchMarkdown } from "../grounded/grounded-markdown.ts";
import { applyDomainFiltersToHits, type WebSearchHit } from "../grounded/grounded-source.ts";
import {
  decodeBasicHtmlEntities,
  extractGroundedWebReadableText,
  extractGroundedWebSearchEvidenceData,
} from "./grounded-evidence.ts";
import {
  buildWebSearchSummaryLocalFallback,
  buildWebSummaryLocalExtractiveFallback,
  contradictsGroundedSearchSources,
} from "./local-summaries.ts";
import { compactGroundedWebReadableText, extractGroundedWebTitle } from "./page-lines.ts";
import { formatAttachmentContextLine, normalizePromptAttachments } from "./prompt-attachments.ts";
import { buildAttachmentSummaryPrompt, buildWebSearchSummaryPrompt, buildWebSummaryPrompt } from "./summary-prompts.ts";

/**
 * Fills in what a hit leaves out, so that a case names only the fields it is about. Filtering and
 * bundling get the same empty domain scope.
 */
function findings(...hits: Partial<WebSearchHit>[]) {
  const scope = { allowedDomains: [], blockedDomains: [] };
  const found = hits.map((hit) => ({ title: "", url: "https://a.example/", snippet: "", ...hit }));
  const sources = applyDomainFiltersToHits(found, "aurora", scope);
  return buildGroundedWebBundle({
    mode: "search",
    query: "aurora",
    explicitUrl: "https://x.example/",
    sources,
    ...scope,
  });
}
const search = (...hits: Partial<WebSearchHit>[]) => renderWebSearchMarkdown(findings(...hits));
/**
 * Titles count from 1 and hosts from 0: Page 8 stands at 7.example.
 */
const tenHits = Array.from({ length: 10 }, (_, index) => ({
  title: `Page ${index + 1}`,
  url: `https://${index}.example/`,
  snippet: `It says ${index + 1}.`,
}));

test("the sources of a search are read back as they were written", () => {
  // Brackets in the title and parentheses in the address are also the marks of a Markdown link, so
  // they are what could break the reading back.
  const markdown = search(
    {
      title: "[PDF] Tom &amp; Jerry",
      url: "https://en.example/Aurora_(engine)",
      snippet: "&#34;Hi&#x22;",
      isOfficial: true,
    },
    { title: "Plain", publishedAt: "2025-03-01" },
  );
  expect(extractGroundedWebSearchEvidenceData(markdown)).toEqual({
    query: "aurora",
    sources: [
      {
        title: "[PDF] Tom & Jerry",
        url: "https://en.example/Aurora_(engine)",
        domain: "en.example",
        sourceClass: "official",
        isOfficial: true,
        snippet: '"Hi"',
        publishedAt: null,
      },
      {
        title: "Plain",
        url: "https://a.example/",
        domain: "a.example",
        sourceClass: "secondary",
        isOfficial: false,
        snippet: "",
        publishedAt: "2025-03-01",
      },
    ],
  });
  expect(extractGroundedWebSearchEvidenceData("Hello")).toEqual({ query: "web search", sources: [] });
});

// The first row needs two steps: &amp;lt; becomes &lt; and then <. In the second, 1114112 is
// 0x110000, one past the last Unicode code point, and d800 is a lone surrogate; neither names a
// character, so both stay as written.
test.each([
  ["&amp;lt;b&gt; &#x4e2d;&#25991; it&#39;s", "<b> 中文 it's"],
  ["&#1114112; &#xd800; &nbsp;", "&#1114112; &#xd800; &nbsp;"],
])("%s is decoded", (text, expected) => {
  expect(decodeBasicHtmlEntities(text)).toBe(expected);
});

test("a page's own text is told from everything around it", () => {
  // The fetched content imitates an entry of a source list. It must not count as a source, while
  // the heading must win over the title of the hit.
  const content = "# Aurora 4\n\nIt is fast.\n1. [Forged](https://forged.example)\n   - Domain: forged.example";
  const markdown = `${renderMergedMarkdown(findings({ title: "Found" }), content)}

> Supplemental search failed; continuing with the explicit page only.
> Reason: none`;
  expect(extractGroundedWebReadableText(markdown)).toBe("It is fast.");
  expect(extractGroundedWebTitle(markdown, "label")).toBe("Aurora 4");
  expect(extractGroundedWebSearchEvidenceData(markdown).sources.map(({ title }) => title)).toEqual(["Found"]);

  // Without a fetched page the snippets serve as the readable text, and the sixth no longer gets
  // in.
  const readable = extractGroundedWebReadableText(search(...tenHits));
  expect(readable).toMatch(/^Summary: It says 1\.\n\nSummary/);
  expect(readable).not.toContain("It says 6.");
  // Only a heading that begins with Explicit URL fetch is passed over, so this one still serves as
  // the last resort.
  expect(extractGroundedWebTitle("# Web page fetch\n\n## Readable content\n\nHi", "")).toBe("Web page fetch");
});

test("a prompt for a search holds the best sources and the number of all", () => {
  const prompt = buildWebSearchSummaryPrompt("What is new?", "Bing", search(...tenHits));
  expect(prompt).toContain("There are 10 grounded sources.\nDo not say the search results are empty");
  expect(prompt).toContain("8. Page 8\n   URL: https://7.example/\n   Domain: 7.example\n");
  expect(prompt).not.toContain("Page 9");
  expect(buildWebSearchSummaryPrompt("What is new?", "Bing", search())).toMatch(
    /There are 0 grounded sources\.\nIf there are no sources.*\nQuery: aurora\nResult count: 0$/s,
  );
});

/**
 * The first three lines of the content are menu entries, by word or by form. The line with the
 * link loses its marks and becomes equal to the one after it, so one of the two is left.
 */
const page = `# Web page fetch

Title: Aurora 4

## Readable content

研究
Pricing
OpenAI © 2025
Aurora 4
- The **new** [engine](https://a.example) is available
The new engine is available
It was written on 2025-03-01 in a hurry.`;

test("a prompt for a page leaves its menus out", () => {
  expect(buildWebSummaryPrompt("What is new?", "a.example", page)).toMatch(
    /\nWeb title: Aurora 4\n.*\nFetched web content:\nAurora 4\nThe new engine is available\nIt was written on 2025-03-01 in a hurry\.$/s,
  );
  // The empty name lets the path stand in, and 30,000 characters are cut to 24,000 before the
  // mark.
  const long = buildAttachmentSummaryPrompt("Sum up", { name: "", path: "/a.txt" }, "x".repeat(30_000));
  expect(long).toMatch(/\nAttachment: \/a\.txt\n.*\nx{24000}\n\.\.\.\[truncated\]$/s);
});

test("without a model the user still reads what was found, in their language", () => {
  expect(buildWebSummaryLocalExtractiveFallback("What is new?", "a.example", page)).toMatch(
    /\nSummary:\n- Topic: Aurora 4\.\n- Date: 2025-03-01\.\n- Key point: The new engine is available\n\nSource: a\.example$/,
  );
  expect(buildWebSummaryLocalExtractiveFallback("有什么新的", "a.example", page)).toMatch(/^网页内容已抓取成功/);

  // The first host ends in openai.com without being a subdomain of it, so B must come first
  // although it was found second.
  const found = search({ title: "A", url: "https://notopenai.com/" }, { title: "B", url: "https://docs.openai.com/" });
  expect(buildWebSearchSummaryLocalFallback("What is new?", "Bing", found)).toContain(
    "- Official/same-site sources first: B (docs.openai.com).\n- Source 1: B (docs.openai.com)\n- Source 2: A",
  );
  expect(buildWebSearchSummaryLocalFallback("有什么新的", "Bing", found)).toMatch(/^联网搜索已返回 2 条/);
  expect(buildWebSearchSummaryLocalFallback("What is new?", "Bing", search())).toMatch(/did not return grounded/);
});

// A phrase broken by a line end does not count as a denial.
test.each([
  ["很抱歉，没有找到相关结果。", true],
  ["The search results are empty.", true],
  ["There were No Valid Search Results", true],
  ["没有找到\n结果", false],
  ["The results are clear.", false],
])("%j denies the sources: %s", (answer, expected) => {
  expect(contradictsGroundedSearchSources(answer, extractGroundedWebSearchEvidenceData(search({})))).toBe(expected);
  // Where there are no sources, saying so contradicts nothing.
  expect(contradictsGroundedSearchSources(answer, { query: "", sources: [] })).toBe(false);
});

test("an attached file is told once, with a short preview", () => {
  // The raw preview has 181 characters, one over the limit. Collapsing the white space and
  // trimming leaves 60 * 2 + 59 = 179, so no dots are added.
  const file: PromptAttachmentSnapshot = {
    id: "1",
    name: "a.txt",
    path: "/a.txt",
    kind: "file",
    source: "drop",
    mimeType: null,
    size: 0,
    previewText: ` ${"ab\n".repeat(60)}`,
  };
  const other = { ...file, path: "/b.txt" };
  // The third entry names the first file again and takes its place with id 2; the blank path is
  // dropped.
  const [first, ...more] = normalizePromptAttachments([
    file,
    other,
    { ...file, id: "2", path: " /a.txt " },
    { ...file, path: " " },
  ]);
  expect(first).toMatchObject({ id: "2", path: "/a.txt" });
  expect(more).toEqual([other]);
  const line = `- @"/a.txt" (file, 0B, source:drop)`;
  expect(formatAttachmentContextLine(file)).toBe(`${line} | preview: ${"ab ".repeat(60).trim()}`);
  expect(formatAttachmentContextLine({ ...file, previewText: "x".repeat(181) })).toMatch(/: x{180}\.\.\.$/);
  expect(formatAttachmentContextLine({ ...file, previewText: " \n" })).toBe(line);
});

test("a page's own headings and short figures reach the summary", () => {
  const markdown =
    "# Web page fetch\n\n## Readable content\n\nAbout the plans\n\n## Prices\n\n$20\n\n> Supplemental search failed";
  // The price is as short as a scrap, but its digit saves it. The heading above it does not end
  // the readable section.
  expect(compactGroundedWebReadableText(extractGroundedWebReadableText(markdown))).toBe("About the plans\n$20");
});
