/*
 * Holds each look at the folder open until the test ends it, to count how many looks a burst of
 * actions causes.
 */
import { expect, test, vi } from "vitest";
import { createTestHost } from "../../test-host.fixture.ts";

test("a turn doesn't wait for a slow look at its folder, and what changed meanwhile is seen by one more", async () => {
  const host = createTestHost();
  const looks: (() => void)[] = [];
  vi.spyOn(host, "refreshWorkspaceContext").mockImplementation(() => new Promise((end) => void looks.push(end)));
  for (let action = 0; action < 4; action++) await host.noticeWorkspaceChanges("s");
  // The first call started this look and gave up waiting for it; the other three only marked it
  // outdated.
  expect(looks).toHaveLength(1);
  looks[0]!();
  await expect.poll(() => looks.length).toBe(2);
  looks[1]!();
  await expect.poll(() => host.workspaceLooks.size).toBe(0);
  expect(looks).toHaveLength(2);
});
