import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import postcss from "postcss";
import { expect, test } from "vitest";
import { keepUsedIcons } from "./used-icons.ts";
import { checkout } from "./when-outdated.ts";

test("only the rules of icons that no word names are dropped", () => {
  const kept = ".ti{a:b}.ti-plus:before{a:b}.ti-x:before{a:b}.ri-add-line:before{a:b}.ri-lg{a:b}.row:before{a:b}";
  const dropped = ".ti-plus-equal:before{a:b}.ri-plus:before{a:b}";
  const plugin = keepUsedIcons(new Set(["plus", "ti-x", "ri-add-line"]));
  expect(postcss([plugin]).process(kept + dropped, { from: undefined }).css).toBe(kept);
});

test("no icon's name is put together from parts, since the build would drop its rule", () => {
  const composed = /(?:\b(?:ti|ri)-|\bicon\(`)[a-z0-9-]+\$\{|\bri-\$\{/;
  const files = globSync("page/**/*.ts", { cwd: checkout });
  expect(files.filter((file) => composed.test(readFileSync(join(checkout, file), "utf8")))).toEqual([]);
});
