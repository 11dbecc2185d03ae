/*
 * Checks which runs `inTurnOfProject` holds back: those whose folder contains the earlier run's
 * folder or lies in it. The first run also fails, which must reach its own caller and not the
 * second.
 */
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { inTurnOfProject } from "./runs.ts";

test.each([
  ["the same project", "site/web", true],
  ["its workspace", "site", true],
  ["a folder in it", "site/web/dist", true],
  ["the package beside it", "site/api", false],
  ["a folder with a longer name", "site/web-old", false],
])("a run of %s waits for the one that works on a project: %s, %s", async (_what, folder, isWaiting) => {
  const host = createTestHost();
  const root = folderWith({ "site/web/dist/index.html": "", "site/api/a": "", "site/web-old/a": "" });
  const done: string[] = [];
  const other = Promise.withResolvers<void>();
  const first = inTurnOfProject(host, join(root, "site/web"), undefined, async () => {
    // A waiting second run gets a chance here to start too early. An independent one must finish
    // first, or `other` never resolves and the test hangs until its timeout.
    await (isWaiting ? setImmediate() : other.promise);
    done.push("first");
    throw new Error("The build fails.");
  });
  const second = inTurnOfProject(host, join(root, folder), undefined, async () => {
    done.push("second");
    other.resolve();
  });
  await expect(first).rejects.toThrow("The build fails.");
  await second;
  expect(done).toEqual(isWaiting ? ["first", "second"] : ["second", "first"]);
});
