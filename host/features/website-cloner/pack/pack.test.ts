/*
 * Checks the pack from its building to the files, pictures and prompt text made of it, and then
 * the helpers for plain text, paths, names, terms and addresses by tables of input and result. The
 * sample capture and pack are shared by several tests, so a test that needs other content changes
 * a deep clone or a spread copy. Without that, one test's changes would reach the next.
 */
import { expect, test } from "vitest";
import { extractWebsiteClonerUrl } from "../evidence/target-address.ts";
import { extractStructuredWebsiteEvidenceSummary } from "../fidelity/evidence-summary.ts";
import { sampleCapture, samplePack } from "../sample-project.fixture.ts";
import { localWebsiteClonerAssetPath } from "./asset-paths.ts";
import { buildTargetEvidencePack } from "./build-pack.ts";
import { evidenceBinaries, evidenceDocuments } from "./evidence-documents.ts";
import { sanitizeWebsiteEvidenceContent } from "./plain-text.ts";
import { renderTargetEvidencePackForPrompt } from "./render-pack.ts";
import { canonicalWebsiteClonerSectionName } from "./section-names.ts";
import { normalizeWebsiteClonerPageTopologyOrder } from "./sections.ts";
import { extractWebsiteClonerEvidenceTerms } from "./terms.ts";

test("three viewports make one pack: each section once, and each asset with its section, state and path", () => {
  // Members that aren't listed here are ignored, but a listed array must match in full: the empty
  // limitations demand that there are none.
  expect(samplePack).toMatchObject({
    targetUrl: "https://tea.example/zh-tw/",
    title: "Tea & Co",
    headings: ["Leaves from Wuyi"],
    navLabels: ["Teas", "Our story"],
    ctaLabels: ["Order a box"],
    designTokens: {
      colors: ["rgb(20, 60, 40)"],
      typography: ["700 48px serif"],
      spacing: ["padding=0px"],
      radii: ["8px"],
    },
    limitations: [],
  });
  // The third block has no telling name and is numbered by its place, counted from one.
  expect(samplePack.pageTopology.map(({ name, top }) => [name, top])).toEqual([
    ["header", 0],
    ["hero", 400],
    ["section-3", 800],
    ["footer", 1200],
  ]);
  // This is the order of rankOf: the header's and the hero's assets have rank 0, the two plain
  // pictures 1, the hover picture 2, and the favicon, which has no captured detail, 3. It is also
  // the only one without a local path.
  expect(
    samplePack.assets.map(({ type, section, assetState, localPath }) => [type, section, assetState, localPath]),
  ).toEqual([
    ["svg", "header", "default", "public/images/logo.svg"],
    ["image", "hero", "default", "public/images/hills.jpg"],
    ["image", "section-3", "default", "public/images/a.png"],
    ["image", "section-3", "default", "public/images/b.png"],
    ["image", "section-3", "hover", "public/images/b-lit.png"],
    ["favicon", null, undefined, null],
  ]);
  expect(JSON.parse(evidenceDocuments(samplePack).get("TARGET_SNAPSHOT.json")!).locale).toBe("zh-Hant");
  // Only some of the paths are asked for; others may be present.
  expect([...evidenceBinaries(samplePack, sampleCapture).keys()]).toEqual(
    expect.arrayContaining([
      "docs/design-references/mobile-full.png",
      "docs/design-references/sections/section-3.png",
      "public/images/b-lit.png",
    ]),
  );
});

test("a section keeps its whole text, and what a clone will lack is remarked", () => {
  // Each sign is one character but three bytes in UTF-8, so this also shows that the limit counts
  // characters: 3,999 pass uncut, and the 4,000th brings the remark on long texts.
  const long = "茶".repeat(3_999);
  const packOf = (text: string) => {
    const capture = structuredClone(sampleCapture);
    // Every viewport is changed, so the result doesn't depend on which one the pack is built from.
    // The new markup has a heading and no button, which causes the first remark.
    for (const one of capture.captures) {
      one.renderedDom = "<h1>Leaves from Wuyi</h1>";
      one.sectionCandidates[2]!.text = text;
    }
    return buildTargetEvidencePack("", [], capture);
  };
  expect(packOf(long).pageTopology[2]?.evidence).toBe(long);
  expect(packOf(`${long}叶`).limitations).toEqual([
    expect.stringContaining("No button"),
    expect.stringContaining("long texts"),
  ]);
});

test("a drawing comes without the scripts that it would run when it is opened by itself", () => {
  // Holds the forms that withoutScripts must catch: an event attribute, a script element with and
  // without a prefix, a script address in plain letters and in character references, and a framed
  // page in an attribute.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:s="http://www.w3.org/2000/svg" onload="steal()"><script>steal()</script>
<s:script href="/x.js"/><a href="javascript:steal()"><path d="M1 1h1"/></a><a href="&#106;avascript&#x3A;steal()"/>
<foreignObject><iframe xmlns="http://www.w3.org/1999/xhtml" srcdoc="&lt;img src=x>"/></foreignObject></svg>`;
  const source = samplePack.assets[0]!.source;
  // The pack stays as it is and only the captured bytes change, since evidenceBinaries finds the
  // content by the asset's address.
  const capture = structuredClone(sampleCapture);
  for (const { assetContents } of capture.captures) {
    for (const content of assetContents) if (content.source === source) content.base64 = btoa(svg);
  }
  // Comparing the whole text proves that the path and the other markup survive untouched. The
  // references are replaced by "javascript:" before that becomes "inert:", in the same order as in
  // withoutScripts.
  expect(atob(evidenceBinaries(samplePack, capture).get("public/images/logo.svg")!)).toBe(
    svg
      .replaceAll("script>", "desc>")
      .replace("s:script", "s:desc")
      .replace("onload", "data-onload")
      .replace("&#106;avascript&#x3A;", "javascript:")
      .replaceAll("javascript:", "inert:")
      .replace("srcdoc", "data-srcdoc"),
  );
});

test("the prompt's summary is bounded, and can be read back whatever the site says", () => {
  // The title contains the marker line's own words, a quote, braces and a backslash, and a stray
  // brace follows the prompt. A reader that merely searched for the marker or counted braces would
  // be misled.
  const title = 'Structured summary JSON: "} { \\';
  const links = Array.from({ length: 30 }, (_, index) => `/${index}`);
  const face = { family: "Noto Sans SC", weight: "400", style: "normal" };
  const fonts = links.map((path) => ({ ...face, unicodeRange: "U+4E00", path }));
  const summary = extractStructuredWebsiteEvidenceSummary(
    `${renderTargetEvidencePackForPrompt({ ...samplePack, title, links, fonts })}\n}`,
  );
  // Of 30 links 16 come back, and 30 font files of one family, weight and style shrink to one
  // entry.
  expect(summary).toMatchObject({ title, links: links.slice(0, 16), fonts: [face] });
});

test("without a browser the fetch's text stands for the page, less the tool's own lines", () => {
  // The first three lines belong to the tool. Two of them supply address and title, none reaches
  // the text, and the words left over form the only section.
  const content = "Final URL: https://a.example/en\nTitle: Plain\nOfficial source used: no\nJust words.";
  expect(buildTargetEvidencePack("no address", [{ tool_use_id: "1", content }], null)).toMatchObject({
    targetUrl: null,
    finalUrl: "https://a.example/en",
    title: "Plain",
    pageTopology: [{ name: "hero", evidence: "Just words." }],
    evidenceQualityStatus: "static-only",
  });
});

// The second row shows that a hidden element without content, here a line break, must not swallow
// the text after it. The third has 50,000 unclosed tags of each kind, which must give nothing
// within the test's time limit. Rows are titled by number, as that markup is 900,000 characters
// long.
test.each([
  ['<p class="overflow-hidden">gone<b>too</b> kept</p><STYLE>a</STYLE><!-- b -->', "kept"],
  ["a\u200bb &amp; <i style='display : none'>c</i><br hidden>d", "ab &amp; d"],
  ["<p hidden>".repeat(50_000) + "<script>".repeat(50_000), ""],
])("plain text %#", (markup, text) => {
  expect(sanitizeWebsiteEvidenceContent(markup)).toBe(text);
});

// The index is 4 throughout, so a name with no usable character becomes "asset-5". "%20" loses
// only its percent sign, a backslash separates folders like a slash, and "con", a device name on
// Windows, gets an underscore. Without an extension of its own a file takes one from the type, or
// ".bin".
test.each([
  ["https://a.example/Hero%20Shot.PNG?w=2", "image/png", "public/images/hero-20shot.png"],
  ["https://a.example/clip.mov", "", "public/videos/clip.mov"],
  ["https://a.example/favicon.ico", "", "public/seo/favicon.ico"],
  ["https://a.example/f?id=1", "font/woff2", "public/fonts/f.woff2"],
  ["https://a.example/图", "application/octet-stream", "public/images/asset-5.bin"],
  ["https://a.example/..\\..\\x.png", "", "public/images/x.png"],
  ["https://a.example/con.png", "", "public/images/_con.png"],
])("%s is stored under its own path", (source, type, path) => {
  expect(localWebsiteClonerAssetPath(source, 4, type)).toBe(path);
});

// The index counts from 0 and the number in a name from 1, hence "section-4" at index 3. "Our
// teas" shows that position matters: at index 0 it gives "home". A string of utility classes
// counts as no name at all.
test.each([
  ["Main navigation", 3, "header"],
  ["Membership tiers", 3, "plans"],
  ["Homepage", 3, "hero"],
  ["Our teas", 0, "home"],
  ["Our teas", 3, "our-teas"],
  ["3 steps", 3, "section-4"],
  ["w-full md:hover:-translate-y-1.5 sticky", 0, "section-1"],
])("the section %j at %i is %j", (label, index, name) => {
  expect(canonicalWebsiteClonerSectionName(label, index)).toBe(name);
});

test("terms keep phrases, split Chinese and drop the words that every site has", () => {
  // The dropped words use up none of the three places, so both Chinese terms still fit.
  expect(extractWebsiteClonerEvidenceTerms(["TEA OF LIFE", "hero", "Download", "红茶 绿茶", "more"], 3)).toEqual([
    "TEA OF LIFE",
    "红茶",
    "绿茶",
  ]);
});

test("the topology reads header, hero, the rest, plans, footer", () => {
  // All orders start at 0, so the numbers 1 to 5 in the result are assigned anew from the final
  // positions.
  const sections = ["footer", "gallery", "header", "plans", "hero"].map((name) => ({ name, order: 0, evidence: "" }));
  expect(
    normalizeWebsiteClonerPageTopologyOrder(sections)
      .map(({ order, name }) => `${order} ${name}`)
      .join(),
  ).toBe("1 header,2 hero,3 gallery,4 plans,5 footer");
});

test.each([
  ["复刻 HTTPS://Tea.Example/。", "https://tea.example"],
  ["clone (www.tea.example/en), please", "https://www.tea.example/en"],
  ["复刻 https://tea.example/shop/。", "https://tea.example/shop/"],
  ["复刻 http://localhost:3000/.", "http://localhost:3000/"],
  ["复刻https://tea.example这个网站", "https://tea.example"],
  ["复刻这个网站", null],
])("the target of %j is %j", (prompt, address) => {
  expect(extractWebsiteClonerUrl(prompt)).toBe(address);
});
