/*
 * Follows files through damage, loss and a full disk, and checks three things each time: the
 * content a reader gets, the losses that `takeDamagedFiles` reports, and the names left in the
 * folder. The reports are shared by the whole module and handed out once, so tests call
 * `takeDamagedFiles` beforehand to drop what came earlier. Some tests read single files with
 * `readWithCopy`, others go through `queuedJsonFile`.
 */
import fs, { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import {
  keepCopy,
  previousFile,
  readWithCopy,
  removeWithCopy,
  setFoldersAside,
  takeDamagedFiles,
} from "./damaged-files.ts";
import { queuedJsonFile } from "./queued-json-file.ts";

const holds = { "zh-CN": "令牌", "en-US": "The token" };

test("a file that can't be made again comes back from its copy, and leaves none when it is removed", () => {
  const folder = folderWith({ token: '"first"' });
  const path = join(folder, "token");
  keepCopy(path);
  // Torn in the middle, so `JSON.parse` fails on it and the copy has to serve.
  writeFileSync(path, '"fir');
  takeDamagedFiles();
  expect(readWithCopy(path, holds, JSON.parse)).toBe('"first"');
  expect(takeDamagedFiles()).toMatchObject([{ holds, restored: "all" }]);
  rmSync(path);
  expect(readWithCopy(path, holds, JSON.parse)).toBe('"first"');
  // A missing file counts as a loss as well, but there is nothing to set aside, hence `keptAt:
  // null`. The earlier loss isn't listed again.
  expect(takeDamagedFiles()).toEqual([{ holds, keptAt: null, restored: "all" }]);
  removeWithCopy(path);
  expect(() => readWithCopy(path, holds, JSON.parse)).toThrow("ENOENT");
  // The torn version from the first loss is all that remains; removal took the file and its copy.
  expect(readdirSync(folder)).toEqual([expect.stringContaining("corrupt")]);
});

test("a folder that lies where a file was doesn't keep its copy from coming back", () => {
  // `token.json` is a folder here with a copy beside it, and is moved away. `other` has no copy
  // and keeps its name.
  const folder = folderWith({ "token.json/x": "", "token.json.previous": '"first"', "other/x": "" });
  setFoldersAside(folder);
  expect(readWithCopy(join(folder, "token.json"), holds, JSON.parse)).toBe('"first"');
  expect(readdirSync(folder)).toEqual(
    expect.arrayContaining([expect.stringMatching(/^token\.json\.corrupt-/), "other"]),
  );
});

test("a damaged file without a copy stays where it is", () => {
  const folder = folderWith({ token: '"fir' });
  // The text comes back as it is, though `JSON.parse` would refuse it, so the caller has to cope
  // with it.
  expect(readWithCopy(join(folder, "token"), holds, JSON.parse)).toBe('"fir');
  expect(readdirSync(folder)).toEqual(["token"]);
});

test("a file and its copy that are both damaged are one loss, and both are kept", async () => {
  const folder = folderWith({ list: "\0\0", "list.previous": "\0" });
  const file = queuedJsonFile<string[]>(join(folder, "list"), { empty: () => [], recovery: { holds } });
  takeDamagedFiles();
  // Read twice to show that the second read adds no further report.
  expect([await file.read(), await file.read()]).toEqual([[], []]);
  expect(takeDamagedFiles()).toMatchObject([{ restored: "nothing" }]);
  expect(readdirSync(folder).sort()).toEqual([
    expect.stringMatching(/^list\.corrupt-/),
    expect.stringMatching(/^list\.previous\.corrupt-/),
  ]);
});

test("on a full disk a damaged file's content is there all the same, and no change costs the copy", async () => {
  const folder = folderWith({ list: '["one', "list.previous": '["one"]' });
  const path = join(folder, "list");
  const file = queuedJsonFile<string[]>(path, { empty: () => [], recovery: { holds } });
  const add = () => file.update((list) => [...list, "two"]);
  takeDamagedFiles();
  const free = fillDisk();
  // Nothing can be set aside or restored now, so the damaged file stays and each read has to get
  // the content from the copy again.
  expect([await file.read(), await file.read()]).toEqual([["one"], ["one"]]);
  expect(readWithCopy(path, holds, JSON.parse)).toBe('["one"]');
  await expect(add()).rejects.toThrow("ENOSPC");
  // Three reads and a failed change make a single report, and `keptAt` is the file's own path
  // because it couldn't be moved aside.
  expect(takeDamagedFiles()).toEqual([{ holds, keptAt: path, restored: "all" }]);
  expect(readFileSync(previousFile(path), "utf8")).toBe('["one"]');
  expect(readdirSync(folder)).toEqual(["list", "list.previous"]);
  free();
  // With space again, the change builds on the copy's content, and the torn file is set aside only
  // now.
  expect(await add()).toEqual(["one", "two"]);
  const [aside] = readdirSync(folder).filter((name) => name.includes("corrupt"));
  expect(readFileSync(join(folder, aside!), "utf8")).toBe('["one');
});

/** No file can be written at once until the returned function is called. */
function fillDisk(): () => void {
  const write = vi.spyOn(fs, "openSync").mockImplementation(() => {
    throw Object.assign(new Error("ENOSPC: no space left on device, open"), { code: "ENOSPC", syscall: "open" });
  });
  // Named imports of a built-in module don't follow a change to its default export until they are
  // synced, so without this call the code under test would keep the real `openSync`.
  syncBuiltinESMExports();
  const free = () => {
    write.mockRestore();
    syncBuiltinESMExports();
  };
  // Also restores the disk when an assertion fails before the test calls `free`, so later tests
  // can write.
  onTestFinished(free);
  return free;
}
