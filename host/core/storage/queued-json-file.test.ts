/*
 * Runs overlapping and failing updates against a real file in a test folder, then reads back what
 * the queue left there.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { queuedJsonFile } from "./queued-json-file.ts";

/**
 * Each call makes a new object, so writers can only take turns through the queue that is kept by
 * path.
 */
const listIn = (folder: string) => queuedJsonFile<number[]>(join(folder, "list.json"), { empty: () => [] });

test("writers that overlap lose no change, also when one of them fails", async () => {
  const folder = createTestFolder();
  const add = (item: number) =>
    listIn(folder).update(async (list) => (item === 2 ? Promise.reject(new Error("No")) : [...list, item]));
  // The turns give [], [1], a rejection that writes nothing, then [1, 3].
  await Promise.allSettled([1, 2, 3].map(add));
  await expect(listIn(folder).read()).resolves.toEqual([1, 3]);
});

test("a damaged file is not overwritten", async () => {
  const folder = folderWith({ "list.json": "[1, 2" });
  await expect(listIn(folder).update(() => [3])).rejects.toThrow(SyntaxError);
  expect(readFileSync(join(folder, "list.json"), "utf8")).toBe("[1, 2");
});
