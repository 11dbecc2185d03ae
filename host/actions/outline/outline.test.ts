/*
 * Checks the planning helpers through their results: the mode and commands of an outline, the
 * ranking of target files, the outline after a command has ended, and the commit proposal. The
 * cases share one project and a builder of workspace contexts, in which the file lists and the git
 * state are what varies.
 */
import { expect, test } from "vitest";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { recordOf, shellCommand } from "../commands.fixture.ts";
import { resolveExecutionOutlineAfterCommand } from "./after-command.ts";
import { buildCommitSuggestion } from "./commit-proposal.ts";
import { deriveExecutionOutline } from "./outline.ts";
import { deriveTargetFiles } from "./target-files.ts";

/**
 * The path matters as well as the name: an outline objective prefers the path, which is why "/w"
 * is expected below, while the commit scope comes from the name.
 */
const project = { name: "My App", path: "/w" };

/**
 * Null for the changed files stands for a workspace without git, while an empty list is a
 * repository with nothing changed.
 */
const contextOf = (files: string[], changedFiles: string[] | null): WorkspaceContext => ({
  fileCount: files.length,
  directoryCount: 0,
  sampleFiles: files.map((path) => ({ path, kind: "file" })),
  sampleDirectories: [],
  git: {
    available: changedFiles !== null,
    branch: "main",
    dirty: true,
    changedFiles: changedFiles ?? [],
    diffSummary: [],
  },
});

// "prefix" is a debug prompt because "fix" is found inside it. "what to add" stays a plan, since
// the sign for implementing wants a space after "add", and a plan gets no search.
test.each([
  ["Review the login flow", "review", ["git-status", "git-diff", "rg-keywords", "npm-build"], "review|login"],
  ["prefix", "debug", ["git-status", "git-diff", "rg-error", "npm-build"], "prefix"],
  ["--pre fix", "debug", ["git-status", "git-diff", "rg-error", "npm-build"], "\\--pre|fix"],
  ["what to add", "plan", ["git-status", "git-diff", "npm-build"], undefined],
])("the outline for %j", (prompt, mode, ids, pattern) => {
  // The package.json is what brings in "npm-build", and the changed file brings in "git-diff".
  const outline = deriveExecutionOutline(project, contextOf(["package.json"], ["a.ts"]), prompt);
  const commands = outline.suggestedCommands;
  expect([outline.mode, commands.map(({ id }) => id)]).toEqual([mode, ids]);
  expect(commands.find(({ executable }) => executable === "rg")?.args[0]).toBe(pattern);
});

// For "login" the scores are 2 for login.ts, 1 for login/y.ts and 0 for x.ts. The primary place
// goes to login.ts before the changed files are filtered out, so nothing inherits it.
test("a best match that is changed already leaves no primary target", () => {
  const targets = deriveTargetFiles(contextOf(["x.ts", "login/y.ts", "login.ts"], ["login.ts"]), "login");
  expect(targets.map(({ path, category }) => `${category} ${path}`)).toEqual([
    "changed login.ts",
    "related login/y.ts",
    "related x.ts",
  ]);
});

// The context has neither files nor git, so no build or git check can be offered and the workspace
// scan is the one verification command left.
test.each([
  ["command-1", "completed", "Verification pass after", ["verify-workspace-scan"]],
  ["command-1", "failed", "Recovery loop after", []],
  ["command-1", "timeout", "Plan focus for /w", []],
  ["read-file-1", "failed", "Plan focus for /w", []],
  ["verify-1", "completed", "Verification passed", []],
  ["verify-git-status", "completed", "to actually verify", []],
  ["verify-1", "timeout", "Verification failed", ["verify-workspace-scan"]],
] as const)("after %s has ended %s", (suggestionId, status, objective, ids) => {
  const { outline } = resolveExecutionOutlineAfterCommand({
    record: recordOf(shellCommand("x"), { status }),
    suggestionId,
    suggestionLabel: "Run",
    suggestionCommand: "x",
    activeProject: project,
    workspaceContext: contextOf([], null),
    latestPrompt: "Hello",
  });
  expect(outline.objective).toContain(objective);
  expect(outline.suggestedCommands.map(({ id }) => id)).toEqual(ids);
});

// The first summary loses its punctuation and is cut to five words. The second has no Latin
// letters or digits, so nothing remains and the changed file is named instead.
test.each([
  [["a.ts"], "Added: the login form, with tests and more", "feat(my-app): added the login form with", true],
  [["a.ts"], "登录", "feat(my-app): update a.ts", true],
  [[], "Anything", "chore(my-app): prepare workspace changes", false],
])("the commit proposal for %j and %j", (changed, summary, suggestedMessage, canCommit) => {
  expect(buildCommitSuggestion(project, contextOf([], changed), summary)).toMatchObject({
    suggestedMessage,
    canCommit,
  });
});

// Characters outside ASCII count as separators here: the first name shrinks to "-repo" and then
// "repo", the second to a lone hyphen and then nothing.
test.each([
  ["项目 repo", "chore(repo)"],
  ["季度 报告", "chore(workspace)"],
])("the commit scope of %j has no stray hyphen", (name, start) => {
  expect(buildCommitSuggestion({ ...project, name }, contextOf([], []), "").suggestedMessage).toContain(start);
});
