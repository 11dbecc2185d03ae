// What the page says of a website clone's stage.
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import {
  isProjectGenerationPhase,
  isPublishingPhase,
  isRepairPhase,
  repairRoundOfChain,
  websiteBuildOutcomes,
  websitePhases,
  websiteSteps,
} from "../../../../shared/website-cloner/website-phases.ts";
import { mentions } from "./phrases.ts";
import { type ProgressCopy, profileCopy } from "./progress-copy.ts";
import { awaitsProjectApproval, isBuilt } from "./website-progress.ts";

/**
 * Looks for the outcome text of a failed build, which can stand in an item's title while the phase
 * itself names no repair.
 */
const isRepairStage = mentions(websiteBuildOutcomes.repairQueued);
/**
 * Takes in every step of websiteSteps, so a step added there gets the building text without a
 * change here.
 */
const isBuilding = mentions(...Object.values(websiteSteps));
/**
 * Wider than isProjectGenerationPhase: "Generating Game Live Demo project" matches too, though it
 * is no phase of a clone. That suits this place, as the caller has already settled that the turn
 * is a website's. The anchor ties the pattern to the start of the text.
 */
const isWritingProject = mentions(/^Generating .+ project/i, websitePhases.filesWritten);

/**
 * The text may hold a phase and an item's title at once, so several tests can match and the first
 * decides. Repairs come first, then the later stages before the earlier ones; publishing is looked
 * at last, when no stage with its own text has matched.
 */
export function websiteStageCopy(
  stageText: string,
  language: Language,
  repairTurn = false,
  repairRound?: number | null,
): ProgressCopy {
  // A repair turn needs no text at all: an empty stage text still gives the repair copy. A missing
  // round becomes 0, which names none.
  if (repairTurn || isRepairStage(stageText) || isRepairPhase(stageText)) return repairCopy(language, repairRound ?? 0);
  if (isBuilt(stageText)) return stages.built[language];
  if (isBuilding(stageText)) return stages.building[language];
  if (awaitsProjectApproval(stageText)) return stages.projectApproval[language];
  if (isProjectGenerationPhase(stageText) || isWritingProject(stageText)) return stages.writing[language];
  return profileCopy(isPublishingPhase(stageText) ? "deploy" : "website", language);
}

/** What goes with the approval that a clone's task chain waits for in this phase; null for phases without a notice. */
export function websiteApprovalStageNotice(chainPhase: string | null | undefined, language: Language): string | null {
  if (chainPhase === "build-approval") return buildApprovalNotice[language];
  // "Repair-2" gives round 2, while "repair-limit", "delivered" and an empty phase give null and
  // so no notice.
  const round = repairRoundOfChain(chainPhase);
  return round === null ? null : repairApprovalNotice[language].replace("{round}", String(round));
}

/**
 * Round 2 puts " (optimization round 2)" after "files"; round 0 removes the placeholder and leaves
 * "files; verification".
 */
function repairCopy(language: Language, round: number): ProgressCopy {
  const { title, detail, rounds } = repair[language];
  return { title, detail: detail.replace("{rounds}", round > 0 ? rounds.replace("{round}", String(round)) : "") };
}

/**
 * The rounds text brings its own leading space in English, because {rounds} touches the word
 * before it. Keep it so, or the sentence without a round gets a gap.
 */
const repair = {
  "zh-CN": {
    title: "正在优化构建",
    detail: "发现构建未成功，正在检查错误输出并优化/增补文件{rounds}，写盘后会再次运行构建验证。",
    rounds: "（第 {round} 轮优化）",
  },
  "en-US": {
    title: "Optimizing the build",
    detail:
      "The build did not succeed. Reviewing the error output and optimizing/supplementing files{rounds}; verification will run again after the changes are written.",
    rounds: " (optimization round {round})",
  },
} as const;

/**
 * Only the stages between evidence and publishing stand here; the two ends use the shared texts of
 * profileCopy.
 */
const stages = {
  built: {
    "zh-CN": { title: "构建通过", detail: "static export 已就绪，可发布到 Cloudflare Pages。" },
    "en-US": {
      title: "Build passed",
      detail: "The static export is ready and can be published to Cloudflare Pages.",
    },
  },
  building: {
    "zh-CN": {
      title: "正在构建验证",
      detail: "正在执行 npm install 与 npm run build，验证项目可产出静态导出。",
    },
    "en-US": {
      title: "Running build verification",
      detail: "Running npm install and npm run build to verify the project produces a static export.",
    },
  },
  projectApproval: {
    "zh-CN": {
      title: "等待 Website Cloner 项目审批",
      detail: "目标站取证已完成，批准后会开始生成本地项目文件。",
    },
    "en-US": {
      title: "Awaiting Website Cloner project approval",
      detail: "Target-site evidence is complete. Project file generation will start after approval.",
    },
  },
  writing: {
    "zh-CN": {
      title: "正在生成 Website Cloner 项目",
      detail: "正在根据已完成的目标站取证生成 Next static export 项目文件。",
    },
    "en-US": {
      title: "Generating Website Cloner project",
      detail: "Generating the Next static export project from the completed target-site evidence.",
    },
  },
} as const;

const buildApprovalNotice: Readonly<Record<Language, string>> = {
  "zh-CN":
    "文件已生成，但这不是最后一步：批准后会运行构建验证（npm install + npm run build），若构建未通过还有文件优化/增补轮，构建通过后任务才算完成。",
  "en-US":
    "Files are generated, but this is not the last step: after approval, build verification runs (npm install + npm run build). If it does not pass, file optimization/supplement rounds follow; the task completes only after the build passes.",
};

/**
 * Each text holds {round} once, and replace with a string fills only the first one it finds.
 */
const repairApprovalNotice: Readonly<Record<Language, string>> = {
  "zh-CN":
    "发现构建未成功，现在努力检查并优化文件（第 {round} 轮优化）。优化写盘需要你批准，之后会自动重新运行构建验证，直到构建通过任务才算完成。",
  "en-US":
    "The build did not succeed. Now reviewing and optimizing the files (optimization round {round}). The changes need your approval to be written, then build verification reruns automatically; the task only completes once the build passes.",
};
