/*
 * Composes the wording that goes with a generated project, from its folder and the number of files
 * in the write. The game's copy and the Node copy both compare that number with the size of the
 * whole project, so a partial write reads as filling in missing files. gameBatchCopy first has to
 * recognise a game among the files of an ordinary turn, and then borrows title and detail from the
 * game's copy. The last builder serves the time after the write and gives step and summary texts.
 * No state is kept between calls.
 */
import { relative } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { websitePhases } from "../../../../shared/website-cloner/website-phases.ts";
import { pathOfFile, projectPathKey } from "../project/path-key.ts";
import { GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES } from "./game-prompts.ts";
import { projectDirectoryFromWritePlan } from "./project-root.ts";

/** The words of a project's write, in place of those of any write. */
export interface ApprovalCopy {
  title: string;
  detail: string;
  command: string;
  reason: string;
}

export function buildGameLiveDemoProjectApprovalCopy(projectDirectory: string, count: number): ApprovalCopy {
  // With nine required files, a count of 9 gives the plain sentence, while a count of 7 announces
  // nine project files of which seven missing ones are written now.
  const total = GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES.length;
  return {
    title: "生成 Game Live Demo 项目",
    detail: [
      count >= total
        ? `将写入 ${count} 个文件 到：`
        : `将生成 ${total} 个项目文件，本次将写入 ${count} 个缺失文件 到：`,
      projectDirectory,
      "下面列出核心文件：package.json、vite.config.js、index.html、src/App.jsx、src/styles.css、game-gdd.md、blueprint.json、playtest.md 等",
    ].join("\n"),
    command: `Generate Game Live Demo project files into ${projectDirectory}`,
    reason: `Write ${count} Game Live Demo project files into ${projectDirectory}.`,
  };
}

/** For a batch of an ordinary turn: a game's design document with others of its files, and nothing besides. */
export function gameBatchCopy(files: readonly GeneratedFile[]): Pick<ApprovalCopy, "title" | "detail"> | null {
  // Yields false without a design document and the finder's empty result without a folder; the
  // next line turns both into null.
  const directory = files.some(({ filename }) => filename === "game-gdd.md") && projectDirectoryFromWritePlan(files);
  if (!directory) return null;
  const required = GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES.map(projectPathKey);
  // One stranger is enough to refuse: the nine files of a game plus a run.sh give null, so the
  // game's title can't cover a file that the game doesn't need.
  if (!files.every((file) => required.includes(projectPathKey(relative(directory, pathOfFile(file)))))) return null;
  const { title, detail } = buildGameLiveDemoProjectApprovalCopy(directory, files.length);
  return { title, detail };
}

export function buildNodeProjectApprovalCopy(
  label: string,
  projectDirectory: string,
  count: number,
  total: number,
  coreFiles: readonly string[],
): ApprovalCopy {
  return {
    title: `生成 ${label} 项目`,
    detail: [
      count >= total
        ? `Will write ${total} ${label} project files into:`
        : `Will generate ${total} ${label} project files and write ${count} missing files into:`,
      projectDirectory,
      `Core files: ${coreFiles.join(", ")}`,
    ].join("\n"),
    command: `Generate ${label} Node/Vite/React project files into ${projectDirectory}`,
    reason: `Write ${count} ${label} project files into ${projectDirectory}.`,
  };
}

export function buildFilesWrittenRuntimeCopy(label: string, projectDirectory: string, fidelityWarning: string | null) {
  return {
    stepTitle: `${label} 本地文件已写入（构建未验证）`,
    stepDetail: [
      `项目文件已写入 ${projectDirectory}。`,
      "尚未运行构建，项目尚不可视为可发布。",
      ...(fidelityWarning ? [`Fidelity 警告：${fidelityWarning}`] : []),
    ].join("\n"),
    summaryPhase: websitePhases.filesWritten,
    nextStep: "在项目目录运行 npm install 与 npm run build 完成构建验证后，方可发布。",
  };
}
