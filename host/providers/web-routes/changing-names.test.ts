// Names that are public when they are checked and lead to this machine when they are connected to.
import dns from "node:dns/promises";
import { syncBuiltinESMExports } from "node:module";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type StandInWeb, startStandInWeb } from "../../../dev/web/stand-in-web.ts";
import { fetchAssets } from "../../features/website-cloner/capture/fetch-assets.ts";
import { reachOf } from "../../features/website-cloner/capture/site-reach.ts";
import { ProviderService } from "../service/provider-service.ts";
import { createDefaultProviderSettings } from "../settings/provider-settings.ts";

/**
 * A name gets the public address the first time and `local` from then on. `asked` is both the
 * memory for this and the record that the tests read.
 */
const lookups = { local: "127.0.0.1", asked: [] as string[] };
async function changingLookup(name: string) {
  const address = lookups.asked.includes(name) ? lookups.local : "203.0.113.7";
  // Noted after the choice: before it, even the first lookup would find the name and give `local`.
  lookups.asked.push(name);
  return [{ address, family: address.includes(":") ? 6 : 4 }];
}

let web: StandInWeb;
let port: string;
beforeEach(async () => {
  web = await startStandInWeb();
  ({ port } = new URL(web.origin));
  // A name left from an earlier row would be local at its first lookup.
  lookups.asked = [];
  vi.spyOn(dns, "lookup").mockImplementation(changingLookup as never);
  // The modules under test may have been loaded long before.
  syncBuiltinESMExports();
});
afterEach(() => {
  // Must come before the sync, which copies the real `lookup` back to the named exports.
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  return web.close();
});

const service = new ProviderService({ read: createDefaultProviderSettings, write: () => {} } as never);
const fetchWeb = (address: string, personText = "") =>
  service.fetchWeb(address, [], [], { personText, retryDelaysMs: [] });

test.each(["127.0.0.1", "::ffff:127.0.0.1"])("a page's name that changes to %s reaches nothing", async (local) => {
  lookups.local = local;
  const named = `http://changing.example:${port}/article`;
  await expect(fetchWeb(named)).rejects.toThrow();
  // The person's text names the site here, and it is refused all the same.
  await expect(fetchWeb(`http://other.example:${port}/article`, `http://other.example:${port}/`)).rejects.toThrow();
  expect(web.asked).toEqual([]);

  const moved = `${web.origin}/moved`;
  web.answer("/moved", { status: 302, headers: { location: `http://behind.example:${port}/article` } });
  // The first address is the person's own, so one request arrives; the redirect's target gets
  // none.
  await expect(fetchWeb(moved, moved)).rejects.toThrow();
  expect(web.asked.map(({ path }) => path)).toEqual(["/moved"]);
  // One public and one local answer: with a single lookup the change would not have been tested.
  expect(lookups.asked.filter((name) => name === "behind.example")).toHaveLength(2);
});

test("a cloned site's pictures come from no server on this machine", async () => {
  const reach = await reachOf("https://site.example/");
  const tools = { reach, limits: { pictureMs: 20_000 }, signal: new AbortController().signal } as never;
  web.answer("/a.png", { status: 200, headers: { "content-type": "image/png" }, body: "png" });
  // One picture on the site's own name, one on another.
  const pictures = ["site", "pictures"].map((name) => `http://${name}.example:${port}/a.png`);
  expect(await fetchAssets(tools, pictures, "https://site.example/")).toEqual([]);
  // The server had the picture ready, so the empty list means that it was never asked.
  expect(web.asked).toEqual([]);
});
