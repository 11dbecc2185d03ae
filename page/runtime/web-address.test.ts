import { expect, it } from "vitest";
import { normalizedWebSourceUrl } from "./web-address.ts";

it.each([
  [" HTTPS://user:secret@Example.org/a?b#c ", "https://example.org/a?b#c"],
  ["file:///etc/hosts", undefined],
  ["javascript:alert(1)", undefined],
  ["C:\\notes\\plan.md", undefined],
  ["example.org", undefined],
])("reads %s", (text, address) => {
  expect(normalizedWebSourceUrl(text)?.href).toBe(address);
});
