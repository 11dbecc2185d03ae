/*
 * Builds real folders and git settings on disk and checks how commands are judged against them.
 * The repositories hold only the few files that the judgement reads, and no command is run. Where
 * settings are rewritten between two calls, each call gets its own fresh search record by default,
 * so an earlier answer can't hide the change.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { hostPlatform } from "../../core/platform.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { guardedPathReason } from "./guarded-paths.ts";
import { repositoriesWithPrograms } from "./project-programs.ts";

test.each([
  ["\n", "\tpath = parts/one"],
  [" \n\t", 'path="parts/one" \r'],
])("the programs of a submodule are found behind an endless run of %j", (blanks, path) => {
  const folder = createTestFolder();
  for (const git of [".git", "parts/one/.git"]) mkdirSync(join(folder, git), { recursive: true });
  const command = "git checkout main";
  const place = { folder, homePath: folder, platform: hostPlatform() };
  // The second row repeats three characters, which makes 240,000 blanks before the section. A
  // pattern that tried them again from each position would take time that grows with the square of
  // that.
  const settings = (setting: string) => `${blanks.repeat(80_000)}[core]\n\t${setting}\n`;
  writeFileSync(join(folder, ".gitmodules"), `${blanks.repeat(80_000)}[submodule "one"]\n${path}\n`);
  writeFileSync(join(folder, "parts/one/.git/config"), settings("bare = false"));
  expect(repositoriesWithPrograms(command, place)).toEqual([]);
  // Only this setting differs from the call before, so the new result must come from the
  // submodule's config.
  writeFileSync(join(folder, "parts/one/.git/config"), settings("hooksPath = ../evil"));
  expect(repositoriesWithPrograms(command, place)).toHaveLength(1);
});

test("a command whose patterns lead into too many folders is judged at once, as one that nobody can see through", () => {
  const root = createTestFolder();
  // 33 names on two levels give 1,089 folders, and `../../` leads from `0/0` back to their root.
  const names = Array.from({ length: 33 }, (_, index) => String(index));
  for (const path of names.flatMap((one) => names.map((other) => join(root, one, other)))) {
    mkdirSync(path, { recursive: true });
  }
  const place = { folder: join(root, "0/0"), homePath: root, platform: hostPlatform() };
  const command = `${"cd ../../*/*/*;".repeat(50)} git add .`;
  // The command itself is returned in place of repositories when the folders can't all be told.
  expect(repositoriesWithPrograms(command, place)).toEqual([command]);
  // Where nothing is guarded, all those folders are alike.
  const rules = { allow: [], ask: [], deny: [] };
  expect(guardedPathReason(command, place.folder, rules, place)).toBeNull();
  expect(guardedPathReason("cat ../../*/*/*", place.folder, rules, place)).toBeNull();
});

test("of more repositories than are looked at, one that names a program is never passed over", () => {
  const folder = createTestFolder();
  const gits = Array.from({ length: 40 }, (_, index) => join(folder, `part-${index}`, ".git"));
  for (const git of gits) {
    mkdirSync(git, { recursive: true });
    writeFileSync(join(git, "HEAD"), "ref: refs/heads/main\n");
  }
  const place = { folder, homePath: folder, platform: hostPlatform() };
  for (const git of gits) {
    writeFileSync(join(git, "config"), "[core]\n\thooksPath = ../evil\n");
    // Either the repository or the whole command may come back; only an empty list would let the
    // program through unnoticed.
    expect(repositoriesWithPrograms("cd part-* && git commit -m x", place)).not.toEqual([]);
    // Emptied again so that in each round just one of the 40 names a program, whatever its place
    // in the order.
    writeFileSync(join(git, "config"), "");
  }
});
