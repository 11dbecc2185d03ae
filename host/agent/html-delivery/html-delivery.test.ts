/*
 * Writes small sites into a fresh folder and checks the report on what their pages need. A page is
 * complete, incomplete when local files are missing, or unverified when something could not be
 * followed. Most tests go through `verify`, which writes the page and its files before checking;
 * the last ones cover the limits of a check and the choice of files that a turn has written.
 */
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { incompleteHtmlDeliveryMessage } from "./report.ts";
import { inspectHtmlDeliveries, verifyHtmlDelivery } from "./verify-page.ts";
import { writtenTurnFiles } from "./written-files.ts";

let root: string;
beforeEach(() => {
  root = createTestFolder();
});

/**
 * The page lies in `site` while the workspace is the folder above, so relative and root-relative
 * addresses lead to different places. Files stay on disk between calls within one test, and each
 * call writes the page anew.
 */
function verify(page: string | Buffer, files: Record<string, string> = {}) {
  for (const [name, content] of Object.entries({ "site/index.html": page, ...files })) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), content);
  }
  return verifyHtmlDelivery(createTestHost(), "site/index.html", root);
}

// The two sheets import each other, so the check must also end on a cycle. The font is named twice
// but reported once.
test("a font that an imported stylesheet misses is traced to that stylesheet", async () => {
  const report = await verify('<link rel="Stylesheet" href="/main.css?v=1">', {
    "main.css": '@import "css/type.css";',
    "css/type.css": '@import url(../main.css); @font-face { src: url("a%20b.woff2"), url("a%20b.woff2") }',
  });
  const referencedBy = join(root, "css/type.css");
  // The reference keeps its spelling from the sheet, while the path has `%20` decoded to a space
  // and starts from the folder of that sheet, not of the page.
  expect(report.missingLocal).toEqual([
    { referencedBy, reference: "a%20b.woff2", resolvedPath: join(root, "css/a b.woff2") },
  ]);
  expect(incompleteHtmlDeliveryMessage([report], "zh-CN")).toContain(
    `缺少本地资源：a%20b.woff2（引用自 ${referencedBy}）`,
  );
  // No Chinese wording may slip into the English message.
  expect(incompleteHtmlDeliveryMessage([report], "en-US")).not.toMatch(/\p{Script=Han}/u);
});

// In the last row the base moves addresses up to the workspace folder: "site/index.html" is then
// the page itself and exists, while "index.html" is missing there.
test.each([
  ['<img srcset="a.png 1x,b.png 2x, data:image/png;base64,AA 3x">', ["a.png", "b.png"]],
  ['<template><video poster="a.png" src="b.mp4"></video></template>', ["a.png", "b.mp4"]],
  [`<p style="background: image-set('a.png' 1x, url(b.png) 2x)">`, ["a.png", "b.png"]],
  ['<style>p { mask: URL( a.svg ) }</style><svg><use xlink:href="b.svg#x"/></svg>', ["a.svg", "b.svg#x"]],
  ['<base href="../"><script src="site/index.html"></script><script src="index.html"></script>', ["index.html"]],
])("%s misses %j", async (page, references) => {
  const { status, missingLocal } = await verify(page);
  expect([status, missingLocal.map(({ reference }) => reference)]).toEqual(["incomplete", references]);
});

test("a page whose tags are never closed is read to its end", async () => {
  // The unclosed tags nest 20,000 deep, a depth at which a recursive walk could exhaust the stack.
  const { missingLocal } = await verify(`${"<div>".repeat(20_000)}<img src="a.png"><img src="b.png">`);
  expect(missingLocal.map(({ reference }) => reference)).toEqual(["a.png", "b.png"]);
});

// Links to other pages, canonical addresses and bare fragments are not needed to show the page, so
// they are not reported. Remote files are listed but don't keep a page from being complete.
test.each([
  [
    '<a href="gone.html"></a><link rel="canonical" href="gone"><img src="#x"><script src="//cdn.test/a.js"></script>',
    ["//cdn.test/a.js"],
  ],
  ['<base href="https://site.test/a/"><img src="b.png">', ["https://site.test/a/b.png"]],
])("%s is complete", async (page, externalReferences) => {
  expect(await verify(page)).toMatchObject({ status: "complete", externalReferences });
});

/**
 * The `package.json` makes `site` the root for addresses with a leading slash: `/src/main.jsx` is
 * found below it, and `/vite.svg` in its `public` folder.
 */
const project = {
  "site/package.json": '{"scripts":{"build":"vite build"}}',
  "site/src/main.jsx": "",
  "site/public/vite.svg": "",
};
test("a web project in a folder of its own has its root there, and what it has built counts", async () => {
  const page = '<link rel="icon" href="/vite.svg"><script src="/src/main.jsx"></script>';
  expect(await verify(page, project)).toMatchObject({ status: "complete" });
  const generated = `${page}<script src="/generated.js"></script>`;
  // Nothing has been built yet, so the generated script is missing.
  expect(await verify(generated, project)).toMatchObject({ missingLocal: [{ reference: "/generated.js" }] });
  const built = { "site/dist/index.html": '<script src="/assets/main.js"></script>', "site/dist/assets/main.js": "" };
  await verify(generated, built);
  // Sets the page's time back to 1970, which makes the built page the newer one. `verify` would
  // write the page again and undo this, hence the direct call below.
  utimesSync(join(root, "site/index.html"), 0, 0);
  const verifyBuilt = () => verifyHtmlDelivery(createTestHost(), "site/index.html", root);
  expect(await verifyBuilt()).toMatchObject({ status: "complete" });
  // A build meant for a subfolder puts a prefix before its addresses. `/repo/assets/main.js` is
  // matched to `assets/main.js` in `dist`, so only the other script is missing.
  const forSubfolder = '<script src="/repo/assets/main.js"></script><script src="/repo/assets/gone.js"></script>';
  writeFileSync(join(root, "site/dist/index.html"), forSubfolder);
  expect(await verifyBuilt()).toMatchObject({ missingLocal: [{ reference: "/repo/assets/gone.js" }] });
});

test.each([
  ['<img src="../../a.png">', "invalid URL or workspace boundary"],
  ['<img src="%2e%2e/%2e%2e/a.png">', "invalid URL or workspace boundary"],
  ['<img src="{{ photo }}">', "dynamic reference"],
  ['<img :src="photo">', "dynamic resource attribute"],
  ['<link rel="icon" href="mailto:a@b">', "unsupported URL scheme"],
  ['<img src="../link/index.html">', "unreadable file or symbolic link"],
  ["<style>p { color: red</style>", "invalid CSS"],
  [Buffer.from([0xc4, 0xe3]), "unreadable source"],
])("%s is unverified: %s", { tags: "posix" }, async (page, reason) => {
  // The link leads back to `site`, so the file behind `../link/index.html` does exist and the link
  // alone is the reason to refuse it. It is made before `site` is, which a symbolic link allows.
  symlinkSync(join(root, "site"), join(root, "link"));
  expect(await verify(page)).toMatchObject({
    status: "unverified",
    unresolvedReferences: [expect.stringContaining(`(${reason})`)],
  });
});

test("the budgets end a check as unverified", async () => {
  const sheet = '<link rel="stylesheet" href="0.css">';
  // Nine sheets form a chain from `0.css` to `8.css`. The last one exists but lies too deep to be
  // followed, so the report names it and not `9.css`.
  const chain = Array.from({ length: 9 }, (_, index) => [`site/${index}.css`, `@import "${index + 1}.css";`]);
  expect((await verify(sheet, Object.fromEntries(chain))).unresolvedReferences).toEqual([
    "8.css (dependency depth limit)",
  ]);
  // The sheet alone fills 8 MiB, and the page's own text comes on top.
  expect((await verify(sheet, { "site/0.css": " ".repeat(8 * 1024 * 1024) })).unresolvedReferences[0]).toContain(
    "source byte budget",
  );
  // Of 256 images only the last is over the limit; the others are still looked up.
  const images = Array.from({ length: 256 }, (_, index) => `<img src="${index}.png">`).join("");
  expect((await verify(images)).unresolvedReferences).toEqual(["255.png (dependency limit)"]);

  const pages = Array.from({ length: 65 }, (_, index) => join(root, `${index}.HTM`));
  const reports = await inspectHtmlDeliveries(createTestHost(), [...pages, join(root, "a.txt")], root);
  // The text file gets no report, and `.HTM` counts as a page. Of the 65 reports the last names
  // the root instead of a page, so 64 pages have a report of their own and the shortfall shows as
  // unverified.
  expect([reports.length, reports.at(-1)?.entryPath, reports.at(-1)?.status]).toEqual([65, root, "unverified"]);
});

test("only what this turn has written, and what still exists, counts as written", () => {
  // Puts the file on disk unless it is called "gone", and returns just the fields that the
  // selection needs, hence the cast.
  const record = (name: string, turnMessageId: string, status: string, kind = "created") => {
    if (name !== "gone") writeFileSync(join(root, name), "");
    return { turnMessageId, status, artifacts: [{ path: join(root, name), kind }] } as ExecutionRecord;
  };
  const executionHistory = [
    record("kept", "turn", "completed"),
    record("gone", "turn", "completed"),
    record("failed", "turn", "failed"),
    record("read", "turn", "completed", "read"),
    record("earlier", "other", "completed"),
  ];
  // Each of the other records fails on one point: its file is gone, its run failed, it only read
  // the file, or it belongs to another turn. The record passed as the third argument is in the
  // history too, yet its file is listed once.
  expect(writtenTurnFiles({ executionHistory }, "turn", executionHistory[0])).toEqual([join(root, "kept")]);
  // Without a turn id, only the files of the record passed in count, not the rest of the history.
  expect(writtenTurnFiles({ executionHistory }, null, executionHistory[4])).toEqual([join(root, "earlier")]);
});
