/*
 * Plays whole turns in which a script fails for want of a Python package, from the first approval
 * to the final answer. A shell script stands in for the interpreter and keeps its state as files
 * beside itself: "installed" makes the next run succeed, and "offline" makes pip fail. Its
 * find_spec case has to stay ahead of the general -c case, since the library check is also passed
 * with -c. Each test approves twice at most: first the command, then the install that its failure
 * leads to.
 */
import { chmodSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { running, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";

/** An interpreter that misses a package until its pip has been asked for it. */
const python = `#!/bin/sh
installed=$(dirname "$0")/installed
case "$*" in
  *find_spec*) echo pandas ;;
  -c*) echo '{"cacheTag": "cpython-312", "machine": "arm64"}' ;;
  "-m pip install "*) [ -e "$(dirname "$0")/offline" ] && echo "No network" >&2 && exit 1; touch "$installed" ;;
  *) [ -e "$installed" ] && echo "3 rows" && exit; echo "184 passed"; echo '  File "report.py", line 1' >&2; echo "ModuleNotFoundError: No module named 'tabulate'" >&2; exit 1 ;;
esac
`;

test("a package that the model's script misses is installed once the user agrees, and the script runs again", {
  tags: "posix",
}, async () => {
  const interpreter = join(createTestFolder(), "python3");
  writeFileSync(interpreter, python, { mode: 0o755 });
  const thread = await startThread({ files: { "report.py": "import tabulate" } });
  // The model's side is scripted: it asks for the command, then gives this text once it has the
  // tool result.
  await thread.ask("Make the report", running(`${interpreter} report.py`), { text: "It has 3 rows." });
  await thread.approve();
  expect(thread.approval()?.title).toBe("Install Python dependency: tabulate");
  await thread.approve();
  // There is one result, that of the second run. The failed first run does not reach the model as
  // a result of its own.
  expect(thread.toolResults()).toEqual([expect.stringContaining("3 rows")]);
  expect([thread.answer(), thread.approval(), thread.statuses()]).toEqual(["It has 3 rows.", null, ["completed"]]);
});

// The script's imports are read from the file named in the traceback, the heredoc's from the
// command itself. The interpreter reports only pandas as missing, so numpy stays out of the
// question.
test.each([
  ["script", "report.py"],
  ["heredoc", "- <<'END'\nimport pandas as pd, numpy as np\nEND"],
])("the known libraries that a %s lacks besides are in the same question", { tags: "posix" }, async (_, program) => {
  const interpreter = join(createTestFolder(), "python3");
  writeFileSync(interpreter, python, { mode: 0o755 });
  const thread = await startThread({ files: { "report.py": "import own\nfrom pandas import read_csv\n" } });
  await thread.ask("Make the report", running(`${interpreter} ${program}`), { text: "It has 3 rows." });
  await thread.approve();
  // The package from the error comes first, and those found by reading the imports follow.
  expect(thread.approval()?.title).toBe("Install Python dependency: tabulate, pandas");
});

test("a virtual environment gets the package from its own pip", { tags: "posix" }, async () => {
  // The pyvenv.cfg one level above "bin" is what marks the interpreter as virtual.
  const folder = folderWith({ "pyvenv.cfg": "", "bin/python3": python });
  const interpreter = join(folder, "bin/python3");
  chmodSync(interpreter, 0o755);
  const thread = await startThread({ files: { "report.py": "import tabulate" } });
  await thread.ask("Make the report", running(`${interpreter} report.py`), { text: "It has 3 rows." });
  await thread.approve();
  // The exact match also proves that no --target is added, on macOS either.
  expect(thread.approval()?.directSuggestion?.command).toBe(`${interpreter} -m pip install tabulate`);
});

test.for(["declined", "failed"])(
  "an installation that is %s keeps the output of the run, and the turn goes on",
  {
    tags: "posix",
  },
  async (outcome) => {
    // The "offline" file matters only to the approved case, where pip then exits with 1. The
    // declined case does not get as far as pip.
    const folder = folderWith({ offline: "" });
    writeFileSync(join(folder, "python3"), python, { mode: 0o755 });
    const thread = await startThread({ files: { "report.py": "import tabulate" } });
    await thread.ask("Test it", running(`${join(folder, "python3")} report.py`), { text: "184 tests pass." });
    await thread.approve();
    await thread.decide(outcome === "declined" ? "reject" : "approve");
    // The s flag lets the pattern span lines: the output of the first run and the note about the
    // install arrive in one result.
    expect(thread.toolResults()).toEqual([expect.stringMatching(/184 passed.*was not installed/s)]);
    expect([thread.answer(), thread.approval(), thread.statuses()]).toEqual(["184 tests pass.", null, ["completed"]]);
  },
);
