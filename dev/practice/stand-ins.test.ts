import { expect, test, vi } from "vitest";
import { createStandIns } from "./stand-ins.ts";

test("a public service is replaced only in practice", async () => {
  const start = vi.fn(async () => ({}));
  const services = { map: { isPublic: true, start }, relay: { isPublic: false, start } };
  // Lists the names that are offered under the given environment, which is empty by default.
  const offered = (env = {}) => Object.keys(services).filter(createStandIns(services, "/data", env).has);
  expect(offered()).toEqual(["relay"]);
  expect(offered({ CORVANTA_PRACTICE: "1" })).toEqual(["map", "relay"]);
  await expect(createStandIns(services, "/data", {}).settingsOf("map")).rejects.toThrow("no stand-in");
  expect(start).not.toHaveBeenCalled();
});

test("a stand-in starts once, and again only after a failure", async () => {
  // Only the first call fails. All later ones succeed.
  const start = vi.fn(async () => ({ origin: "here" })).mockRejectedValueOnce(new Error("Port taken"));
  const { settingsOf } = createStandIns({ relay: { isPublic: false, start } }, "/data", {});
  await expect(settingsOf("relay")).rejects.toThrow("Port taken");
  expect(await Promise.all([settingsOf("relay"), settingsOf("relay")])).toEqual([
    { origin: "here" },
    { origin: "here" },
  ]);
  // One failed start and one good one: the two simultaneous requests above share a single promise.
  expect(start).toHaveBeenCalledTimes(2);
});
