/*
 * Pins down when two spellings of a folder count as the same and how paths are named for display.
 * Both separators are covered, along with the root and the empty path, where trimming could go too
 * far.
 */
import { describe, expect, it } from "vitest";
import { displayNameForPath, distinctNames, isDefaultWorkspacePath, sameWorkspacePath } from "./paths.ts";

describe("workspace paths", () => {
  it.each([
    ["/home/ada/Site", "/home/ada/Site/", true],
    ["/home/ada/Site", "/home/ada/site", false],
    ["C:\\Projects\\Site", " c:/projects/site\\ ", true],
    ["/a//b", "/a/b", true],
    ["/", "/", true],
    ["/a/b", "/a/bc", false],
    ["/", "", false],
  ])("compares %j with %j", (left, right, same) => {
    expect(sameWorkspacePath(left, right)).toBe(same);
  });

  it.each([
    ["/Users/ada/我的项目/", "我的项目"],
    ["C:\\Projects\\Site", "Site"],
    ["/", "/"],
    ["", ""],
  ])("names %j", (path, name) => {
    expect(displayNameForPath(path)).toBe(name);
  });

  // Two empty paths have equal keys, so a plain comparison would call them the same; the missing
  // default has to be ruled out first.
  it("knows no default workspace before the account has one", () => {
    expect(isDefaultWorkspacePath("", "")).toBe(false);
    expect(isDefaultWorkspacePath("/home/default/", "/home/default")).toBe(true);
  });
});

// Namesakes start with one parent folder, while a name that occurs once stands alone.
it("tells files of one name apart by their folders", () => {
  const paths = ["/p/lib/a/parse.js", "/p/lib/b/parse.js", "/p/readme.md", "/parse.ts"];
  expect([...distinctNames(paths).values()]).toEqual(["a/parse.js", "b/parse.js", "readme.md", "parse.ts"]);
});
