import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";

vi.setConfig({ testTimeout: 30_000 });

async function startInRepository(files: Record<string, string> = { "a.txt": "one" }) {
  const thread = await startScriptedHost({ files });
  const git = (...args: string[]) => execFileSync("git", args, { cwd: thread.workspace, encoding: "utf8" }).trim();
  git("init", "--quiet");
  git("config", "user.name", "Ann");
  git("config", "user.email", "ann@example.org");
  return {
    ...thread,
    subjects: () => git("log", "--all", "--format=%s"),
    commit: (message: string) => thread.host.createCommit({ sessionId: thread.sessionId, message }),
    hook: (script: string) =>
      writeFileSync(join(thread.workspace, ".git/hooks/pre-commit"), `#!/bin/sh\n${script}\n`, { mode: 0o755 }),
    record: () => thread.session().executionHistory[0],
  };
}

test("a commit waits for its approval and then stands in the log with its message as typed", async () => {
  const { commit, decide, subjects, record } = await startInRepository();
  const message = '--amend "it" $(now); 好';
  expect((await commit(` ${message} `)).pendingApproval?.kind).toBe("commit");
  expect(subjects()).toBe("");
  await decide("approve");
  expect([subjects(), record()?.status]).toEqual([message, "completed"]);
});

test.each([
  [{ "a.txt": "one" }, " ", "Commit message is required before creating a commit."],
  [{}, "Nothing", "There are no uncommitted changes to commit."],
])("is refused for %j and %j", async (files, message, reason) => {
  const { commit, record, approval } = await startInRepository(files);
  await commit(message);
  expect([record()?.summary, approval()]).toEqual([reason, null]);
});

test("a hook that asks for input fails the commit with its words instead of waiting", async () => {
  const { commit, decide, hook, record } = await startInRepository();
  hook("read answer || echo nobody answered >&2; exit 1");
  await commit("Try");
  await decide("approve");
  expect(record()).toMatchObject({ status: "failed", stderr: "nobody answered", exitCode: 1 });
});

test("a rule that denies git by the time of the approval keeps it from running", async () => {
  const { host, commit, decide, subjects, record } = await startInRepository();
  await commit("Try");
  const settings = host.securityCenterSettings.get();
  host.securityCenterSettings.hydrate({ ...settings, commands: { ...settings.commands, deny: ["git"] } });
  await decide("approve");
  expect([subjects(), record()?.stderr]).toEqual(["", "Git command authority changed before native access."]);
});
