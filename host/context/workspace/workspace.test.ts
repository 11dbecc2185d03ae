/*
 * Builds real folders and git repositories on disk and checks what the workspace code reports
 * about them: rule and memory documents, the quick scan with its git overview, and the search for
 * mentions. The helpers at the top write the files, and later calls with the same root change
 * them. A test that searches for mentions by name calls `useProfile` first, since such a search
 * also walks the profile's folders and would otherwise meet the files of whoever runs the tests.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { deriveMentionSearchBase, searchFilesystemMentions } from "./mention-search.ts";
import { collectWorkspaceContext, createEmptyWorkspaceContext } from "./workspace-context.ts";
import { loadWorkspaceInstructionBundle, loadWorkspaceMemoryBundle } from "./workspace-documents.ts";

/**
 * With an existing root it adds or overwrites files, which is how tests change a file after it was
 * committed.
 */
function folderWith(files: Record<string, string>, root = createTestFolder()): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content);
  }
  return root;
}

const numbered = (count: number, name: (index: number) => string, content = "") =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [name(index), content]));

function repositoryWith(files: Record<string, string>) {
  const root = folderWith(files);
  // The name and address are passed with each command, so a commit also works where git has no
  // identity configured.
  const git = (...args: string[]) =>
    execFileSync("git", ["-C", root, "-c", "user.name=t", "-c", "user.email=t@example.com", ...args]);
  // The branch is named here because a test compares it and git's default name can be configured.
  git("init", "--quiet", "--initial-branch=trunk");
  git("add", ".");
  git("commit", "--quiet", "--message=first");
  return { root, git };
}

function useProfile(folder: string): void {
  // `mentionSearchRoots` reads USERPROFILE before HOME, so setting this one is enough on every
  // system.
  vi.stubEnv("USERPROFILE", folder);
  onTestFinished(() => void vi.unstubAllEnvs());
}

test("rule documents come in order of precedence; an empty one is a source but no document", async () => {
  const root = folderWith({
    "CLAUDE.local.md": "local",
    ".claude/rules/b.md": "\uFEFF b \n",
    ".claude/rules/a.md": "",
    ".claude/CLAUDE.md": "inner",
    "CLAUDE.md": "root",
  });
  const { sources, documents } = await loadWorkspaceInstructionBundle(createTestHost(), root);
  // The empty a.md counts among the five sources but is missing from the four documents below.
  // There, "b" has also lost its byte order mark and spaces.
  expect(sources).toHaveLength(5);
  expect(documents.map(({ content }) => content)).toEqual(["root", "inner", "b", "local"]);
});

test("each of the first six custom tools becomes one fact, also a broken one", async () => {
  const root = folderWith({
    ".corvanta/tools/a.json": '\uFEFF{"outputs": ["x", 1, "y"], "command": " make "}',
    ".corvanta/tools/b.json": "{",
    ...numbered(6, (index) => `.corvanta/tools/c${index}.json`, JSON.stringify({ description: "long ".repeat(99) })),
  });
  const { sources, facts } = await loadWorkspaceMemoryBundle(createTestHost(), root);
  // Eight files exist. Sorted by name, a, b and c0 to c3 are taken, so the broken b.json uses up
  // one of the six places.
  expect(sources).toHaveLength(6);
  expect(facts.slice(0, 2)).toEqual([
    "Custom tool: a | no description | trigger=unspecified | permission=prompt | command=make | outputs=x, y",
    "b.json: custom tool memory could not be parsed",
  ]);
  // The description alone has 495 characters. The finished fact has 260, although `shorten` is
  // asked for 259.
  expect(facts[2]).toHaveLength(260);
});

test("the scan counts what it meets, and a path that is no folder has nothing", async () => {
  const root = folderWith(numbered(100, (index) => `${index}.txt`));
  const context = await collectWorkspaceContext(root);
  // Of the 100 files the scan reads 60 entries, its limit for one folder, and keeps 8 of them as
  // samples.
  expect(context).toMatchObject({ fileCount: 60, git: { available: false, branch: "No repo" } });
  expect(context.sampleFiles).toHaveLength(8);
  expect(await collectWorkspaceContext(join(root, "1.txt"))).toEqual(createEmptyWorkspaceContext());
});

test("changed files are listed by their real names", async () => {
  const { root, git } = repositoryWith({ "文档.md": "one\n", "old.txt": "same\n" });
  expect((await collectWorkspaceContext(root)).git).toMatchObject({ available: true, branch: "trunk", dirty: false });

  // Leaves one change unstaged, while `git mv` stages a rename. Git quotes both new names, so they
  // must be decoded, the space included.
  folderWith({ "文档.md": "two\n" }, root);
  git("mv", "old.txt", "新 名.txt");
  const overview = (await collectWorkspaceContext(root)).git;
  expect(overview.changedFiles).toEqual(["文档.md", "old.txt -> 新 名.txt"]);
  // The diff compares the working tree with the index, so the staged rename doesn't appear in it.
  expect(overview.diffSummary[0]).toContain("文档.md");
});

test("looking at a repository starts none of the programs that its settings name", { tags: "posix" }, async () => {
  const { root, git } = repositoryWith({ ".gitattributes": "*.txt filter=evil diff=evil\n", "a.txt": "one\n" });
  // Lies outside the repository, so that it could not show up as a changed file itself.
  const witness = join(createTestFolder(), "ran");
  // Set only after the first commit: adding the files with the filter in place would already have
  // run it and left the witness.
  for (const name of ["core.fsmonitor", "diff.external", "diff.evil.textconv", "filter.evil.clean"]) {
    git("config", name, `touch ${witness}; cat`);
  }
  git("config", "filter.evil.required", "true");
  writeFileSync(join(root, ".git/hooks/post-index-change"), `#!/bin/sh\ntouch ${witness}\n`, { mode: 0o755 });
  // The new content is as long as the old, so its size doesn't give the change away and git has to
  // read the file, which is when a clean filter would run.
  folderWith({ "a.txt": "two\n" }, root);

  const overview = (await collectWorkspaceContext(root)).git;
  // Proves that git did examine the file; a look that failed would leave no witness either.
  expect(overview.changedFiles).toEqual(["a.txt"]);
  expect(overview.diffSummary[0]).toContain("a.txt");
  expect(existsSync(witness)).toBe(false);
});

test("a mention offers folders first, each entry once, and walks no folder of another program", async () => {
  const profile = folderWith({
    "Documents/app/report.md": "",
    "Documents/app/reports/q1.md": "",
    "Documents/app/node_modules/rep.js": "",
    "Desktop/prep.txt": "",
    ".config/browser/Crash Reports/1": "",
  });
  useProfile(profile);
  const found = await searchFilesystemMentions('@"REP"', join(profile, "Documents/app"));
  // "REP" is searched as "rep". Both names in the project begin with it, which ranks them at 200
  // plus depth, with 100 more for a file. Desktop/prep.txt merely contains it and lies outside: (3
  // + 2) * 200 + 100 plus depth. The project is also reached through Documents and the profile,
  // yet nothing appears twice.
  expect(found.map(({ path, kind }) => `${kind} ${relative(profile, path)}`)).toEqual([
    "directory Documents/app/reports",
    "file Documents/app/report.md",
    "file Desktop/prep.txt",
  ]);
});

test("a file is found however deep it lies in the project, by its name or the end of its path", async () => {
  useProfile(createTestFolder());
  const root = folderWith({
    ...numbered(60, (index) => `a/old-button-${index}`),
    "packages/app/src/components/Button.tsx": "",
    "packages/app/src/[id]/page.tsx": "",
    "packages/app/node_modules/kit/button.js": "",
  });
  const first = async (query: string) => (await searchFilesystemMentions(query, root)).map(({ path }) => path)[0];
  const button = join(root, "packages/app/src/components/Button.tsx");
  expect([await first("@button"), await first("@components/but")]).toEqual([button, button]);
  // The brackets must be escaped in the pattern, or "[id]" would stand for a single letter, i or
  // d.
  expect(await first("[id]/pa")).toBe(join(root, "packages/app/src/[id]/page.tsx"));
  const browsed = await searchFilesystemMentions("packages/app/src/", root);
  // With no name typed nothing is ranked. The order is that of the walk: first the folder's own
  // entries, then what each of them holds.
  expect(browsed.map(({ label }) => label)).toEqual(["[id]", "components", "page.tsx", "Button.tsx"]);
});

test("of more matches than are listed, the best is found and only files that exist are offered", async () => {
  useProfile(createTestFolder());
  // These paths come to more than 330,000 characters, so their list is cut at 100,000, probably
  // within a name. They also lie too deep for the walk. The separate list of names that begin with
  // "plan" still brings plan.md.
  const planned = numbered(1500, (index) => `a/b/c/d/e/${"a-plan-".repeat(30)}${index}`);
  const root = folderWith({ ...planned, "a/b/c/d/e/plan.md": "" });
  const found = await searchFilesystemMentions("plan", root);
  expect(found[0]?.label).toBe("plan.md");
  expect(found.filter(({ path }) => !existsSync(path))).toEqual([]);
});

test("the best matches of a large folder survive the cut, and an abandoned search stops", async () => {
  useProfile(createTestFolder());
  const root = folderWith({ ...numbered(1500, (index) => `a-plan-${index}`), plan: "", "plan-b": "" });
  const found = await searchFilesystemMentions("plan", root);
  expect(found).toHaveLength(24);
  // The exact name comes first, then the one that begins with it. The other 1500 only contain it
  // and follow by path.
  expect(found.slice(0, 3).map(({ label }) => label)).toEqual(["plan", "plan-b", "a-plan-0"]);
  expect(await searchFilesystemMentions("plan", root, AbortSignal.abort())).toEqual([]);
});

// None of these folders has to exist. "D:\data\Rep" is looked up on disk and, being no folder, is
// split into its parent and "rep". The bare drive keeps its backslash, while other folders lose
// theirs.
test.each([
  ["", "/app", ""],
  ["src\\Ma", "/app/src", "ma"],
  ["src/Ma", "/app/src", "ma"],
  ["src/lib/", "/app/src/lib", ""],
  ["/etc/ho", "/etc", "ho"],
  ["D:\\data/2026\\", "D:\\data\\2026", ""],
  ["D:\\data\\Rep", "D:\\data", "rep"],
  ["D:\\", "D:\\", ""],
])("the query %j searches %s for %j", async (query, baseDir, needle) => {
  expect(await deriveMentionSearchBase(query, "/app")).toEqual({ baseDir, needle });
});
