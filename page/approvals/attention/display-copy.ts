import type {
  TaskAttentionRecord,
  TaskAttentionStatus,
  TaskAttentionTarget,
} from "../../../shared/attention/records.ts";
import { APPROVAL_ENDING, safeTaskTitle } from "../../../shared/attention/wording.ts";
import { safeMediaContentPolicyMessage } from "../../../shared/media/content-policy.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { t } from "./texts.ts";

export interface DisplayCopy {
  title: string;
  message: string;
}

const looks = {
  "thread-approval": { icon: "shield-question", action: "viewApproval" },
  "prompt-image-result": { icon: "photo", action: "viewResult" },
  "prompt-video-result": { icon: "video", action: "viewResult" },
  "image-to-ui-result": { icon: "layout", action: "viewResult" },
  "prompt-drama-result": { icon: "movie", action: "viewShot" },
} as const satisfies Record<TaskAttentionTarget["kind"], unknown>;

export const attentionIcon = ({ kind }: TaskAttentionTarget, status: TaskAttentionStatus): string =>
  `ti ti-${status === "failed" ? "alert-circle" : looks[kind].icon}`;

export function actionLabel(target: TaskAttentionTarget): string {
  const isFilm = target.kind === "prompt-drama-result" && target.productionId !== undefined;
  return t(isFilm ? "viewFilm" : looks[target.kind].action);
}

export function displayCopy(record: TaskAttentionRecord): DisplayCopy {
  const { target, status, title, message } = record;
  switch (target.kind) {
    case "image-to-ui-result":
      return currentLanguage() === "zh-CN" ? { title, message } : pageCopy(record);
    case "thread-approval":
      return {
        title: t("approvalTitle"),
        message: t("approvalMessage", { operation: message.replace(APPROVAL_ENDING, "") }),
      };
    case "prompt-drama-result":
      // A film fails or succeeds as a whole, whatever became of its shots.
      if (target.productionId) {
        return { title: t(status === "failed" ? "filmFailed" : "filmDone"), message: dramaPlace(message) };
      }
      return { title: t(status === "failed" ? "shotFailed" : "shotDone"), message: dramaPlace(message) };
    default:
      return mediaCopy(record, target.kind === "prompt-video-result" ? "video" : "image");
  }
}

/**
 * The host names the drama, its episode and the shot, each in Chinese if the user gave it no name that can be shown. The
 * one episode of a quick film has the film's name.
 */
const dramaPlace = (message: string): string =>
  [...new Set(message.split(" · "))]
    .map((name) => {
      if (name === "短剧项目") return t("drama");
      if (name === "本集") return t("episode");
      if (name === "历史镜头") return t("earlierShot");
      const [, number] = /^镜头 (\d+)$/.exec(name) ?? [];
      return number ? t("shotNumber", { number }) : name;
    })
    .join(" · ");

/** The host words these in Chinese. */
function pageCopy({ status, metadata, title, message }: TaskAttentionRecord): DisplayCopy {
  const { succeededCount: succeeded, failedCount: failed } = metadata ?? {};
  if (succeeded !== undefined && failed !== undefined) {
    return { title: t("pagePartly"), message: t("partlyCounts", { succeeded, failed }) };
  }
  if (status === "succeeded") return { title: t("pageDone"), message: t("pageSaved") };
  if (status === "failed") return { title: t("pageFailed"), message: t("pageKept") };
  if (status === "cancelled") return { title: t("pageCancelled"), message: t("pageKept") };
  return status === "interrupted" ? { title: t("pageInterrupted"), message: t("pageKept") } : { title, message };
}

function mediaCopy({ status, title, message, metadata }: TaskAttentionRecord, medium: "image" | "video"): DisplayCopy {
  const { succeededCount: succeeded, failedCount: failed } = metadata ?? {};
  if (status === "failed") {
    if (medium === "video" && safeMediaContentPolicyMessage(message)) return { title: t("contentRefused"), message };
    return { title: t("generationFailed"), message: t(`${medium}.failed`) };
  }
  if (status === "partially-succeeded") {
    const isCounted = succeeded !== undefined && failed !== undefined;
    return { title: t(`${medium}.partly`), message: isCounted ? t("partlyCounts", { succeeded, failed }) : message };
  }
  if (medium === "video") return { title: t("videoDone"), message: t("videoMade") };
  const count = Math.max(1, Math.trunc(succeeded ?? 1));
  return { title: safeTaskTitle(title) ?? t("imagesDone"), message: t("imageCount", { count }) };
}
