/*
 * Checks that equal calls get equal cache keys and that a stored result is reused only while its
 * file is unchanged. The last test works on a real file in a test folder, because the stamp is
 * read from disk.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { normalizeFetchUrlForCacheKey, toolCallCacheKey } from "./cache-keys.ts";
import { cachedToolCallResultFor, fileStamp } from "./cached-results.ts";

// The first row loses its trailing slash, tracking parameter and fragment, and its parameters are
// sorted. The root keeps its slash, and the case of a path counts.
test.each([
  ["HTTPS://Example.COM/a/?b=2&a=1&utm_source=x#top", "https://example.com/a?a=1&b=2"],
  ["https://example.com/?gclid=1", "https://example.com/"],
  ["https://example.com/Path", "https://example.com/Path"],
  ["no address", "no address"],
])("keys the address %s as %s", (address, expected) => {
  expect(normalizeFetchUrlForCacheKey(address)).toBe(expected);
});

const call = (name: string, input: Record<string, unknown>, id = "first") => ({ id, name, input });

test("equal calls share a key, whatever their ids and the order of their input", () => {
  expect(toolCallCacheKey(call("grep_search", { pattern: "a", path: "b" }))).toBe(
    toolCallCacheKey(call("grep_search", { path: "b", pattern: "a" }, "second")),
  );
  // Only the query enters a search key, so `limit` makes no difference.
  expect(toolCallCacheKey(call("search_web", { query: " News  today" }))).toBe(
    toolCallCacheKey(call("search_web", { query: "news today", limit: 3 })),
  );
  expect(toolCallCacheKey(call("read_file", { path: "a" }))).not.toBe(
    toolCallCacheKey(call("view_image", { path: "a" })),
  );
});

test("a cached result answers the asking call until its file changes", () => {
  const folder = createTestFolder();
  const path = join(folder, "notes.md");
  writeFileSync(path, "one");
  const read = call("read_file", { path });
  const key = toolCallCacheKey(read);
  const targets = [{ path, canonicalPath: path }];
  const results = new Map([[key, { tool_use_id: "first", content: "one" }]]);
  // The stamp must be taken while the file still holds "one".
  const cache = { results, files: new Map([[key, { targets, stamp: fileStamp(targets) }]]) };
  const again = { ...read, id: "second" };

  expect(cachedToolCallResultFor(again, cache)).toEqual({ tool_use_id: "second", content: "one" });
  // A null stamp equals no file's stamp, so a resumed turn reads again.
  const resumed = { results, files: new Map([[key, { targets, stamp: null }]]) };
  expect(cachedToolCallResultFor(again, resumed)).toBeNull();
  // The new text is longer, so the size alone changes the stamp, however coarse the file times
  // are.
  writeFileSync(path, "changed");
  expect(cachedToolCallResultFor(again, cache)).toBeNull();
});
