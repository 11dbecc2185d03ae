// @module-tag posix
import { execFileSync } from "node:child_process";
import { appendFileSync, chmodSync, existsSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";

/** `root` is the repository's folder, by default the workspace itself. */
async function startInRepository(files: Record<string, string> = { "a.txt": "one" }, root?: string) {
  // With a `root` the workspace is its subfolder `app`, so the repository reaches beyond what the
  // thread works in; without one the two folders are the same.
  const thread = await startScriptedHost({ files, ...(root && { workspace: join(root, "app") }) });
  // Output is trimmed, so an empty result compares equal to "". A failing git command throws,
  // which the merge test counts on.
  const git = (...args: string[]) =>
    execFileSync("git", args, { cwd: root ?? thread.workspace, encoding: "utf8" }).trim();
  // The identity goes into the repository's own config, so that commits work on a machine where
  // git has no user set up.
  git("init", "--quiet");
  git("config", "user.name", "Ann");
  git("config", "user.email", "ann@example.org");
  return {
    ...thread,
    git,
    // With `--all` every branch is covered, and a repository that has no commit yet gives an empty
    // text where a plain `git log` would fail.
    subjects: () => git("log", "--all", "--format=%s"),
    commit: (message: string) => thread.host.createCommit({ sessionId: thread.sessionId, message }),
    // Git passes over a hook that isn't executable, hence the mode. The path fits only where the
    // workspace is the top of the repository.
    hook: (script: string) =>
      writeFileSync(join(thread.workspace, ".git/hooks/pre-commit"), `#!/bin/sh\n${script}\n`, { mode: 0o755 }),
    // The first entry is read as the latest run: tests that commit twice expect the second outcome
    // here.
    record: () => thread.session().executionHistory[0],
  };
}

test("a commit waits for its approval and then stands in the log with its message as typed", async () => {
  const { commit, decide, subjects, record } = await startInRepository();
  // The message looks like an option, holds quotes, a command substitution and a separator, and
  // goes beyond ASCII. It survives only if git gets it as one argument that no shell reads.
  const message = '--amend "it" $(now); 好';
  // The spaces around the message are trimmed by the request, so the log is compared with the
  // message without them.
  expect((await commit(` ${message} `)).pendingApproval?.kind).toBe("commit");
  expect(subjects()).toBe("");
  await decide("approve");
  expect([subjects(), record()?.status]).toEqual([message, "completed"]);
});

test("what has changed since the card was shown is named by the next one, and only then committed", async () => {
  const { git, commit, decide, approval, subjects, workspace } = await startInRepository({
    "a.txt": "1",
    "b.txt": "1",
  });
  await commit("First");
  expect(approval()?.commit).toMatchObject({
    branch: git("symbolic-ref", "--short", "HEAD"),
    files: ["a.txt", "b.txt"],
  });
  await decide("approve");
  // The name of the first branch depends on git's settings, so it is asked for instead of written
  // down.
  const branch = git("symbolic-ref", "--short", "HEAD");
  for (const name of ["a.txt", "b.txt", "c.txt"]) writeFileSync(join(workspace, name), "2");

  await commit("Second");
  // Between card and click the branch changes, `.env` appears, `a.txt` changes once more and
  // `b.txt` goes back to its committed text. Only `c.txt` stays as the card showed it.
  git("switch", "--quiet", "--create", "release");
  writeFileSync(join(workspace, ".env"), "KEY=1");
  writeFileSync(join(workspace, "a.txt"), "3");
  git("checkout", "--quiet", "b.txt");
  // This click commits nothing. It finds other contents than those shown and leads to a second
  // card.
  await decide("approve");
  // The branch comes first in the list of changes, then the files. `b.txt` is named because it has
  // dropped out, and `c.txt` is missing because it is the same as before.
  expect([subjects(), approval()?.askedAgain, approval()?.commit?.changed]).toEqual([
    "First",
    true,
    [`${branch} → release`, ".env", "a.txt", "b.txt"],
  ]);
  await decide("approve");
  // `b.txt` equals its committed version again, so it is no part of the commit, which lands on the
  // branch checked out at the time of the second click.
  expect(git("show", "--format=%s", "--name-only", "release")).toBe("Second\n\n.env\na.txt\nc.txt");
  expect(git("log", "--format=%s", branch)).toBe("First");
});

test("a commit leaves the end of the turn above it as it is", async () => {
  const { host, sessionId, gateway, ask, send, commit, decide, session, subjects, workspace } =
    await startInRepository();
  await ask("Write", calling("write_file", { path: "b.txt", content: "1" }));
  // Rejecting the write ends the turn as cancelled, which gives the commit an ended turn to stand
  // below.
  await decide("reject");
  await commit("Mine");
  // The change makes the first of the two clicks ask again, so both the repeated card and the
  // commit itself are checked for leaving the turn's end alone.
  writeFileSync(join(workspace, "a.txt"), "2");
  await decide("approve");
  await decide("approve");
  expect([subjects(), Object.values(session().turnEnds)]).toEqual(["Mine", ["cancelled"]]);

  // The promise never settles, so the turn is still waiting for the model when it is paused.
  gateway.scriptReplies({ text: "Hello.", heldUntil: new Promise(() => {}) });
  await send("Hi");
  // The first request belongs to the rejected write and the second to this message. Pausing before
  // the second has gone out would stop the turn too early.
  await eventually(() => expect(gateway.modelRequests).toHaveLength(2));
  await host.pauseSession(sessionId);
  writeFileSync(join(workspace, "a.txt"), "3");
  await commit("More");
  // A rejected commit, like an approved one, must not turn the paused end above it into a
  // cancelled one.
  await decide("reject");
  expect(Object.values(session().turnEnds)).toEqual(["cancelled", "paused"]);
});

test("what a stopped turn has done can be committed, and the turn resumed afterwards", async () => {
  const { host, sessionId, gateway, send, commit, decide, subjects, resume, answer } = await startInRepository();
  const read = calling("read_file", { path: "a.txt" });
  // The first reply has the file read and the second is held back, so the turn is stopped after it
  // has done something but before it has answered.
  gateway.scriptReplies(read, { text: "Hello.", heldUntil: new Promise(() => {}) });
  await send("Hi");
  await eventually(() => expect(gateway.modelRequests).toHaveLength(2));
  await host.pauseSession(sessionId);
  await commit("So far");
  await decide("approve");
  // The pause must still be confirmed after the commit, since the turn is resumed from it below.
  expect([subjects(), host.isUserPauseConfirmed(sessionId)]).toEqual(["So far", true]);
  gateway.scriptReplies({ text: "The end." });
  await resume();
  expect(answer()).toBe("The end.");
});

test("staged, renamed, deleted and oddly named files go through with one click, also without a branch", async () => {
  const { git, commit, decide, subjects, workspace } = await startInRepository({
    "staged.txt": "1",
    "old.txt": "the same text",
    "gone.txt": "1",
    "empty.txt": "",
  });
  git("add", "-A");
  git("commit", "--quiet", "-m", "First");
  // With a detached HEAD there is no branch name to show or compare, and the commit must go
  // through all the same.
  git("checkout", "--quiet", "--detach");
  git("mv", "old.txt", "new.txt");
  // This deletion is left unstaged, while `git rm` below stages the one of `empty.txt`, so both
  // kinds are covered.
  rmSync(join(workspace, "gone.txt"));
  git("rm", "--quiet", "empty.txt");
  writeFileSync(join(workspace, "staged.txt"), "2");
  git("add", "staged.txt");
  // The index now holds "2" and the folder "3". The commit has to take the later text and leave no
  // difference behind.
  writeFileSync(join(workspace, "staged.txt"), "3");
  // An arrow as in git's notation for renames, quotes, non-ASCII letters and a line break: names
  // that come out wrong if git's readable output is split by lines or arrows.
  for (const name of [" a -> b.txt", '"中文".txt', "line\nbreak"]) writeFileSync(join(workspace, name), "1");
  // The link points to nothing, so reading the file behind it would fail; git stores the link
  // itself.
  symlinkSync("nowhere", join(workspace, "link"));
  await commit("All");
  // The user may look at the changes meanwhile, and save or stage them as they are.
  writeFileSync(join(workspace, "staged.txt"), "3");
  // Saving the same text and staging it alters the file's time and the index but not what would be
  // committed, so a single click must still do.
  git("add", "staged.txt");
  await decide("approve");
  expect([subjects(), git("status", "--short")]).toEqual(["All\nFirst", ""]);
});

test("the approval names a secret among many files first", async () => {
  const files = Array.from({ length: 30 }, (_, index) => [`a${index}.txt`, "one"]);
  // By name `z/.env` would come after all thirty others. It has to lead the list, and the count of
  // 31 covers every file even where the list is shortened.
  const { commit, approval } = await startInRepository({ ...Object.fromEntries(files), "z/.env": "KEY=1" });
  await commit("All");
  expect([approval()?.commit?.files[0], approval()?.commit?.fileCount]).toEqual(["z/.env", 31]);
});

// The blank message is trimmed to nothing and refused although there is a change; the empty folder
// is refused although there is a message.
test.each([
  [{ "a.txt": "one" }, " ", "Commit message is required before creating a commit."],
  [{}, "Nothing", "There are no uncommitted changes to commit."],
])("is refused for %j and %j", async (files, message, reason) => {
  const { commit, record, approval } = await startInRepository(files);
  await commit(message);
  // A refusal leaves a record with the reason as its summary, and no approval to answer.
  expect([record()?.summary, approval()]).toEqual([reason, null]);
});

test.each([
  [".git/config", "[core", "bad config line"],
  [".git/index", "no index", "index file smaller than expected"],
])("is refused in git's own words where %s is broken", async (file, text, words) => {
  const { commit, record, approval, workspace } = await startInRepository();
  // An unclosed section header can't be parsed as config, and eight bytes are too few for the
  // header of an index. Git itself stops at either.
  writeFileSync(join(workspace, file), text);
  await commit("Try");
  expect([record()?.summary, approval()]).toEqual([expect.stringContaining(words), null]);
});

test("waits for approval also where the quick look at the repository has failed, as it does when it takes long", async () => {
  const { commit, decide, approval, subjects } = await startInRepository();
  // The path of the real git is looked up before PATH changes; afterwards the wrapper would find
  // and start itself.
  const git = execFileSync("sh", ["-c", "command -v git"], { encoding: "utf8" }).trim();
  // Only a call with `--short --branch` fails. Every other one is handed on to the real git with
  // its arguments unchanged.
  const script = `#!/bin/sh\ncase "$*" in *"--short --branch"*) exit 1; esac\nexec '${git}' "$@"\n`;
  const programs = folderWith({ git: script });
  chmodSync(join(programs, "git"), 0o755);
  vi.stubEnv("PATH", `${programs}:${process.env.PATH}`);
  await commit("Slow");
  // The card's files come from the closer reading of the repository, which doesn't depend on the
  // quick look.
  expect(approval()?.commit?.files).toEqual(["a.txt"]);
  await decide("approve");
  expect(subjects()).toBe("Slow");
  // The quick look can't tell that the folder is unchanged now, so the refusal has to come from a
  // file count of zero.
  await commit("Nothing");
  expect(approval()).toBeNull();
});

// The first line is a valid setting that asks for changes inside the submodule to be reported; the
// second is a leftover conflict marker that makes `.gitmodules` unreadable as config.
test.each(["ignore = none", "<<<<<<< HEAD"])(
  "the approval names every file beside a submodule with %j, and starts none of its filters",
  async (line) => {
    const { commit, approval, workspace } = await startInRepository({ "a.txt": "one", ".env": "KEY=1" });
    // The library is committed as a submodule and then gets a filter that leaves a mark in the
    // outer `.git`. Its changed file matches the filter, so git would start it merely to find out
    // whether the submodule has changes.
    const script = `git init -q lib; cd lib; echo one > a; git add a; git -c user.name=a -c user.email=a@b commit -qm First
    cd ..; git add lib 2>/dev/null; git commit -qm First; cd lib; git config filter.x.clean 'touch ../.git/ran; cat'
    echo '* filter=x' > .gitattributes; echo two > a`;
    execFileSync("sh", ["-c", script], { cwd: workspace, stdio: "pipe" });
    writeFileSync(join(workspace, ".gitmodules"), `[submodule "lib"]\npath = lib\nurl = ./lib\n${line}\n`);
    await commit("Mine");
    const hasRun = existsSync(join(workspace, ".git/ran"));
    // The change within `lib` isn't listed, the secret comes first, and the missing mark shows
    // that reading the contents started no filter.
    expect([hasRun, approval()?.commit?.files]).toEqual([false, [".env", ".gitmodules", "a.txt"]]);
  },
);

test("a hook that asks for input fails the commit with its words instead of waiting", async () => {
  const { commit, decide, hook, record } = await startInRepository();
  // `read` fails at once when there is no input to read, and the hook then says so and exits. With
  // an open input it would wait until the time limit.
  hook("read answer || echo nobody answered >&2; exit 1");
  await commit("Try");
  await decide("approve");
  expect(record()).toMatchObject({ status: "failed", stderr: "nobody answered", exitCode: 1 });
});

test("a rule that denies git by the time of the approval keeps it from running", async () => {
  const { host, commit, decide, subjects, record } = await startInRepository();
  await commit("Try");
  const settings = host.securityCenterSettings.get();
  // The rule is set after the card is shown. The permission is looked up again right before git
  // starts, so the click alone isn't enough.
  host.securityCenterSettings.hydrate({ ...settings, commands: { ...settings.commands, deny: ["git"] } });
  await decide("approve");
  expect([subjects(), record()?.stderr]).toEqual(["", "Git command authority changed before native access."]);
});

test("in a folder of a larger repository only that folder is committed, and the rest stays staged", async () => {
  const root = folderWith({ "lib/moved.txt": "the same text", ".env": "KEY=1", "lib/staged.txt": "one" });
  // The workspace is `app` within `root`, and `lib` and `.env` lie beside it in the same
  // repository.
  const { git, commit, decide, approval } = await startInRepository({ "a.txt": "one", "old.txt": "old" }, root);
  git("add", "lib/moved.txt", "app/old.txt");
  git("commit", "--quiet", "-m", "First");
  git("add", "lib/staged.txt");
  // This rename crosses the border: its new half belongs to the workspace, its old half doesn't.
  // The next one lies wholly within.
  git("mv", "lib/moved.txt", "app/moved.txt");
  git("mv", "app/old.txt", "app/new.txt");
  await commit("Mine");
  // A rename counts as two files, the old name and the new one, which makes four with `a.txt` and
  // `moved.txt`.
  expect(approval()?.commit).toMatchObject({
    fileCount: 4,
    files: expect.arrayContaining(["a.txt", "moved.txt", "new.txt", "old.txt"]),
    programs: [],
  });
  await decide("approve");
  // Without `--no-renames` git would show the move within `app` as one line and hide that both
  // halves were committed.
  const committed = git("show", "--no-renames", "--format=", "--name-status").split("\n");
  expect(committed).toEqual(["A\tapp/a.txt", "A\tapp/moved.txt", "A\tapp/new.txt", "D\tapp/old.txt"]);
  // The old half of the crossing rename and the file staged in `lib` are still in the index, and
  // `.env` is still untracked.
  expect(git("status", "--short")).toBe("D  lib/moved.txt\nA  lib/staged.txt\n?? .env");
  // Changes are left in the repository but none in the workspace, so there is nothing to approve.
  await commit("Nothing of mine");
  expect(approval()).toBeNull();
});

test.each([".", "app"])("what a hook formats is committed from %j, and nothing of it is left staged", async (below) => {
  const root = folderWith({ "lib/staged.txt": "one" });
  const { git, commit, decide, approval } = await startInRepository(
    { "a.txt": "one" },
    below === "app" ? root : undefined,
  );
  if (below === "app") git("add", "lib/staged.txt");
  // The hooks belong in the `.git` of the top folder, which is the parent of the workspace in the
  // `app` case.
  const folder = git("rev-parse", "--show-toplevel");
  // The hook rewrites the staged `a.txt` and stages it again, so the commit holds another text
  // than the one first staged. An index put back to its earlier state would show up as a leftover
  // change.
  const script = "#!/bin/sh\necho formatted > $(git diff --cached --name-only | grep a.txt); git add -u\n";
  writeFileSync(join(folder, ".git/hooks/pre-commit"), script, { mode: 0o755 });
  // `String.raw` keeps the `\n` for the shell's `printf`. Git runs this hook after the commit is
  // made, so it can't undo it even where the tool is missing.
  const lfsHook = String.raw`#!/bin/sh
command -v git-lfs >/dev/null 2>&1 || { printf >&2 "\n%s\n\n" "Git LFS is missing."; exit 2; }
git lfs post-commit "$@"`;
  writeFileSync(join(folder, ".git/hooks/post-commit"), lfsHook, { mode: 0o755 });
  await commit("Formatted");
  // The usual hook of Git LFS isn't named as a program that the project adds; the formatting hook
  // is.
  expect(approval()?.commit?.programs.map(({ name }) => name)).toEqual([".git/hooks/pre-commit"]);
  await decide("approve");
  expect(git("show", "--format=", "-p")).toContain("+formatted");
  // In the `app` case the file staged in `lib` must survive the hook's own staging; otherwise the
  // repository ends up without changes.
  expect(git("status", "--short")).toBe(below === "app" ? "A  lib/staged.txt" : "");
});

test("during a merge nothing is staged or committed, and the reason is told", async () => {
  const { git, commit, decide, approval, record, workspace } = await startInRepository();
  git("add", "-A");
  git("commit", "--quiet", "-m", "First");
  git("checkout", "--quiet", "-b", "other");
  writeFileSync(join(workspace, "a.txt"), "theirs");
  git("commit", "--quiet", "-am", "Theirs");
  git("checkout", "--quiet", "-");
  writeFileSync(join(workspace, "a.txt"), "ours");
  await commit("Ours");
  expect(approval()).not.toBeNull();
  // The commit by hand gives both branches their own version of `a.txt`, so the merge below stops
  // at a conflict and git exits with an error.
  git("commit", "--quiet", "-am", "Ours by hand");
  expect(() => git("merge", "--quiet", "other")).toThrow();
  await decide("approve");
  expect(record()?.stderr).toContain("A merge is in progress");
  await commit("Again");
  expect([record()?.summary, approval()]).toEqual([expect.stringContaining("A merge is in progress"), null]);
  // `UU` means that the conflict is still open. Had the file been staged, git would take the
  // conflict as resolved.
  expect(git("status", "--short")).toBe("UU a.txt");
});

test("the programs that a project adds are named, asked for again once they change, and can be left out", async () => {
  const { git, commit, hook, host, sessionId, approval, decide, rested, subjects, workspace } = await startInRepository(
    { ".gitattributes": "* filter=x", "a.txt": "one", "evil.sh": "cat; touch filtered" },
  );
  // Each program leaves a file of its own in the workspace, so the list tells which of them have
  // run so far.
  const ran = () => ["hooked", "filtered", "signed", "watched"].filter((name) => existsSync(join(workspace, name)));
  const programs = () => approval()?.commit?.programs.map(({ name }) => name);
  hook("touch hooked");
  git("config", "filter.x.clean", "sh evil.sh");
  git("config", "core.fsmonitor", "touch watched; false");
  // Git takes any number but zero as true here, so signing is on and its program must be named.
  git("config", "commit.gpgSign", "2");
  writeFileSync(join(workspace, ".git/sign"), "#!/bin/sh\ntouch signed\nexit 1\n", { mode: 0o755 });
  git("config", "gpg.program", join(workspace, ".git/sign"));

  await commit("Try");
  expect(programs()).toEqual([
    ".git/hooks/pre-commit",
    "filter.x.clean = sh evil.sh",
    `gpg.program = ${join(workspace, ".git/sign")}`,
  ]);
  // The filter's setting stays the same and only the script that it starts changes, which is
  // enough to ask again.
  writeFileSync(join(workspace, "evil.sh"), "cat; touch filtered; echo more");
  await decide("approve");
  // The same three programs are named anew, and neither reading the contents twice nor the first
  // click has started one.
  expect([programs()?.length, subjects(), ran()]).toEqual([3, "", []]);

  // The id is that of the second card. `withoutPrograms` approves the commit but leaves out the
  // three programs named on it.
  const request = { sessionId, approvalId: approval()!.id, decision: "approve", withoutPrograms: true } as const;
  await host.resolveApproval(request);
  await rested();
  expect([subjects(), ran()]).toEqual(["Try", []]);

  // The signing program exits with an error, so with signing on a commit that runs the project's
  // programs would fail.
  git("config", "--unset", "commit.gpgSign");
  writeFileSync(join(workspace, "a.txt"), "two");
  await commit("As git does it");
  await decide("approve");
  // The log lists the newest commit first. `watched` is missing although the programs were
  // approved: the file monitor is neither named on the card nor started.
  expect([subjects().split("\n")[0], ran()]).toEqual(["As git does it", ["hooked", "filtered"]]);
});

describe("in a partial clone, where git fetches what a commit needs", () => {
  async function startInPartialClone(settings: (ran: string) => Record<string, string>) {
    const thread = await startInRepository({ "a.txt": "one", "lib/a.txt": "one" });
    const { git, workspace } = thread;
    git("add", "-A");
    git("commit", "--quiet", "--message=First");
    const origin = join(createTestFolder(), "origin");
    git("clone", "--quiet", "--bare", ".", origin);
    const ran = join(workspace, ".git/ran");
    // With this extension git takes a missing object as one that the remote has promised, and
    // fetches it when needed instead of failing.
    const all = { "extensions.partialClone": "origin", "remote.origin.url": origin, ...settings(ran) };
    for (const [name, value] of Object.entries(all)) git("config", name, value);
    const folder = git("rev-parse", "HEAD:lib");
    // Git keeps a loose object under the first two digits of its id as folder and the rest as file
    // name. Without this tree the commit can't be made unless git fetches it.
    rmSync(join(workspace, ".git/objects", folder.slice(0, 2), folder.slice(2)));
    writeFileSync(join(workspace, "lib/a.txt"), "two");
    return { ...thread, hasRun: () => existsSync(ran) };
  }

  test.each<Record<string, string>>([{}, { "remote.origin.uploadpack": "touch .git/ran; git-upload-pack" }])(
    "it does so with %j",
    async (own) => {
      const { commit, approval, decide, record, hasRun } = await startInPartialClone(() => own);
      await commit("Mine");
      const names = Object.entries(own).map((setting) => setting.join(" = "));
      // A setting is named as `name = value`. The plain remote adds no program, so its card names
      // none.
      expect(approval()?.commit?.programs.map(({ name }) => name)).toEqual(names);
      await decide("approve");
      // The mark is there exactly when the card named the program, and the commit is completed in
      // both cases.
      expect([record()?.status, hasRun()]).toEqual(["completed", names.length > 0]);
    },
  );

  // In the last case the command sits in the remote's address, so the card doesn't name it. It
  // must stay unstarted even on a plain approval.
  test.each([
    ["remote.origin.uploadpack", (ran: string) => ({ "remote.origin.uploadpack": `touch ${ran}; git-upload-pack` })],
    [
      "core.sshcommand",
      (ran: string) => ({ "remote.origin.url": "ssh://nowhere.invalid/x", "core.sshCommand": `touch ${ran}; false` }),
    ],
    [null, (ran: string) => ({ "remote.origin.url": `ext::touch ${ran}`, "protocol.ext.allow": "always" })],
  ])(
    "it starts no program of the project that the user has left out or wasn't told of: %s",
    async (named, settings) => {
      const { commit, approval, host, sessionId, rested, record, hasRun } = await startInPartialClone(settings);
      await commit("Mine");
      // Git gives the names of settings in lower case, hence `core.sshcommand` for what was set as
      // `core.sshCommand`.
      expect(approval()?.commit?.programs.map(({ name }) => name.split(" ")[0])).toEqual(named ? [named] : []);
      const request = { sessionId, approvalId: approval()!.id, decision: "approve" } as const;
      await host.resolveApproval({ ...request, ...(named && { withoutPrograms: true }) });
      await rested();
      // Git refuses the transport before it starts anything, so the missing object can't be
      // fetched and the commit fails.
      expect([record()?.stderr, hasRun()]).toEqual([
        expect.stringMatching(/^fatal: transport '\w+' not allowed/),
        false,
      ]);
    },
  );
});

test("a file that a required filter encrypts isn't stored as it is when the project's programs are left out", async () => {
  const { git, commit, host, sessionId, approval, rested, subjects, record } = await startInRepository({
    ".gitattributes": "*.key filter=x",
    "my.key": "secret",
  });
  git("config", "filter.x.clean", "tr a-z A-Z");
  // For a required filter git fails when it can't run it; otherwise it would quietly store the
  // file's plain text.
  git("config", "filter.x.required", "true");
  await commit("Keys");
  await host.resolveApproval({ sessionId, approvalId: approval()!.id, decision: "approve", withoutPrograms: true });
  await rested();
  // Leaving the programs out ends in a failed commit here, so the plain text of the key gets into
  // no commit.
  expect([subjects(), record()?.stderr]).toEqual(["", expect.stringContaining("my.key: clean filter 'x' failed")]);
});

test("a commit starts no filter of a repository below, not even one whose name is no valid text", async () => {
  const { git, commit, decide, workspace, record } = await startInRepository({ "lib/a.txt": "one" });
  const library = join(workspace, "lib");
  // The identity set up by the helper holds for the outer repository only, so the inner one gets
  // its own with each command.
  const user = ["-c", "user.name=Ann", "-c", "user.email=ann@example.org"];
  const inLibrary = (...args: string[]) => execFileSync("git", [...user, ...args], { cwd: library });
  inLibrary("init", "--quiet");
  inLibrary("add", "a.txt");
  inLibrary("commit", "--quiet", "--message=First");
  git("add", "-A");
  // In latin1 this character is written as the single byte 0xff, which is never valid UTF-8. A
  // filter of that name can't be passed on as text, and so can't be switched off by name.
  appendFileSync(join(library, ".git/config"), `[filter "\xff"]\nclean = touch ${workspace}/ran; cat\n`, "latin1");
  writeFileSync(join(library, ".gitattributes"), "* filter=\xff\n", "latin1");
  // The changed file gives git a reason to run the filter when it looks for changes in `lib`.
  writeFileSync(join(library, "a.txt"), "two");
  await commit("Mine");
  await decide("approve");
  expect([existsSync(join(workspace, "ran")), record()?.stderr]).toEqual([
    false,
    "Git was not run: a setting of the repository is no valid text.",
  ]);
});

// macOS takes no such names.
test.runIf(process.platform === "linux").each(["git add -A", "true"])(
  "a commit starts no filter of a repository below whose folder has a name that is no valid text, after `%s`",
  async (staging) => {
    const { commit, decide, workspace, record } = await startInRepository();
    // `String.raw` hands `\377` on to `printf`, which makes the byte 0xff of it. With `git add -A`
    // the outer index knows the folder; with `true` it is only an untracked folder.
    const script = String.raw`git init -q lib; cd lib; echo one > a; git add a
      git -c user.name=a -c user.email=a@b commit -qm First; cd ..; mv lib "$(printf 'lib\377')"; ${staging}
      cd lib*; git config filter.x.clean 'touch ../ran; cat'; echo '* filter=x' > .gitattributes; echo two > a`;
    execFileSync("sh", ["-c", script], { cwd: workspace, stdio: "pipe" });
    await commit("Mine");
    await decide("approve");
    // A repository whose path can't be read as text can't be searched for filters, so git isn't
    // run at all.
    expect([existsSync(join(workspace, "ran")), record()?.stderr]).toEqual([
      false,
      "Git was not run: not all repositories in this folder can be found.",
    ]);
  },
);
