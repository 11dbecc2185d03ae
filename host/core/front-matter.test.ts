/*
 * Checks that front matter splits from its body, that only a mapping becomes data, and that
 * writing and then reading gives back an equal document.
 */
import { expect, test } from "vitest";
import { readFrontMatter, writeFrontMatter } from "./front-matter.ts";

test.each([
  ["\uFEFF---\r\nname: a\r\n---\r\nBody\n---\nMore", { name: "a" }, "Body\n---\nMore"],
  ["---\n---\nBody", {}, "Body"],
  ["---\n- a list\n---", {}, ""],
  ["---\nname: never closed\n", {}, "---\nname: never closed\n"],
  ["---\r\nname: Rent: March\r\nby: @ann\r\npages: 3\r\n---\r\n", { name: "Rent: March", by: "@ann", pages: 3 }, ""],
  ["---js\n{ name: process.exit() }\n---\nBody", {}, "---js\n{ name: process.exit() }\n---\nBody"],
])("reads %j", (text, data, body) => {
  expect(readFrontMatter(text)).toEqual({ data, body });
});

test("throws for invalid YAML", () => {
  expect(() => readFrontMatter("---\nname: [\n---\n")).toThrow();
});

test("reads back what it wrote, also a value that holds the delimiter", () => {
  const document = { data: { title: "周报: 一\n---\n二", day: "2026-01-02", tags: ["1", "no"] }, body: "# 周报\n" };
  expect(readFrontMatter(writeFrontMatter(document))).toEqual(document);
});
