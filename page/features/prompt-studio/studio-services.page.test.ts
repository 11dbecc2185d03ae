/*
 * Checks the cache behind loadSession against a fake session API that counts its calls.
 */
import { expect, test, vi } from "vitest";
import type { PanelServices } from "../panel.ts";
import { startPromptStudio } from "./glue.ts";
import { createStudioServices } from "./studio-services.ts";

test("a thread is read once for each version, but anew for as long as its picture is being made", async () => {
  let state = "executing";
  const readPromptCorvantaMediaSessions = vi.fn(async ([id]: string[]) => [{ id, runtimeSummary: { state } }]);
  const page = {
    api: { readPromptCorvantaMediaSessions, currentVelmoraOwner: async () => null },
    recentThreads: () => [{ id: "thread", updatedAt: "2026-12-27T05:00:00.000Z" }],
  } as unknown as PanelServices;
  // createStudioServices takes mediaAccount from the shared studioWindow as soon as it is called,
  // so the studio is started first.
  startPromptStudio(page);
  const { loadSession } = createStudioServices(page, {} as never);
  const read = async () => (await loadSession("thread"))?.runtimeSummary.state;
  expect(await read()).toBe("executing");
  state = "completed";
  expect([await read(), await read()]).toEqual(["completed", "completed"]);
  // Three reads, two requests: the executing answer was dropped, while the first completed one was
  // kept, since updatedAt never moved.
  expect(readPromptCorvantaMediaSessions).toHaveBeenCalledTimes(2);
});
