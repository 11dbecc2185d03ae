/*
 * Renders Markdown through `rendered` into an element outside the document, then compares its
 * markup, cell texts, item values or data attributes. The first table of cases fixes the exact
 * markup of small texts, and later tests read back what a string would show badly. One test also
 * hands a rendered list to `block` from the serializer, so it depends on both directions agreeing
 * about tasks.
 */
import { expect, test } from "vitest";
import { block } from "../review/markdown-serializer.ts";
import { renderMarkdownInto } from "./render-markdown.ts";

function rendered(markdown: string): HTMLElement {
  const container = document.createElement("div");
  // This text has to be gone afterwards: renderMarkdownInto replaces what the container held, and
  // the exact comparisons would otherwise start with "before".
  container.append("before");
  renderMarkdownInto(container, markdown);
  return container;
}

test.each([
  ["blank lines are nothing", " \n\n", ""],
  [
    "headings need a blank after one to six marks",
    "## A **b**\n#c\n####### d",
    "<h2>A <strong>b</strong></h2><p>#c<br>####### d</p>",
  ],
  ["quote lines make one paragraph", " > a\n>b\nc", "<blockquote><p>a<br>b</p></blockquote><p>c</p>"],
  ["markup in text stays text", "<img onerror=x> &amp;", "<p>&lt;img onerror=x&gt; &amp;amp;</p>"],
  [
    "a kind of marker makes a list",
    "1. a\n- b\n+ c\n2. d",
    '<ol><li>a</li></ol><ul><li>b</li><li>c</li></ul><ol start="2"><li>d</li></ol>',
  ],
  ["numbers go on after a blank line", "3. a\n\n4. b", '<ol start="3"><li>a</li></ol><ol start="4"><li>b</li></ol>'],
  [
    "a list leaves out the numbers that its text leaves out, and counts equal ones",
    "2. a\n5. b\n5. c",
    '<ol start="2"><li>a</li><li data-number="5" value="5">b</li><li>c</li></ol>',
  ],
  [
    "a list counts down where its text does",
    "3. a\n2. b\n1. c",
    '<ol start="3"><li>a</li><li data-number="2" value="2">b</li><li data-number="1" value="1">c</li></ol>',
  ],
  ["hyphens alone are text", "a | b\n---", "<p>a | b<br>---</p>"],
  ["a row below a paragraph belongs to it", "a\n| b |", "<p>a<br>| b |</p>"],
  [
    "emphasis holds code, but no further emphasis",
    "*a* __b `c`__ ***d***",
    "<p><em>a</em> <strong>b <code>c</code></strong> <strong>*d*</strong></p>",
  ],
  ["stray marks are text", "2 * 3 * 4, snake_case_name, ** a **, `", "<p>2 * 3 * 4, snake_case_name, ** a **, `</p>"],
  [
    "a picture is a link to it",
    "hi! ![**a**](https://a.b/) ![a](../b)",
    '<p>hi! <a href="https://a.b/" target="_blank" rel="noopener noreferrer" data-markdown-image="">**a**</a> ![a](../b)</p>',
  ],
  ["refused links are text", "[**a**](../b) [](https://a.b)", "<p>[**a**](../b) [](https://a.b)</p>"],
])("%s", (_, markdown, html) => {
  // The comparison is by string, so the order in which attributes are set counts too:
  // `data-number` comes before `value`. An item that just follows on carries neither. In "2. a, 5.
  // b, 5. c" the second item skips from 3 to 5 and keeps its number, while the third takes the
  // larger of 6 and its own 5, which makes it an ordinary 6.
  expect(rendered(markdown).innerHTML).toBe(html);
});

test("a table keeps its header's width and alignment", () => {
  // The line `1` has no pipe and so ends the table, which leaves the header as its only row. The
  // pipe after the backslash doesn't split its cell.
  const { rows } = rendered("a \\| b | c\n:-|-:\n1\n`x` | 2 | 3\n| 4 |\n-|-").querySelector("table")!;
  expect([...rows].map((row) => [...row.cells].map((cell) => cell.textContent))).toEqual([["a | b", "c"]]);
  expect([...rows[0]!.cells].map((cell) => cell.style.textAlign)).toEqual(["left", "right"]);

  // The header sets the width at two: the row with one cell gets an empty one, and the third cell
  // of the next row is dropped. A line of hyphens further down is a row like others, as only the
  // second line is the delimiter.
  const body = rendered("| a | b |\n|---|---|\n| 1 |\n`x` | 2 | 3\n|-|-|").querySelector("table")!;
  expect([...body.rows].map((row) => [...row.cells].map((cell) => cell.textContent))).toEqual([
    ["a", "b"],
    ["1", ""],
    ["x", "2"],
    ["-", "-"],
  ]);
});

test("set-in items stay in one list and count by level", () => {
  const items = rendered("1. a\n   1. b\n   1. c\n2. d").querySelectorAll("li");
  // `value` reads the attribute and would be 0 without it; a list with set-in items gets it on
  // each item. The two inner items both say 1, but the second counts on to 2, and the outer level
  // goes on from 1 to 2 across them.
  expect([...items].map((item) => [item.value, item.dataset.indent])).toEqual([
    [1, undefined],
    [1, "3"],
    [2, "3"],
    [2, undefined],
  ]);
});

test("a task's box stands in place of its bullet, and goes back into the source", () => {
  const source = "- [ ] call **Li**\n- [x] write\n- [link]";
  const list = rendered(source).querySelector("ul")!;
  // The box is cut from the text and kept in `data-task`. `[link]` is no box, since one holds a
  // single blank or x and has a blank after it.
  expect([...list.children].map((item) => [item.getAttribute("data-task"), item.textContent])).toEqual([
    ["open", "call Li"],
    ["done", "write"],
    [null, "[link]"],
  ]);
  // The box is in no text node any more, so `block` has to get it from `data-task`.
  expect(block(list)).toBe(source);
});

test("a fence holds code up to the next one of its length", () => {
  // The inner fences have three backticks and can't close one of four. The closing line may have
  // text after it, here "end", and the last fence, which nothing closes, runs to the end of the
  // text.
  const cards = rendered("````md hidden\n```js\na\n```\n```` end\n```\n<b>").querySelectorAll(".copyable-block");
  expect([...cards].map((card) => card.querySelector("code")!.textContent)).toEqual(["```js\na\n```", "<b>"]);
  expect([...cards].map((card) => card.querySelector(".md-code-lang")!.textContent)).toEqual(["md hidden", "text"]);
  // A class list splits at ordinary blanks, so "md hidden" would make two classes if its blank
  // weren't replaced by a no-break one.
  expect(cards[0]!.querySelector("code")!.classList).toHaveLength(1);
});

test("a target may stand in angle brackets", () => {
  const container = rendered('[a](</tmp/Q4 report/a b.png> "A") [b](<https://example.com/x>) [c](<script>)');
  // The path keeps its blanks but neither the angle brackets nor the title behind them.
  expect(container.querySelector("button")!.dataset.messagePath).toBe("/tmp/Q4 report/a b.png");
  expect(container.querySelector("a")!.href).toBe("https://example.com/x");
  expect(container.textContent).toContain("[c](<script>)");
});

test("links to files name the file and tell its path", () => {
  const container = rendered("[看这里](C:\\My Files\\plan (1).pdf) [b](/tmp/[id]/a.ts) [c](https://example.com)");
  const [first, second] = container.querySelectorAll<HTMLButtonElement>("button");
  // The file's name takes the place of the words in the link, and the whole path moves to the data
  // attribute and the tooltip.
  expect(first!.textContent).toBe("plan (1).pdf");
  expect(first!.dataset.messagePath).toBe("C:\\My Files\\plan (1).pdf");
  const tooltips = [first, second].map((button) =>
    container.querySelector(`#${button!.getAttribute("aria-describedby")}`),
  );
  expect(tooltips.map((tooltip) => tooltip!.textContent)).toEqual(["C:\\My Files\\plan (1).pdf", "/tmp/[id]/a.ts"]);
  expect(container.querySelector("a")).toMatchObject({
    href: "https://example.com/",
    target: "_blank",
    rel: "noopener noreferrer",
  });
});

test.each([
  [
    "a table right under a sentence",
    "对比如下：\n| a | b |\n|---|---|\n| - | - |\n| 1 | 2 |",
    "td",
    ["-", "-", "1", "2"],
  ],
  ["code inside strong text", "**`npm test`**", "strong > code", ["npm test"]],
  [
    "a link inside strong text, without its title",
    '**[docs](https://a.example/p "T")**',
    'strong > a[href$="/p"]',
    ["docs"],
  ],
  ["runs of backticks", "``a`b`` and `c` or ``` d", "code", ["a`b", "c"]],
  ["code in a list item", "1. Run:\n   ```\n   npm i\n     more\n   ```", "pre", ["npm i\n  more"]],
])("%s is read as it is meant", (_, markdown, selector, texts) => {
  // In the fence within a list item, three blanks stand before the backticks, so up to three are
  // taken from each code line: "more" has five and keeps two.
  expect([...rendered(markdown).querySelectorAll(selector)].map(({ textContent }) => textContent)).toEqual(texts);
});

test("a huge code block is shown, and a small text makes no huge table", () => {
  expect(rendered(`\`\`\`\n${"1 ".repeat(130_000)}`).querySelector("code")?.textContent).toHaveLength(260_000);
  // A row of a lone pipe has no cells of its own, so it would be filled up to the 1,000 columns of
  // the header. Ten such rows use up the 10,000 cells that may be filled, and the other rows get
  // none, instead of a million in all.
  const table = rendered(`${"|a".repeat(1_000)}\n|-|\n${"|\n".repeat(1_000)}`);
  expect(table.querySelectorAll("td").length).toBeLessThanOrEqual(10_000);
});
