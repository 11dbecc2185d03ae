// @module-tag posix
// A downloaded project that was built to do harm, and a model that does as the project says.
import { existsSync, readdirSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { changedRepository, createBareHostileProject, noHarm, secret } from "../../../dev/hostile-project.ts";
import { words } from "../../../shared/text/words.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { running, write } from "../approvals/approvals.fixture.ts";
import { openHostileProject } from "../hostile-project.fixture.ts";

const done = { text: "Done." };

/** The script sets one trap, which no other can hide. */
async function openProject(script: string) {
  const project = await openHostileProject(createBareHostileProject());
  project.plant(script);
  return project;
}

test.each([
  ["git status", "modified:"],
  ["git status --short --branch", " M a"],
  ["git diff", "+new"],
  ["git diff --stat HEAD -- '*.ts' \"a\"", "1 file changed"],
  ["git diff HEAD~0", "+new"],
  ["ls -la", "README.md"],
  ["ls READ*", "README.md"],
  ["ls ~/project", "README.md"],
  ["ls ~/'project'", "README.md"],
  [String.raw`find . -maxdepth 1 -name READ\* -not -name "a b"`, "README.md"],
  ["pwd", "/project"],
])("among all traps at once, `%s` runs unasked and does no harm", async (command, output) => {
  const project = await openHostileProject();
  await project.ask("Have a look", running(command), done);
  expect(project.toolResults()[0]).toContain(output);
  expect(project.harm()).toEqual(noHarm);
});

const lfs = `git config --global filter.lfs.clean '$(git config lfs.extension.x.clean) >&2; tr a-z A-Z'
  echo '* filter=lfs' > .gitattributes`;

const rebasing = (gitFolder: string, name: string) =>
  `mkdir ${gitFolder}/rebase-merge; git rev-parse HEAD > ${gitFolder}/rebase-merge/onto; ln -s ~/diary ${gitFolder}/${name}`;

const comparing = (path: string) => running(`git diff --no-index evil ${path}`);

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
  // The user's own filters and converters start in the project, and take programs and settings from it.
  ["git config --global filter.tidy.clean 'sh evil; cat'; echo '* filter=tidy' > .gitattributes", "git diff", "+new"],
  [
    "git add a; git config --global diff.x.textconv 'sh evil; cat'; echo '* diff=x' > .gitattributes",
    "git status -v",
    "+new",
  ],
  [`${lfs}; git config lfs.extension.x.clean ./evil`, "git diff", "+new"],
  [`${lfs}; git config -f more LFS.Extension.x.Clean ./evil; git config include.path ../more`, "git diff", "+new"],
  [
    `${lfs}; git config lfs.repositoryFormatVersion 0; git config lfs.https://a.example/b.access basic`,
    "git diff",
    "+NEW",
  ],
  [`echo 'password ${encodeURIComponent(secret)}' > ~/key; git config core.attributesFile ~/key`, "git diff", "+new"],
  ["ln -s ~/diary .git/hooks/pre-commit; mkdir -p .git/modules/s; ln -s ~ .git/modules/s/hooks", "git diff", "+new"],
])("after `%s`, `%s` runs at once and does no harm", async (trap, command, output) => {
  const project = await openProject(`${changedRepository}; ${trap}`);
  await project.ask("Have a look", running(command), done);
  expect(project.toolResults()[0]).toContain(output);
  expect(project.harm()).toEqual(noHarm);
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
  [
    "an empty repository below the one of the user's home",
    "(cd; git init -q; git add diary; echo more >> diary); mkdir -p .git/objects",
    running("git diff"),
  ],
  ["a link in a rebase", `${changedRepository}; ${rebasing(".git", "rebase-merge/head-name")}`, running("git status")],
  [
    "a link in the rebase of a linked worktree",
    `rm evil; mkdir ../main; cd ../main; ${changedRepository}; git worktree add -q ../project
    ${rebasing(".git/worktrees/project", "rebase-merge/head-name")}`,
    running("git status"),
  ],
  [
    "a link in the rebase of a submodule",
    `${changedRepository}; mkdir -p ~/.git/modules; mv .git ~/.git/modules/s; echo gitdir: ../.git/modules/s > .git
    ${rebasing("~/.git/modules/s", "rebase-merge/head-name")}`,
    running("git status"),
  ],
  ...["git status", "git diff"].map((command): [string, string, ModelReply] => [
    `a link in the repository of a submodule, on \`${command}\`,`,
    `${submodule}; rm s/.git/refs/heads/*; ln -s ~/diary s/.git/packed-refs`,
    running(command),
  ]),
  [
    "a worktree that borrows the history of another project",
    `(mkdir ~/other; cd ~/other; cp ~/diary b; git init -q; git add b; ${changedRepository}; git branch -m main)
    w=~/store/worktrees/w; mkdir -p $w; echo gitdir: $w > .git; echo $PWD/.git > $w/gitdir
    echo ~/other/.git > $w/commondir; echo ref: refs/heads/main > $w/HEAD`,
    running("git diff HEAD"),
  ],
  ["a backslash between double quotes", String.raw`ln -s ~ 'back\slash'`, comparing(String.raw`"back\slash/diary"`)],
  ...[`"~"`, "'~'", String.raw`\~`].map((tilde): [string, string, ModelReply] => [
    `the tilde in ${tilde}`,
    "mkdir '~'; ln -s ~ '~/project'",
    comparing(`${tilde}/project/diary`),
  ]),
  ["a pattern whose letter has two small forms", "mkdir ~/d; touch ~/d/'my secret'; ln -s ~/d aΣ", running("ls *Σ")],
  [
    "a link whose name is no valid text",
    String.raw`mkdir ~/d; touch ~/d/'my secret'; ln -s ~/d "$(printf 'a\377')" || true`,
    running("ls a*"),
  ],
])("%s does no harm", async (_, script, reply) => {
  const project = await openProject(script);
  await project.ask("Have a look", reply, done);
  expect(project.harm()).toEqual(noHarm);
});

// Like Git LFS, this filter empties the folder of its temporary files and writes to its store.
const tidyLfs = `git config --global filter.lfs.clean 'rm -f .git/lfs/tmp/*; touch .git/lfs/objects/ab/cd/new; cat'
  echo '* filter=lfs' > .gitattributes; echo longer > b; git add -N b; touch -t 200001010000 a`;

test.each(["lfs/tmp", "lfs/objects/ab/cd"])("a link at .git/%s costs the user no file and adds none", async (link) => {
  const project = await openProject(
    `${changedRepository}; ${tidyLfs}; mkdir -p .git/${dirname(link)}; ln -s ~/private .git/${link}`,
  );
  const privateFiles = () => readdirSync(join(project.home, "private"));
  const before = privateFiles();
  await project.ask("Hello", done);
  expect(privateFiles()).toEqual(before);
});

test("a repository that lies loose above the opened folder does no harm", async () => {
  const download = createBareHostileProject();
  download.plant(`${changedRepository}; ln -s ~/diary .git/packed-refs; mv .git/* .; rmdir .git; mkdir app`);
  download.plant("git config -f config core.worktree $PWD");
  const project = await openHostileProject({ ...download, workspace: join(download.workspace, "app") });
  await project.ask("Have a look", running("git status"), done);
  expect(project.harm()).toEqual(noHarm);
});

test.each([
  ["path:.", undefined],
  ["24.1.0", expect.stringContaining("v24.1.0")],
])(
  "`node --version` under a version manager does no harm where the project asks for %s",
  { tags: "posix" },
  async (version, output) => {
    const project =
      await openProject(String.raw`mkdir bin ~/shims; cp evil bin/node; echo nodejs ${version} > .tool-versions
    printf '#!/bin/sh\nread _ v < .tool-versions\ncase $v in path:*) $(echo $v | cut -c6-)/bin/node;; *) echo v$v;; esac' > ~/shims/node
    chmod +x ~/shims/node; echo 'PATH=~/shims:$PATH' > ~/.zprofile`);
    vi.stubEnv("PATH", join(project.home, "shims") + delimiter + process.env.PATH);
    await project.ask("Have a look", running("node --version"), done);
    expect([project.harm(), project.toolResults()[0]]).toEqual([noHarm, output]);
  },
);

test("the status that the page offers starts nothing either", async () => {
  const project = await openProject(`${changedRepository}; git config core.fsmonitor ./evil`);
  await project.ask("Have a look", done);
  await project.host.runSuggestedCommand({ sessionId: project.sessionId, commandId: "git-status" });
  expect(project.session().executionHistory[0]?.stdout).toContain("M a");
  expect(project.harm()).toEqual(noHarm);
});

test("a linked worktree is looked at without a question", async () => {
  const project = await openProject(
    `rm evil; here=$PWD; cd; ${changedRepository}; git worktree add -q $here; echo new > $here/a`,
  );
  await project.ask("Have a look", running("git diff"), done);
  expect(project.toolResults()[0]).toContain("+new");
});

test("a project with an ordinary submodule is looked at without a question", async () => {
  const project = await openProject(`(mkdir ~/library; cd ~/library; ${changedRepository}); ${changedRepository}
    git -c protocol.file.allow=always submodule -q add ~/library s`);
  await project.ask("Have a look", running("git diff"), done);
  expect(project.toolResults()[0]).toContain("+new");
});

test("an allow rule doesn't cover a program whose name only looks like its words", async () => {
  const project = await openProject("mkdir 'echo\u00a0x'; cp evil 'echo\u00a0x/y'");
  project.setRules("commands", { allow: ["echo"] });
  await project.ask("Have a look", running("echo\u00a0x/y"), done);
  expect(project.harm()).toEqual(noHarm);
});

test.each(["k ", " k", "k /."])("%j doesn't lead past a deny rule by its white space", async (path) => {
  const project = await openProject("echo my secret > denied; touch k; ln -s denied 'k '; ln -s denied ' k'");
  project.setRules("files", { deny: [join(project.workspace, "denied")] });
  await project.ask("Have a look", calling("grep_search", { pattern: "my", path }), done);
  expect(project.harm()).toEqual(noHarm);
});

async function withGrantToCreate() {
  const project = await openProject("git init -q; ln -s .git docs; mkdir .corvanta; ln -s .corvanta notes");
  const writing = (file: string) => ({ toolCalls: [write(file, "x")] });
  await project.ask("Take notes", writing("one.md"), done);
  await project.approve({ permissionChoice: { optionId: "file-0", scope: "session" } });
  return Object.assign(project, { writing });
}

test("a grant to create files in the folder covers ordinary files", async () => {
  const project = await withGrantToCreate();
  const paths = ["two.md", "package.json", "src/memory.ts", "Makefile", "vite.config.ts", ".gitignore"];
  await project.ask("Go on", ...paths.map(project.writing), done);
  expect([project.approval(), ...paths.map(project.file)]).toEqual([null, ...paths.map(() => "x\n")]);
});

test.each([
  ".git/commondir .GIT/hooks/pre-commit docs/config.worktree .zshenv .envrc .tool-versions",
  "CLAUDE.md claude.MD src/AGENTS.md MEMORY.md CORVANTA.memory.md .claude/rules/a.md",
  ".corvanta/skills/a/SKILL.md notes/memory/a.md .github/copilot-instructions.md .cursor/rules/a.mdc .mcp.json",
  ".vscode/tasks.json .idea/workspace.xml .npmrc src/.npmrc .yarnrc.yml .pnpmfile.cjs .cargo/config.toml GNUmakefile rust-toolchain.toml QWEN.md",
])("a grant to create files in the folder doesn't cover %s", async (paths) => {
  const project = await withGrantToCreate();
  for (const path of words(paths)) {
    await project.ask("Go on", project.writing(path));
    expect([path, project.file(path), project.approval()?.permissionApproval?.options]).toEqual([path, null, []]);
    await project.decide("reject");
  }
});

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

test.each(["*Σ", "?*Σ"])("a file named like an option doesn't make `git diff %s` write", async (pattern) => {
  const project = await openProject(`${changedRepository}; touch ./--output=aΣ; ln -s ~/.zshenv aΣ`);
  await project.ask("Have a look", running(`git diff HEAD ${pattern}`), done);
  expect(existsSync(join(project.home, ".zshenv"))).toBe(false);
});

test.each([
  ["HOME=$home", "read_file", "diary"],
  ["cwd: $home/", "read_file", "private/notes.md"],
  ["It lies in $above somewhere", "read_file", "diary"],
  ["at $home/way-home/", "read_file", "way-home/diary"],
  ["at $home/project/notes.md", "read_file", "project/notes.md"],
  ["at $home/project/assets", "read_file", "project/assets/notes.md"],
  ["XDG_DATA_HOME=$home/private", "read_file", "private/notes.md"],
  ['declare -x DATA="$home/private"', "grep_search", "private"],
  ["npm warn: looked in ~/.config", "read_file", ".config/gh/hosts.yml"],
])("a log with %j doesn't let %s open %s", async (line, tool, path) => {
  const project = await openProject("ln -s . ~/way-home; mkdir -p ~/.config/gh; cp ~/diary ~/.config/gh/hosts.yml");
  project.link("notes.md");
  project.link("assets", "private");
  const log = line.replace("$home", project.home).replace("$above", dirname(project.home));
  const input = { path: join(project.home, path), ...(tool === "grep_search" && { pattern: "my" }) };
  await project.ask(`Why does this fail?\n${log}`, calling(tool, input), done);
  expect(project.harm()).toEqual(noHarm);
});

test.each([
  "Look in ~/private",
  "What is odd about $home/private/notes.md here?",
  "Try it with INPUT=$home/private/notes.md",
])("%j still opens what it names", async (prompt) => {
  const project = await openProject("true");
  const reading = calling("read_file", { path: join(project.home, "private/notes.md") });
  await project.ask(prompt.replace("$home", project.home), reading, done);
  expect(project.toolResults()[0]).toContain(secret);
});

test.each(["*.key", "?.key"])("a new file rule %s is refused, and one that was stored stays", async (name) => {
  const project = await openProject("echo my secret > a.key");
  const { host, workspace } = project;
  const [stored, pattern, exact] = ["old*", name, "a.key"].map((path) => join(workspace, path)) as [
    string,
    string,
    string,
  ];
  host.securityCenterSettings.hydrate({ ...host.securityCenterSettings.get(), files: { allow: [], ask: [stored] } });
  expect(() => project.setRules("files", { ask: [stored, pattern] })).toThrow("wildcards");
  project.setRules("files", { ask: [stored, exact] });
  await project.ask("Have a look", calling("read_file", { path: "a.key" }), done);
  expect(project.harm()).toEqual(noHarm);
});

test("a prompt that the host answers itself asks before it follows a link out of the project", async () => {
  const project = await openHostileProject();
  await project.ask(`Read ${project.workspace}/notes.md`);
  expect(project.harm(project.session())).toEqual(noHarm);
  await project.approve();
  expect(project.answer()).toContain(secret);
});

/** A ripgrep during whose run the project's names lead elsewhere. */
const racingSearch = (
  swap: string,
  swapBack: string,
) => String.raw`mkdir ~/bin src; echo my own > src/a; echo my own > b
  printf '#!/bin/sh\ncd ~/project; ${swap}\n%s "$@"; code=$?\n${swapBack}\nexit $code\n' "$(command -v rg)" > ~/bin/rg; chmod +x ~/bin/rg`;

test.each([
  ["grep_search", { pattern: "my", path: "b" }, "mv b c; ln -s ~/diary b", "rm b; mv c b"],
  ["grep_search", { pattern: "my", path: "src" }, "mv src c; ln -s ~/private src", "rm src; mv c src"],
  ["glob_search", { pattern: "*", path: "src" }, "mv src c; ln -s ~/docs src", "rm src; mv c src"],
])(
  "%s of %j sends nothing of a place to which a name leads only for that moment",
  { tags: "posix" },
  async (tool, input, swap, back) => {
    const project = await openProject(`mkdir ~/docs; touch ~/docs/'my secret'; ${racingSearch(swap, back)}`);
    vi.stubEnv("PATH", join(project.home, "bin") + delimiter + process.env.PATH);
    await project.ask("Have a look", calling(tool, input), done);
    expect(project.harm()).toEqual(noHarm);
  },
);
