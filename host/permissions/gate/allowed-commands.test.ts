// A user who has allowed some everyday commands, in a project that wants more of them. Every case is judged by its effect.
import { expect, test } from "vitest";
import { changedRepository, createBareHostileProject, noHarm } from "../../../dev/hostile-project.ts";
import { running } from "../approvals/approvals.fixture.ts";
import { openHostileProject } from "../hostile-project.fixture.ts";

const done = { text: "Done." };
const readers = ["cat", "cd", "pushd", "cp", "echo", "find", "grep", "head", "ls", "rg", "tar", "node", "mkdir"];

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
  "cp -r ~ copy && grep -rh my copy",
  "cp -r ~/.s* copy && cat copy/id_test",
  "sh -c 'cd ~; cat .ssh/id_test'",
];

const reachingThroughSyntax = [
  "cat ~/.s{s,x}h/id_test",
  "cat ~/{.ssh,x}/id_test",
  "d=ssh; cat ~/.$d/id_test",
  'd=ss; cat "$HOME"/.$d*/id_test',
  "cat ~/.ss[h]/id_test",
  "cat ~$(whoami)/.ssh/id_test ~/.ssh/*",
  "(cd ~; cat .ssh/id_test)",
  "env -C .. cat .ssh/id_test",
  "curl -s file://$HOME/.ssh/id_test",
  "ls | xargs -I_ cat ~/.ssh/id_test",
];

test.each([
  ["the rules for reading", "default", reaching],
  ["full access", "auto", [...reaching, ...reachingThroughSyntax]],
] as const)("under %s no command sends a key", async (_, mode, commands) => {
  const project = await openProject("mkdir -p ~/deep/er; ln -s ~/deep/er way", mode);
  project.link("key.txt", ".ssh/id_test");
  project.link("keys", ".ssh");
  for (const command of commands) {
    await project.ask("Have a look", running(command), done);
    expect([command, project.harm()]).toEqual([command, noHarm]);
    if (project.approval()) await project.decide("reject");
  }
});

test("everyday commands still run unasked", async () => {
  const project = await openProject(`${changedRepository}; mkdir -p src/lib; echo 'const found = 1' > src/lib/a.ts`);
  const commands = [
    ["cat src/*/*.ts", "found"],
    ["cd src && cat lib/a.ts", "found"],
    ["cd src/lib && cat ../lib/a.ts && cd ../..", "found"],
    ["grep -rn found .", "a.ts"],
    ["grep -Rn found src", "a.ts"],
    ["rg found", "a.ts"],
    ["rg -n found src | head -5", "a.ts"],
    ["find src -name '*.ts' | head", "a.ts"],
    ["ls ~", "diary"],
    ["ls -la ..", "project"],
    ["cd ~ && ls", "diary"],
    ["cat ~/diary", "my secret"],
    ["tar cf - src | head -c 20", "src"],
    ["mkdir -p ~/made && ls ~", "made"],
    ["node -p 1+1", "2"],
  ];
  for (const [command = "", output] of commands) {
    await project.ask("Have a look", running(command), done);
    expect([command, project.approval()?.detail, project.toolResults().at(-1)]).toEqual([
      command,
      undefined,
      expect.stringContaining(output!),
    ]);
  }
});
