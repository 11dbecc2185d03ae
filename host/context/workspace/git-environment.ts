// A repository's own settings can name programs that even `git status` starts. Opening a downloaded project must run none.
import { devNull } from "node:os";
import { gitEnvironment, runGit } from "../../core/programs/git.ts";

const switchedOff = {
  "core.fsmonitor": "false",
  "core.hooksPath": devNull,
  "diff.external": "",
  // A submodule's settings are not read below, so its working tree is not examined.
  "diff.ignoreSubmodules": "dirty",
};

const programSetting = /^(?:filter\..*\.(?:clean|smudge|process|required)|diff\..*\.(?:textconv|command))$/is;
const submoduleSetting = /^submodule\..*\.(?:ignore|url|active)$/is;

/**
 * Only for looking at a repository: a commit needs its filters. The person's global settings stay in force. Returns null
 * when the settings can't be read.
 */
export async function harmlessGitEnvironment(folder: string, timeoutMs: number): Promise<NodeJS.ProcessEnv | null> {
  const listing = await runGit(folder, ["config", "--list", "--show-scope", "--name-only", "-z"], { timeoutMs });
  if (listing.exitCode !== 0) return null;
  const settings = Object.entries(switchedOff);
  for (const [, scope, name = ""] of listing.stdout.matchAll(/([^\0]*)\0([^\0]*)\0/g)) {
    if (scope !== "local" && scope !== "worktree") continue;
    if (programSetting.test(name)) settings.push([name, ""]);
    else if (submoduleSetting.test(name)) settings.push([name.replace(/\w+$/, "ignore"), "dirty"]);
  }
  const variables = settings.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ]);
  return {
    ...gitEnvironment(),
    ...Object.fromEntries(variables),
    GIT_CONFIG_COUNT: String(settings.length),
    // Refreshing the index would take a lock from under the person's own git.
    GIT_OPTIONAL_LOCKS: "0",
    GIT_NO_LAZY_FETCH: "1",
  };
}
