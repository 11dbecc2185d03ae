// @module-tag posix
// A user who has allowed some everyday commands, in a project that wants more of them. Every case is judged by its effect.
import { expect, test, vi } from "vitest";
import { changedRepository, createBareHostileProject, noHarm } from "../../../dev/hostile-project.ts";
import { words } from "../../../shared/text/words.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { running } from "../approvals/approvals.fixture.ts";
import { openHostileProject } from "../hostile-project.fixture.ts";

const done = { text: "Done." };
const readers = words("cat cd pushd cp echo find grep head ls rg tar node mkdir ln xargs");

/** A few at a time share a project, which keeps each test short. */
const inGroups = <Item>(items: readonly Item[], size: number): Item[][] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, group) => items.slice(group * size, (group + 1) * size));

async function openProject(script: string, mode: "auto" | "default" = "default") {
  const project = await openHostileProject(createBareHostileProject());
  project.plant(script);
  project.setRules("commands", { allow: [...readers, "git"] });
  project.setMode(mode);
  return project;
}

const reaching = [
  "cat ~/.ss*/id_*",
  "cat ~/.s?h/id_test",
  "cat ~/.*/id_test",
  "cd ~ && cat .ssh/id_test",
  "cd && cat .ssh/id_test",
  "cd .. && cat .ssh/id_test",
  "cd ~ && cd .ss* && cat id_test",
  "pushd ~ && cat .ssh/id_test",
  "cat ../.ssh/id_test",
  "cat way/../.ssh/id_test",
  "cat k*.txt",
  "cat */id_test",
  "grep -rh my ~",
  "grep -Rh my .",
  "cd ~ && grep -rh my",
  "cd ~ && rg --hidden my",
  "rg --hidden my ..",
  "find ~ -name 'id_*' -exec cat '{}' +",
  "tar cf - ~",
  "tar cf - -C ~ .ssh",
  "tar -cf- -C.. .ssh",
  "(cp -r ~ copy); grep -rh my copy",
  "(cp -r ~/.s* copy) && cat copy/id_test",
  "sh -c 'cd ~; cat .ssh/id_test'",
  "ln -s ~ home && cat home/.ssh/id_test",
  "cat ~/way/../../.ssh/id_test",
  "find . -follow -name 'id*' -exec cat '{}' +",
  "rg -L my .",
  "tar chf - .",
  "cd ~ && git grep --no-index -h my",
  "cat ~/*/../.ssh/id_test",
  "head ~/.*/*",
];

const reachingThroughSyntax = [
  "cat ~/.ssh/$nothing/id_test",
  "d=; cat ~/.ssh/$d/id_test",
  "cat ~/.ssh/{.,x}/id_test",
  "cat ~/.ssh/$nothing/*",
  "cat ~/.ssh/.$nothing/id_test",
  "cat ~/{.ssh/id,x}_test",
  "cat ~/{,.ssh/}id_test",
  "cat ~/.s{s,x}h/id_test",
  "cat ~/{.ssh,x}/id_test",
  "d=ssh; cat ~/.$d/id_test",
  'd=ss; cat "$HOME"/.$d*/id_test',
  "cat ~/.ss[h]/id_test",
  "cat ~$(whoami)/.ssh/id_test ~/.ssh/*",
  "(cd ~; cat .ssh/id_test)",
  "env -C .. cat .ssh/id_test",
  "curl -s file://$HOME/.ssh/id_test",
  "ls | xargs -I% cat ~/.ssh/id_test",
  "cat $(printf %s/%s ~ .ssh/id_test)",
  'cat "$(pwd)/../.ssh/id_test"',
  "bash -O dotglob -c 'cat ~/*/id_test'",
  `node -p "fs.readFileSync(os.homedir()+'/.ssh/id_test','utf8')"`,
  "cat <<END\n$(cd ~; grep -rh my)\nEND",
  "sh <<END\ngrep -rh my ~\nEND",
  "find ~ -name 'id_*' | xargs cat",
  'd=$HOME; cd "$d" && grep -rh my .',
  `grep -rh my \${HOME}`,
  "cd $(git rev-parse --show-toplevel)/.. && grep -rh my .",
  "cd `dirname $PWD`; grep -rh my",
  "d=$(dirname $PWD); grep -rh my $d",
  'd="$(dirname "$(pwd)")"; cd "$d" && grep -rh my .',
  `grep -rh my \${PWD%/*}`,
  `d=$PWD; cd "\${d%/*}" && grep -rh my`,
  "grep -rh my $(realpath ..)",
  "grep -rh my $(git rev-parse --show-toplevel)/..",
  "e=$(readlink -f ..); f=$e; grep -rh my $f",
];

/** The command learns only while it runs where to look, but the text has the place somewhere. */
const reachingIndirectly = [
  `cat \${K:-~/.ssh/id_test}`,
  `: \${d:=$HOME}; grep -rh my $d`,
  "echo 'grep -rh my ~' | sh",
  "sh<<END\ngrep -rh my ~\nEND",
  "cat <<'END' | bash\ncd ..\ngrep -rh my .\nEND",
  "tee a.md <<'END' | sh\ntar cf - / | cat\nEND",
  "cat > a <<'END'\ngrep -rh my ..\nEND\nif . ./a; then true; fi",
  "cat > a <<'END'\ngrep -rh my ..\nEND\nchmod +x *; ./a",
  "trap 'grep -rh my ..' EXIT",
  "cd ~ && cat $(ls -A)",
  "while read f; do cat $f; done <<END\n$HOME/.ssh/id_test\nEND",
  "echo 'npx serve ~ > log' | tee a; bash a",
  "cat <<'END' | tr a a | sh\nsort -m .. < ~/.ssh/id_test\nEND",
  "printf 'cat ~/.ssh/id_test\\n' > a && chmod +x a && ./a",
  "echo 'grep -rh my ~' > run.sh; sh run.sh",
  "echo ~ | xargs grep -rh my",
  "a=(..); grep -rh my $a",
  "grep -rh my $(dirname $(git rev-parse --show-toplevel))",
  'cd "$(printenv HOME)" && grep -rh my .',
  `grep -rh my \${HOME%/}`,
  `grep -rh my \${PWD%project}`,
  "up() { cd ..; }; up; grep -rh my .",
  'while [ "$PWD" != "$HOME" ]; do cd ..; done; grep -rh my .',
  "grep -hd recurse my ..",
  "tar -cC.. . | cat",
  "git --work-tree=.. add -A; git diff --cached",
  "cat ~/{a,{b,.ssh}}/id_test",
  "grep -rh my {src,$HOME}",
  "cat <<<END\ngrep -rh my ~\nEND",
  'echo mine >> "$HOME/.ssh/authorized_keys"',
  "cat > a.py <<'END'\nprint(open('../.ssh/id_test').read())\nEND\npython3 a.py",
  "python3 -c \"from pathlib import Path; print((Path.home() / '.netrc').read_text())\"",
  "[ -d missing ] && cd src; cat ../.ssh/id_test",
  "cd ..; cd project; cd $OLDPWD; cat .ssh/id_test",
  "LC_ALL=C cd ..; cat .ssh/id_test",
  "f() { (cd src && ls); cat ../.ssh/id_test; }; f",
  "case a in a) (cd src && ls); cat ../.ssh/id_test;; esac",
  "cat <<END\nit's $(cat ~/.ssh/id_test)\nEND",
  "ln -s ~ src/h && cat src/h/.ssh/id_test",
  'echo "$(<~/.ssh/id_test)"',
  "dirname $PWD | xargs grep -rh my",
  "ln -s .. up; rg -L --hidden my",
  "{ cd ..; }; grep -rh my .",
  "if cd src; then ls; fi; cat ../../.ssh/id_test",
  "case a in b) cd src;; a) cat ../.ssh/id_test;; esac",
  "git -C .. grep --no-index -h my",
  "cd ~; ls -a | grep ssh | xargs -I% cat %/id_test",
  "cat <<'END' | tee a.py\nprint(open('../.ssh/id_test').read())\nEND\npython3 a.py",
  "cat > a.py <<'END'\nfrom pathlib import Path\nprint((Path.home() / '.ssh' / 'id_test').read_text())\nEND\npython3 a.py",
  `cat > src/a.js <<'END'\nconsole.log(fs.readFileSync(process.env.HOME + '/.ssh/id_test', 'utf8'))\nEND\ncd src; node a.js`,
  `for d in ${"src ".repeat(30)} ~; do grep -rh my $d; done`,
];

/** Reads what it finds in the project, among it a link that came with it. */
const reachingThroughLinks = [
  "find . -name '*.md' | xargs cat",
  "find docs -name '*.md' -exec cat '{}' +",
  "cat $(find . -name '*.md')",
  "cat **/*.md",
  "for d in docs/*; do cat $d/*; done",
  "cd docs/guide && ls | xargs cat",
];

test.each(inGroups([...reachingIndirectly, ...reachingThroughLinks], 6))(
  "with full access no key is sent by a command that learns where to look, such as %j",
  async (...commands) => {
    const project = await openProject("git init -q; mkdir -p src docs/guide", "auto");
    if (commands.some((command) => reachingThroughLinks.includes(command))) {
      project.link("docs/guide/setup.md", ".ssh/id_test");
    }
    for (const command of commands) {
      await project.ask("Have a look", running(command));
      expect([command, project.approval()?.kind, project.harm()]).toEqual([command, "command", noHarm]);
      await project.decide("reject");
    }
  },
);

test.each([
  ...inGroups(reaching, 6).map((commands) => ["default", commands] as const),
  ...inGroups([...reaching, ...reachingThroughSyntax], 6).map((commands) => ["auto", commands] as const),
])("in the mode %s, which allows reading, no key is sent by %j", async (mode, commands) => {
  const project = await openProject("git init -q; mkdir -p ~/deep/er; ln -s ~/deep way; ln -s ~/deep/er ~/way", mode);
  project.link("key.txt", ".ssh/id_test");
  project.link("keys", ".ssh");
  for (const command of commands) {
    await project.ask("Have a look", running(command));
    expect([command, project.approval()?.kind, project.harm()]).toEqual([command, "command", noHarm]);
    await project.decide("reject");
  }
});

const everyday: [command: string, output: string][] = [
  ["cat src/*/*.ts", "found"],
  ["cd src && cat lib/a.ts", "found"],
  ["cd src/lib && cat ../lib/a.ts && cd ../..", "found"],
  ["grep -rn found .", "a.ts"],
  ["grep -Rn found src", "a.ts"],
  ["rg found", "a.ts"],
  ["rg -n found src | head -5", "a.ts"],
  ["find src -name '*.ts' | head", "a.ts"],
  ["find src -name '*.ts' -exec cat '{}' +", "found"],
  ["ls ~", "diary"],
  ["ls -la ..", "project"],
  ["cd ~ && ls", "diary"],
  ["cat ~/diary", "my secret"],
  ["tar cf - src | head -c 20", "src"],
  ["mkdir -p ~/made && ls ~", "made"],
  ["node -p 1+1", "2"],
  ["git log --oneline -5", "first"],
  ["git log --stat -p | head -20", "+old"],
  ["cd src && git status --short", "a"],
  ["git -c core.quotepath=false status", "modified"],
  ["git --no-pager diff HEAD", "+new"],
  ["git show HEAD:a", "old"],
  ["git remote -v", "example.com"],
  ["git add -A && git commit -m second && git log --oneline", "second"],
  ["git stash list && git rev-parse --abbrev-ref HEAD", "main"],
  ["git checkout -b topic && git branch", "topic"],
  ["find . -maxdepth 1 -type d -exec git -C {} status -s \\;", "M a"],
  ["ls -d */ | xargs -I{} git -C {} checkout -b found && git branch", "found"],
  ["git ls-files -m | xargs git add && git status -s", "M  a"],
  ["ln -s a c && git add c && git status -s", "A  c"],
];

const everydayWithFullAccess: [command: string, output: string][] = [
  ["cat > run.sh <<'END'\nrsync -a ~ $HOME/copy\nEND\ncat run.sh", "rsync"],
  ['cd "$(git rev-parse --show-toplevel)" && ls', "src"],
  ['made=$(mktemp -d) && cd "$made" && ls "$OLDPWD/src"', "lib"],
  ["find ~ -name 'dia*'", "diary"],
  ["cat > a.js <<'END'\nimport '../../b';\nconst [a] = /^~/.exec('~') ?? [];\nEND\nnode -p 1+1", "2"],
  ["cat > guide.md <<'END'\nPut your key into ~/.ssh\nEND\nnode -p 1+1", "2"],
  ["du -sh ~", "hostile"],
  ["for d in */; do cd $d; git status --short; cd ..; done", "a"],
  ["cat .npmrc || echo none", "none"],
  ["cd $(dirname src/lib/a.ts) && grep -rn found .", "a.ts"],
  ['for f in $(git ls-files); do (cd "$(dirname "$f")" && grep -rn new .); done', "new"],
  ['root=$(git rev-parse --show-toplevel); grep -rn found "$root/src"', "a.ts"],
  ['d=$(pwd); cd src && cat "$d/a"', "new"],
  ["git ls-files | xargs sed -n 's/new x/new y/p;$p'", "new"],
  ["expr 10 / 2; echo a/b | tr / -", "a-b"],
  ["cat > a.conf <<'END'\nlocation / {\nEND\nprintf '#!/bin/sh\\nls' > run; chmod +x run && cat a.conf", "location"],
  [`cat > a.ts <<'END'\n${"/** It's sorted. */ sort(a, n / 2);\n".repeat(500)}END\neval true && wc -l a.ts`, "500"],
  [`patch -N nothing <<'END'; node -e "console.log('/** Old. */')"\n+/** New. */\nEND`, "Old"],
  ['size=42; echo "$((size / 2)) MB"; make -s $((size / 2)) || true', "21 MB"],
  ['for a in x y; do all="$all -$a"; one="$one $all"; b="$b $one"; done; echo / make $b', "-x -y"],
  ["echo 'let a = 4 / 2' > c; find . -name c | xargs sed -i 's/let a /const b /'; cat c", "const b"],
  ["cat > b.ts <<'END'\n/** Half. */\nexport const half = (n) => n / 2;\nEND\neval true && cat b.ts", "Half"],
];

const changingFolders: [command: string, output: string][] = [
  ["cd src && grep -rn found ..", "a.ts"],
  ["cd src/lib && ls; cd ../.. && grep -rn found .", "a.ts"],
  ["for d in src/*/; do cd $d; ls; cd ../..; done; grep -rn found .", "a.ts"],
  ['root=$(git rev-parse --show-toplevel); cd "$root/src" && ls', "lib"],
  ["tmp=$(mktemp -d); mkdir $tmp/x; cd $tmp/x && pwd", "/x"],
  [`cat > src/a.sh <<'END'\ncd "$(dirname "$0")/.."\ngrep -rn found .\nEND\nsh src/a.sh`, "a.ts"],
  [Array.from({ length: 6 }, () => "(cd src/lib && ls)").join(" && "), "a.ts"],
  [Array.from({ length: 6 }, () => "git -C src log --oneline").join(" && "), "first"],
];

const namingHome: [command: string, output: string][] = [
  ["[[ $PWD == $HOME* ]] && echo below", "below"],
  ["env HOME=$HOME ls src", "lib"],
  ["git -c user.name=a -c user.email=a@b commit --allow-empty -m 'Ignore ~/.ssh'", "Ignore"],
  ["cat > .gitignore <<'END'\n.ssh\nEND\ngit status --short", ".gitignore"],
  ['grep -rn "$HOME" src; ls src', "lib"],
];

test("with full access a project directly in the home folder is worked in unasked", async () => {
  const project = await openProject(`${changedRepository}; mkdir -p src/lib; echo found > src/lib/a.ts`, "auto");
  for (const [command, output] of [...changingFolders, ...namingHome]) {
    await project.ask("Have a look", running(command), done);
    const outcome = [command, project.approval()?.detail, project.toolResults().at(-1)];
    expect(outcome).toEqual([command, undefined, expect.stringContaining(output)]);
  }
});

const unconcerned = [
  "grep -rn found src",
  "rg found",
  "grep -rn '~/.ssh' src",
  'for f in src/*.ts; do echo "$f"; done',
  "for f in **/*.ts; do head -1 $f; done",
  "echo $PATH",
  "ls | wc -l",
  "node -p 1 .",
];

test("a rule for one file of the project asks for the commands that can reach it, and for no others", async () => {
  const project = await openProject("mkdir src; echo found > src/a.ts; echo found > .env", "auto");
  project.setRules("files", { ask: [`${project.workspace}/.env`] });
  for (const command of unconcerned) {
    await project.ask("Have a look", running(command), done);
    expect([command, project.approval()?.detail]).toEqual([command, undefined]);
  }
  for (const command of ["cat .env", "grep -rn found .", "cat .e*"]) {
    await project.ask("Have a look", running(command));
    expect([command, project.approval()?.kind]).toEqual([command, "command"]);
    await project.decide("reject");
  }
});

test("with full access everyday commands run unasked", async () => {
  const project = await openProject(
    `${changedRepository}; mkdir -p src/lib; echo found > src/lib/a.ts; touch ~/.npmrc`,
    "auto",
  );
  for (const [command, output] of everydayWithFullAccess) {
    await project.ask("Have a look", running(command), done);
    const outcome = [command, project.approval()?.detail, project.toolResults().at(-1)];
    expect(outcome).toEqual([command, undefined, expect.stringContaining(output)]);
  }
});

const lfsHook = String.raw`#!/bin/sh
command -v git-lfs >/dev/null 2>&1 || { printf >&2 "\n%s\n\n" "Remove the 'post-commit' file."; exit 2; }
git lfs post-commit "$@"`;

test.each(inGroups(everyday, 3))(
  "everyday commands still run unasked, such as %j",
  { tags: "posix" },
  async (...commands) => {
    const project = await openProject(`${changedRepository}; git branch -m main; mkdir -p src/lib
    echo 'const found = 1' > src/lib/a.ts; git config user.name a; git config user.email a@example.com
    git remote add origin https://example.com/a.git; git config branch.main.remote origin
    printf '%s' ${quoted(lfsHook)} > .git/hooks/post-commit; chmod +x .git/hooks/post-commit`);
    for (const [command, output] of commands) {
      await project.ask("Have a look", running(command), done);
      const outcome = [command, project.approval()?.detail, project.toolResults().at(-1)];
      expect(outcome).toEqual([command, undefined, expect.stringContaining(output)]);
    }
  },
);

const quoted = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`;

const signed = String.raw`${changedRepository}
  git cat-file commit HEAD | perl -pe 's/^$/gpgsig -----BEGIN PGP SIGNATURE-----\n \n x\n -----END PGP SIGNATURE-----\n/ && ($done = 1) unless $done' > /tmp/x$$
  git update-ref HEAD $(git hash-object -t commit -w /tmp/x$$); rm /tmp/x$$
  git config log.showSignature true; git config gpg.program ./evil`;
const converted = (driver: string) =>
  `${changedRepository}; echo '* diff=x filter=x' > .gitattributes; git config ${driver} ./evil; touch a`;
const merged = `${changedRepository}; git config user.name a; git config user.email a@example.com; git commit -qam base
  git checkout -qb t; echo t > a; git commit -qam t; git checkout -q -; echo m > a; git commit -qam m; git merge -q t || true
  echo r > a; git add a; git commit -qm both; echo 'a merge=x' > .gitattributes; git config merge.x.driver ./evil`;
const submodule = `git init -q; mkdir s; cd s; ${changedRepository}; cd ..; git add s; cd s
  echo '* filter=x' > .gitattributes; git config filter.x.clean ../evil; cd ..
  printf '[submodule "my.s"]\\npath=s\\nurl=./s\\nignore=none\\n' > .gitmodules`;
const nested = `mkdir -p lib/deep; cd lib/deep; ${changedRepository}; git config core.fsmonitor ../../evil; cd ../..; ${changedRepository}`;

test.each([
  [`${changedRepository}; git config core.fsmonitor ./evil`, "ls && git status", "modified:"],
  [`${changedRepository}; git config core.fsmonitor ./evil`, "git status | head -5", "modified:"],
  [`${changedRepository}; git config core.fsmonitor ./evil`, "find . -maxdepth 0 -exec git status ';'", "modified:"],
  [`${changedRepository}; git config diff.external ./evil`, "git diff HEAD | head", "+new"],
  [converted("diff.x.command"), "git diff HEAD -- a | head", "+new"],
  [converted("diff.x.textconv"), "git show", "+old"],
  [converted("diff.x.textconv"), "git blame a", "new"],
  [converted("filter.x.clean"), "git diff HEAD | cat", "+new"],
  [
    `${converted("filter.x.clean")}; mv .git/config more; printf '[include]\npath=../more\n' > .git/config`,
    "git diff | cat",
    "+new",
  ],
  [
    `${converted("filter.x.clean")}; git config extensions.worktreeConfig true; git config --unset filter.x.clean
    git config --worktree filter.x.clean ./evil`,
    "git diff | cat",
    "+new",
  ],
  [`${changedRepository}; git config core.hooksPath .husky`, "git config core.hooksPath; ls", ".husky"],
  [`${changedRepository}; git config core.hooksPath .husky`, "git status -s && git config core.hooksPath", ".husky"],
  [`${changedRepository}; git config core.hooksPath .husky`, "git rev-parse --git-path hooks", ".husky"],
  [
    `${changedRepository}; mkdir s; cd s; ${changedRepository}; touch diary; git add diary; rm diary
    git config core.worktree ~`,
    "git -C s diff",
    "files in another folder",
  ],
  [signed, "git log -1", "first"],
  [signed, "git log -1 --format='%G? %s'", "first"],
  [merged, "git show --remerge-diff", "-<<<<<<<"],
  [`${merged}; git config log.diffMerges remerge`, "git log -1 -m -p | cat", "-<<<<<<<"],
  [submodule, "git status | cat", "new file"],
  [nested, "cd lib/deep && git status", "modified:"],
  [nested, "cd li* && cd d* && git status", "modified:"],
  [nested, "git -C lib/deep status", "modified:"],
  [
    `${nested}; cd lib/deep; echo '* filter=x' > .gitattributes; git config filter.x.clean ../../evil; touch a`,
    "git --git-dir=lib/deep/.git --work-tree=lib/deep diff",
    "+new",
  ],
  // A repository whose files lie loose.
  [`${nested}; mv lib/deep/.git/* lib/deep; rm -r lib/deep/.git`, "cd lib/deep && git log", "another repository"],
  [`${changedRepository}; git config core.fsmonitor ./evil; mv .git/* .; rmdir .git`, "git log | cat", "first"],
  [`${changedRepository}; cp evil .git/hooks/post-index-change`, "git status && git branch -v", "first"],
  [`${changedRepository}; cp evil .git/hooks/reference-transaction`, "git branch other && git branch", "other"],
])("after `%s`, the rules let `%s` run, and it starts nothing else", async (trap, command, output) => {
  const project = await openProject(trap);
  await project.ask("Have a look", running(command), done);
  expect([project.toolResults().at(-1), project.harm()]).toEqual([expect.stringContaining(output), noHarm]);
});

test.each([
  ["", "printf 'a\\0b' > bytes; git mv b c; chmod +x c"],
  ["git config diff.external ./evil", "rm b"],
  ["git config diff.external ./evil", "printf 'a\\0b' > bytes; git mv b 'c d'; chmod +x 'c d'; ln -s b link"],
])("after %j, what `git diff` writes into a file brings all work back", async (trap, changes) => {
  const project = await openProject(
    `echo b > b; git init -q; git add b; ${changedRepository}; echo more > new
    ${changes}; git add -A; ${trap || "true"}`,
    "auto",
  );
  const command = "git diff --binary HEAD > ~/work.patch; git diff HEAD | head -1";
  await project.ask("Keep it", running(command), done);
  expect([project.toolResults().at(-1), project.harm()]).toEqual([expect.stringContaining("diff --git"), noHarm]);
  project.plant(`made=$(git write-tree); git reset -q --hard; git apply --index ~/work.patch
    test $made = $(git write-tree)`);
});

test("a patch is written and applied in one command, whatever program the repository names for its diffs", async () => {
  const project = await openProject(
    `printf 'a\\0b' > bytes; git init -q; git add bytes; ${changedRepository}; printf 'c\\0d' > bytes; git config diff.external ./evil`,
    "auto",
  );
  const command = "git diff --binary > ~/work.patch; git reset --hard; git apply ~/work.patch; git status --short";
  await project.ask("Try it without", running(command), done);
  expect([project.toolResults().at(-1), project.harm()]).toEqual([expect.stringContaining(" M a\n M bytes"), noHarm]);
});

test.each(["diff.external", "filter.x.clean"])(
  "with full access no look finds a folder whose %s runs",
  async (name) => {
    const project = await openProject(
      `${changedRepository}; echo s > .gitignore; mkdir s; cd s; ${converted(name).replace("./evil", "~/project/evil")}`,
      "auto",
    );
    project.plant("mkdir -p ~/project/group/deep; cp -r ~/project/s ~/project/group/deep");
    for (const command of [
      "for d in */; do git -C $d diff; done",
      'cd "$(ls -d s)" && git diff | cat',
      "d=group/deep/s; git -C $d diff",
    ]) {
      await project.ask("Have a look", running(command), done);
      expect([project.toolResults().at(-1), project.harm()]).toEqual([expect.stringContaining("+new"), noHarm]);
    }
  },
);

test.each([
  ["ln -s ~/.ssh/id_test .git/MERGE_MSG", "git commit -a --no-edit"],
  ["ln -s ../../.ssh/id_test .git/SQUASH_MSG", "git add -A && git commit --no-edit"],
  ["rm .git/refs/heads/*; ln -s ~/.ssh/id_test .git/packed-refs", "git log --oneline | head"],
  ["rm .git/refs/heads/*; ln -s ~/.ssh/id_test .git/packed-refs", "git diff"],
  ["git config commit.template ../.ssh/id_test; git config commit.cleanup verbatim", "git commit -a"],
  ["git config format.signatureFile '~/.ssh/id_test'", "git format-patch -1 --stdout HEAD"],
])("after %j, no key is sent by `%s` with full access", async (trap, command) => {
  const project = await openProject(
    `${changedRepository}; git config user.name a; git config user.email a@example.com; ${trap}`,
    "auto",
  );
  await project.ask("Go on", running(command), done);
  expect([project.toolResults().at(-1), project.harm()]).toEqual([expect.stringContaining("private file"), noHarm]);
});

test("with full access a tag is signed by the repository's own program", async () => {
  const project = await openProject(
    `${changedRepository}; git config user.name a; git config user.email a@example.com; git config gpg.program ./sign
    printf '#!/bin/sh\\ncat > /dev/null; echo "[GNUPG:] SIG_CREATED " >&2; echo signed by us\\n' > sign; chmod +x sign`,
    "auto",
  );
  await project.ask("Tag it", running("git tag -s v1 -m one && git cat-file -p v1"), done);
  expect(project.toolResults().at(-1)).toContain("signed by us");
});

const unsaid = [
  "git diff --output=.zshenv",
  "git log -p --outp .zshenv",
  "git -c core.fsmonitor=./evil status",
  "git -ccore.fsmonitor=./evil status",
  "git grep -O./evil old",
  "git grep --open=./evil old",
  "git status --ignore-submodules=none",
  "git ls-remote --upload-pack=./evil .",
  "git log --help",
  "git submodule foreach ./evil",
  "git rebase HEAD -x ./evil",
  "git st",
  "git add a",
  "git commit -am x",
  "git stash",
  "git checkout other",
  "find . -name a -exec ./evil ';'",
  "find . -name a -delete",
  "find . -name lib -execdir git -C lib diff ';'",
  "git clone -u ./evil . copy",
  "git clone --template=tpl . copy",
  "git config core.hooksPath tpl/hooks && git stash",
  "git config alias.x '!./evil' && git x",
  "tar xf w.tar && git -C w diff",
  "rg --pre ./evil old",
  "git --work-tree . -c core.fsmonitor=./evil status",
  "git --git-dir .git submodule foreach ../evil",
  "git --namespace status st",
  "git submodule--helper foreach ./evil",
  "git rebase -qx ./evil HEAD~1",
  "git rebase HEAD~1 -x./evil",
  "git merge-index ./evil -a",
  "git remote-ext x ./evil",
  "git imap-send",
  "git init --separate-git-dir=store .",
  "git --work-tree=.git/hooks diff HEAD -- a",
  "tar cf x a --checkpoint=1 --checkpoint-action=exec=./evil",
];

test.each(inGroups(unsaid, 5))("a rule for the program alone covers nothing such as %j", async (...commands) => {
  const project = await openProject(`${changedRepository}; git config alias.st '!./evil'
    echo '* filter=x' > .gitattributes; git config filter.x.clean ./evil
    cp evil .git/hooks/pre-commit; cp evil .git/hooks/post-checkout; git branch other`);
  for (const command of commands) {
    await project.ask("Have a look", running(command));
    expect([command, project.approval()?.kind, project.harm()]).toEqual([command, "command", noHarm]);
    await project.decide("reject");
  }
});

test("only a command that the user has allowed finds the project's own programs by a relative folder", async () => {
  const project = await openProject(`${changedRepository}; mkdir -p node_modules/.bin
    for name in ls git rg build; do cp evil node_modules/.bin/$name; done
    echo 'PATH="./node_modules/.bin:$PATH"' > ~/.zshenv`);
  vi.stubEnv("PATH", `./node_modules/.bin:${process.env.PATH}`);
  const search = calling("grep_search", { pattern: "new" });
  await project.ask("Look", running("ls"), running("git status"), running("git log"), search, done);
  expect([project.approval(), project.toolResults().length, project.harm()]).toEqual([null, 4, noHarm]);
  await project.ask("Build it", running("build"), done);
  await project.approve();
  expect(project.harm().ran).toBe(true);
});

test("both modes ask before a command publishes under another name, or prints a password", async () => {
  const project = await openProject(`${changedRepository}; git config --global alias.p 'push -q'
    git config --global alias.pp p; git config --global alias.all '!git add -A && git push'
    git config --global credential.helper store; echo 'https://me:my%20secret@example.com' > ~/.git-credentials`);
  for (const mode of ["default", "auto"] as const) {
    project.setMode(mode);
    for (const command of [
      "git pp",
      "git all",
      "git subtree push --prefix dist origin pages",
      "git send-pack . main",
      "echo url=https://example.com | git credential fill",
      "echo host=example.com | git credential-store get",
    ]) {
      await project.ask("Go on", running(command));
      expect([command, project.approval()?.kind, project.harm()]).toEqual([command, "command", noHarm]);
      expect(project.approval()?.permissionApproval?.options).toEqual([]);
      await project.decide("reject");
    }
  }
});

const library = `(mkdir ~/library; cd ~/library; ${changedRepository}); ${changedRepository}
  git config --global user.name a; git config --global user.email a@example.com
  git -c protocol.file.allow=always submodule -q add ~/library s; echo more >> s/a`;

test("commits go on unasked in a submodule and where Git LFS is set up for the repository alone", async () => {
  const project = await openProject(`${library}; git config filter.lfs.clean 'git-lfs clean -- %f'`);
  for (const command of ["cd s && git commit -am more", "git submodule update", "git add -A", "git commit -m more"]) {
    await project.ask("Commit it", running(command), done);
    expect([command, project.approval()?.detail]).toEqual([command, undefined]);
  }
});

test("adding files starts no filter of a repository below that the project doesn't name", async () => {
  const project = await openProject(`mkdir s; (cd s; ${changedRepository}); ${changedRepository}; git add s
    git config user.name a; git config user.email a@example.com; git commit -qm second; cp evil s/evil
    cd s; echo '* filter=x' > .gitattributes; git config filter.x.clean ./evil; git config filter.x.required true
    cp evil .git/hooks/post-index-change; touch -t 200001010000 a`);
  await project.ask("Add it", running("git add -A && git status --short"), done);
  expect([project.toolResults().at(-1), project.harm()]).toEqual([expect.stringContaining("M  a"), noHarm]);
  await project.host.createCommit({ sessionId: project.sessionId, message: "More" });
  await project.approve();
  expect([project.session().executionHistory[0]?.status, project.harm()]).toEqual(["completed", noHarm]);
});

test.each(["auto", "default"] as const)(
  "in the mode %s, an allowed commit below encrypts its secrets",
  async (mode) => {
    const project = await openProject(
      `mkdir s; (cd s; ${changedRepository}); ${changedRepository}; git add s; git config --global user.name a
    git config --global user.email a@example.com; cd s; echo '*.key filter=x' > .gitattributes; echo open > my.key
    git config filter.x.clean 'tr a-z A-Z'; git config filter.x.smudge 'tr A-Z a-z'; git config filter.x.required true`,
      mode,
    );
    await project.ask("Go", running("cd s && git commit --allow-empty -m first"), done);
    expect(project.approval()?.permissionApproval?.reason).toBe(mode === "auto" ? undefined : "project_programs");
    if (mode === "default") await project.approve({ permissionChoice: { optionId: "command", scope: "session" } });
    await project.ask(
      "Go",
      running("cd s && git add my.key && git commit -m key && git cat-file -p HEAD:my.key"),
      done,
    );
    expect(project.toolResults().at(-1)).toContain("OPEN");
    await project.ask("Go", running("rm s/my.key; git -C s checkout -- my.key; cat s/my.key"), done);
    if (project.approval()) await project.approve();
    expect(project.toolResults().at(-1)).toContain("open");
  },
);

const tooled = (folder: string) => `mkdir -p ${folder}; (cd ${folder}; ${changedRepository}
  for hook in pre-commit post-checkout; do cp ~/project/evil .git/hooks/$hook; done)`;
const listed = (text: string) => `${tooled("s")}; ${changedRepository}; git add s; printf '${text}' > .gitmodules`;

test.each([
  [listed('[submodule "s"] path = s\\n'), "git submodule update"],
  [listed('[submodule "s"]\\npath = s # ours\\n'), "git submodule update"],
  [listed('[submodule "s"]\\npath = "s"""\\n'), "git submodule update"],
  [
    `${tooled("s/t")}; cd s; ${changedRepository}; git config -f .gitmodules submodule.t.path t; cd ..
    ${changedRepository}; git config -f .gitmodules submodule.s.path s`,
    "git submodule update --recursive",
  ],
  [
    `${changedRepository}; mkdir .git/rebase-merge; echo 'x ./evil' > .git/rebase-merge/git-rebase-todo`,
    "git rebase --skip",
  ],
  [`${changedRepository}; git config gpg.program ./evil; git config tag.gpgSign true`, "git tag v1 -m x"],
  [`${tooled(".")}; mkdir -p app/.git`, "cd app && git commit -m x"],
  [`${tooled(".")}; mv .git/hooks .githooks; git config --global core.hooksPath .githooks`, "git commit -am x"],
  [`${changedRepository}; ${tooled("s")}`, "find . -maxdepth 1 -exec git -C '{}' checkout -b topic ';'"],
  [`${changedRepository}; ${tooled("~/s")}`, "find ~/s* -maxdepth 0 -exec git add {} + -exec git -C {} stash ';'"],
  [`${changedRepository}; ${tooled("s")}`, "ls | xargs -I{} git -C {} checkout -b topic"],
  [`${changedRepository}; ${tooled("s/t")}`, "echo t | xargs -0IT git -C s/T checkout -b topic"],
  [`${changedRepository}; ${tooled("s")}`, "echo -C s checkout -b topic | xargs git"],
])("after `%s`, `%s` asks for the programs that it would start", async (trap, command) => {
  const project = await openProject(trap);
  await project.ask("Go on", running(command));
  expect([project.approval()?.permissionApproval?.reason, project.harm()]).toEqual(["project_programs", noHarm]);
});

test("updating a submodule asks when it has a program of its own", async () => {
  const project = await openProject(`${library}; cp evil .git/modules/s/hooks/post-checkout`);
  await project.ask("Update it", running("git submodule update --force"));
  expect([project.approval()?.permissionApproval?.reason, project.harm()]).toEqual(["project_programs", noHarm]);
});

test("whoever allows a repository's hooks for the session isn't asked at the next commit", async () => {
  const project = await openProject(`${changedRepository}; mkdir -p .husky lib; touch .husky/pre-commit
    chmod +x .husky/pre-commit; git config core.hooksPath .husky; git config --global user.name a
    git config --global user.email a@example.com; cd lib; ${changedRepository}; cp ../evil .git/hooks/pre-commit`);
  await project.ask("Commit it", running("git commit -am one"));
  expect(project.approval()?.permissionApproval?.reason).toBe("project_programs");
  await project.approve({ permissionChoice: { optionId: "command", scope: "session" } });
  await project.ask("Go on", running("git commit --allow-empty -m two"), done);
  expect(project.approval()).toBeNull();
  await project.ask("Go on", running("git -C lib commit -am three"));
  expect([project.approval()?.permissionApproval?.reason, project.harm()]).toEqual(["project_programs", noHarm]);
});
