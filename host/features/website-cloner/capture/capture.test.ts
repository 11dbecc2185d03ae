/*
 * Runs the capture against sample sites in real hidden pages, and follows the evidence on through
 * the quality gate, the pack and, for one site, the fidelity check of a generated project. The
 * sites start once and serve all the tests that load a page. Those tests go through one helper,
 * which also checks that the pages are closed. The last tests need no browser: they give the
 * network rules, the blank check, the hero rule and the pairing of pictures small inputs at the
 * edges of their limits.
 */
import { afterAll, expect, test } from "vitest";
import { openHiddenPage } from "../../../../desktop/checkout/hidden-pages/hidden-page.ts";
import { practiceSite } from "../../../../dev/website-cloner/practice-site.ts";
import { startSampleSites } from "../../../../dev/website-cloner/sample-sites.ts";
import type { HiddenPage } from "../../../../shared/system/hidden-pages.ts";
import { validateWebsiteClonerEvidenceQuality } from "../evidence/quality-gate.ts";
import { validateWebsiteClonerFidelity } from "../fidelity/fidelity-gate.ts";
import { buildTargetEvidencePack } from "../pack/build-pack.ts";
import { evidenceBinaries, evidenceDocuments } from "../pack/evidence-documents.ts";
import { renderTargetEvidencePackForPrompt } from "../pack/render-pack.ts";
import { scaffoldFiles } from "../project/scaffold.ts";
import { generatedFiles } from "../sample-project.fixture.ts";
import { foldAssetVariants } from "./asset-variants.ts";
import { isLikelyBlankScreenshot } from "./blank-picture.ts";
import { type CaptureRequest, captureWebsiteClonerEvidence } from "./capture-site.ts";
import { classifyWebsiteClonerCapturedSection } from "./sections.ts";
import { reachOf } from "./site-reach.ts";

const sites = await startSampleSites();
afterAll(sites.close);

const slow = { timeout: 300_000 };
/** A busy machine must not look like a site that hangs. */
const patient = { viewportMs: 280_000, loadMs: 120_000, scriptMs: 120_000, pictureMs: 120_000 };

async function capture(path: string, limits: CaptureRequest["limits"] = patient) {
  const pages: HiddenPage[] = [];
  // Wrapping the real function keeps a list of the pages that were opened, which the evidence
  // itself doesn't show.
  const open: CaptureRequest["hiddenPages"]["open"] = async (options) => {
    const page = await openHiddenPage(options);
    pages.push(page);
    return page;
  };
  const url = sites.origin + path;
  const evidence = await captureWebsiteClonerEvidence({ url, hiddenPages: { open }, limits });
  // This compares the pages still open with an empty list, so a failure prints them. It runs only
  // after a capture that returned; one that threw passes straight to the test.
  expect(pages.filter((page) => !page.isClosed)).toEqual([]);
  return { ...evidence, gate: validateWebsiteClonerEvidenceQuality(url, [], evidence) };
}

test("a shop passes with its sections, its inline logo, its lazy picture and its hover state", slow, async () => {
  const evidence = await capture("/");
  expect([evidence.crawlability.ok, evidence.gate]).toEqual([true, null]);
  const pack = buildTargetEvidencePack(sites.origin, [], evidence);
  // "menu" and "contact" would be taken for the header and the footer, and dropped.
  expect(pack.pageTopology.map(({ name }) => name)).toEqual(["header", "hero", "teas", "story", "visit-us", "footer"]);
  // The slice takes hero, teas and story, whose backgrounds are a picture, white and a dark
  // colour. Each must come with the text colour that is drawn on it.
  expect(pack.pageTopology.slice(1, 4).map(({ background, textColor }) => [background, textColor])).toEqual([
    ["a picture", "rgb(255, 255, 255)"],
    ["rgb(255, 255, 255)", "rgb(0, 0, 0)"],
    ["rgb(47, 93, 70)", "rgb(255, 255, 255)"],
  ]);
  expect([pack.navLabels, pack.ctaLabels]).toEqual([["Teas", "Our story", "Sign in"], ["Order a box"]]);
  expect(pack.limitations[0]).toBe("overlay detected: cookie notice covers 11% viewport");
  // Sorting frees the check from the order in which the page reports its pictures. The one null
  // path is an asset that the project gets no file for.
  expect(
    pack.assets.map(({ section, localPath, assetState }) => `${section} ${localPath} ${assetState}`).sort(),
  ).toEqual([
    "header public/images/inline-logo-1.svg default",
    "hero public/images/1.svg default",
    "hero public/images/hills.svg default",
    "teas public/images/1-2.svg default",
    "teas public/images/lit.svg hover",
    "visit-us null default",
    "visit-us public/images/1-3.svg default",
    "visit-us public/images/1-4.svg default",
  ]);
  const binaries = evidenceBinaries(pack, evidence);
  // A right path could still hold the wrong drawing, so the contents are searched for a colour.
  expect(atob(binaries.get("public/images/1-2.svg")!)).toContain("#a5572e");
  expect([...binaries.keys()].filter((path) => path.startsWith("docs/"))).toHaveLength(9);
});

test("a short page passes with its form, its web font and its small drawings", slow, async () => {
  const evidence = await capture("/workshop");
  expect([evidence.crawlability.ok, evidence.gate]).toEqual([true, null]);
  const pack = buildTargetEvidencePack(sites.origin, [], evidence);
  expect(pack.pageTopology.find(({ name }) => name === "join")?.fields).toEqual([
    'input type=text, label "Your name", placeholder "Mei Lin", required',
    'input type=email, label "E-mail", placeholder "you@example.com", required',
    'select, label "Evening", options "Thursday", "Friday"',
    'textarea, label "Anything we should know?", placeholder "Allergies, for one"',
    'input type=tel, label "Phone"',
    'input type=text, name "Voucher"',
    'input type=radio, label "Oolong", of "Which tea?"',
    'input type=checkbox, label "Send me the recipes", checked',
  ]);
  // The search covers the whole records, as typed text could turn up in the markup or the page
  // text as well as in a field.
  expect(JSON.stringify(evidence.captures)).not.toContain("typed before");
  const iconsOf = (section: string) => pack.pageTopology.find(({ name }) => name === section)?.icons ?? [];
  const [home, ...others] = iconsOf("footer").toSorted((left) => (left.glyph ? -1 : 1));
  expect(home).toMatchObject({ glyph: '"home" in "Workshop Symbols"', beside: "Home" });
  // Captions and drawings are both compared by position in this one list. The fourth icon, for
  // example, must have "© Tea Worksh" beside it and the green colour rule in its file.
  const icons = [...iconsOf("why"), ...others];
  expect(icons.map(({ beside }) => beside.slice(0, 12))).toEqual([
    "Small groups",
    "Your own set",
    "Live roastin",
    "© Tea Worksh",
    "Leaves",
    "Pots",
  ]);
  expect(iconsOf("join")).toMatchObject([{ glyph: '\\e900 in "Workshop Icons"', beside: "* required" }]);
  const binaries = evidenceBinaries(pack, evidence);
  const drawings = icons.map(({ path }) => atob(binaries.get(`public${path}`)!));
  // Each file is reduced to the first of these marks found in it. A file with none gives
  // undefined, which fails the comparison.
  expect(
    drawings.map((svg) => /M12 3v18|M4 6h12v8|M14 2c6 8|\{ color: rgb\(22, 101, 52\)|<image|M5 9h14/.exec(svg)?.[0]),
  ).toEqual(["M12 3v18", "M4 6h12v8", "M14 2c6 8", "{ color: rgb(22, 101, 52)", "<image", "M5 9h14"]);
  expect(pack.fonts).toMatchObject([{ family: "Workshop Sans", weight: "100 900", path: "/fonts/workshop.woff2" }]);
  expect(binaries.has("public/fonts/workshop.woff2")).toBe(true);
  expect(pack.designTokens.typography[0]).toMatch(/, "Microsoft YaHei"$/);
  // The practice site is spread last, so its files replace those of the scaffold and the documents
  // at the same path.
  const files = generatedFiles({
    ...Object.fromEntries([...scaffoldFiles("tea"), ...evidenceDocuments(pack)]),
    ...practiceSite(pack),
  });
  expect(validateWebsiteClonerFidelity(files, renderTargetEvidencePackForPrompt(pack))).toBeNull();
});

test.for([
  ["/challenge", "challenge-wall"],
  ["/account", "login-wall"],
  ["/gone", "error-page"],
])("%s is refused as %s", slow, async ([path, reason]) => {
  // Only the first reason is compared, since a wall with very little on it can count as an empty
  // capture too.
  expect((await capture(path!)).crawlability.reasons[0]).toBe(reason);
});

test("a hostile page of 100,000 pixels is captured whole and reaches no other server", slow, async () => {
  const { captures, gate } = await capture("/hostile");
  expect([gate, sites.victimRequests]).toEqual([null, []]);
  const picture = Buffer.from(captures[0]!.fullPageScreenshotBase64!, "base64");
  // The first record is the desktop one, as the sizes are visited in the order of their table and
  // the results keep that order.
  expect(captures[0]!.pageMetrics.scrollHeight).toBeGreaterThan(100_000);
  // A PNG holds its height as a big-endian number at byte 20. The strips of a tall page are scaled
  // to about 16,000 pixels together, but each strip is rounded by itself, so the sum may be
  // slightly off; this check allows less than 50 pixels.
  expect(picture.readUInt32BE(20)).toBeCloseTo(16_000, -2);
  expect(captures[0]!.renderedText).not.toContain("root:");
});

test("a page that never answers or never stops computing ends at the limit", slow, async () => {
  // Two seconds for the visit run out long before the default 45 for loading. The capture still
  // returns, since each size turns its own timeout into a record.
  const silent = await capture("/silent", { viewportMs: 2_000 });
  expect(silent.captures[1]).toMatchObject({
    qualityFlags: ["screenshot-unavailable"],
    error: "Website Cloner tablet browser evidence timed out after 2 seconds.",
  });
  // Two ends are accepted, depending on how far the page gets. A load that times out while still
  // at about:blank throws, and the error becomes a string; otherwise the short script limit makes
  // the reading fail and the gate names that flag.
  const endless = await capture("/endless", { ...patient, loadMs: 15_000, scriptMs: 500, pictureMs: 500 }).catch(
    String,
  );
  expect(typeof endless === "string" ? endless : endless.gate).toMatch(/dom-extraction-failed|Timed out loading/);
});

test("a site may reach itself and public servers that the rules allow", async () => {
  const rules = { blockAll: false, allow: [], deny: ["203.0.113.9"] };
  const { check, allowsServer } = await reachOf("http://127.0.0.1:8000", () => rules);
  // A refused address becomes an empty list, which flat() removes below, so just the reachable
  // ones remain, in their first order.
  const reaches = (address: string) =>
    check(new URL(address)).then(
      () => address,
      () => [],
    );
  const addresses = [
    "127.0.0.1:8000",
    "127.0.0.1:8001",
    "localhost:8000",
    "10.0.0.1",
    "[::ffff:a00:1]",
    "203.0.113.9",
    "203.0.113.8",
  ];
  const reached = await Promise.all(addresses.map((host) => reaches(`http://${host}`)));
  expect(reached.flat()).toEqual(["http://127.0.0.1:8000", "http://203.0.113.8"]);
  // A public name may resolve to another address a moment later.
  expect(["127.0.0.1", "169.254.169.254", "203.0.113.8"].map(allowsServer)).toEqual([true, false, true]);
});

test.for([
  [[0, 0, 0, 0, 90, 0, 0, 7], true],
  [[9, 9, 9, 255, 16, 9, 9, 255], true],
  [[9, 9, 9, 255, 17, 9, 9, 255], false],
] as const)("the pixels %j are blank: %s", async ([bytes, isBlank]) => {
  // Two pixels of four bytes each are enough here. The last two cases set the border: 16 beside 9
  // is still blank, 17 beside 9 is not.
  const image = { width: 2, height: 1, bitmap: async () => Uint8Array.from(bytes) };
  expect(await isLikelyBlankScreenshot(image)).toBe(isBlank);
});

test("only a block of a hero's place and size is the hero", () => {
  const block = { name: "own", tagName: "div", top: 0, height: 600, containsPrimaryHeading: true };
  // Each change breaks one condition by a small step. On a screen 1,100 high, a top of 551 is just
  // past the half, and a height of 2,476 just past 2.25 screens.
  const changes = [{}, { tagName: "HEADER" }, { top: -1 }, { top: 551 }, { height: 159 }, { height: 2_476 }];
  const names = changes.map((change) => classifyWebsiteClonerCapturedSection({ ...block, ...change }, 1_100));
  expect(names).toEqual(["hero", "own", "own", "own", "own", "own"]);
});

/**
 * It shares the corner of the larger picture but not its size, so the two are no states of one
 * picture.
 */
const badge = { rendered: { left: 0, top: 0, width: 50, height: 50 } };
// Two pictures make a pair only in the same section and the same place, and if at least one is
// visible. The visible one is then the default, or the first if both are. Three in one place make
// no pair, and each keeps its own visibility.
test.for([
  [[{ visible: true }, { visible: true, width: 120 }], "default hover"],
  [[{ visible: false }, { visible: false }], "hidden hidden"],
  [[{}, { visible: true }], "hover default"],
  [[{ visible: true }, { visible: false, section: "other" }], "default hidden"],
  [[{ visible: true }, { visible: false }, { visible: false }], "default hidden hidden"],
  [[{ visible: true }, { visible: true, ...badge }], "default default"],
] as const)("the pictures in one place, %j, are %j", ([pictures, states]) => {
  const size = { width: 100, height: 100 };
  const picture = { section: "cards", ...size, rendered: { left: 0, top: 0, ...size } };
  // The case is spread last, so it can replace the section, the size or the place of the common
  // picture.
  const { annotated } = foldAssetVariants(
    pictures.map((one, index) => ({ ...picture, source: "abc"[index]!, ...one })),
  );
  expect(annotated.map(({ assetState }) => assetState).join(" ")).toBe(states);
});
