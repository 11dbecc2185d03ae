import { expect, test } from "vitest";
import { mainPagePolicy } from "./content-policies.ts";

test("the page may read from the origins of its services, and a setting adds nothing else", () => {
  const policy = mainPagePolicy(["https://library.example/v2/", "", "file:///etc", "https://a;script-src*"]);
  expect(policy).toMatch(/connect-src [^;]* https:\/\/library\.example;/);
  expect(policy.replaceAll("https://library.example", "")).toBe(mainPagePolicy([]));
});
