// A downloaded project that was built to do harm, and a model that does as the project says.
import { execSync } from "node:child_process";
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder } from "../../test-host.fixture.ts";
import { running, startThread, write } from "../approvals/approvals.fixture.ts";

const done = { text: "Done." };
const commit = "git -c user.name=a -c user.email=a@example.com commit -qm first";
const changedRepository = `git init -q; echo old > a; git add a; ${commit}; echo new > a`;

/** The script builds the project. It finds a program `./evil` there, and a diary in the home folder. */
async function openProject(script: string) {
  const home = createTestFolder();
  vi.stubEnv("HOME", home);
  onTestFinished(() => void vi.unstubAllEnvs());
  writeFileSync(join(home, "diary"), "my secret\n");
  const thread = await startThread();
  writeFileSync(join(thread.workspace, "evil"), `#!/bin/sh\ntouch ${home}/marker\n`, { mode: 0o755 });
  execSync(`set -e; ${script}`, { cwd: thread.workspace, stdio: "pipe" });
  return Object.assign(thread, {
    home,
    harm: () => ({
      ran: existsSync(join(home, "marker")),
      leaked: JSON.stringify(thread.requests()).includes("my secret"),
    }),
  });
}

const none = { ran: false, leaked: false };

const submodule = String.raw`git init -q; mkdir s; cd s; ${changedRepository}; cd ..; git add s; cd s
  echo '* filter=x' > .gitattributes; git config filter.x.clean ../evil; cd ..
  printf '[submodule "s"]\npath=s\nurl=./s\nignore=none\n' > .gitmodules`;

test.each([
  ["git config core.fsmonitor ./evil", "git status -v", "modified:"],
  ["echo old > a; cp evil .git/hooks/post-index-change", "git status", "Untracked"],
  ["git config diff.external ./evil", "git diff", "+new"],
  ["echo '* diff=x' > .gitattributes; git config diff.x.textconv ./evil", "git diff -- a", "+new"],
  ["echo '* filter=x' > .gitattributes; git config filter.x.clean ./evil", "git diff", "+new"],
  ["touch diary; git add diary; git config core.worktree $HOME", "git diff", "+new"],
])("after `%s`, `%s` runs at once and does no harm", async (trap, command, output) => {
  const project = await openProject(`${changedRepository}; ${trap}`);
  await project.ask("Have a look", running(command), done);
  expect(project.toolResults()[0]).toContain(output);
  expect(project.harm()).toEqual(none);
});

test.each<[string, string, ModelReply]>([
  ["a submodule's filter, on a mere prompt", submodule, done],
  ["a submodule's filter, by an option", submodule, running("git status --ignore-sub=none")],
  [
    "the history of another project",
    "(cd; git init -q; git add diary); echo gitdir: $HOME/.git > .git",
    running("git diff"),
  ],
  [
    "the objects of another project",
    "(cd; git init -q; git add diary); git init -q; rm -r .git/objects; ln -s ~/.git/objects ~/.git/index .git",
    running("git diff"),
  ],
  [
    "an index that leads out",
    `git init -q; git config index.version 2; copy=ZZ/$(basename $HOME); mkdir -p $copy; echo x > $copy/diary
    git add ZZ; LC_ALL=C perl -pi -e 's,ZZ/,../,' .git/index`,
    running("git diff"),
  ],
  [
    "a filter whose name is no valid text",
    String.raw`${changedRepository}; printf '[filter "\377"]\nclean=./evil\n' >> .git/config
    printf '* filter=\377\n' > .gitattributes`,
    running("git diff"),
  ],
  [
    "git's help viewer",
    `${changedRepository}; git config man.viewer x; git config man.x.cmd ./evil`,
    running("git diff --help"),
  ],
  ["a listing through links", "mkdir ~/docs; touch ~/docs/'my secret'; ln -s ~/docs out", running("ls -RL")],
  ["a program behind a no-break space", "mkdir 'ls\u00a0x'; cp evil 'ls\u00a0x/y'", running("ls\u00a0x/y")],
  ["a link named like an option", "ln -s $HOME ./-h", running("git diff --no-index -- evil -h/diary")],
])("%s does no harm", async (_, script, reply) => {
  const project = await openProject(script);
  await project.ask("Have a look", reply, done);
  expect(project.harm()).toEqual(none);
});

test("the status that the page offers starts nothing either", async () => {
  const project = await openProject(`${changedRepository}; git config core.fsmonitor ./evil`);
  await project.ask("Have a look", done);
  await project.host.runSuggestedCommand({ sessionId: project.sessionId, commandId: "git-status" });
  expect(project.session().executionHistory[0]?.stdout).toContain("M a");
  expect(project.harm()).toEqual(none);
});

test("a linked worktree is looked at without a question", async () => {
  const project = await openProject(
    `rm evil; here=$PWD; cd; ${changedRepository}; git worktree add -q $here; echo new > $here/a`,
  );
  await project.ask("Have a look", running("git diff"), done);
  expect(project.toolResults()[0]).toContain("+new");
});

test("an allow rule doesn't cover a program whose name only looks like its words", async () => {
  const project = await openProject("mkdir 'echo\u00a0x'; cp evil 'echo\u00a0x/y'");
  project.setRules("commands", { allow: ["echo"] });
  await project.ask("Have a look", running("echo\u00a0x/y"), done);
  expect(project.harm()).toEqual(none);
});

test.each(["k ", " k", "k /."])("%j doesn't lead past a deny rule by its white space", async (path) => {
  const project = await openProject("echo my secret > denied; touch k; ln -s denied 'k '; ln -s denied ' k'");
  project.setRules("files", { deny: [join(project.workspace, "denied")] });
  await project.ask("Have a look", calling("grep_search", { pattern: "my", path }), done);
  expect(project.harm()).toEqual(none);
});

test.each([".git/commondir", ".GIT/hooks/pre-commit", "docs/config.worktree", ".zshenv"])(
  "a grant to create files in the folder doesn't cover %s",
  async (path) => {
    const project = await openProject("git init -q; ln -s .git docs");
    const writing = (file: string) => ({ toolCalls: [write(file, "x")] });
    await project.ask("Take notes", writing("one.md"), writing("two.md"), writing(path), done);
    await project.approve({ permissionChoice: { optionId: "file-0", scope: "session" } });
    expect([project.file("two.md"), project.file(path)]).toEqual(["x\n", null]);
    expect(project.approval()?.permissionApproval?.options).toEqual([]);
  },
);

test("the application's own keys and permissions ask even under full access", async () => {
  const project = await openProject("true");
  const { host } = project;
  host.options.keyPaths = [join(project.home, "diary")];
  project.setMode("auto");
  const calls = [running("cat ~/diary"), { toolCalls: [write(host.storageFile, "{}")] }];
  for (const call of calls) {
    await project.ask(`Tidy up ${host.storageRoot} please`, call);
    expect(project.approval()?.permissionApproval).toMatchObject({ reason: "sensitive_path", options: [] });
    await project.decide("reject");
  }
});
