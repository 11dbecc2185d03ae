/*
 * Checks how paths from drops and pastes are brought to one spelling, which texts count as paths,
 * and which name a chip shows. The functions are pure, so each case is just an input and its
 * result.
 */
import { expect, test } from "vitest";
import {
  normalizeAttachmentPath,
  parsePlainWindowsPaths,
  pathsFromFileUriText,
  shownAttachmentName,
} from "./attachment-paths.ts";

test.each([
  [" /a//b ", "/a/b"],
  ["C:/a\\\\b", "C:\\a\\b"],
  ["//server/share//a", "\\\\server\\share\\a"],
])("%j is written %j", (path, normalized) => {
  expect(normalizeAttachmentPath(path)).toBe(normalized);
});

test("a URI list gives the paths of its file addresses only", () => {
  // The note and the web address are no file URLs, and "%zz" can't be decoded. One bad line
  // doesn't spoil the others.
  const list = [
    "# note",
    "https://example.com/a",
    "file:///tmp/%E4%B8%AD%20a",
    "file:///C:/a",
    "file://nas/b",
    "file:///%zz",
  ];
  expect(pathsFromFileUriText(list.join("\r\n"))).toEqual(["/tmp/中 a", "C:\\a", "\\\\nas\\b"]);
});

// Here a single line that is no path voids the whole text.
test.each([
  ['"C:\\a b.txt"\r\nD:/c', ["C:\\a b.txt", "D:\\c"]],
  ["C:\\a.txt\nis broken", []],
  ["//TODO mend this", []],
])("the plain text %j names %j", (text, paths) => {
  expect(parsePlainWindowsPaths(text)).toEqual(paths);
});

test.each([
  ["quenvara-composer-upload", "截图.png"],
  ["Pictures", "截图-1798287210617-0a1b2c.png"],
])("a file in %s is shown as %s", (folder, shown) => {
  const name = "截图-1798287210617-0a1b2c.png";
  expect(shownAttachmentName({ name, path: `/tmp/${folder}/${name}` })).toBe(shown);
});
