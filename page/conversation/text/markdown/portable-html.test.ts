/*
 * Checks the HTML string that portableHtml gives other programs: whole results for short texts,
 * but two fragments for a table, whose border a renderer rule writes as attributes.
 */
import { expect, test } from "vitest";
import { portableHtml } from "./portable-html.ts";

test.each([
  ["**4,500 €** by *Friday*\nat noon", "<p><strong>4,500 €</strong> by <em>Friday</em><br>\nat noon</p>"],
  ["- one\n  1. two", "<ul>\n<li>one\n<ol>\n<li>two</li>\n</ol>\n</li>\n</ul>"],
  ["```js\na < b\n```", '<pre><code class="language-js">a &lt; b\n</code></pre>'],
  ["[site](https://example.com) <b>", '<p><a href="https://example.com">site</a> &lt;b&gt;</p>'],
  ["[plan](file:///home/plan.md) [no](javascript:alert(1))", "<p><a>plan</a> <a>no</a></p>"],
  ["![chart](https://example.com/pixel.png)", "<p>chart</p>"],
])("%j reads the same in a mail", (markdown, html) => {
  // The renderer ends a block with a line break, which the expected strings leave out.
  expect(portableHtml(markdown).trim()).toBe(html);
});

test("a table keeps its lines and its alignment", () => {
  const html = portableHtml("| a | b |\n| - | -: |\n| 1 | 2 |");
  expect(html).toContain('<table border="1"');
  expect(html).toContain('<td style="text-align:right">2</td>');
});
