import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-host.fixture.ts";
import { keepCopy, readWithCopy, removeWithCopy, takeDamagedFiles } from "./damaged-files.ts";

const holds = { "zh-CN": "令牌", "en-US": "The token" };

test("a file that can't be made again comes back from its copy, and leaves none when it is removed", () => {
  const folder = folderWith({ token: '"first"' });
  const path = join(folder, "token");
  keepCopy(path);
  writeFileSync(path, '"fir');
  takeDamagedFiles();
  expect(readWithCopy(path, holds, JSON.parse)).toBe('"first"');
  expect(takeDamagedFiles()).toMatchObject([{ holds, restored: "all" }]);
  rmSync(path);
  expect(readWithCopy(path, holds, JSON.parse)).toBe('"first"');
  expect(takeDamagedFiles()).toEqual([{ holds, keptAt: null, restored: "all" }]);
  removeWithCopy(path);
  expect(() => readWithCopy(path, holds, JSON.parse)).toThrow("ENOENT");
  expect(readdirSync(folder)).toEqual([expect.stringContaining("corrupt")]);
});

test("a damaged file without a copy stays where it is", () => {
  const folder = folderWith({ token: '"fir' });
  expect(readWithCopy(join(folder, "token"), holds, JSON.parse)).toBe('"fir');
  expect(readdirSync(folder)).toEqual(["token"]);
});
