/*
 * Runs preview, save, site serving and the preparing of editable copies against real files, mostly
 * through a test host. Tests build their own folder and host, so they don't depend on each other's
 * order. Within a test the order matters: the host remembers which page was opened or saved last,
 * and that decides whether a save continues the edited copy and which files are served. Results
 * are checked on disk as well as in the return values, because much of what is tested is which
 * files stay untouched.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { latestVersionOf } from "../site/edited-copy.ts";
import { HTML_STUDIO_START_MARKER, injectHtmlStudioRuntime } from "./editor-block.ts";
import { openEditableCopy } from "./open-copy.ts";
import { serveHtmlStudioFile } from "./served-site.ts";

const read = (...path: string[]) => readFileSync(join(...path), "utf8");

test("refuses what is not a UTF-8 page, also behind a link", { tags: "posix" }, async () => {
  // 0xc4 opens a two-byte UTF-8 sequence that 0xe3 can't continue, so `isUtf8` turns the page
  // down.
  const gbk = Buffer.from([0x3c, 0x70, 0x3e, 0xc4, 0xe3, 0xba, 0xc3]);
  const folder = folderWith({ "notes.txt": "secret", "folder.html/a": "", "gbk.html": gbk });
  // The link passes the name check as `link.html`. Only the second check, on the path that
  // `realpath` returns, sees `notes.txt`.
  symlinkSync(join(folder, "notes.txt"), join(folder, "link.html"));
  const host = createTestHost();
  const refusals = [
    [" ", "HTML Studio requires a source HTML path."],
    ["a.html", "HTML Studio requires an absolute path: a.html"],
    [join(folder, "gone.html"), "HTML source does not exist: "],
    [join(folder, "folder.html"), "HTML source must be a file: "],
    [join(folder, "notes.txt"), "HTML Studio only supports .html or .htm files: "],
    [join(folder, "link.html"), "HTML Studio only supports .html or .htm files: "],
    [join(folder, "gbk.html"), "HTML Studio only supports pages saved as UTF-8: "],
  ] as const;
  // `toThrow` with a string looks for a part of the message, so the path after the colon isn't
  // compared.
  for (const [sourceHtmlPath, text] of refusals) {
    await expect(host.readHtmlStudioPreview({ sourceHtmlPath })).rejects.toThrow(text);
  }
});

test("a page of more elements than the window can hold is refused, and a long program is none", async () => {
  // Each row counts twice, for `<tr>` and `<td>`, and the table adds one; the doctype and closing
  // tags don't count. 100,001 rows make 200,003 elements, over the limit of 200,000, and 90,000
  // rows make 180,001.
  const rows = (count: number) => `<!doctype html><table>${"<tr><td>1".repeat(count)}</table>`;
  // Each `<n` looks like a tag, and 400,000 of them would exceed the limit. The count jumps from
  // `<script` to `</script`, so this page has two elements.
  const program = `<script>${"i<n;".repeat(400_000)}</script><p>end`;
  const folder = folderWith({ "rows.html": rows(100_001), "most.html": rows(90_000), "program.html": program });
  const host = createTestHost();
  const open = (name: string) => host.readHtmlStudioPreview({ sourceHtmlPath: join(folder, name) });
  // The refusal comes in the language of the host's preferences, here the Chinese text.
  await expect(open("rows.html")).rejects.toThrow("20 万个元素");
  expect((await open("most.html")).html).toHaveLength(rows(90_000).length);
  expect((await open("program.html")).html).toContain("<p>end");
});

test("saves beside the chosen page, never through a link and never a blank page", { tags: "posix" }, async () => {
  const folder = folderWith({ "Index.HTM": "<p>old", profile: "mine" });
  // The name that the save will write to is taken by a link. Writing through it would overwrite
  // `profile`; the atomic write puts a file in the link's place.
  symlinkSync(join(folder, "profile"), join(folder, "Index-edited.html"));
  const host = createTestHost();
  const sourceHtmlPath = join(folder, "Index.HTM");

  // The spaces around the path are trimmed, and `.HTM` matches in any case, which gives
  // `Index-edited.html`.
  expect(await host.saveHtmlStudioEdit({ sourceHtmlPath: ` ${sourceHtmlPath} `, html: "<p>新" })).toMatchObject({
    status: "saved",
    sourceHtmlPath,
    editableHtmlPath: join(folder, "Index-edited.html"),
  });
  // Blank text is refused before anything is written, so the copy below still holds the earlier
  // save.
  await expect(host.saveHtmlStudioEdit({ sourceHtmlPath, html: " \n" })).rejects.toThrow("non-empty edited HTML");
  expect(["Index.HTM", "Index-edited.html", "profile"].map((name) => read(folder, name))).toEqual([
    "<p>old",
    "<p>新",
    "mine",
  ]);
});

// The host compares the copy on disk with what the editor began with or last saved. Any mismatch
// in path or digest moves the old text to the first free `-earlier` name.
test("a copy edited from the original again leaves the earlier copy, and so does one that was changed elsewhere", async () => {
  const folder = folderWith({ "a.html": "<p>a", "a-edited.html": "<p>yesterday" });
  const host = createTestHost();
  const [original, copy] = [join(folder, "a.html"), join(folder, "a-edited.html")];
  const save = (html: string) => host.saveHtmlStudioEdit({ sourceHtmlPath: original, html });
  await host.readHtmlStudioPreview({ sourceHtmlPath: original });
  expect((await save("<p>1")).earlierHtmlPath).toBe(join(folder, "a-edited-earlier.html"));
  // Continues the host's own last save, so `<p>1` is overwritten and appears in no file at the
  // end.
  await save("<p>2");
  await host.readHtmlStudioPreview({ sourceHtmlPath: copy });
  // Changes the copy behind the editor's back: its digest no longer matches, and the next save
  // must keep this text.
  writeFileSync(copy, "<p>the agent's");
  expect((await save("<p>3")).earlierHtmlPath).toBe(join(folder, "a-edited-earlier-2.html"));
  // Starting from the original again means that `<p>4` doesn't continue `<p>3`, though the host
  // wrote that itself.
  await host.readHtmlStudioPreview({ sourceHtmlPath: original });
  await save("<p>4");
  // Lists the whole folder, so a leftover temporary file or a needless earlier copy would fail the
  // test too.
  expect(Object.fromEntries(readdirSync(folder).map((name) => [name, read(folder, name)]))).toEqual({
    "a.html": "<p>a",
    "a-edited.html": "<p>4",
    "a-edited-earlier.html": "<p>yesterday",
    "a-edited-earlier-2.html": "<p>the agent's",
    "a-edited-earlier-3.html": "<p>3",
  });
});

test("an edited copy that a build has removed is there again after the next save", async () => {
  const folder = folderWith({ "a.html": "<p>a" });
  const host = createTestHost();
  const save = (name: string) => host.saveHtmlStudioEdit({ sourceHtmlPath: join(folder, name), html: "<p>edited" });
  const { editableHtmlPath } = await save("a.html");
  rmSync(editableHtmlPath);
  // The path of the missing copy is turned back into that of `a.html` before it is checked;
  // otherwise the save would fail because the source doesn't exist.
  await save("a-edited.html");
  expect(read(editableHtmlPath)).toBe("<p>edited");
});

test("an edited copy takes the page's place until the page is changed, and the next save says so", async () => {
  const folder = folderWith({ "a.htm": "<p>a", "b.html": "<p>b" });
  const host = createTestHost();
  const sourceHtmlPath = join(folder, "a.htm");
  const save = async () => (await host.saveHtmlStudioEdit({ sourceHtmlPath, html: "<p>edited" })).isOriginalChanged;
  expect(latestVersionOf(sourceHtmlPath)).toBe(sourceHtmlPath);
  await host.readHtmlStudioPreview({ sourceHtmlPath });
  // The array is evaluated from left to right: the save has to write the copy before
  // `latestVersionOf` looks for it. An unchanged original leaves the flag undefined, not false.
  expect([await save(), latestVersionOf(sourceHtmlPath)]).toEqual([undefined, join(folder, "a-edited.html")]);
  // A minute ahead puts the page clearly after the copy, whatever the file system's time
  // resolution. At equal times the copy would win.
  const later = new Date(Date.now() + 60_000);
  utimesSync(sourceHtmlPath, later, later);
  expect([latestVersionOf(sourceHtmlPath), await save()]).toEqual([sourceHtmlPath, true]);
  expect(latestVersionOf(join(folder, "b.html"))).toBe(join(folder, "b.html"));
});

test("serves what the page uses of its site, and lets a script read only scripts and fonts", {
  tags: "posix",
}, async () => {
  const refused = [".env", ".git/a.js", "keys.json", "..%2Foutside.png", "leaves.png", "env.js", "page.js", "%zz.png"];
  // The page names the refused files too, so their 404 can't come from their being unmentioned.
  // `unused.js` covers that case: it exists, but the page doesn't name it.
  const named = ["图 1.png", "js/app.js", ...refused];
  const root = folderWith({
    "outside.png": "",
    "other/index.html": "<p>",
    "site/index.html": named.map((name) => `<img src="${name}">`).join(""),
    ...Object.fromEntries(
      ["图 1.png", "js/app.js", ".env", ".git/a.js", "keys.json", "unused.js"].map((name) => [`site/${name}`, name]),
    ),
  });
  // These links have acceptable names inside the site, but lead to a file outside it, to a hidden
  // file and to a page. The name alone must not decide.
  symlinkSync(join(root, "outside.png"), join(root, "site/leaves.png"));
  symlinkSync(join(root, "site/.env"), join(root, "site/env.js"));
  symlinkSync(join(root, "site/index.html"), join(root, "site/page.js"));
  const host = createTestHost();
  const { baseAddress } = await host.readHtmlStudioPreview({ sourceHtmlPath: join(root, "site/index.html") });
  const get = (path: string) => serveHtmlStudioFile(host, new Request(baseAddress + path));

  const [picture, script] = [await get("图 1.png?v=2"), await get("js/app.js")];
  expect([await picture.text(), await script.text()]).toEqual(["图 1.png", "js/app.js"]);
  // Only the script's response may be read across origins; the picture is served without that
  // header.
  expect([picture, script].map(({ headers }) => headers.get("access-control-allow-origin") === "*")).toEqual([
    false,
    true,
  ]);
  for (const path of [...refused, `${root}/outside.png`, "unused.js"]) expect((await get(path)).status, path).toBe(404);

  // Opening another page replaces the served site, so the earlier base address no longer gives out
  // even a file it served before.
  await host.readHtmlStudioPreview({ sourceHtmlPath: join(root, "other/index.html") });
  expect((await get("js/app.js")).status).toBe(404);
});

test.each([
  ["site", {}],
  // The project's own start page is what its site is built from.
  ["dist", { "package.json": '{"scripts":{"build":"vite build"}}', "index.html": "" }],
])("a page in a folder of its %s finds the site's styles, and they find their pictures", async (site, project) => {
  // The inner page refers to its styles from the site's root, so the root has to be found above
  // the page's own folder.
  const root = folderWith({
    [`${site}/index.html`]: '<a href="about/us/">',
    [`${site}/css/all.css`]: "a { background: url('/img/a.png') url(//cdn.example/b.png) url(c.png) }",
    [`${site}/about/us/index.html`]: '<link rel="stylesheet" href="/css/all.css">',
    "outside.css": "",
    ...project,
  });
  const host = createTestHost();
  const page = await host.readHtmlStudioPreview({ sourceHtmlPath: join(root, site, "about/us/index.html") });
  expect(page.pathInSite).toBe("about/us");
  const get = (path: string) => serveHtmlStudioFile(host, new Request(page.baseAddress + path));
  // Only the root-relative address is rewritten: from `css/`, `/img/a.png` becomes `../img/a.png`.
  // The one with a host and the one that is already relative stay as they are.
  expect(await (await get("css/all.css")).text()).toBe(
    "a { background: url('../img/a.png') url(//cdn.example/b.png) url(c.png) }",
  );
  expect((await get("..%2Foutside.css")).status).toBe(404);
});

test("a deck in its hidden folder keeps its own styles when it also shows a picture of the project", async () => {
  const deck = ".corvanta-artifacts/ppt/1";
  // Three levels up from the deck is the workspace, so the base address has to cover both the logo
  // and the deck's hidden folder.
  const workspace = folderWith({
    "logo.png": "",
    [`${deck}/index.html`]: '<link rel="stylesheet" href="deck.css"><img src="../../../logo.png">',
    [`${deck}/deck.css`]: "",
  });
  const host = createTestHost();
  await host.selectWorkspace(workspace);
  const { baseAddress } = await host.readHtmlStudioPreview({ sourceHtmlPath: join(workspace, deck, "index.html") });
  for (const path of ["logo.png", `${deck}/deck.css`])
    expect((await serveHtmlStudioFile(host, new Request(baseAddress + path))).status, path).toBe(200);
});

test("a page from elsewhere is shown nothing of the projects beside it", async () => {
  // The `index.html` one level up could pass for the start page of a site that holds both folders.
  // The page's own folder must remain the limit.
  const downloads = folderWith({
    "index.html": "<p>",
    "evil/page.html": `<script type="module" src="../work/app.js"></script><script>import("../work/app.js")</script>`,
    "evil/own.js": "",
    "work/app.js": "private",
  });
  const host = createTestHost();
  const page = await host.readHtmlStudioPreview({ sourceHtmlPath: join(downloads, "evil/page.html") });
  // The key is relative to `evil`, which shows where the site begins. `own.js` lies in it but
  // isn't named by the page, so it is refused below as well.
  expect([...host.htmlStudioSite!.site!.files.keys()]).toEqual(["page.html"]);
  for (const path of ["work/app.js", "..%2Fwork/app.js", "own.js"])
    expect((await serveHtmlStudioFile(host, new Request(page.baseAddress + path))).status, path).toBe(404);
});

test("an editable copy has one editor block, in the workspace that holds the page or else beside it", async () => {
  // The byte order mark, the `$&` and the capitals of `</BODY>` would each show if the text were
  // altered on its way.
  const source = "\ufeff<body>$& 价格</BODY></html>";
  const workspacePath = folderWith({ "site/page.html": source });
  const sourceHtmlPath = join(workspacePath, "site/page.html");
  const host = createTestHost();

  const first = await host.prepareHtmlStudio({ sourceHtmlPath, workspacePath });
  expect(first.sessionPath).toContain(join(workspacePath, ".html-studio"));
  expect(read(first.sourceCopyPath)).toBe(source);
  const second = await host.prepareHtmlStudio({ sourceHtmlPath: first.editableHtmlPath, workspacePath });
  // Splitting at the start marker gives exactly two parts when there is one block, so `more` must
  // be empty although the page was prepared twice. `trimEnd` drops the line breaks that the
  // injections put before the block.
  const [before, after, ...more] = read(second.editableHtmlPath).split(HTML_STUDIO_START_MARKER);
  expect([before?.trimEnd(), after?.endsWith("\n</BODY></html>"), more]).toEqual(["\ufeff<body>$& 价格", true, []]);

  // A relative workspace path isn't used, and the session folder goes beside the page.
  const beside = await host.prepareHtmlStudio({ sourceHtmlPath, workspacePath: "relative" });
  expect(beside.sessionPath).toContain(join(workspacePath, "site/.html-studio"));

  // Stands in for the two ways to open a page. The address is the fallback, and the error of the
  // failed path is reported even when the address works; when both fail, the two messages are
  // joined.
  const opening = (byPath: boolean, byAddress: boolean) =>
    openEditableCopy({ openPath: async () => byPath, openPageFile: async () => byAddress }, first);
  expect(await opening(true, false)).toMatchObject({ status: "opened", opener: "path", openError: null });
  expect(await opening(false, true)).toMatchObject({ opened: true, opener: "address", openError: expect.any(String) });
  expect(await opening(false, false)).toMatchObject({
    status: "prepared",
    opener: "none",
    openError: expect.stringContaining("; "),
  });
});

test("a page of unclosed scripts is prepared at once", () => {
  // No tag is ever closed, so a pattern that read past the next `<` would scan to the end 100,000
  // times. Only the test's timeout sets the limit.
  expect(injectHtmlStudioRuntime("<script".repeat(100_000))).toContain(HTML_STUDIO_START_MARKER);
});

test("writes no session through a folder that the project brought as a link", { tags: "posix" }, async () => {
  const [workspacePath, elsewhere] = [folderWith({ "page.html": "<p>" }), createTestFolder()];
  symlinkSync(elsewhere, join(workspacePath, ".html-studio"));
  const request = { sourceHtmlPath: join(workspacePath, "page.html"), workspacePath };
  await expect(createTestHost().prepareHtmlStudio(request)).rejects.toThrow("must not be a link");
  // The refusal has to come before the first write: nothing may have reached the link's target.
  expect(readdirSync(elsewhere)).toEqual([]);
});
