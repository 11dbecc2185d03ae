/*
 * Checks the previews that readStudioPage builds from short page sources: where addresses from the
 * site's root lead, which base the page gets, and which scripts drawsItself requests. Only fetch
 * is replaced, so parsing, numbering and splicing run as they do in the editor.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { readStudioPage } from "./preview-document.ts";

/**
 * The slash at the end is needed, because this takes the place of an address's leading slash.
 */
const site = "studio://1/";

/** What the preview makes of a page in the folder "about", after the editor's own script. */
const previewOf = (source: string) =>
  readStudioPage(`<!doctype html><body>${source}`, site, "about")
    .htmlStudioEditablePreviewDocument("token")
    .split("</script>")
    .at(-1);

// The expected pieces of pictures start at an attribute, because the editor's mark is inserted
// right after "<img". Removing an attribute leaves the blanks around it, hence the two in the
// link.
test.each([
  ['<div style="background: url(&quot;/a b.png&quot;)">', `<div style="background: url(&quot;${site}a b.png&quot;)">`],
  [
    "<style>@import '/x.css'; p { background: url(/p.png) }</style>",
    `<style>@import '${site}x.css'; p { background: url(${site}p.png) }</style>`,
  ],
  ['<img src="/a.png" srcset="/a.png 1x, b.png 2x">', `src="${site}a.png" srcset="${site}a.png 1x, b.png 2x">`],
  ['<img data-src="/a.png">', `data-src="${site}a.png">`],
  ['<svg><image xlink:href="/a.png">', `<image xlink:href="${site}a.png">`],
  ['<link rel=stylesheet crossorigin href="../site.css">', '<link rel=stylesheet  href="../site.css">'],
  ['<div style="background: url(//cdn.example/a.png)">', '<div style="background: url(//cdn.example/a.png)">'],
])("%s finds its files in the preview", (source, shown) => {
  expect(previewOf(source)).toContain(shown);
});

test("a page's relative addresses start from its own folder in the site, or from its own base", () => {
  const baseOf = (source: string) =>
    /<base href="(.*?)"/.exec(readStudioPage(source, site, "我们/C#").htmlStudioEditablePreviewDocument(""))?.[1];
  // Each part of the folder is encoded by itself: "#" becomes %23 and can't start a fragment,
  // while the slash between the parts stays.
  expect(baseOf("<p>")).toBe(`${site}%E6%88%91%E4%BB%AC/C%23/`);
  expect(baseOf('<base href="/en/">')).toBe(`${site}en/`);
});

test("of a page's scripts only the site's own are asked for, and a long run of signs in one costs no time", async () => {
  const fetching = vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response("\\".repeat(1_000_000)));
  onTestFinished(() => fetching.mockRestore());
  // Only the first stays in the site. The URL parser drops the leading blank and the line break,
  // and under https it reads backslashes as slashes, so the others lead to another host.
  const addresses = ["/own.js", " http://127.0.0.1:9/a.js", "\\\\127.0.0.1:9\\a.js", "h\nttp://127.0.0.1:9/a.js"];
  const scripts = addresses.map((address) => `<script src="${address}"></script>`).join("");
  expect(await readStudioPage(`<p>Hello</p>${scripts}`, "https://studio.example/1/", "").drawsItself()).toBe(false);
  expect(fetching.mock.calls).toEqual([["https://studio.example/1/own.js"]]);
});
