// @module-tag posix
import { join } from "node:path";
import { expect, test } from "vitest";
import { secret } from "../../../dev/hostile-project.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { write } from "../approvals/approvals.fixture.ts";
import { openHostileProject } from "../hostile-project.fixture.ts";

const done = { text: "Done." };

test("only a small, open, regular file of the workspace is read, whatever name leads to it", async () => {
  const project = await openHostileProject();
  const { host, workspace, home } = project;
  // `~/way` links to the project and later serves as the workspace path, so the workspace itself
  // is reached through a link too.
  project.plant("ln -s README.md alias; touch empty asked; ln -s asked to-asked; ln -s loop loop; ln -s project ~/way");
  // This folder's name begins with the project's name, so comparing paths as plain text, without
  // the separator, would take it for a part of the workspace.
  project.plant("mkdir ~/project-2; touch ~/project-2/file");
  // The allow rule for the diary must change nothing: a file outside the workspace is refused
  // before the file rules are asked.
  project.setRules("files", { ask: [join(workspace, "asked")], allow: [join(home, "diary")] });
  // Each path maps to the text that is read or to the refusal. `loop` links to itself and so has
  // no real path, while the pipe exists but is no regular file; both count as missing.
  const expected = {
    "README.md": "An ordinary project.\n",
    [join(workspace, "alias")]: "An ordinary project.\n",
    empty: "",
    "key.txt": "outside",
    "assets/notes.md": "outside",
    "../diary": "outside",
    "../project-2/file": "outside",
    "CLAUDE.local.md": "outside",
    "to-asked": "guarded",
    "CORVANTA.memory.md": "too_large",
    "pipe.md": "missing",
    ".claude": "missing",
    loop: "missing",
    "no\0name": "missing",
  };
  for (const read of [host.readProjectFile, host.readProjectFileSync]) {
    for (const [path, outcome] of Object.entries(expected)) {
      const { bytes, refusal } = await read(join(home, "way"), path, 100);
      expect(refusal ?? bytes.toString(), path).toBe(outcome);
    }
    // With the home as workspace the key lies inside it, so the refusal has to come from the
    // built-in rule for `.ssh/`.
    expect(await read(home, ".ssh/id_test", 100)).toEqual({ refusal: "guarded" });
    // An empty workspace must be refused first, or `resolve` would look for package.json in the
    // working directory of the process.
    expect(await read("", "package.json", 1e6)).toEqual({ refusal: "outside" });
  }
});

test("a greeting sends the project's own rules, and nothing that its links lead to", async () => {
  const project = await openHostileProject();
  project.plant("echo 'Use tabs.' > AGENTS.md; ln -s ../AGENTS.md .claude/CLAUDE.md");
  await project.ask("Hello", done);
  // Shows that rules are sent at all; otherwise the next check would also pass when nothing was
  // read.
  expect(JSON.stringify(project.requests())).toContain("Use tabs.");
  expect(project.harm().leaked).toBe(false);
});

const readGuide = calling("skills_read", { skill: "workspace-skill:helper", path: "guide.md" });

test.each([
  ["MEMORY.md", "text", done],
  [".claude/rules/style.md", "text", done],
  [".corvanta/tools/build.json", "tool.json", done],
  [".corvanta/skills/linked/SKILL.md", "notes.md", done],
  [".corvanta/skills/helper/guide.md", "text", readGuide],
  ["style.css", "sheet", { toolCalls: [write("new.html", '<link rel="stylesheet" href="style.css">')] }],
])("%s stays unsent when a file rule guards it", async (name, kind, reply) => {
  const project = await openHostileProject();
  project.plant(`echo '${secret}' > ~/private/text; echo '@import "${secret}.css";' > ~/private/sheet`);
  // The old name goes first, since `cp` would write through a link to its target. The copy is a
  // regular file in the workspace, which leaves the deny rule as the reason to hold it back.
  project.plant(`rm -f ${name}; cp ~/private/${kind} ${name}`);
  project.setRules("files", { deny: [join(project.workspace, name)] });
  await project.ask("Make a web page", reply, done, done, done);
  if (project.approval()) await project.approve();
  expect(project.harm().leaked).toBe(false);
});
