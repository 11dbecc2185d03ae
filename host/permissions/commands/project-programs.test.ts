import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { hostPlatform } from "../../core/platform.ts";
import { createTestFolder } from "../../test-host.fixture.ts";
import { foldersWithPrograms } from "./project-programs.ts";

test.each([
  ["\n", "\tpath = parts/one"],
  [" \n\t", 'path="parts/one" \r'],
])("the programs of a submodule are found behind an endless run of %j", (blanks, path) => {
  const folder = createTestFolder();
  for (const git of [".git", "parts/one/.git"]) mkdirSync(join(folder, git), { recursive: true });
  const command = "git checkout main";
  const place = { folder, homePath: folder, platform: hostPlatform() };
  const settings = (setting: string) => `${blanks.repeat(80_000)}[core]\n\t${setting}\n`;
  writeFileSync(join(folder, ".gitmodules"), `${blanks.repeat(80_000)}[submodule "one"]\n${path}\n`);
  writeFileSync(join(folder, "parts/one/.git/config"), settings("bare = false"));
  expect(foldersWithPrograms(command, place)).toEqual([]);
  writeFileSync(join(folder, "parts/one/.git/config"), settings("hooksPath = ../evil"));
  expect(foldersWithPrograms(command, place)).toHaveLength(1);
});
