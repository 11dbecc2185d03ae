/*
 * Checks that the roster table says nothing about counts or filters until a total is known, then
 * explains an empty result.
 */
import { expect, test } from "vitest";
import { RosterPages } from "./roster-pages.ts";
import { createRosterTable } from "./roster-table.ts";

test("a list that hasn't been read says nothing of filters", async () => {
  const none = async () => ({ rows: [], shown: 0 });
  const pages = new RosterPages({ read: none, changed: () => {}, failed: () => {} });
  const table = createRosterTable(pages);
  table.update(undefined);
  expect([table.dom.querySelector(".field-table-empty"), table.dom.querySelector("footer")!.textContent]).toEqual([
    null,
    "",
  ]);
  await pages.open({ query: "丙", city: "", tier: "", stage: "" });
  // With 30 customers and no row shown, the footer counts 0 / 30.
  table.update(30);
  expect(table.dom.querySelector("footer")!.textContent).toContain("0 / 30");
  expect(table.dom.querySelector(".field-table-empty")).not.toBeNull();
});
