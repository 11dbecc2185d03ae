/*
 * Exercises fetching, searching, text extraction and the rules for targets, mostly against a web
 * server on this machine. Each test gets a server of its own, so replies set with `web.answer` and
 * the requests recorded in `web.asked` do not leak into the next one. Parsers and address checks
 * are also called directly, where a string or a URL is enough to show the rule.
 */
import { syncBuiltinESMExports } from "node:module";
import os from "node:os";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { type StandInWeb, startStandInWeb } from "../../../../dev/web/stand-in-web.ts";
import { htmlToPlainText } from "./html-text.ts";
import { fetchWebNative } from "./native-fetch.ts";
import { extractSearchHits, normalizeSearchQueryForTransport, requestNativeWebSearchHtml } from "./native-search.ts";
import { readPageText, WEB_FETCH_MAX_BYTES } from "./page-request.ts";
import { assertPublicOrConsented } from "./private-hosts.ts";
import { decodeDuckDuckGoRedirect, extractGenericLinkSearchHits } from "./search-page-parsers.ts";
import { assertWebTargetAllowed, fetchWithWebPolicy } from "./web-target-policy.ts";

let web: StandInWeb;
beforeEach(async () => {
  web = await startStandInWeb();
});
afterEach(() => web.close());

/**
 * The type can be any content type, so JSON and image replies are made with this too.
 */
const html = (body: string, type = "text/html") => ({ status: 200, headers: { "content-type": type }, body });
const fetchPage = (path: string) => fetchWebNative(web.origin + path, 5_000);

test.each([
  [{ blockAll: false, allow: [], deny: [] }, true],
  [{ blockAll: true, allow: [], deny: [] }, false],
  [{ blockAll: true, allow: ["a.example"], deny: ["a.example"] }, true],
  [{ blockAll: false, allow: [], deny: ["a.example"] }, false],
])("%j lets a request to www.a.example through: %s", (rules, isAllowed) => {
  const ask = () => assertWebTargetAllowed("https://www.a.example/", rules);
  if (isAllowed) expect(ask().hostname).toBe("www.a.example");
  else expect(ask).toThrow("Security Center blocked webpage request to www.a.example.");
});

test.each(["ftp://a.example/", "file:///etc/hosts", "https://me@a.example/", "https://:word@a.example/"])(
  "%s is no web page that anybody may ask for",
  (address) => {
    // The host is allowed on purpose: the refusal must come from the scheme or the credentials,
    // which no rule can permit. A name or a password alone is enough.
    const rules = { blockAll: false, allow: ["a.example"], deny: [] };
    expect(() => assertWebTargetAllowed(address, rules)).toThrow(/without embedded credentials/);
  },
);

test("redirects are followed five times, each under the rules of that moment", async () => {
  // Each location is relative, so "1" seen from `/r/0` leads to `/r/1`. Seven replies make the
  // chain longer than the limit.
  for (let hop = 0; hop < 7; hop += 1) {
    web.answer(`/r/${hop}`, { status: 302, headers: { location: `${hop + 1}` } });
  }
  await expect(fetchWithWebPolicy(`${web.origin}/r/0`, {})).rejects.toThrow("Web redirect limit exceeded.");
  // The first request and five redirects; the sixth redirect is answered with the error instead of
  // a request.
  expect(web.asked).toHaveLength(6);
  web.answer("/r/6", { status: 304 });
  // From `/r/1` it takes exactly five redirects to reach `/r/6`, which is still permitted. Status
  // 304 lies in the same range but leads nowhere, so it is returned as the final response.
  expect(await fetchWithWebPolicy(`${web.origin}/r/1`, {})).toMatchObject({ status: 304, url: `${web.origin}/r/6` });
  web.answer("/r/6", { status: 307 });
  await expect(fetchWithWebPolicy(`${web.origin}/r/6`, {})).rejects.toThrow("missing its Location header");

  // The same server under another host name, so that a rule can tell the two ends of the redirect
  // apart.
  const denied = web.origin.replace("127.0.0.1", "localhost");
  web.answer("/moved", { status: 301, headers: { location: `${denied}/article` } });
  const deny: string[] = [];
  // The policy is a function that copies the list at each call. The rule pushed below therefore
  // counts for a policy that is already in use.
  const policy = () => ({ blockAll: false, allow: [], deny: [...deny] });
  expect(await fetchWithWebPolicy(`${web.origin}/moved`, {}, policy)).toMatchObject({ status: 200 });
  deny.push("localhost");
  web.asked.length = 0;
  await expect(fetchWithWebPolicy(`${web.origin}/moved`, {}, policy)).rejects.toThrow("webpage request to localhost.");
  // The denied target was never contacted: the rules are asked before a hop is requested, not
  // after.
  expect(web.asked.map(({ path }) => path)).toEqual(["/moved"]);
});

// The steps build on each other. In the first row the polite opening goes, then the verb of
// searching, then the closing phrase, and trimming removes the space left behind. In the second
// row white space has to be folded first, since the line break stands between the phrase and the
// words sought.
test.each([
  ["请帮我搜索 aurora 4 的官方更新", "aurora 4"],
  ["联网搜索更多\n aurora  4", "aurora 4"],
  ["搜索", ""],
])("%j is sought as %j", (query, expected) => {
  expect(normalizeSearchQueryForTransport(query)).toBe(expected);
});

test("each engine's result page gives its hits; the next engine is asked when one fails", async () => {
  // The query names an engine itself. The label must come from the address before its question
  // mark, or the first result would be marked as Bing.
  const search = () => requestNativeWebSearchHtml("极光 bing.com", 5_000, undefined, web.searchPages);
  const first = await search();
  expect(first.providerLabel).toBe("Native web search");
  expect(extractSearchHits(first.html)).toEqual([
    { title: "Aurora & friends on Reddit", url: "https://www.reddit.com/r/aurora/", snippet: "" },
    { title: "Aurora 4 is out [review]", url: "https://news.example.org/aurora?id=7&utm_source=feed", snippet: "" },
    { title: "Aurora 4 release notes", url: "https://docs.aurora.example/release(4)/", snippet: "" },
  ]);
  web.answer("/duckduckgo", { status: 503 });
  const second = await search();
  expect(second.providerLabel).toBe("Native web search (Bing)");
  expect(web.asked.at(-1)?.path).toBe("/bing.com?q=%E6%9E%81%E5%85%89+bing.com");
  expect(extractSearchHits(second.html)).toEqual([
    {
      title: "极光引擎官网",
      url: "https://aurora.example/zh/?a=1&copy=2",
      snippet: "2025年3月1日 · 极光引擎 4 正式发布。",
    },
    { title: "极光引擎上手", url: "https://blog.example.org/aurora", snippet: "" },
  ]);
  web.answer("/bing.com", { status: 502 });
  // Both engines fail now, and the error of the last one asked is thrown, not the earlier 503.
  await expect(search()).rejects.toThrow("Native web search failed: 502 Bad Gateway");
});

test("without results any link counts that leads somewhere and says where", () => {
  // One link qualifies. The first has no address, the next two neither begin with a slash nor are
  // absolute, and the last has no text. The parser receives no page address, so a path is
  // completed with DuckDuckGo's host.
  const links = `<a name=top><a href=bare>x</a><a href="page">x</a><a href='/about'>About</a><a href="https://a.example"></a>`;
  expect(extractGenericLinkSearchHits(links)).toEqual([
    { title: "About", url: "https://duckduckgo.com/about", snippet: "" },
  ]);
  // Two layers are undone in order: percent encoding yields `?b&amp;c`, and the entity in it then
  // becomes a plain ampersand.
  expect(decodeDuckDuckGoRedirect("/l?uddg=https%3A%2F%2Fa.example%2F%3Fb%26amp%3Bc")).toBe("https://a.example/?b&c");
});

test("a page as long as may be is read at once, however broken it is", () => {
  // These are beginnings that a pattern may try again from every place in the page. There is
  // nothing to expect about the result: an approach whose work grows with the square of the length
  // would exceed the test's time.
  const broken = [
    "<a ",
    "<script ",
    "<svg>",
    "<svg </svg ",
    "<!-",
    "<li class=",
    "result__a ",
    "<a href='",
    '<a b="',
    "<a =",
    "<td>",
    "\n 中 ",
    "<ul><li>a",
    `<${"a".repeat(WEB_FETCH_MAX_BYTES - 1)}`,
  ];
  for (const piece of broken) {
    // `repeat` drops the fraction of the count, so the page never exceeds the limit. The last
    // piece fills it on its own with one endless tag name.
    const html = piece.repeat(WEB_FETCH_MAX_BYTES / piece.length);
    htmlToPlainText(html);
    extractSearchHits(`${html}<a href="https://a.example/`);
  }
});

test("a sentence goes on after a line end of the source, and steps keep their numbers", () => {
  // Covers numbering and lines together: counting starts at 3, goes on to 4 although that text
  // begins in its own paragraph, and jumps to 9 by `value`. The inner list has no numbers but is
  // indented by three spaces. Line ends become spaces, except in the preformatted part.
  const page = `<p>Press\n  <b>Save</b>\nand wait.</p><ol start="3"><li>Open\nit.</li><li><p>Then:</p><ul><li>look</li></ul></li>
    <li value=9>Close it.</li></ol><ul><li>Done</li></ul><pre>a\n  b</pre>`;
  const lines = ["Press Save and wait.", "3. Open it.", "4. Then:", "   look", "9. Close it.", "Done", "a", "  b"];
  expect(htmlToPlainText(page).split("\n")).toEqual(lines);
});

// In the countdown the first list has four items of its own, as the nested one is counted apart
// and its class name does not make it reversed. It runs 4, 3, then 5 by `value`, then 4. The
// second list has two items, but its `start` of 3 wins over that length. For letters, 27 gives (27
// - 1) % 26 = 0, an "a", after the letter for 26 / 26 = 1, another "a".
test.each([
  [
    "marks of any kind in a sentence",
    `Run <tt>ls</tt>, the <dfn>list</dfn>er <my-icon>of</my-icon> <o:p>files</o:p>.`,
    "Run ls, the lister of files.",
  ],
  ["the end of a tag in an attribute", `<a title="a > b" rel='>'>See</a> more`, "See more"],
  [
    "lists that count down",
    `<ol reversed><li>c<ul class="a reversed"><li>x</ul><li>b<li value=5>a<li>z</ol><ol reversed start=3><li>y<li>x</ol>`,
    "4. c\n   x\n3. b\n5. a\n4. z\n3. y\n2. x",
  ],
  ["lettered and Roman steps", `<ol type=a start=27><li>x</ol><ol type="I" start="4"><li>y</ol>`, "aa. x\nIV. y"],
  [
    "a row whose cells are paragraphs",
    "<table><tr><td><p>Rent</p></td>\n<td><p>800</p></td></tr></table>After",
    "Rent 800\nAfter",
  ],
  ["columns of text", `<table><tr><td>Menu</td><td><p>${"a ".repeat(200)}</p><p>b</p></td></tr></table>`, /a\nb$/],
  ["Chinese over two lines", "<p>中文\n  没有空格 and\n中</p>", "中文没有空格 and 中"],
  ["a word with a hidden hyphen", "exam&shy;ple", "example"],
])("text with %s reads on", (_, page, text) => {
  // An expected string needs to be contained only. The row with columns uses a pattern because its
  // 400 characters exceed the 300 of a data row, so its blocks keep separate lines.
  expect(htmlToPlainText(page)).toMatch(text);
});

test("a page is read as people see it", async () => {
  // The title appears in the content too, because the `title` element is treated as a block of
  // text like any other.
  expect(await fetchPage("/article")).toEqual({
    requestedUrl: `${web.origin}/article`,
    finalUrl: `${web.origin}/article`,
    title: "Aurora 4 released",
    contentMarkdown: [
      "Aurora 4 released",
      "ProductsPricing",
      "Aurora 4 released",
      "The new engine is available today & generates pages twice as fast.",
      "Version Speed",
      "4 200",
    ].join("\n"),
    warnings: [],
  });
});

// The script is never closed and so hides the rest, leaving 2 characters of more than 5,000. The
// long page has 25,000 characters; the cut at 20,000 falls after the 4,000th word, and trimming
// takes its last space. An empty type makes the fetch look for HTML tags, of which the empty page
// has none.
test.each([
  ["a page of scripts", html(`<p>Hi</p><script>${"x".repeat(5_000)}`), "Hi", /JavaScript rendering/],
  ["a long page", html("word ".repeat(5_000)), /^(?:word ){3999}word$/, /truncated readable content/],
  ["an image", html("", "image/png"), /^\(Non-text content/, /non-text content type "image\/png"/],
  ["JSON", html('{"a":[1]}', "application/json"), '{\n  "a": [\n    1\n  ]\n}', undefined],
  [
    "JSON in 2,000 levels",
    html("[".repeat(2_000) + "]".repeat(2_000), "application/json"),
    /^\[{2000}\]{2000}$/,
    undefined,
  ],
  ["broken JSON", html(" {a ", "application/json"), "{a", undefined],
  ["an empty page", html("", ""), "(No readable content returned from native web fetch.)", undefined],
])("%s is told for what it is", async (_, answer, content, warning) => {
  web.answer("/it", answer);
  const { contentMarkdown, warnings } = await fetchPage("/it");
  expect(contentMarkdown).toMatch(content);
  expect(warnings).toEqual(warning ? [expect.stringMatching(warning)] : []);
});

test("a page in GBK is read in its own characters", async () => {
  // The characters are given as bytes because a string here would be encoded as UTF-8. The header
  // names no character set, so the `meta` tag has to be found before the text can be decoded.
  const gbk = Buffer.concat([Buffer.from('<meta charset="gbk"><p>'), Buffer.from("bcabb9e2", "hex")]);
  web.answer("/gbk", { ...html(""), body: gbk });
  expect(await fetchPage("/gbk")).toMatchObject({ contentMarkdown: "极光" });
});

test("a page that is too long is refused when it says so, and else cut while it arrives", async () => {
  // One byte above the limit, in the header alone: the refusal must not depend on the body.
  web.answer("/long", { status: 200, headers: { "content-length": "2097153" }, body: " ", cut: true });
  await expect(fetchPage("/long")).rejects.toThrow("Native web fetch refused 2097153 bytes; limit is 2097152 bytes.");
  // Two cuts are reported in the order in which they happen: first the response while it is read,
  // then the text extracted from it.
  expect(await fetchPage("/endless")).toMatchObject({
    warnings: ["Native fetch truncated response to 2097152 characters.", "Native fetch truncated readable content."],
  });
  expect(web.endlessBytes).toBeLessThan(16 * 1024 * 1024);
  await expect(fetchPage("/none")).rejects.toThrow("Native web fetch failed: 404 Not Found");
});

test("the time limit holds for the reading of the page too", async () => {
  // The first piece arrives at once and the second long after the 100 ms, so a limit that ended
  // with the headers would let this pass.
  web.answer("/slow", { ...html(""), body: ["<p>", "</p>"], pauseMs: 5_000 });
  await expect(fetchWebNative(`${web.origin}/slow`, 100)).rejects.toThrow(/timeout/);
});

// The declared type decides: tags quoted in JSON or Markdown are content, not markup. In the first
// HTML row the line ends survive inside the element styled `pre-wrap`, even around a nested tag,
// and become spaces again in the paragraph after it.
test.each([
  [
    "application/json",
    '{"b":"use <title> here; a<b and c>d","id":1234567890123456789}',
    ["<title> here; a<b and c>d", "1234567890123456789"],
  ],
  ["text/markdown", "Put it in <body> last.", ["<body>"]],
  [
    "text/html",
    `<div style="white-space: pre-wrap">One\n<b>two</b>\nthree</div><p>Go\non</p>`,
    ["One\ntwo\nthree\nGo on"],
  ],
  ["text/html", "<p>Run</p><pre><code>if a:\n    b()</code></pre><p>  Done</p>", ["if a:\n    b()\nDone"]],
])("a page of the type %s keeps what it says", async (type, body, kept) => {
  web.answer("/page", html(body, type));
  const { contentMarkdown } = await fetchPage("/page");
  for (const text of kept) expect(contentMarkdown).toContain(text);
});

// In the first case nothing can be settled from the first chunk, as the `meta` tag comes in the
// second; "latin1" writes each escape as one byte. In the second case the mark at the start is the
// sole hint.
test.each([
  [
    "declared in a later chunk",
    [Buffer.from("<!doctype html>"), Buffer.from('<meta charset="gbk">\xc4\xe3\xba\xc3', "latin1")],
  ],
  ["told by a byte order mark", [Buffer.from("\ufeff你好", "utf16le")]],
])("a character set that is %s counts", async (_, chunks) => {
  const start = (controller: ReadableStreamDefaultController) => {
    for (const chunk of chunks) controller.enqueue(chunk);
    controller.close();
  };
  expect((await readPageText(new Response(new ReadableStream({ start })))).text).toContain("你好");
});

test("a page without results leads to the next engine", async () => {
  // Its one link would pass as a generic hit, but a 202 must not be accepted as a page of results,
  // not even as a fallback.
  web.answer("/first", { ...html('<a href="/about">About</a>'), status: 202 });
  web.answer("/second", html('<a class="result__a" href="https://a.example/">Found</a>'));
  const { html: page } = await requestNativeWebSearchHtml("x", 5_000, undefined, [
    `${web.origin}/first`,
    `${web.origin}/second`,
  ]);
  expect(extractSearchHits(page)).toMatchObject([{ title: "Found" }]);
});

// An address is judged by where it leads, however it is written: as a name, in IPv6 or as a single
// number. Mentioning an address gives consent for that port, not for others on the host, and the
// Chinese full stop after it is not part of it. Entries in `allowed` need no mention.
test.each([
  ["http://localhost:8080/", "", false],
  ["http://[::ffff:127.0.0.1]/", "", false],
  ["http://[::1]/", "", false],
  ["http://2130706433/", "", false],
  ["http://169.254.169.254/", "", false],
  ["http://localhost:8080/", "look at localhost:3000", false],
  ["http://localhost:3000/a", "看看 http://localhost:3000。", true],
  ["http://192.168.1.5/", "", true],
  ["http://203.0.113.7/", "", true],
])("%s after the words %j may be reached: %s", async (address, personText, isAllowed) => {
  const check = assertPublicOrConsented(new URL(address), { allowed: ["192.168.1.5"], personText });
  expect(
    await check.then(
      () => true,
      () => false,
    ),
  ).toBe(isAllowed);
});

test("the machine's own public address counts as private", async () => {
  const { networkInterfaces } = os;
  onTestFinished(() => {
    os.networkInterfaces = networkInterfaces;
    syncBuiltinESMExports();
  });
  os.networkInterfaces = () => ({ eth0: [{ address: "203.0.113.7" } as os.NetworkInterfaceInfo] });
  // Modules that import `networkInterfaces` by name see the replaced function only after this
  // call. The same call is needed when the original is put back, or later tests would keep the
  // made-up interface.
  syncBuiltinESMExports();
  const check = (address: string) => assertPublicOrConsented(new URL(address), { allowed: [], personText: "" });
  await expect(check("http://203.0.113.7/")).rejects.toThrow("local or private address");
  // A passed check yields a function that judges further addresses, and it too knows the machine's
  // own address in its IPv6 form.
  const mayReach = await check("http://203.0.113.8/");
  expect(["203.0.113.7", "::ffff:203.0.113.7", "203.0.113.8"].map(mayReach)).toEqual([false, false, true]);
});

// The rule is written in dotted form, so the host has to be reduced to that form before the two
// are compared.
test("a deny rule holds for an address that is written as IPv6", () => {
  const rules = { blockAll: false, allow: [], deny: ["127.0.0.1"] };
  expect(() => assertWebTargetAllowed("http://[::ffff:127.0.0.1]/", rules)).toThrow("Security Center blocked");
});
