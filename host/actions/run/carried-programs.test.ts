/*
 * Runs git and a file search twice, first with scripts in place of both programs and then with
 * paths at which nothing exists, to see which program answers.
 */
import { chmodSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { runGit } from "../../core/programs/git.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { buildGlobSearchSuggestion } from "../local/search-commands.ts";

test("git and searches use the programs that the application carries, and the system's where those are missing", {
  tags: "posix",
}, async () => {
  const folder = folderWith({ git: "#!/bin/sh\necho carried git", rg: "#!/bin/sh\necho carried rg" });
  for (const name of ["git", "rg"]) chmodSync(join(folder, name), 0o755);
  // The host is created before runGit is called, because runGit is handed no program path of its
  // own.
  async function outputsWith(programs: string) {
    const options = { gitExecutablePath: join(programs, "git"), ripgrepExecutablePath: join(programs, "rg") };
    const host = createTestHost(createTestFolder(), options);
    addTestSession(host, "thread", folder);
    const search = buildGlobSearchSuggestion("rg", folder);
    const found = await host.executeProviderInfoToolCommand(search, "thread", 20_000, false);
    return [(await runGit(folder, ["--version"])).stdout, found.stdout].map((output) => output.trim());
  }
  expect(await outputsWith(folder)).toEqual(["carried git", "carried rg"]);
  // The second folder is empty, so the installed programs answer. The search still looks in the
  // first folder, where the script named rg is the file it finds.
  expect(await outputsWith(createTestFolder())).toEqual([
    expect.stringMatching(/^git version/),
    expect.stringMatching(/\/rg$/),
  ]);
});
