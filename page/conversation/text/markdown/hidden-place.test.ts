import { expect, test } from "vitest";
import { placeHiddenBy } from "./hidden-place.ts";

test.each([
  ["https://bank.example", "https://evil.example/login", "evil.example"],
  ["bank.example/login", "https://evil.example:8443/", "evil.example:8443"],
  ["our bank: www.bank.example", "https://www.bank.example.evil.test/", "www.bank.example.evil.test"],
  ["https://bank.example", "https://bank.example@evil.example/", "evil.example"],
  ["b\u200bank.example", "https://evil.example/", "evil.example"],
  ["https://bank.example", "https://www.bank.example/a", undefined],
  ["bank.example", "http://login.bank.example/", undefined],
  ["the bank", "https://evil.example/", undefined],
  ["Node.js", "https://nodejs.org/", undefined],
  ["README.md", "https://code.example/README.md", undefined],
])("the words %j of a link to %s hide %s", (label, address, place) => {
  expect(placeHiddenBy(label, address)).toBe(place);
});
