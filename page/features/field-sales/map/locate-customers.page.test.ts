/*
 * Drives `runGeocode` against a hand-made map whose api answers from memory, then reads back which
 * sites were written, the run's note and whether the map still counts as locating. Answers queued
 * on `amapGeocode` are used up in call order: the first goes to the trial lookup of the first
 * address, and the next ones to the sites in turn.
 */
import { expect, test, vi } from "vitest";
import type { UnlocatedRequest } from "../../../../shared/field-sales/customer-pages.ts";
import { account, dataOf, site } from "../../../../shared/field-sales/field-sales.fixture.ts";
import type { AmapGeocodeAnswer } from "../../../../shared/field-sales/map-service.ts";
import { createSignal } from "../../../../shared/signal.ts";
import { runGeocode } from "./locate-customers.ts";
import type { CustomerMap } from "./map-tab.ts";

function mapOf(ids: string[]) {
  const data = dataOf({ accounts: [account("a")], sites: ids.map((id) => site(id, "a")) });
  const replacing = createSignal();
  const result = { lng: 114, lat: 22, formattedAddress: "" };
  const api = {
    amapGeocode: vi.fn(async (): Promise<AmapGeocodeAnswer> => ({ ok: true, result })),
    fsUpsertSite: vi.fn(async (_: { id: string }) => {}),
    fsGetOverview: async () => data,
    // Without `after`, `findIndex` gives -1 and the page starts at index 0; with the id of the
    // last site seen it starts right behind that one. `left` counts the returned page too, so the
    // first call gives the run's total.
    fsListUnlocated: async ({ after, count }: UnlocatedRequest) => {
      const sites = data.sites.slice(data.sites.findIndex(({ id }) => id === after) + 1);
      return { sites: sites.slice(0, count), left: sites.length };
    },
  };
  // A signal that is never aborted stands for a panel that stays open, so the run shows no toast.
  const page = { whileShown: () => new AbortController().signal };
  const fieldSales = { api, page, replacing, draw: () => {} };
  const others = { say: () => {}, renderMarkers: () => {}, onDataChanged: async () => {}, isLocating: false };
  // The empty `sdk` is enough to pass the guard at the start of a run, but a lookup that falls
  // back to it rejects unless the test sets `call`.
  const map = { sdk: {}, data, fieldSales, ...others } as unknown as CustomerMap;
  return { map, api, replacing, written: () => api.fsUpsertSite.mock.calls.map(([{ id }]) => id) };
}

test("a run that the user stops ends at once, and keeps what it has found", async () => {
  const { map, api, written } = mapOf(["one", "two", "three"]);
  // The first answer is the test of the service.
  api.amapGeocode.mockImplementationOnce(async () => ({ ok: true, result: null }));
  api.amapGeocode.mockImplementationOnce(async () => ({ ok: true, result: { lng: 1, lat: 1, formattedAddress: "" } }));
  // This lookup of "two" never settles, so only the race against the stop signal can end the run.
  // "two" counts as neither located nor failed, and "three" isn't asked for.
  api.amapGeocode.mockImplementationOnce(() => {
    map.stopLocating!();
    return new Promise(() => {});
  });
  await runGeocode(map);
  expect(written()).toEqual(["one"]);
  expect(map.runNote).toBe("本次定位 1 家");
  expect(map.isLocating).toBe(false);
});

test("an address that nobody knows doesn't keep the others from being located", async () => {
  const { map, api, written } = mapOf(["unknown", "known"]);
  // It is asked for twice: first to test the service.
  for (let asked = 0; asked < 2; asked++) {
    api.amapGeocode.mockImplementationOnce(async () => ({ ok: true, result: null }));
  }
  await runGeocode(map);
  expect(written()).toEqual(["known"]);
  expect(map.runNote).toBe("本次定位 1 家，1 家未找到");
});

test("a service that refuses in the middle of a run isn't taken for an unknown address", async () => {
  const { map, api } = mapOf(["one", "two"]);
  // With the relay failing as well, the script's refusal becomes the reason in the note, where a
  // plain null would read as 未找到.
  map.sdk!.call = (async () => ({ status: "error", result: "DAILY_QUERY_OVER_LIMIT" })) as never;
  const found: AmapGeocodeAnswer = { ok: true, result: { lng: 1, lat: 1, formattedAddress: "" } };
  api.amapGeocode.mockResolvedValueOnce(found).mockResolvedValueOnce(found);
  api.amapGeocode.mockResolvedValue({ ok: false, error: "HTTP 429", result: null });
  await runGeocode(map);
  expect(map.runNote).toBe("本次定位 1 家，1 家未定位：地址检索未成功（DAILY_QUERY_OVER_LIMIT）");
});

test("a long run keeps what it finds while it goes on, and customers that are deleted meanwhile don't come back", async () => {
  const { map, api, replacing, written } = mapOf(Array.from({ length: 250 }, (_, place) => `site-${place}`));
  let lookups = 0;
  api.amapGeocode.mockImplementation(async () => {
    // Lookup 240 is the trial, 200 sites of two full batches and the 39th of the third. Both full
    // batches are saved by then or about to be; the third is thrown away, which leaves 200 writes.
    if (++lookups === 240) replacing.emit();
    return { ok: true, result: { lng: 1, lat: 1, formattedAddress: "" } };
  });
  await runGeocode(map);
  expect(written()).toHaveLength(200);
});
