/*
 * Checks how an edit made in a built page finds its way into the project's source, first on source
 * texts in memory, then on real folders with small build scripts. The tests that change a project
 * read its preview first, ask for the change, and then compare the status, the source and the
 * page. An edit without a certain place, or whose build fails or is stopped, has to leave the
 * source as it was. The last test covers a page that must be built before it can be shown.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { projectOfPage } from "./built-project.ts";
import { changeSources, showsChanges } from "./source-text.ts";

/**
 * "position" is the place among the page's "count" occurrences of "from", counted from zero; by
 * default the text is shown once.
 */
const change = (from: string, to: string, position = 0, count = 1, isTitle = false) => ({
  from,
  to,
  position,
  count,
  isTitle,
});

/**
 * The doubled backslashes leave real escapes in the source, so a text has to be found by its
 * value, not its spelling. "Order" also stands in a comment and "x" in an import, and neither
 * counts as a text of the page.
 */
const data = `import { x } from "x" // Order
export const siteData = { title: "Tea & Co", sections: {
  header: { title: 'Tea & Co', links: ["Order", "More"] },
  hero: { text: "It\\u2019s \\"hot\\"", links: ["More"] },
} }
`;
const files = new Map([
  ["src/data.ts", data],
  ["src/Menu.tsx", '<i className="hero" id={"hero"}>{data["hero"]}{{ "hero": 1 }}</i>'],
  ["src/Card.tsx", '<Card label="Green" />'],
  ["src/Tabs.tsx", 'const tabs = ["Hot"]; if (tab === "Hot" || tab === "Cold") open()'],
  ["src/Foot.astro", "<p>&copy; 2026 &ldquo;Caf&#xE9;&rdquo;</p>"],
  ["src/about.md", "---\ntitle: 'About us'\n---\n"],
  ["src/Hero.tsx", "<p>\n  Slow\n  fire &amp; leaves\n</p><b>{count} cups</b>"],
]);

// Each row gives a change, the file it must land in and a piece of that file afterwards. Position
// 1 of 2 for "More" leaves the first one alone and turns the second into "Less". The new text is
// escaped for its surroundings: with a backslash in a string, as a character reference in markup,
// as a doubled quote in front matter.
test.each([
  ["a string", change("Order", 'Buy "now" \\'), "src/data.ts", '["Buy \\"now\\" \\\\", "More"]'],
  ["an escaped string", change('It’s "hot"', "It's warm"), "src/data.ts", `text: "It's warm"`],
  [
    "the second of two alike",
    change("More", "Less", 1, 2),
    "src/data.ts",
    `["Order", "More"] },\n  hero: { text: "It\\u2019s \\"hot\\"", links: ["Less"] }`,
  ],
  [
    "the site's name everywhere",
    change("Tea & Co", "It's tea", 0, 1, true),
    "src/data.ts",
    `title: "It's tea", sections: {\n  header: { title: 'It\\'s tea'`,
  ],
  [
    "text between tags",
    change("Slow fire & leaves", "{Fast} <fire>"),
    "src/Hero.tsx",
    "<p>\n  &#123;Fast&#125; &#60;fire&#62;\n</p>",
  ],
  ["an attribute", change("Green", 'Buy "now" \\'), "src/Card.tsx", '<Card label="Buy &#34;now&#34; &#92;" />'],
  ["named signs", change("© 2026 “Café”", "2027"), "src/Foot.astro", "<p>2027</p>"],
  ["front matter", change("About us", "It's\tus"), "src/about.md", "title: 'It''s us'"],
  ["text beside a value", change("cups", "pots"), "src/Hero.tsx", "{count} pots</b>"],
])("finds %s in the source", (_name, wanted, file, text) => {
  expect(changeSources(files, [wanted]).changed?.get(file)).toContain(text);
});

// "Gone" stands nowhere, and "More" stands twice while the page shows it three times. The others
// stand where code relies on them: as an import path, a class, an id, a key, or a value that "tab"
// is compared with.
test.each([
  change("Gone", "x"),
  change("More", "x", 0, 3),
  change("x", "y"),
  change("hero", "y"),
  change("Hot", "y"),
  change("Cold", "y"),
])("leaves out what has no certain place: $from", (wanted) => {
  // "Order" alone could be placed, but one change without a place holds back the other too.
  expect(changeSources(files, [change("Order", "Buy"), wanted])).toEqual({ unplaced: wanted });
});

test("leaves out two different texts for one place", () => {
  // The data has a single "Order" for both occurrences on the page, so it can't become "Buy" and
  // "Get" at once; the later change is the one named.
  const wanted = [change("Order", "Buy", 0, 2), change("Order", "Get", 1, 2)];
  expect(changeSources(files, wanted)).toEqual({ unplaced: wanted[1] });
});

test("a text of one place that the page shows several times is named, unless all of them were edited", () => {
  const alikeIn = (...changes: ReturnType<typeof change>[]) => changeSources(files, changes).alike?.from;
  // In turn: one place shown twice with one edit; a site name with two places shown three times;
  // one place with both its occurrences edited alike; two places for two occurrences, so that each
  // has its own.
  expect([
    alikeIn(change("Order", "Buy", 0, 2)),
    alikeIn(change("Tea & Co", "Cha", 0, 3, true)),
    alikeIn(change("Order", "Buy", 0, 2), change("Order", "Buy", 1, 2)),
    alikeIn(change("More", "Less", 1, 2)),
  ]).toEqual(["Order", "Tea & Co", undefined, undefined]);
});

test("a change shows in the page's texts, whatever signs the build has set", () => {
  const shows = (to: string) => showsChanges('<b title="Order">It&rsquo;s<!-- --> hot</b>', [change("x", to)]);
  expect([shows("It's hot"), shows("Order")]).toEqual([true, false]);
});

/**
 * The build empties its folder, writes the page from the data, and refuses the word "broken". On "meanwhile" somebody
 * edits the data.
 */
const build = `const fs = require("fs"); const text = fs.readFileSync("src/data.js", "utf8")
if (text.includes("idle")) process.exit(0)
fs.rmSync("dist", { recursive: true, force: true })
if (text.includes("broken")) { console.error("no such leaf" + "\\n    at build (/tea/build.cjs)".repeat(40)); process.exit(1) }
if (text.includes("meanwhile")) { fs.writeFileSync("src/data.js", "Leaves of the user"); process.exit(1) }
if (text.includes("slow")) { fs.writeFileSync("started", ""); setInterval(() => {}, 1000) }
else { fs.mkdirSync("dist", { recursive: true }); fs.writeFileSync("dist/index.html", text) }`;

// The third value is canRebuild, false where a row leaves it out, as for an edited copy in "dist".
// A page in "public" counts as built with hexo but not with vite. The dated page has seven folders
// from "app" down to "tea", within the ten that are searched.
test.each([
  ["app/dist/index-edited.html", "npm run build"],
  ["app/dist/2026/12/28/news/tea/index.html", "npm run build", true],
  ["app/.next/server/app/about.html", "npm run build"],
  ["app/public/about.html", null],
  ["blog/public/index.html", "yarn run build"],
  ["hugo/public/posts/tea/index.html", "hugo"],
  ["hugo/static/about.html", null],
  ["jekyll/_site/index.html", "jekyll build"],
])("%s is removed by %s", (page, buildCommand, canRebuild = false) => {
  const workspace = folderWith({
    "app/package.json": '{"scripts":{"build":"vite build"}}',
    "blog/package.json": '{"scripts":{"build":"hexo generate"}}',
    "blog/yarn.lock": "",
    "hugo/hugo.toml": "",
    "jekyll/_config.yml": "",
  });
  const project = buildCommand ? { path: join(workspace, page.split("/")[0]!), buildCommand, canRebuild } : null;
  expect(projectOfPage(join(workspace, page))).toEqual(project);
});

test("an edited page is built again from its changed source, which a failed or stopped build leaves as it was", async () => {
  const workspace = folderWith({
    "tea/package.json": '{"scripts":{"build":"node build.cjs"}}',
    "tea/node_modules/x": "",
    "tea/build.cjs": build,
    "tea/src/data.js": '<h1 title="/a.png">"Leaves"</h1>',
    "tea/notes.md": "Leaves",
    "tea/about.html": "<p>Garden</p>",
    "tea/src/Hill.vue": 'import hill from "~/hill.png"',
    "tea/src/hill.png": "",
    "tea/.made/data.js": '"Leaves"',
    "tea/src/data.test.js": '"Leaves"',
    "tea/dist/index.html": "<h1>Leaves</h1>",
    "tea/dist/about/index-edited.html": "Edited by hand",
    "plain/index.html": "<h1>Leaves</h1>",
  });
  const host = createTestHost();
  const pagePath = (site: string) => join(workspace, site, "index.html");
  const sourceHtmlPath = pagePath("tea/dist");
  expect((await host.readHtmlStudioPreview({ sourceHtmlPath: pagePath("plain") })).project).toBeNull();
  expect((await host.readHtmlStudioPreview({ sourceHtmlPath })).project).toEqual({
    path: join(workspace, "tea"),
    buildCommand: "npm run build",
    canRebuild: true,
  });
  const source = () => readFileSync(join(workspace, "tea/src/data.js"), "utf8");
  // The word that replaces "Leaves" also steers the build script, which searches the data for it.
  const save = (to: string) =>
    host.changeHtmlStudioProject({ sourceHtmlPath, texts: [change("Leaves", to)], pictures: [] });

  // The script prints 40 stack lines of 30 characters after its reason. The last 600 characters
  // would hold nothing else, so those lines have to be dropped before the output is cut.
  expect(await save("broken")).toMatchObject({
    status: "build-failed",
    output: expect.stringContaining("no such leaf"),
  });
  expect(await save("idle")).toEqual({ status: "page-unchanged" });
  expect(source()).toContain('"Leaves"');

  // The expectation is attached before the stop, so that the rejection finds a handler when it
  // comes.
  const stopped = expect(save("slow")).rejects.toThrow("Stopped by the user.");
  await vi.waitUntil(() => existsSync(join(workspace, "tea/started")), { timeout: 60_000 });
  host.stopPublishing("page");
  // At once: the application may be quitting.
  expect(source()).toContain('"Leaves"');
  await stopped;
  // The slow build removes "dist" before it waits, so this shows that the earlier page is back in
  // place.
  expect(readFileSync(sourceHtmlPath, "utf8")).toBe("<h1>Leaves</h1>");

  const embedded = `data:image/png;base64,${"B".repeat(500)}`;
  writeFileSync(join(workspace, "tea/src/logo.js"), `"${embedded}"`);
  // Three ways to find a picture: by its address in a text, by its embedded data, and by a built
  // name with a part that the source file "hill.png" lacks. The four base64 characters "AAAA"
  // decode to the three bytes expected below.
  const pictures = ["/a.png", embedded, "/assets/hill-Dk3x9_aB.png"].map((address) =>
    change(address, "data:image/png;base64,AAAA"),
  );
  const texts = [change("Leaves", "Buds")];
  expect(await host.changeHtmlStudioProject({ sourceHtmlPath, texts, pictures })).toEqual({
    status: "built",
    changedFiles: expect.arrayContaining(["src/data.js", "src/logo.js", "src/Hill.vue"]),
  });
  expect(readFileSync(join(workspace, "tea/src/Hill.vue"), "utf8")).toBe('import hill from "~/hill-edited.png"');
  expect(existsSync(join(workspace, "tea/src/hill-edited.png"))).toBe(true);
  expect(readFileSync(join(workspace, "tea/src/logo.js"), "utf8")).toBe('"/images/picture-edited.png"');
  expect(readFileSync(sourceHtmlPath, "utf8")).toBe('<h1 title="/a-edited.png">"Buds"</h1>');
  expect(readFileSync(join(workspace, "tea/public/a-edited.png"))).toHaveLength(3);
  // The build empties "dist", yet a copy edited by hand in it must survive.
  expect(readFileSync(join(workspace, "tea/dist/about/index-edited.html"), "utf8")).toBe("Edited by hand");

  writeFileSync(join(workspace, "tea/src/data.js"), '"Leaves"');
  // The page is said to show "Leaves" twice, but the data has it once and only the first
  // occurrence is edited, so nothing is written until the caller agrees to change both.
  const twice = { sourceHtmlPath, texts: [change("Leaves", "Stems", 0, 2)], pictures: [] };
  expect(await host.changeHtmlStudioProject(twice)).toEqual({ status: "shown-again", text: "Leaves", count: 2 });
  expect(source()).toBe('"Leaves"');
  expect(await host.changeHtmlStudioProject({ ...twice, changesAlike: true })).toMatchObject({ status: "built" });

  writeFileSync(join(workspace, "tea/src/data.js"), '"Leaves"');
  // The script overwrites the data itself during the build. The file then no longer equals what
  // the change had written, so restoring must leave it alone.
  expect(await save("meanwhile")).toMatchObject({ status: "build-failed" });
  expect(source()).toBe("Leaves of the user");

  // Found in a template, which this build has no use for.
  const garden = [change("Garden", "Hill")];
  // The build does write a different page here, from "Leaves of the user", but that page doesn't
  // show "Hill", which is reported as unchanged too.
  expect(await host.changeHtmlStudioProject({ sourceHtmlPath, texts: garden, pictures: [] })).toEqual({
    status: "page-unchanged",
  });
});

// Each row names the file that has to change and the copies beside it with the same two texts. A
// folder "copy" is an ordinary one, while "app copy" counts as put aside. So does "src-ui", which
// is found only in the last search, after the stricter ones have failed. The page in "index.html"
// needs a search that takes in templates.
test.each([
  [
    "src/data.js",
    [
      ...["build/assets/i.js", "www/i.js", "dist-old/i.js", "storybook-static/i.js", "ios/App/public/i.js"],
      ...["备份/i.js", "src (copy)/i.js", "archive/src/i.js", "v1/data.js", "about.html"],
    ],
  ],
  ["copy/data.js", ["app copy/i.js"]],
  ["src-ui/data.js", []],
  ["site/src/data.js", ["site/备份/i.js", "site/v1/data.js"]],
  ["www/data.js", ["backup/data.js", "old/i.js", "platforms/android/www/data.js"]],
  ["index.html", ["android/app/capacitor.config.json", "www/i.js", "backup/data.json"]],
])(
  "a text and the site's name are changed in %s alone, whatever builds and copies beside it hold",
  async (source, older) => {
    // The build copies only the expected source into the page, so a change made in another file
    // alone would not show.
    const project = folderWith({
      "package.json": '{"scripts":{"build":"node build.cjs"}}',
      "node_modules/x": "",
      "build.cjs": `const fs = require("fs"); fs.copyFileSync("${source}", "dist/index.html")`,
      "dist/index.html": '"Leaves" "Garden"',
      ...Object.fromEntries([source, ...older].map((name) => [name, '"Leaves" "Garden"'])),
    });
    const host = createTestHost();
    const sourceHtmlPath = join(project, "dist/index.html");
    await host.readHtmlStudioPreview({ sourceHtmlPath });
    // A site's name is replaced wherever it stands in the files that are read, so the exact list
    // below shows that the copies weren't among them.
    const texts = [change("Leaves", "Buds"), change("Garden", "Hill", 0, 1, true)];
    expect(await host.changeHtmlStudioProject({ sourceHtmlPath, texts, pictures: [] })).toEqual({
      status: "built",
      changedFiles: [source],
    });
  },
);

test.each([0o755, 0o600])(
  "a source file keeps its permissions, whether its build fails or not: %o",
  {
    tags: "posix",
  },
  async (mode) => {
    const project = folderWith({
      "package.json": '{"scripts":{"build":"node build.cjs"}}',
      "node_modules/x": "",
      "build.cjs": build,
      "src/data.js": '"Leaves"',
      "dist/index.html": "<h1>Leaves</h1>",
    });
    const source = join(project, "src/data.js");
    chmodSync(source, mode);
    const host = createTestHost();
    const sourceHtmlPath = join(project, "dist/index.html");
    await host.readHtmlStudioPreview({ sourceHtmlPath });
    // The order matters: the second edit looks for "Leaves" again, which is there only because the
    // failed build's change was taken back.
    for (const [to, status] of [
      ["broken", "build-failed"],
      ["Buds", "built"],
    ] as const) {
      const edit = { sourceHtmlPath, texts: [change("Leaves", to)], pictures: [] };
      expect(await host.changeHtmlStudioProject(edit)).toMatchObject({ status });
      expect(statSync(source).mode & 0o777).toBe(mode);
    }
  },
);

test("a project with more text than is read is left as it is", async () => {
  // Nine files of 2,000,000 bytes make 18,000,000, more than the 16,777,216 that are read
  // together, while each stays under the limit of 2,097,152 for one file. Eight of them would
  // still fit.
  const records = Object.fromEntries(
    Array.from({ length: 9 }, (_, number) => [`data/${number}.json`, "1".repeat(2e6)]),
  );
  const project = folderWith({
    "package.json": '{"scripts":{"build":"node build.cjs"}}',
    "src/data.js": '"Leaves"',
    "dist/index.html": "<h1>Leaves</h1>",
    ...records,
  });
  const host = createTestHost();
  const sourceHtmlPath = join(project, "dist/index.html");
  await host.readHtmlStudioPreview({ sourceHtmlPath });
  const edit = { sourceHtmlPath, texts: [change("Leaves", "Buds")], pictures: [] };
  expect(await host.changeHtmlStudioProject(edit)).toEqual({ status: "unplaced", text: "Leaves" });
});

test("a source file that can't be restored after a stop keeps no other from it, ends nothing, and is restored before the next change", async () => {
  // The build puts a folder in place of "src/a.js", so reading that path in order to restore it
  // fails with EISDIR, at the stop and again after the build.
  const project = folderWith({
    "package.json": '{"scripts":{"build":"node build.cjs"}}',
    "node_modules/x": "",
    "build.cjs":
      'const fs = require("fs"); fs.rmSync("src/a.js"); fs.mkdirSync("src/a.js"); fs.writeFileSync("started", ""); setInterval(() => {}, 1000)',
    "src/a.js": '"Leaves"',
    "src/b.js": '"Buds"',
    "dist/index.html": "<h1>Leaves</h1>",
  });
  const host = createTestHost();
  const sourceHtmlPath = join(project, "dist/index.html");
  await host.readHtmlStudioPreview({ sourceHtmlPath });
  const saving = host.changeHtmlStudioProject({
    sourceHtmlPath,
    texts: [change("Leaves", "Roots"), change("Buds", "Twigs")],
    pictures: [],
  });
  const stopped = expect(saving).rejects.toThrow("EISDIR");
  await vi.waitUntil(() => existsSync(join(project, "started")), { timeout: 60_000 });
  host.stopPublishing("page");
  expect(readFileSync(join(project, "src/b.js"), "utf8")).toBe('"Buds"');
  await stopped;

  // As a full disk leaves it.
  rmSync(join(project, "src/a.js"), { recursive: true });
  // Exactly the text that the first change wrote; anything else would count as somebody's own edit
  // and stay.
  writeFileSync(join(project, "src/a.js"), '"Roots"');
  // Has no place and so starts no build: what changes on the disk comes from the retry at the
  // start of the call.
  const next = { sourceHtmlPath, texts: [change("Gone", "x")], pictures: [] };
  expect(await host.changeHtmlStudioProject(next)).toEqual({ status: "unplaced", text: "Gone" });
  expect(readFileSync(join(project, "src/a.js"), "utf8")).toBe('"Leaves"');
  // The note of the first run is kept until its source is restored, and goes with the retry.
  expect(readdirSync(join(host.storageRoot, "publishing-runs"))).toEqual([]);
});

test("a page that is only a project's source is built before it is shown, and a failed build says why", async () => {
  // The first two pages load a module from the project's own "src", which needs a build. The
  // report has only an inline module and one from another host, so no project has to build it.
  const folder = folderWith({
    "package.json": '{"devDependencies":{"vite":"*"},"scripts":{"build":"node build.cjs"}}',
    "build.cjs": "console.error('no such import'); process.exit(1)",
    "node_modules/.keep": "",
    "index.html": '<script type="module" src="/src/main.jsx"></script>',
    "admin.html": '<script type="module" src="/src/admin.jsx"></script>',
    "report.html":
      '<script type="module">draw()</script><script type="module" src="https://cdn.example/c.js"></script>',
  });
  const host = createTestHost();
  const page = join(folder, "index.html");
  const build = () => host.buildHtmlStudioPage({ sourceHtmlPath: page });
  const builders = ["admin.html", "report.html"].map((name) => host.unbuiltProjectOf(join(folder, name))?.path);
  expect(builders).toEqual([folder, undefined]);
  expect([host.shownPageOf(page), host.unbuiltProjectOf(page)?.path]).toEqual([page, folder]);
  await expect(build()).rejects.toThrow("no such import");
  writeFileSync(
    join(folder, "build.cjs"),
    "const fs = require('fs'); fs.mkdirSync('dist'); fs.writeFileSync('dist/index.html', '<h1>Tea')",
  );
  const built = join(folder, "dist/index.html");
  // The elements are evaluated in order, so the build has ended before the shown page is asked
  // for.
  expect([await build(), host.shownPageOf(page), host.unbuiltProjectOf(built)]).toEqual([built, built, null]);
});
