/*
 * Checks which pages are drawn from an entry's text, its target and its result, and what each page
 * shows. The cases cover merging of repeated addresses, the choice of titles, icons before
 * completion, cut addresses and the speed of reading long text.
 */
import { expect, test } from "vitest";
import { processorMs } from "../../../../shared/processor-time.fixture.ts";
import { action, summaryOf } from "../../turn/turn-records.fixture.ts";
import { command, toolEntry } from "../timeline-records.fixture.ts";
import { toolTimelineEntryWebSource, toolTimelineExpandedWebSources, toolTimelineWebSources } from "./web-sources.ts";

/**
 * The icon expected in the first test depends on this entry being completed, since any other
 * status blanks both icon fields.
 */
const search = toolEntry({ toolRef: { actionKind: "search", target: "tea" } });
/**
 * The spread makes a new entry for each text, so pages cached for an earlier entry object can't be
 * returned.
 */
const sourcesIn = (detail: string) =>
  toolTimelineWebSources({ ...search, detail }).map(({ url, title }) => `${title}: ${url}`);

test("a page has its title, its domain and the icon of its site", () => {
  expect(toolTimelineWebSources({ ...search, detail: "[Tea](https://WWW.example.com/tea?kind=green)" })).toEqual([
    {
      url: "https://www.example.com/tea?kind=green",
      title: "Tea",
      domain: "example.com",
      faviconUrl: "https://www.example.com/favicon.ico",
      faviconFallbackUrl: "",
    },
  ]);
});

test.each(["running", "failed"] as const)("a %s fetch makes the window ask its site for nothing", (status) => {
  const page = toolEntry({ status, toolRef: { actionKind: "fetch", target: "https://secret.example.com/" } });
  expect(toolTimelineEntryWebSource(page)).toMatchObject({ domain: "secret.example.com", faviconUrl: "" });
});

// Links with a label are taken in before bare addresses, so "Tea" wins even when it comes second.
// In the "Green" case both links share a key without "#top": the first title stays, the last
// address replaces the earlier one.
test.each([
  ["a bare address before its link", "https://a.com/x, then [Tea](https://a.com/x)", ["Tea: https://a.com/x"]],
  ["another title later", "[Tea](https://a.com/x) [Green](https://a.com/x#top)", ["Tea: https://a.com/x#top"]],
  [
    "an address in Chinese text",
    "见 https://a.com/茶，然后（https://b.com/y）。",
    ["a.com: https://a.com/%E8%8C%B6", "b.com: https://b.com/y"],
  ],
  ["a link with an apostrophe", "[Tea](https://a.com/tea's-story).", ["Tea: https://a.com/tea's-story"]],
  ["other links", "[Tea](file:///etc/passwd) <https://a.com/x>", ["a.com: https://a.com/x"]],
])("%s gives each page once", (_, text, expected) => {
  expect(sourcesIn(text)).toEqual(expected);
});

test("a fetched page stands for its row, and its links don't count as sources", () => {
  const page = toolEntry({ toolRef: { actionKind: "fetch", target: "https://a.com/rates" } });
  expect(toolTimelineEntryWebSource(page)).toMatchObject({ title: "a.com" });
  // Only "Rates" matches the target and lends it a title; "Home" is a mere link in the page and is
  // left out.
  const stdout = "[Home](https://a.com/) [Rates](https://a.com/rates)";
  const resultSummary = summaryOf("", { sources: [{ url: "https://b.com/rates", title: null }] });
  const result = action({ actionKind: "fetch", command: command("", { stdout }), resultSummary });
  expect(toolTimelineEntryWebSource(page, result)).toMatchObject({ url: "https://a.com/rates", title: "Rates" });
  const listed = (title: string) => toolTimelineExpandedWebSources(page, result, title).map(({ domain }) => domain);
  // A page whose address stands in the title is dropped; otherwise the summary's page comes before
  // the target.
  expect(listed("Fetched https://a.com/rates")).toEqual(["b.com"]);
  expect(listed("Read the rates")).toEqual(["b.com", "a.com"]);
  expect(toolTimelineEntryWebSource(search)).toBeUndefined();
});

test("an address that was cut names no page", () => {
  // At 240 characters the target reaches the label limit, so it counts as cut and is ignored.
  const target = `https://a.com/?${"q".repeat(300)}`.slice(0, 240);
  expect(toolTimelineWebSources(toolEntry({ toolRef: { actionKind: "fetch", target } }))).toEqual([]);
});

// The last piece makes 750,000 characters, where a pattern that rescans the rest from each start
// would overrun the limit.
test.each(["[", "[a](http://", "http://,", "https://a.com/."])("a long run of %j is read in no time", (piece) => {
  expect(processorMs(() => sourcesIn(piece.repeat(50_000)))).toBeLessThan(500);
});
