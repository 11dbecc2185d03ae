/*
 * Checks the parts of the mentions that need no page: finding the word at the caret, writing a
 * file reference, and ordering commands and paths. Each function gets plain values and its result
 * is compared whole or by the fields that show the order.
 */
import { expect, test } from "vitest";
import { fileReference, findMentionContext } from "./mention-context.ts";
import { pathEntries, slashEntries } from "./mention-entries.ts";

// The sign counts only at the start or after white space, which a mail address lacks; a newline
// will do, hence start 5. An open quote takes in blanks and a second "@", while a closed one ends
// the word.
test.each([
  ["write to me@example.com", null],
  ["@", { trigger: "@", query: "", start: 0 }],
  ["line\n/sta", { trigger: "/", query: "sta", start: 5 }],
  ["//x", { trigger: "/", query: "/x", start: 0 }],
  ['see @"my notes @home', { trigger: "@", query: "my notes @home", start: 4 }],
  ['see @"my notes" and', null],
])("the mention at the end of %j", (text, context) => {
  // The caret stands at the end of the text, so end is its length and is left out of the table. A
  // null context stays null.
  expect(findMentionContext(text, text.length)).toEqual(context && { ...context, end: text.length });
});

test("a command that is typed whole comes before those that only mention the word", () => {
  const command = (name: string, detail = "") => ({ key: name, title: name, detail, command: `/${name}` });
  // Given in the wrong order on purpose. The distances from "workbench" are 2, 1 and 0: "verify"
  // matches only by its detail.
  const commands = [command("verify", "Checks the workbench"), command("workbenches"), command("workbench")];
  const paths = slashEntries({ commands, skills: [] }, "workbench").map(({ path }) => path);
  expect(paths).toEqual(["/workbench", "/workbenches", "/verify"]);
});

test("a path with a double quote is referenced in single ones", () => {
  expect(fileReference('/a "b".txt')).toBe(`@'/a "b".txt' `);
});

test.each([
  ["/home/me/project/", "/home/me/project/src/a.ts"],
  ["C:\\project", "C:\\project\\src\\a.ts"],
])("in %s a sample that the host found too is listed once, after recent paths and folders", (projectPath, path) => {
  const entries = pathEntries(
    {
      recentPaths: ["/elsewhere/z.md"],
      hostResults: [{ key: path, path, label: "a.ts", detail: "from the host", kind: "file" }],
      samples: [
        { path: "src/a.ts", kind: "file" },
        { path: "src", kind: "directory" },
      ],
      projectPath,
    },
    "",
  );
  // Without a query the recent file ranks 1, the folder 2 and the other file 3.
  expect(entries.map(({ label }) => label)).toEqual(["z.md", "src", "a.ts"]);
  // Host results enter the map first, and the sample with the same absolute path doesn't replace
  // them. This fails if the sample is joined with the wrong separator.
  expect(entries.at(-1)?.detail).toBe("from the host");
});

test("what is typed finds the best match first, and no recent path by the folders above it", () => {
  const entry = (label: string) =>
    ({ key: label, path: `/home/andre/app/${label}`, label, detail: "", kind: "file" }) as const;
  const hostResults = ["README.md", "core.ts"].map(entry);
  const sources = {
    recentPaths: ["/home/andre/other/main.ts", "/home/andre/other/README.md"],
    hostResults,
    samples: [],
    projectPath: "/home/andre/app",
  };
  // All four paths contain "re", if only through "andre". The three whose label has it come first
  // in their former order, and main.ts goes last.
  expect(pathEntries(sources, "re").map(({ label }) => label)).toEqual([
    "README.md",
    "core.ts",
    "README.md",
    "main.ts",
  ]);
  expect(pathEntries(sources, "readme")[0]?.path).toBe("/home/andre/app/README.md");
  // The word "recent" stands only in the detail of recent entries, which the path filter doesn't
  // read.
  expect(pathEntries(sources, "recent")).toEqual([]);
});
