/*
 * Checks how RosterPages reads, keeps and drops pages, with a fake reader that records each
 * request. The changed callback asks for rows at once, much as a drawing table would, so opening
 * alone already sets off the read of a further page.
 */
import { expect, test, vi } from "vitest";
import type { CustomerPage, CustomerPageRequest } from "../../../../shared/field-sales/customer-pages.ts";
import type { RosterRow } from "../../../../shared/field-sales/roster-rows.ts";
import { ROWS_A_PAGE, RosterPages } from "./roster-pages.ts";

const filters = { query: "", city: "", tier: "", stage: "" };

function openPages(answer: (request: CustomerPageRequest) => Promise<CustomerPage>) {
  const read = vi.fn(answer);
  const failed = vi.fn();
  // Row 250 lies on page 2, whose read starts at 200.
  const pages: RosterPages = new RosterPages({ read, changed: () => void pages.rows(250, 10), failed });
  return { pages, read, failed };
}

const pageOf = ({ filters: { query }, start, count }: CustomerPageRequest): CustomerPage => ({
  shown: 1_000,
  rows: Array.from({ length: count }, (_, place) => ({ accountId: `${query}${start + place}` }) as RosterRow),
});

test("rows are read by pages as they come into view, each once, and for the filters that are shown", async () => {
  const { pages, read } = openPages(async (request) => pageOf(request));
  const typed = { ...filters, query: "a" };
  const opened = pages.open(typed);
  // Changed while the first read is under way: the later page must still come for "a", giving
  // "a250" and not "ab250".
  typed.query = "ab";
  expect(await opened).toBe(true);
  await vi.waitFor(() => expect(pages.rows(250, 1)).toMatchObject([{ accountId: "a250" }]));
  expect(read.mock.calls.map(([{ start }]) => start)).toEqual([0, 2 * ROWS_A_PAGE]);
  // Of 1,000 rows only 998 and 999 are left.
  expect(pages.rows(998, 10)).toHaveLength(2);
});

test("an answer that was overtaken isn't shown, and a page that fails isn't asked for again and again", async () => {
  const slow = Promise.withResolvers<CustomerPage>();
  const { pages, read, failed } = openPages(async (request) => {
    if (request.filters.query === "slow") return slow.promise;
    if (request.start > 0) throw new Error("gone");
    return pageOf(request);
  });
  const overtaken = pages.open({ ...filters, query: "slow" });
  expect(await pages.open({ ...filters, query: "b" })).toBe(true);
  // The late answer must neither resolve to true nor replace the 1,000 of "b".
  slow.resolve({ shown: 1, rows: [] });
  expect([await overtaken, pages.shown]).toEqual([false, 1_000]);
  await vi.waitFor(() => expect(failed).toHaveBeenCalledOnce());
  pages.rows(250, 10);
  // The three are "slow", the first page of "b" and its failed page 2. Asking for row 250 again
  // adds none.
  expect(read).toHaveBeenCalledTimes(3);
});
