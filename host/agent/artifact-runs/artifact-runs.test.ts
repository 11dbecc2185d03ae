import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { scanWorkspaceArtifactDelta, snapshotWorkspaceArtifactMtimes } from "./artifact-delta.ts";
import {
  buildGeneratedRunCompletionMessage,
  buildResumeSchoolRankingCompletionMessage,
} from "./completion-messages.ts";
import { ownArtifacts } from "./own-artifacts.ts";
import { buildRunnableArtifactPreflight, isExecutableOnPath } from "./preflight.ts";
import { buildRunnableArtifactCommandPlan, buildRunnableArtifactFollowUpApproval } from "./run-plan.ts";

function folderWith(...names: string[]): string {
  const folder = createTestFolder();
  for (const name of names) writeFileSync(join(folder, name), "", { mode: name === "tool" ? 0o755 : 0o644 });
  return folder;
}

test("the delta lists new and newer artifacts directly in the folder", async () => {
  const folder = folderWith("same.csv", "old.csv");
  utimesSync(join(folder, "old.csv"), 1, 1);
  const before = await snapshotWorkspaceArtifactMtimes(folder);
  mkdirSync(join(folder, "inner.csv"));
  for (const name of ["old.csv", "new.PNG", "other.lock", "inner.csv/deep.csv"]) writeFileSync(join(folder, name), "");
  expect(await scanWorkspaceArtifactDelta(folder, before)).toEqual([
    { path: join(folder, "new.PNG"), kind: "created" },
    { path: join(folder, "old.csv"), kind: "updated" },
  ]);
  expect(await scanWorkspaceArtifactDelta(join(folder, "gone"), before)).toEqual([]);
});

test("of the files that changed while a command ran, only those that it, its output or its script names are its own", async () => {
  const folder = folderWith();
  writeFileSync(join(folder, "split.sh"), "while read name; do echo $name > letter-$n-$name.txt; done");
  writeFileSync(join(folder, "clients.csv"), "Smith\nMiller\n");
  const names = ["letter-01-Smith.txt", "Total.csv", "log.txt", "my notes.txt", "2026.pdf"];
  const changes = names.map((name) => ({ path: join(folder, name), kind: "created" as const }));
  const run = { command: "sh split.sh clients.csv > log.txt", stdout: "Wrote total.csv", stderr: "" };
  const own = await ownArtifacts(createTestHost(), folder, run, changes);
  expect(own.map(({ path }) => basename(path))).toEqual(["letter-01-Smith.txt", "Total.csv", "log.txt"]);
});

test("a file that is named after one that the command's wildcard takes in is the command's own", async () => {
  const folder = folderWith("Smith contract.md", "diary.md");
  const changes = ["Smith contract.txt", "diary.md", "notes.txt"].map((name) => ({
    path: join(folder, name),
    kind: "created" as const,
  }));
  const run = { command: 'for f in *.md; do pandoc "$f" -o "$(basename "$f" .md).txt"; done', stdout: "", stderr: "" };
  const own = await ownArtifacts(createTestHost(), folder, run, changes);
  expect(own.map(({ path }) => basename(path))).toEqual(["Smith contract.txt"]);
});

test("the first script that exists is offered, and its run is reported with its outputs", () => {
  const folder = folderWith("index.html", "page.js", "my chart.py");
  const artifacts = ["gone.py", "page.js", "my chart.py", "a.png", "b.png", "c.png"].map((name) => ({
    path: join(folder, name),
    kind: "created" as const,
  }));
  const { suggestion } = buildRunnableArtifactFollowUpApproval({
    artifacts,
    sourceActionId: "write",
    sessionId: "session",
  })!;
  expect(suggestion.args).toEqual(["-X", "utf8", join(folder, "my chart.py")]);

  const record = {
    commandId: suggestion.id,
    command: suggestion.command,
    status: "completed",
    stdout: " ",
    artifacts,
  } as ExecutionRecord;
  expect(buildGeneratedRunCompletionMessage(record)).toBe(
    "✅ 已完成：生成了 my chart.py 并执行成功，输出 gone.py, page.js, a.png, b.png。",
  );
  expect(buildGeneratedRunCompletionMessage({ ...record, status: "failed" })).toBeNull();
});

test("a Windows path is planned for Windows unless a platform is named", () => {
  expect(buildRunnableArtifactCommandPlan("C:\\a.py")?.command).toBe('python -B -X utf8 "C:\\a.py"');
  expect(buildRunnableArtifactCommandPlan("C:\\a.PS1")?.executable).toBe("powershell.exe");
  expect(buildRunnableArtifactCommandPlan("C:\\a.ps1", "darwin")).toBeNull();
});

test("the preflight names only a known runtime that is missing", () => {
  const PATH = folderWith("tool", "python3");
  const missing = (executable: string) =>
    buildRunnableArtifactPreflight({ executable }, (name) => isExecutableOnPath(name, { PATH }))?.missingExecutable;
  expect(["python3", "other", "C:\\gone\\Python.EXE"].map(missing)).toEqual(["python3", undefined, "python"]);
  expect(isExecutableOnPath("tool", { PATH })).toBe(true);
});

test("the ranking message tells the two CSV files apart", () => {
  const record = {
    commandId: "resume-school-ranking-1",
    status: "completed",
    stderr: "",
    stdout: "Raw CSV output: C:\\raw.csv\r\n",
  } as ExecutionRecord;
  expect(buildResumeSchoolRankingCompletionMessage(record)).toBe("已完成候选人学校排名整理。\n原始结果：C:\\raw.csv");
});
