/*
 * Checks that loadSessionsForEnumeration keeps the order asked for and asks the host as rarely as
 * it can.
 */
import { expect, test, vi } from "vitest";
import { openPage, storedSession } from "../fake-bridge.fixture.ts";
import { generations } from "../guards.ts";
import { loadSessionsForEnumeration } from "./session-reads.ts";

test("threads are read together and once until the next refresh", async () => {
  const readSessions = vi.fn(async (ids: string[]) => ids.filter((id) => id !== "gone").map((id) => storedSession(id)));
  openPage({ readSessions });
  const sessions = await loadSessionsForEnumeration(["b", "gone", "a", "b"]);
  expect(Object.entries(sessions).map(([id, session]) => [id, session?.id])).toEqual([
    ["b", "b"],
    ["gone", undefined],
    ["a", "a"],
  ]);
  await loadSessionsForEnumeration(["a", "gone"]);
  // "b" is sent once though asked for twice, and the second call reads nothing, because the
  // absence of "gone" is remembered too.
  expect(readSessions.mock.calls).toEqual([[["b", "gone", "a"]]]);
  // Stands for a refresh: the cache belongs to one generation, so "a" is read again.
  generations.bootstrapRefreshGeneration++;
  await loadSessionsForEnumeration(["a"]);
  expect(readSessions).toHaveBeenCalledTimes(2);
});
