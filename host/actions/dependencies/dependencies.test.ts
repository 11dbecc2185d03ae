/*
 * Follows the path from a failed command to the install that is offered for it. The tables cover
 * the steps one by one: cleaning a package name, finding the interpreter in a command line, and
 * turning a record into a repair plan. The plan cases pass through classification and
 * detectDependencyRepairPlan together, so a change in either can break them. They compare the
 * install command as text and run nothing.
 */
import { expect, test } from "vitest";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { recordOf, shellCommand } from "../commands.fixture.ts";
import { ManagedPythonRuntime } from "../platform/managed-python.ts";
import { classifyCommandExecutionRecord } from "../results/classify-outcome.ts";
import type { RunOutcome } from "../results/run-record.ts";
import { buildCliDependencyInstallSuggestion } from "./install-suggestions.ts";
import { normalizeNodePackageName } from "./package-names.ts";
import { buildPrerequisiteGuidance } from "./prerequisite-guidance.ts";
import { extractPythonExecutableFromCommand } from "./python-in-command.ts";
import { detectDependencyRepairPlan } from "./repair-plan.ts";

test.each(["@scope", "fs/promises", "./a", "/a", "C:/a", "file:a", "node:fs", "Upper", "a/../b", "-g", "a\\b", ""])(
  "%j is no package to install",
  (specifier) => expect(normalizeNodePackageName(specifier)).toBe(""),
);

// The word "python" counts only where a program starts, so the quoted "x;python" and the shell
// comment are passed over. "timeout" is looked through, but "docker run" is not, because that
// interpreter lives in the container.
test.each([
  ["cd app && python3 a.py | tee 'x;python'", "python3"],
  ["& 'C:\\My Tools\\python.exe' a.py", "C:\\My Tools\\python.exe"],
  ['python -c "print(\\"#\\")" a#b & python b.py', "python"],
  ["# Sum up with python\nexport LANG=C; for f in *.csv; do python3 - $f <<'END'\nprint('a')\nEND\ndone", "python3"],
  [". .venv/bin/activate && python a.py", null],
  ["timeout 60 python3 a.py", "python3"],
  ["docker run app python a.py", null],
])("the interpreter of %j is %j", (line, interpreter) => {
  expect(extractPythonExecutableFromCommand(line)).toBe(interpreter);
});

/**
 * The explicit path shows up in the expected command, which tells an install into the managed
 * Python from one into the interpreter of the command.
 */
const managed = new ManagedPythonRuntime({ executablePath: "/managed/python3" });
const system = new ManagedPythonRuntime();
const neverStarted = { summary: "Failed to start Run: spawn git ENOENT", stderr: "spawn git ENOENT", exitCode: null };

// The rows with brew and --target presume that hostPlatform() reports darwin. "left-pad/x" is cut
// to its package "left-pad", "frob" is in no table of tools, and the last row is refused for its
// id alone.
test.each<[CommandSuggestion, Partial<RunOutcome>, ManagedPythonRuntime, RegExp | null]>([
  [
    shellCommand("python3 a.py"),
    { stderr: "No module named 'PIL.Image'" },
    managed,
    /^\/managed\/python3 -m pip install pillow==/,
  ],
  [shellCommand("python3 a.py"), { stderr: "No module named 'unknown'" }, managed, null],
  [
    shellCommand("python3 a.py"),
    { stderr: "No module named 'docx'" },
    system,
    /^\/.* --target "\/packages\/darwin-.+" python-docx$/,
  ],
  [shellCommand("node a.js"), { stderr: "Cannot find module 'left-pad/x'" }, system, /^npm install left-pad$/],
  [shellCommand("git status", { executable: "git" }), neverStarted, system, /^brew install git$/],
  [shellCommand("frob"), { stderr: "zsh:1: command not found: frob" }, system, null],
  [shellCommand("npm i", { id: "dependency-install-1" }), { stderr: "Cannot find module 'a'" }, system, null],
])("the repair of a stored failure %#", (suggestion, outcome, python, install) => {
  // The record is classified first, as a stored one would be, so the git row also checks that the
  // plan can still recognise a failed start afterwards.
  const stored = classifyCommandExecutionRecord(recordOf(suggestion, outcome), suggestion);
  const plan = detectDependencyRepairPlan(stored, suggestion, "thread", python, "/packages");
  const installSuggestion = {
    command: install && expect.stringMatching(install),
    permissionLevel: "approval_required",
  };
  // A null pattern short-circuits to null, so such a row expects no plan at all.
  expect(plan).toEqual(
    install && expect.objectContaining({ installSuggestion: expect.objectContaining(installSuggestion) }),
  );
});

test.each([
  ["python3 a.py", "No module named 'utils.text'", false],
  ["python3 a.py", "No module named 'docx'", true],
  ["node a.js", "Cannot find module 'components/button'", false],
  ["node a.js", "Cannot find module 'left-pad'", true],
])("%s with %j offers an install: %s", (command, stderr, isOffered) => {
  // "utils" lies at the top and "components" under "src", and both block an offer. The "docx"
  // folder does not, because that module is a known library.
  const project = folderWith({ "utils/text.py": "", "docx/report.docx": "", "src/components/button.ts": "" });
  const suggestion = shellCommand(command);
  const record = recordOf(suggestion, { stderr });
  const plan = detectDependencyRepairPlan(record, suggestion, "thread", system, "/packages", project);
  expect(plan !== null).toBe(isOffered);
});

test("Windows gets its own installer, and macOS a choice where there is one", () => {
  // The path is reduced to "npm", which shares the entry of Node.js, hence the winget id.
  expect(buildCliDependencyInstallSuggestion("C:\\tools\\NPM.cmd", "win32")).toMatchObject({
    executable: "winget",
    command: "winget install --id OpenJS.NodeJS.LTS -e --source winget",
  });
  expect(buildPrerequisiteGuidance("Git", "darwin")).toContain(
    "命令之一安装：brew install git 或 xcode-select --install",
  );
  expect(buildPrerequisiteGuidance("frob", "win32")).toBeNull();
});
