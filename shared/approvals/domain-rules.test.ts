/*
 * Checks which hosts a rule covers and how a web address is cut down to the domain that such rules
 * are compared with.
 */
import { expect, test } from "vitest";
import { domainFromUrl, matchesDomainRule, securityDomainMatches } from "./domain-rules.ts";

test.each([
  ["a.b", "a.b", true],
  ["x.a.b", "a.b", true],
  ["xa.b", "a.b", false],
  ["a.b", "*.a.b", false],
  ["x.a.b", "*.a.b", true],
  // The same host, written with its final dot.
  ["a.b.", "a.b", true],
  ["x.a.b", "www.a.b", false],
  ["a.b", "", false],
  ["x.xn--r8jz45g.jp", "*.例え.jp", true],
])("the host %s under the rule %j: %s", (host, rule, expected) => {
  expect(securityDomainMatches(host, rule)).toBe(expected);
});

test("a source has the same domain with and without www, and so has a rule for it", () => {
  expect(domainFromUrl("https://WWW.A.example:8080/x")).toBe("a.example");
  expect(domainFromUrl("https://www.example/")).toBe("www.example");
  expect(domainFromUrl("a.example/x")).toBe("");
  expect(matchesDomainRule("a.example", "WWW.a.example")).toBe(true);
});
