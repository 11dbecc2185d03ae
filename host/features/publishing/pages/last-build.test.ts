/*
 * Checks what a site's folder holds after a build has failed, succeeded or been killed. Most tests
 * hand `keepingLastBuild` a function in place of the build command, which changes the folder and
 * returns a result; the folder is read once the restore at the end has run. A kill never reaches
 * that restore, so its tests call `restoreLastBuild` themselves, with files and times set as a
 * kill would leave them. Giving `isWanted` turns on the undoing of changed pages, and tests
 * without it cover what is put back regardless.
 */
import { execFileSync } from "node:child_process";
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { keepingLastBuild, restoreLastBuild } from "./last-build.ts";

/**
 * A code other than 0 marks the build as failed, without `isWanted` being asked.
 */
const failed = { code: 1, stdout: "", stderr: "", command: "build" };
/**
 * Texts with "last" belong to what a build makes and must come back even if overwritten. The
 * others stand for what people or a running site write, where a later change has to survive.
 */
const files = {
  "node_modules/x/package.json": "{}",
  "dist/index.html": "last page",
  "dist/app.js": "last script",
  "dist/about/index.html": "last page",
  "dist/index.txt": "last data",
  "dist/page-data.json": "last data",
  "dist/_payload.json": "last data",
  "dist/orders.json": "order 1",
  "dist/store.db": "row 1",
  "dist/index-edited.html": "edited",
  "dist/.html-studio/index.html": "earlier",
};

/** Runs a build that fails once it has done this in its folder, and returns how to read what is there afterwards. */
async function failAfter(build: (path: (name: string) => string) => void) {
  const project = folderWith(files);
  const path = (name: string) => join(project, "dist", name);
  const work = async () => {
    build(path);
    return failed;
  };
  // Lies outside the project, so nothing that a build does there reaches the kept files.
  const keepIn = folderWith({});
  await keepingLastBuild(project, join(project, "dist"), work, { keepIn, isWanted: () => true });
  // A restore that succeeds removes its copy, so a leftover here would mean that it failed.
  expect(readdirSync(keepIn)).toEqual([]);
  return (name: string) => (existsSync(path(name)) ? readFileSync(path(name), "utf8") : null);
}

test("a failed build leaves the last pages with their data and scripts, whether it wrote into them, replaced or removed them", async () => {
  const read = await failAfter((path) => {
    writeFileSync(path("index.html"), "next page");
    for (const name of ["index.txt", "page-data.json", "_payload.json"]) writeFileSync(path(name), "next data");
    // A page's time must not matter here: without a kill, changed pages are found by comparing
    // their bytes, so even a page dated 1970 is put back.
    utimesSync(path("index.html"), 0, 0);
    rmSync(path("app.js"));
    // After the removal this is a new file, whereas index.html above was written in place. A kept
    // copy that shared its content with the page would survive the first and be spoiled by the
    // second.
    writeFileSync(path("app.js"), "next script");
    rmSync(path("about"), { recursive: true });
    rmSync(path("store.db"));
  });
  expect(["index.txt", "page-data.json", "_payload.json"].map(read)).toEqual(Array(3).fill("last data"));
  expect(["index.html", "app.js", "about/index.html", "store.db"].map(read)).toEqual([
    "last page",
    "last script",
    "last page",
    "row 1",
  ]);
});

// The existing files among these don't count as built, so they are never compared with their kept
// copy. The new page was not there before the build, so the restore doesn't know its name.
test.each([
  ["an upload", "photo.jpg"],
  ["a row in a database", "store.db"],
  ["an order", "orders.json"],
  ["a new page", "press.html"],
  ["an edited copy", "index-edited.html"],
  ["an earlier copy of a page", ".html-studio/index.html"],
])("%s that somebody has written during a failed build stays", async (_what, name) => {
  const read = await failAfter((path) => appendFileSync(path(name), ", new"));
  expect(read(name)).toMatch(/, new$/);
});

test("links and empty folders come back after a failed build, also where the site's folder is a link itself", {
  tags: "posix",
}, async () => {
  const project = folderWith({ "www/index.html": "last page", "uploads/photo.jpg": "photo" });
  const path = (name: string) => join(project, name);
  // Covers a link for the site's folder, which is recorded as ".", and links to a file, to a
  // folder and to nothing. The last one needs `lstat`, since `existsSync` says false for a link
  // that leads nowhere.
  const links = { dist: "www", "www/404.html": "index.html", "www/uploads": "../uploads", "www/gone": "nowhere" };
  for (const [name, target] of Object.entries(links)) symlinkSync(target, path(name));
  mkdirSync(path("www/empty"));
  // Each run starts from what the one before has put back, so a wrong restore also shows in the
  // next.
  async function failAfter(work: () => void): Promise<void> {
    const build = async () => {
      work();
      return failed;
    };
    await keepingLastBuild(project, path("dist"), build, { keepIn: folderWith({}), isWanted: () => true });
    // Compares the targets as they are written: a relative one must not come back as an absolute
    // path.
    expect(Object.fromEntries(Object.keys(links).map((name) => [name, readlinkSync(path(name))]))).toEqual(links);
    expect(readdirSync(path("dist")).toSorted()).toEqual(["404.html", "empty", "gone", "index.html", "uploads"]);
    expect(readFileSync(path("dist/404.html"), "utf8")).toBe("last page");
    // The photo lies behind a link, which is neither followed when keeping nor written through
    // when putting back.
    expect(readdirSync(path("uploads"))).toEqual(["photo.jpg"]);
  }
  // An empty folder now stands where the link "uploads" was. It is removed for the link, while a
  // folder with something in it would stay.
  await failAfter(() => {
    for (const name of readdirSync(path("dist"))) rmSync(path(`dist/${name}`), { recursive: true });
    mkdirSync(path("dist/uploads"));
  });
  // The site's link has become a real folder. The last page is first put back into it, then what
  // "www" lacks moves there, and the link returns.
  await failAfter(() => {
    rmSync(path("dist"));
    mkdirSync(path("dist"));
    writeFileSync(path("dist/index.html"), "next page");
  });
  // With the target gone too, the files come back into a real "dist" first and move from there to
  // a new "www".
  await failAfter(() => {
    for (const name of ["dist", "www"]) rmSync(path(name), { recursive: true });
  });
});

test.each(["dist", "dist/uploads"])(
  "a failed build that has put a link in place of %s changes nothing where it leads",
  { tags: "posix" },
  async (replaced) => {
    // Both folders hold an index.html, as the other site does, so a restore that wrote through the
    // new link would overwrite that page in either case.
    const site = { "index.html": "last page", "uploads/index.html": "last page", "uploads/photo.jpg": "photo" };
    const project = folderWith({});
    const folder = join(project, "dist");
    folderWith(site, folder);
    const other = folderWith({ "index.html": "another site" });
    const build = async () => {
      rmSync(join(project, replaced), { recursive: true });
      symlinkSync(other, join(project, replaced));
      return failed;
    };
    await keepingLastBuild(project, folder, build, { keepIn: folderWith({}), isWanted: () => true });
    expect(readdirSync(other)).toEqual(["index.html"]);
    expect(readFileSync(join(other, "index.html"), "utf8")).toBe("another site");
    expect(Object.keys(site).map((name) => readFileSync(join(folder, name), "utf8"))).toEqual(Object.values(site));
  },
);

// macOS takes no such names.
test.runIf(process.platform === "linux").each(["photo-\xe9.jpg", "caf\xe9/photo.jpg"])(
  "nothing is built where a file can't be kept: %j",
  async (name) => {
    const project = folderWith(files);
    // In latin1 the "\xe9" becomes a single byte, which is not valid UTF-8 here. Read back as
    // text, the name holds a replacement character and no longer leads to the file.
    const path = Buffer.from(join(project, "dist", name), "latin1");
    mkdirSync(path.subarray(0, path.lastIndexOf("/")), { recursive: true });
    writeFileSync(path, "photo");
    const build = vi.fn(async () => failed);
    const keepIn = folderWith({});
    await expect(keepingLastBuild(project, join(project, "dist"), build, { keepIn })).rejects.toThrow(
      "Nothing was built",
    );
    // The refusal has to come first, since a build could remove the file and nothing could bring
    // it back.
    expect(build).not.toHaveBeenCalled();
    expect(readdirSync(keepIn)).toEqual([]);
  },
);

test("a project that is moved while its build fails isn't made anew where it was, and the next start can put it in order", async () => {
  const root = folderWith({ "tea/dist/index.html": "last page" });
  const project = join(root, "tea");
  const keepIn = folderWith({});
  // The failed restore is reported as a warning and doesn't reject, so the build's result still
  // reaches the caller.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const build = async () => {
    renameSync(project, join(root, "moved"));
    return failed;
  };
  await keepingLastBuild(project, join(project, "dist"), build, { keepIn, isWanted: () => true });
  // Putting files back makes missing folders, which would bring "tea" back. The restore is
  // therefore not begun, and the one kept folder waits for the next start.
  expect([readdirSync(root), readdirSync(keepIn).length]).toEqual([["moved"], 1]);
});

test("during a build the time of what is kept goes on, since a kill leaves nothing else that tells when it was", async () => {
  const project = folderWith(files);
  const keepIn = folderWith({});
  const build = async () => {
    // The name ends in random characters, but it is the only entry while the build runs.
    const kept = join(keepIn, readdirSync(keepIn)[0]!);
    utimesSync(kept, 0, 0);
    // The beat comes every second. This limit is below the test's 30 seconds, so a missing beat
    // fails here and not as a timeout of the whole test.
    await vi.waitUntil(() => statSync(kept).mtimeMs > 0, { timeout: 20_000 });
    return failed;
  };
  await expect(keepingLastBuild(project, join(project, "dist"), build, { keepIn })).resolves.toBe(failed);
}, 30_000);

test("a link that somebody has put in a folder's place since a kill stays, and nothing is written through it", {
  tags: "posix",
}, async () => {
  const root = folderWith({ "kept/photo.jpg": "photo", "other/index.html": "" });
  const [folder, kept] = [join(root, "dist"), join(root, "kept")];
  // With 5,000 ms added, the build counts as over five seconds after the start of 1970. The link
  // made next is far newer, so it can't be the build's and must stay.
  utimesSync(kept, 0, 0);
  symlinkSync("other", folder);
  await expect(restoreLastBuild({ folder, kept, isReplaced: false, isUndone: true }, 5_000)).rejects.toThrow(folder);
  // The photo is still in the kept folder, so another try loses nothing.
  expect([readlinkSync(folder), readdirSync(folder), readdirSync(kept)]).toEqual([
    "other",
    ["index.html"],
    ["photo.jpg"],
  ]);
});

test("edited copies outlast a build that installs its packages anew", async () => {
  const project = folderWith(files);
  const build = async () => {
    // The packages go as well, as in a clean install, so a copy kept among them would be lost.
    for (const name of ["node_modules", "dist"]) rmSync(join(project, name), { recursive: true });
    // With code 0 the old site counts as replaced, and of what is missing just the edited copies
    // are put back.
    return { ...failed, code: 0 };
  };
  await keepingLastBuild(project, join(project, "dist"), build, { keepIn: folderWith({}) });
  expect(readFileSync(join(project, "dist/index-edited.html"), "utf8")).toBe("edited");
});

test("a repository in the folder of a failed build keeps its commits, and comes back whole if the build removes it", async () => {
  const project = folderWith(files);
  const folder = join(project, "dist");
  const git = (...args: string[]) =>
    execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.c", ...args], { cwd: folder, encoding: "utf8" });
  const commit = (name: string) => git("commit", "--quiet", "--allow-empty", "--message", name);
  git("init", "--quiet");
  commit("first");
  git("branch", "old");
  // Leaves empty folders, without which it is no repository.
  git("pack-refs", "--all");
  // Without `isWanted`, changed files stay as the build left them, but missing ones still come
  // back.
  const whileBuilding = (work: () => void) =>
    keepingLastBuild(
      project,
      folder,
      async () => {
        work();
        return failed;
      },
      { keepIn: folderWith({}) },
    );
  // `.git/HEAD` is still there, so no missing file of the repository is put back: single ones from
  // before the commit would mix two states.
  await whileBuilding(() => {
    commit("second");
    git("branch", "--delete", "--force", "old");
  });
  git("pack-refs", "--all");
  // Now "HEAD" is gone too, so the whole repository is wanted, with its empty folders.
  await whileBuilding(() => rmSync(folder, { recursive: true }));
  expect(git("log", "--format=%s").trim().split("\n")).toEqual(["second", "first"]);
  expect(git("branch", "--list", "old")).toBe("");
});

// The page index.html was changed by the killed build, prices.html was removed by it, and the
// photo is no page. Null means that a file isn't put back.
test.each([
  ["nothing was done", () => {}, { page: "last page", prices: "prices", photo: "photo" }],
  [
    "a file was added",
    (folder: string) => writeFileSync(join(folder, "CNAME"), "tea.example"),
    { page: "last page", prices: "prices", photo: "photo" },
  ],
  [
    "a page was added",
    (folder: string) => writeFileSync(join(folder, "notice.html"), "notice"),
    { page: "last page", prices: "prices", photo: "photo" },
  ],
  [
    "a page was deleted",
    (folder: string) => {
      rmSync(join(folder, "junk.html"));
      // The other files were there long before.
      const later = new Date(Date.now() + 60_000);
      // The files got their change time just now, when the test made them. A folder a minute ahead
      // makes them 59 seconds too old to count as added, so its new time can only come from a
      // deletion.
      utimesSync(folder, later, later);
    },
    { page: "last page", prices: null, photo: "photo" },
  ],
  [
    "the site was built",
    (folder: string) => writeFileSync(join(folder, "index.html"), "built by hand"),
    { page: "built by hand", prices: null, photo: "photo" },
  ],
])("where %s after a kill, the next start puts back only what is still wanted", async (_what, since, expected) => {
  const root = folderWith({
    "kept/index.html": "last page",
    "kept/prices.html": "prices",
    "kept/photo.jpg": "photo",
    "kept/index-edited.html": "edited",
    "dist/index.html": "next page",
    "dist/junk.html": "",
  });
  const [folder, kept] = [join(root, "dist"), join(root, "kept")];
  const hourAgo = new Date(Date.now() - 3_600_000);
  // Set after all files are written, since each new file renews its folder's time. With the 5,000
  // ms below, the build ended an hour ago less five seconds, and whatever `since` does is later.
  for (const path of [kept, join(folder, "index.html"), join(folder, "junk.html"), folder])
    utimesSync(path, hourAgo, hourAgo);
  since(folder);
  // For the site built by hand, 1 of 1 present pages is newer, which is more than half: the site
  // counts as built anew, and its old pages stay away.
  await restoreLastBuild({ folder, kept, isReplaced: false, isUndone: true }, 5_000);
  const read = (name: string) => (existsSync(join(folder, name)) ? readFileSync(join(folder, name), "utf8") : null);
  expect({ page: read("index.html"), prices: read("prices.html"), photo: read("photo.jpg") }).toEqual(expected);
  // Holds in each case, as an edited copy is not something that a build can make again.
  expect(read("index-edited.html")).toBe("edited");
  expect(existsSync(kept)).toBe(false);
});
