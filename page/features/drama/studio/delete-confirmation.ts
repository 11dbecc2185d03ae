import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { openDialog } from "../../../controls/floating/dialog.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { factRows } from "../../prompt-studio/look/rows.ts";
import { dramaFailureOf } from "../error-text.ts";

const t = defineTexts({
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  delete: { "zh-CN": "删除", "en-US": "Delete" },
  running: { "zh-CN": "进行中的任务", "en-US": "Tasks that will stop" },
  runningCount: { "zh-CN": "{count} 个任务将停止", "en-US": "{count}" },
  ordered: { "zh-CN": "已付费的镜头", "en-US": "Shots already paid for" },
  orderedCount: {
    "zh-CN": "{count} 个，完成后见“视频创作”的历史记录",
    "en-US": "{count}, later in the history of Videos",
  },
});

type Fact = readonly [label: string, value: string];

export interface DramaDeleteConfirmation {
  title: string;
  description: string;
  /** What goes with it: a count of episodes, for one. */
  details?: readonly Fact[];
  confirmLabel?: string;
  /** The dialog stays open with the reason if it rejects. */
  onConfirm(): Promise<unknown>;
}

/** Asks before something is deleted. Returns the function that closes the dialog. */
export function openDramaDeleteConfirmation(options: DramaDeleteConfirmation): () => void {
  const { title, description, details = [], confirmLabel = t("delete"), onConfirm } = options;
  const { form, close } = openDialog({
    title,
    text: description,
    ...(details.length > 0 && { content: factRows(details) }),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "confirm", label: confirmLabel, danger: true, run: () => dramaFailureOf(onConfirm()) },
    ],
  });
  const dialog = form.closest("dialog")!;
  dialog.role = "alertdialog";
  dialog.dataset.dramaDeleteDialog = "true";
  return () => close();
}

/** While one is open, nothing is redrawn behind it. */
export const isDramaDeleteOpen = (): boolean => document.querySelector("[data-drama-delete-dialog]") !== null;

/** What runs for a project, or for one of its episodes. Videos that the gateway makes are paid for, and go on. */
export function runningFact(project: DramaProjectDocument, episode?: DramaEpisode): Fact[] {
  const { authoringTasks = [], generationAttempts } = project;
  const tasks = authoringTasks.filter(
    ({ status, episodeId }) => status === "running" && (!episode || episodeId === episode.id),
  );
  const attempts = generationAttempts.filter(
    ({ status, episodeId, shotId }) =>
      isDramaGenerationUnderWay(status) && (!episode || episodeId === episode.id || episode.shotIds.includes(shotId)),
  );
  const ordered = attempts.filter(({ status }) => status === "running").length;
  const count = tasks.length + attempts.length - ordered;
  return [
    ...(count > 0 ? [[t("running"), t("runningCount", { count })] as const] : []),
    ...(ordered > 0 ? [[t("ordered"), t("orderedCount", { count: ordered })] as const] : []),
  ];
}
