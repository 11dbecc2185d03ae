/*
 * Pins down which references the page, style sheet and script scanners report, and how following
 * them from a real folder is judged. The scanner tests compare the references in the order found.
 * The last table builds a small preview with links in it and names the one fact that must hold for
 * each reference.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../../../test-folder.fixture.ts";
import { cssReferences } from "./css.ts";
import { inspectPreviewReferences } from "./follow-references.ts";
import { htmlReferences } from "./html.ts";
import { scriptReferences, UNRESOLVED } from "./script.ts";

// The rows cover a ">" inside a quoted value, comments that hide tags, and script text that looks
// like a tag. In the last row both tags are malformed or unfinished, so neither gives a reference.
test.each([
  [
    `<IMG alt="a > b" SRC=a.png srcset="b.png 1x, c.png 2x" style='background: url(d.png)'/>`,
    "a.png b.png c.png d.png",
  ],
  [`<!-- <a href="a"> --> 1 < 2 </p><video poster='b' controls><!-- <a href="c">`, "b"],
  [`<script src=a>"<img src=b>"; fetch("c")</ SCRIPT ><style>@import "d";</style>`, "a c d"],
  [`<script src=a><img src=b>`, "a"],
  [`<img / src=a><img src="b`, ""],
])("in the page %s", (source, found) => {
  expect(htmlReferences(source).join(" ")).toBe(found);
});

test.each([
  [String.raw`a { b: URL ( "a\"b" ); c: url( c.png ) }`, 'a"b c.png'],
  [`@import 'a'; @IMPORT url(b); @imports "c"; d: my-url(d); e: url("e" f)`, "a b"],
  [`/* url(a) */ content: "url(b)"; c: url(c) /* url(d)`, "c"],
])("in the style sheet %s", (source, found) => {
  expect(cssReferences(source).join(" ")).toBe(found);
});

test("in a script, also a broken one", () => {
  // Written out, the comments would be taken for this file's own.
  const keyword = "sourceMappingURL";
  // The stray ")" breaks the syntax, yet the calls before it are still found. `other.fetch` and
  // `door.open` must not count, and `location` has no literal value, so it is reported as
  // unresolved.
  const source = `import "a"; export * from "b"; import(\`c\`); self["fetch"]("d"); myXhr.open("GET", "e");
    new window.Worker("f"); new URL(location); other.fetch("no"); door.open("no", "no"); ) /*# ${keyword}=g */
    //# ${keyword}=h`;
  expect(scriptReferences(source)).toEqual(["a", "b", "c", "d", "e", "f", UNRESOLVED, "g", "h"]);
});

// An empty text means that no fact holds: the reference is unresolved, but neither a network
// address nor an outside path. The stray "%" in the HTTPS row can't be decoded, and the address
// must still be recognized as a network one.
test.each([
  ["#top", "complete"],
  ["?v=2", "complete"],
  ["img/my%20logo.png?v=2", "complete"],
  ["circle.css", "complete"],
  ["missing.png", ""],
  ["link.png", ""],
  ["data:image/png;base64,AA", ""],
  ["HTTPS://a.example/100%", "hasNetworkReference"],
  ["img/online.css", "hasNetworkReference"],
  ["about:blank", "hasAbsolutePath"],
  ["%2e%2e/secret.png", "hasAbsolutePath"],
  ["outside/secret.png", "hasAbsolutePath"],
])("a preview that refers to %s", { tags: "posix" }, async (reference, facts) => {
  // `circle.css` leads back to the page, so following must end on a cycle. `img/online.css`
  // reaches the network only through a second sheet, whose path is relative to `img`.
  const root = folderWith({
    "index.html": `<link href="${reference}">`,
    "img/my logo.png": "",
    "circle.css": '@import "index.html";',
    "img/online.css": '@import "../fonts.css";',
    "fonts.css": "a { src: url(//a.example/font) }",
  });
  // This link stays inside the preview but isn't a regular file itself, so it is unresolved. The
  // next one leads out of the folder.
  symlinkSync("img/my logo.png", join(root, "link.png"));
  symlinkSync(folderWith({ "secret.png": "" }), join(root, "outside"));
  const inspection = Object.entries(await inspectPreviewReferences(root));
  expect(inspection.flatMap(([fact, holds]) => (holds ? fact : [])).join()).toBe(facts);
});
