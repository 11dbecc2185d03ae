/*
 * Runs the style plugin over small stylesheets and compares the CSS that is left, then searches
 * the page's real sources for icon names built from parts. The search guards what the plugin
 * relies on, that a name stands whole in the text. It reads the checkout, so new page code alone
 * can make it fail.
 */
import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import postcss from "postcss";
import { expect, test } from "vitest";
import { keepUsedIcons } from "./used-icons.ts";
import { checkout } from "./when-outdated.ts";

test("only the rules of icons that no word names are dropped", () => {
  const kept = ".ti{a:b}.ti-plus:before{a:b}.ti-x:before{a:b}.ri-add-line:before{a:b}.ri-lg{a:b}.row:before{a:b}";
  // The word "plus" doesn't keep ti-plus-equal, which is a different name, nor ri-plus, since ri
  // classes must be named in full.
  const dropped = ".ti-plus-equal:before{a:b}.ri-plus:before{a:b}";
  const plugin = keepUsedIcons(new Set(["plus", "ti-x", "ri-add-line"]));
  expect(postcss([plugin]).process(kept + dropped, { from: undefined }).css).toBe(kept);
});

test("a font is read in one format, and keeps the characters of the icons in use", () => {
  const glyphs = new Set<string>();
  const modern = 'url("a.woff2?v=1") format("woff2")';
  const font = `@font-face{src:url("a.eot");src:url("a.eot#iefix") format("embedded-opentype"),${modern},url("a.ttf")}`;
  const rules = '.ti-plus:before{content:"\\ea05"}.ti-x:before{content:"\\ea06"}';
  const { css } = postcss([keepUsedIcons(new Set(["plus"]), glyphs)]).process(font + rules, { from: undefined });
  expect([css.split("}")[0], [...glyphs]]).toEqual([`@font-face{src:${modern}`, ["\uea05"]]);
});

test("no icon's name is put together from parts, since the build would drop its rule", () => {
  // Finds a name that runs into a placeholder, such as `ti-arrow-${side}`.
  const composed = /(?:\b(?:ti|ri)-|\bicon\(`)[a-z0-9-]+\$\{|\bri-\$\{/;
  const files = globSync("page/**/*.ts", { cwd: checkout });
  expect(files.filter((file) => composed.test(readFileSync(join(checkout, file), "utf8")))).toEqual([]);
});
