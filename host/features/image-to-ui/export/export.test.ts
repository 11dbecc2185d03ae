import { unzipSync } from "fflate";
import { describe, expect, test } from "vitest";
import { buildImageToUiOfflineExport, type ImageToUiOfflineExport } from "./build-archive.ts";
import { INERT_RESOURCE } from "./export-state.ts";
import { createImageToUiOfflineResourceLoader, type OfflineResource } from "./resource-loader.ts";
import { selfContainedSvg } from "./self-contained-svg.ts";
import { staticScript } from "./static-script.ts";

const cdn = "https://cdn.example";
const css = (text: string): OfflineResource => ({ bytes: Buffer.from(text), mimeType: "text/css" });
const tick = "data:image/svg+xml,%3csvg xmlns='http://www.w3.org/2000/svg'%3e%3cpath d='M1 1'/%3e%3c/svg%3e";
const png: OfflineResource = { bytes: Buffer.from("a picture"), mimeType: "image/png" };

function exportPage(html: string, files: Record<string, OfflineResource> = {}) {
  return buildImageToUiOfflineExport({
    html,
    documentId: "d",
    revisionId: "r",
    allowedRemoteHosts: ["cdn.example"],
    loadResource: async ({ url }) => files[url.replace(`${cdn}/`, "")],
  });
}

function read({ bytes }: ImageToUiOfflineExport) {
  const files = unzipSync(bytes);
  return { names: Object.keys(files), text: (name: string) => Buffer.from(files[name]!).toString() };
}

test("packs what a page loads, each file once, with the files of its style sheets", async () => {
  const result = await exportPage(
    `<!doctype html><title>页</title><link rel="stylesheet" href="${cdn}/icons.css" integrity="sha512-x" crossorigin="">
    <style>@import "${cdn}/base.css"; h1 { background: url('${cdn}/a.png?w=1') }</style>
    <img src="${cdn}/a.png?w=1" srcset="${cdn}/a.png?w=1 1x, ${cdn}/big 2x"><a href="https://elsewhere.example">Away</a>
    <template><img src="${cdn}/big"></template><script>document.title = "on";</script>`,
    {
      "icons.css": css(
        `@font-face { src: url(f/i.eot?#iefix) format("embedded-opentype"), url(f/i.woff2) format("woff2"), url(f/i.svg#i) format("svg") }`,
      ),
      "f/i.woff2": { bytes: Buffer.from("a font"), mimeType: "font/woff2" },
      "base.css": css(`@import url(icons.css); i { background: url("${tick}") }`),
      "a.png?w=1": png,
      big: png,
    },
  );
  expect(result).toMatchObject({ complete: true, unresolved: [], fileCount: 9 });
  const { names, text } = read(result);
  expect(names).toEqual([
    "index.html",
    "README.md",
    "THIRD_PARTY_NOTICES",
    "assets/icons.css",
    "assets/1-i.woff2",
    "assets/2-base.css",
    "assets/3-a.png",
    "assets/4-big.png",
    "manifest.json",
  ]);
  const page = text("index.html");
  expect(page).toContain('<link rel="stylesheet" href="./assets/icons.css">');
  expect(page).toContain(`@import "./assets/2-base.css"; h1 { background: url('./assets/3-a.png') }`);
  expect(page).toContain('srcset="./assets/3-a.png 1x, ./assets/4-big.png 2x"');
  expect(page).toContain('<template><img src="./assets/4-big.png"></template><script>document.title = "on";</script>');
  expect(text("assets/icons.css")).toContain('src: url(./1-i.woff2) format("woff2")');
  expect(text("assets/2-base.css")).toBe(`@import url(./icons.css); i { background: url("${tick}") }`);
  expect(JSON.parse(text("manifest.json"))).toMatchObject({ complete: true, files: { length: 8 } });
});

test("names what stays out, and leaves nothing of it that loads", async () => {
  const evil = "https://evil.example/x";
  const result = await exportPage(
    `<base href="${evil}"><meta http-equiv="Refresh" content="0;url=${evil}"><iframe src="${evil}"></iframe>
    <img src="${evil}"><img src="pictures/own.png"><img :src="${evil}"><img src="{{ picture }}"><script src="${cdn}/lib.js"></script>
    <img src="data:image/svg+xml;base64,AAAA" onerror="fetch('/')"><script>fetch("${evil}")</script>
    <script>const picture = "${evil}";</script>`,
    { "lib.js": { bytes: Buffer.from(""), mimeType: "text/javascript" } },
  );
  expect(result.unresolved.map(({ reference, reason }) => `${reference} ${reason}`)).toEqual([
    "<base> unsupported_reference",
    "<meta refresh> unsupported_reference",
    "<iframe> unsupported_reference",
    `${evil} remote_resource`,
    "pictures/own.png missing_resource",
    "<img :src> dynamic_reference",
    "{{ picture }} dynamic_reference",
    `${cdn}/lib.js unsupported_script`,
    "<unsupported data resource> unsupported_reference",
    "<onerror> unsupported_script",
    "<inline script> unsupported_script",
    `${evil} remote_resource`,
  ]);
  const page = read(result).text("index.html");
  expect(page).toContain(`<script>const picture = "${INERT_RESOURCE}";</script>`);
  expect(page.split("evil.example")).toHaveLength(2);
});

test("a style sheet that can't be parsed stays as it is, and is named", async () => {
  const broken = "h1 { color: red } } p { margin: 0 }";
  const page = `<style>${broken}</style><link rel="stylesheet" href="${cdn}/a.css"><img src="${cdn}/a.png">`;
  const result = await exportPage(page, { "a.css": css(broken), "a.png": png });
  expect(result.unresolved.map(({ reference }) => reference)).toEqual(["<style>", `${cdn}/a.css`]);
  expect(read(result).text("index.html")).toContain(`<style>${broken}</style>`);
  expect(read(result).text("assets/a.css")).toBe(broken);
});

test.each([
  ["path traversal", '<img src="../up.png">'],
  ["unsafe", '<img src="/root.png">'],
  ["private network", '<img src="http://cdn.example/a.png">'],
  ["private network", '<img src="https://192.168.1.1/a.png">'],
  ["credentials", '<img src="https://me:secret@cdn.example/a.png">'],
  ["reference limit", "<iframe></iframe>".repeat(513)],
  ["file count mismatch", `<img src="${cdn}/1-b.png"><img src="${cdn}/b.png">`],
  ["dependency limit", `<link rel="stylesheet" href="${cdn}/0.css">`],
])("an export fails for %s", async (message, html) => {
  const chain = Array.from({ length: 12 }, (_, depth) => [`${depth}.css`, css(`@import "${depth + 1}.css";`)]);
  const files = { "1-b.png": png, "b.png": png, ...Object.fromEntries(chain) };
  await expect(exportPage(html, files)).rejects.toThrow(message);
});

describe("a script", () => {
  test.each([
    'document.querySelector("#a").addEventListener("click", () => { document.body.className = "on"; });',
    "window.addEventListener('scroll', () => { list[0].textContent = `scrolled`; });",
    'const more = document.createElement("li"); more.setAttribute("aria-label", "More");',
    'const photo = "https://cdn.example/a.png";',
    'const photo = "data:image/webp;base64,UklG//8A"; box.innerHTML = `<img src="data:image/png;base64,iVBO//8=">`;',
  ])("can run offline: %s", async (code) => expect(await staticScript(code, false)).toBeDefined());

  test.each([
    "fetch(address)",
    'self["fet" + "ch"](address)',
    "window.open(address)",
    "const w = window;",
    "const d = document;",
    "image.src = address",
    'image.setAttribute("src", address)',
    'document.createElement("SCRIPT")',
    'setTimeout("go()", 1)',
    'import("./a.js")',
    'import a from "./a.js"',
    'box.innerHTML = "<img src=//evil.example>"',
    "box.innerHTML = `<img src=https://evil.example>`",
    "[].filter.constructor('x')()",
    'const photo = "data:image/png;base64,iVBO //evil.example";',
    "const view = <p>Only with JSX</p>;",
    "const broken = ;",
  ])("can't: %s", async (code) => expect(await staticScript(code, false)).toBeUndefined());
});

test.each([
  ['<svg xmlns="http://www.w3.org/2000/svg"><g id="a"/><use href="#a" fill="url(#b)"/></svg>', true],
  ["<svg><foreignObject><p>x</p></foreignObject></svg>", false],
  ['<svg><use href="https://evil.example#a"/></svg>', false],
  ['<svg><rect fill="url(https://evil.example)"/></svg>', false],
  ["<svg onload='x()'></svg>", false],
  ["<!DOCTYPE svg><svg></svg>", false],
  ["<svg><animateMotion/></svg>", false],
  ["<p>no picture</p>", false],
])("%s is self-contained: %s", (text, expected) => expect(selfContainedSvg(text)).toBe(expected));

test("the loader asks only for the files that pages may use", async () => {
  const asked: string[] = [];
  let answer = () => new Response("body", { headers: { "content-type": "text/css; charset=utf-8" } });
  const load = createImageToUiOfflineResourceLoader(async (address) => {
    asked.push(String(address));
    return answer();
  });
  const ask = (url: string, kind: "html" | "css" | "script" = "css") => load({ url, kind, source: "index.html" });
  const avatar = "https://api.dicebear.com/7.x/avataaars/svg?seed=Ann";
  const ionic = "https://cdn.jsdelivr.net/npm/@ionic/core@7.5.2/dist/ionic/ionic.js";

  expect(await ask("https://cdn.tailwindcss.com/", "script")).toMatchObject({ selfContainedScript: true });
  expect(await ask("https://evil.example/x.css")).toBeUndefined();
  expect(await ask(ionic, "script")).toBeUndefined();
  expect(asked).toEqual(["https://cdn.tailwindcss.com/3.4.17"]);
  expect(await ask(avatar, "html")).toBeUndefined();
  answer = () => new Response("<svg/>", { headers: { "content-type": "image/svg+xml" } });
  expect(await ask(avatar, "html")).toMatchObject({ mimeType: "image/svg+xml" });
  answer = () => new Response("gone", { status: 404, headers: { "content-type": "image/svg+xml" } });
  expect(await ask(avatar, "html")).toBeUndefined();
  answer = () => new Response(new Uint8Array(10 * 1024 * 1024 + 1), { headers: { "content-type": "image/png" } });
  expect(await ask(avatar, "html")).toBeUndefined();
});
