/// <reference types="vite/client" />
import { expect, test } from "vitest";
import markup from "../index.html?raw";
import { elementId, elementTags } from "./elements.ts";

test("the markup has every element that the shell writes to", () => {
  const page = new DOMParser().parseFromString(markup, "text/html");
  // A missing element yields undefined and a wrong one its own tag name, so either differs from
  // the declared tag and fails the comparison.
  const found = Object.fromEntries(
    Object.keys(elementTags).map((key) => [key, page.getElementById(elementId(key))?.localName]),
  );
  expect(found).toEqual(elementTags);
});
