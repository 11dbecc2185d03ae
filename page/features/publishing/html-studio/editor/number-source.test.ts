/*
 * Checks that edits spliced back into a page's source change the edited places and leave the rest
 * as it was written. Most cases go through one helper that numbers a parsed source, edits
 * everything numbered and returns the new source. Whole strings are compared, so that lost white
 * space, quotes or unclosed tags show up.
 */
import { expect, test } from "vitest";
import { numberSource } from "./number-source.ts";
import { parseSource } from "./parse-source.ts";
import { applySplices, splicesFor } from "./serialize.ts";
import { attributeOf, elementsOf, textOf } from "./source-tree.ts";

/** Replaces every text by `text` and every picture by "new". */
function editAll(source: string, text = "X"): string {
  const { numbered } = numberSource(source, parseSource(source));
  // Edits are keyed by position in the numbered lists, which is how `splicesFor` matches them to
  // their places.
  const texts = new Map(numbered.texts.map((_, index) => [index, text]));
  const pictures = new Map(numbered.pictures.map((_, index) => [index, "new"]));
  return applySplices(source, splicesFor(numbered, { texts, pictures }));
}

test.each([
  [
    "white space and tags stay",
    "<p CLASS=a>\r\n  One &amp;\r\n two <b>bold</b>\r\n</p>",
    "<p CLASS=a>\r\n  X <b>X</b>\r\n</p>",
  ],
  [
    "a mark and an implied body",
    "\ufeff<!doctype html><title>T</title>Loose",
    "\ufeff<!doctype html><title>T</title>X",
  ],
  ["a text that starts with an entity", "<p> &copy; 2026</p><pre>\n&lt;a&gt;</pre>", "<p> X</p><pre>\nX</pre>"],
  ["a tag that the parser opens again", "<p><b>one<p>two", "<p><b>X<p>X"],
  ["a text around a stray tag", "<p>one</span>two</p>", "<p>one</span>two</p>"],
  ["what is no text on the page", "<script>a</script><textarea>b</textarea><svg><text>c</text></svg>", null],
  ["a picture without an address", "<IMG alt=a>", '<IMG src="new" alt=a>'],
  [
    "other addresses of a picture",
    "<picture><source srcset=a.webp><img src=a.png srcset='b.png 2x' data-src=c.png></picture>",
    '<picture><img src="new"  data-src="new"></picture>',
  ],
])("%s", (_name, source, edited) => {
  // A row with null expects its source back unchanged, because nothing in it counts as editable.
  expect(editAll(source)).toBe(edited ?? source);
});

test("texts and pictures behind large embedded ones are found at their places, and those stay whole", () => {
  // The repeated part alone makes 16,000 characters, and the page holds this address three times:
  // in the style and in two pictures.
  const data = `data:image/png;base64,${"iVBORw0K".repeat(2_000)}`;
  const style = `p { background: url(${data}) }`;
  const page = (text: string, picture: string) =>
    `<style>${style}</style><h1>${text}</h1><img src="${picture}" alt=a><img src=${picture}><p>${text} <b>${text}</b></p>`;
  const edited = editAll(page("old", data));
  // One picture has quotes in the source and the other has none, so quotes around "new" are
  // removed on both sides. Comparing to a boolean keeps the long page out of a failure's output.
  expect(edited.replaceAll('"new"', "new") === page("X", "new").replaceAll('"new"', "new")).toBe(true);
  const [sheet, ...others] = [...elementsOf(parseSource(page("old", data)))].filter(({ tagName }) =>
    /style|img/.test(tagName),
  );
  expect([textOf(sheet!) === style, ...others.map((image) => attributeOf(image, "src") === data)]).toEqual([
    true,
    true,
    true,
  ]);
});

test("typed text is never markup, and survives a page that declares no encoding", () => {
  // "$&" would insert the matched text if it reached `String.replace` as a replacement pattern, so
  // it must come out literally, with "&" escaped.
  expect(editAll("<meta charset=UTF-8><p>a", "<b>$& 新")).toBe("<meta charset=UTF-8><p>&lt;b&gt;$&amp; 新");
  // Without a declared encoding, characters outside ASCII become numeric references. The emoji is
  // two UTF-16 units but one code point, hence the single 128512.
  expect(editAll("<p>a", "新😀")).toBe("<p>&#26032;&#128512;");
});
