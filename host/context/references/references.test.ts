/*
 * Checks how a made-up execution history turns into paths: those written into a follow-up prompt,
 * those trusted for a later transfer, and the attachments that a session remembers. The first test
 * runs one history against many prompts, so a row shows only what the wording changes. The other
 * two call their function directly, with entries chosen to be dropped or merged.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { artifact, runOf } from "../receipts/run.fixture.ts";
import { mergeAttachmentMemory } from "./attachment-memory.ts";
import { resolvePromptContext } from "./resolve-prompt.ts";
import { buildTrustedFilesystemPaths } from "./trusted-paths.ts";

const folder = "Resume source directory";

// Each row holds the prompt, the labels it must resolve to, the task delta and whether network
// search is off. The verb "resume" must not count as a résumé, and a prompt with its own path must
// not get the old folder. The failed build resolves a project yet stays a new task, because no
// branch of the classification covers it.
test.each([
  ["对同一个文件夹的简历做学校排名", [folder], "enrich_existing_dataset", true],
  ["Add school rankings to the same batch of resumes", [folder], "enrich_existing_dataset", true],
  ["What is the best university ranking?", [], "new_task", false],
  ["Please resume the download; it resumes slowly", [], "new_task", false],
  ["总结 /Users/me/new/ 里的简历", [], "new_task", false],
  ["Export that batch", ["Latest CSV artifact"], "export_new_artifact", false],
  ["刚才那个 CSV 有多少行？", ["Referenced CSV artifact"], "question_about_prior_result", false],
  ["Run that script again", ["Referenced script artifact"], "verify_or_run_artifact", false],
  ["继续处理同一个目录", [folder], "continue_previous_task", false],
  ["构建失败了", ["Generated project directory"], "new_task", false],
  ["Write a script that builds a CSV", [], "new_task", false],
])("%j refers to %j", (prompt, labels, taskDelta, suppressNetworkSearch) => {
  const workspacePath = createTestFolder();
  // The file has to exist, because artifacts outside the workspace or absent from the disk give no
  // record. gone.py is never created, so the latest script is tool.py although gone.py is listed
  // first.
  writeFileSync(join(workspacePath, "tool.py"), "");
  // Newest first. The failed write to /lost is passed over for /site. The failed scan still
  // supplies /resumes but not its /unwritten.csv, so the latest CSV comes from the older run.
  const executionHistory = [
    runOf({ command: "Write 3 generated files into /lost", status: "failed" }),
    runOf({ command: "Write 3 generated files into /site" }),
    runOf({ artifacts: [artifact(join(workspacePath, "gone.py")), artifact(join(workspacePath, "tool.py"))] }),
    runOf({ command: 'Scan-Pdf-Directory "/resumes" "java" "/unwritten.csv"', status: "failed" }),
    runOf({ command: 'Scan-Pdf-Directory "/old" "java" "/out.csv"' }),
  ];
  const resolved = resolvePromptContext({ session: { executionHistory }, workspacePath, prompt });
  expect(resolved).toMatchObject({
    taskDelta,
    suppressNetworkSearch,
    lastScriptArtifactPath: join(workspacePath, "tool.py"),
    generatedProjectDirectoryPath: "/site",
    resumeDirectoryPath: "/resumes",
    lastCsvArtifactPath: "/out.csv",
  });
  expect(resolved.resolutions.map(({ label }) => label)).toEqual(labels);
  for (const { resolvedValue } of resolved.resolutions) expect(resolved.resolvedPrompt).toContain(resolvedValue);

  // Without history nothing can be resolved, so the prompt must come back unchanged, even where
  // its words ask for a ranking of the same résumés.
  const withoutHistory = resolvePromptContext({ session: { executionHistory: [] }, workspacePath, prompt });
  expect(withoutHistory).toMatchObject({ resolvedPrompt: prompt, suppressNetworkSearch: false });
});

test("only the latest transfers that demonstrably happened make their paths trusted", () => {
  const moved = (name: string, changes = {}) =>
    runOf({
      command: `Move “/in/${name}” → “/out/${name}”`,
      artifacts: [artifact(`/out/${name}`, "moved")],
      ...changes,
    });
  // Of the five runs, b failed, c has no artifact at its destination and e lies beyond the default
  // limit of 4. The second a repeats the first and adds nothing.
  const history = [moved("a"), moved("b", { status: "failed" }), moved("c", { artifacts: [] }), moved("a"), moved("e")];
  expect(buildTrustedFilesystemPaths(history)).toEqual(["/in/a", "/out/a"]);
});

test("a file that is attached again keeps its place, and the oldest attachments are forgotten", () => {
  const attached = (path: string, id = path) =>
    ({ id, name: path, path, kind: "file", source: "picker", mimeType: null, size: null }) as const;
  // The second "/b" replaces the value under its key but keeps its position, which gives /a, /b,
  // /c. The limit of 2 then cuts /a from the front.
  const merged = mergeAttachmentMemory([attached("/a"), attached("/b")], [attached("/c"), attached("/b", "again")], 2);
  expect(merged.map(({ id }) => id)).toEqual(["again", "/c"]);
});
