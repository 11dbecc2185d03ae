/*
 * Exercises the preview in three steps: what safePreview keeps and removes, which pages
 * detectInteractivePreview picks out, and what a script can reach once a frame runs it. The first
 * two only parse markup and compare the result. The last puts a live frame into the document and
 * waits for its message, so the body is emptied after each test.
 */
import { afterEach, expect, test } from "vitest";
import { LIBRARY_FILES } from "../../../../shared/image-to-ui/library-files.ts";
import { detectInteractivePreview } from "./interactive-page.ts";
import { createPreviewFrame } from "./preview-frame.ts";
import { safePreview } from "./safe-preview.ts";

afterEach(() => document.body.replaceChildren());

const cleaned = (body: string) => new DOMParser().parseFromString(safePreview(body), "text/html");

test("a page keeps what it draws with, and loses whatever could reach out", () => {
  const png = "data:image/png;base64,AAAA";
  const page =
    cleaned(`<base href="https://evil.example"><meta http-equiv="Refresh" content="0;url=https://evil.example">
    <link rel="stylesheet" href="${LIBRARY_FILES.bootstrap.address}" integrity="x"><link rel="preload" href="${LIBRARY_FILES.bootstrap.address}">
    <script type="module" async>kept()</script><script src="${LIBRARY_FILES.tailwind.address}" defer></script>
    <script src="https://evil.example/x.js"></script><script src="${LIBRARY_FILES.react.address.replace("18.0.0", "17.0.0")}"></script>
    <iframe></iframe><object></object><a href="#part" onclick="x()" ping="https://evil.example">Link</a>
    <form id="login" class="card" action="https://evil.example" novalidate><input name="a"></form>
    <img src="https://evil.example/a.png" srcset="https://evil.example/b.png"><img src="${png}"><img src="data:image/svg+xml;base64,AAAA">
    <svg><use href="#icon"/><image href="https://evil.example/c.png"/></svg><video poster="https://evil.example/d.png"></video>`);
  expect(page.documentElement.outerHTML).not.toContain('evil.example"');
  expect(page.head.firstElementChild?.getAttribute("content")).toMatch(/^default-src 'none'; connect-src 'none'; /);
  // The inline script loses type and async, and the library script loses defer but keeps src. The
  // other two are removed: one has a foreign address, the other a library address with a changed
  // version, so a near match isn't enough.
  expect([...page.scripts].map(({ attributes, textContent }) => [attributes.length, textContent])).toEqual([
    [0, "kept()"],
    [1, ""],
  ]);
  // The two that stay are the bootstrap style sheet and the policy's own meta. The preload link
  // goes although its address is listed, and the form has become a div.
  expect(page.querySelectorAll("link, base, iframe, object, form, meta")).toHaveLength(2);
  expect(page.querySelector("#login")?.outerHTML).toBe('<div id="login" class="card"><input name="a"></div>');
  expect(page.querySelector("a")?.attributes).toHaveLength(0);
  // Only the PNG keeps its source. An SVG data address is refused like a remote one, but the
  // element itself stays.
  expect([...page.images].map((image) => image.getAttribute("src"))).toEqual([null, png, null]);
  expect(page.querySelector("use")?.getAttribute("href")).toBe("#icon");
});

test.each([
  ['<div id="root"></div><script>ReactDOM.createRoot(x)</script>', true],
  ['<div id="app"><p>There</p></div><script>Vue.createApp({})</script>', false],
  ['<div id="root"></div>', false],
  [`<ion-app></ion-app><script src="${LIBRARY_FILES.ionicLoader.address}"></script>`, true],
  ['<div id="app"> </div><script>document.getElementById("app").innerHTML = "x"</script>', true],
])("%s needs the preview window: %s", (html, expected) => expect(detectInteractivePreview(html)).toBe(expected));

test("a page's scripts run without a network and out of reach of the bridge", async () => {
  const frame = createPreviewFrame("Preview");
  document.body.append(frame.dom);
  // Listens before the page is shown, so that its message can't be missed. Messages without
  // `tried` are passed over.
  const heard = new Promise((resolve) => addEventListener("message", ({ data }) => data?.tried && resolve(data)));
  frame.show(`<script>
    const attempt = (run) => { try { return run(); } catch (error) { return error.name; } };
    const holder = parent;
    const tried = { bridge: attempt(() => holder.corvantaApi), frame: attempt(() => parent.document) };
    fetch("${location.href}").then(() => "reached", () => "refused")
      .then((fetched) => holder.postMessage({ tried, fetched }, "*"));
  </script>`);
  // Both reads of the parent throw because the frame has another origin; postMessage is still
  // allowed across origins, which is how the result gets out.
  expect(await heard).toEqual({ tried: { bridge: "SecurityError", frame: "SecurityError" }, fetched: "refused" });
});
