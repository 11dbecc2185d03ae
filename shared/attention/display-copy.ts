// How a record is told, in the window and by the desktop.
import { safeMediaContentPolicyMessage } from "../media/content-policy.ts";
import type { Language } from "../preferences/desktop-preferences.ts";
import { textReader } from "../text/texts.ts";
import { recordTexts } from "./record-texts.ts";
import type { TaskAttentionRecord, TaskAttentionTarget } from "./records.ts";
import { APPROVAL_ENDING, safeTaskTitle } from "./wording.ts";

export interface DisplayCopy {
  title: string;
  message: string;
}

/**
 * Bound to one language for each call, so the helpers below take the reader and needn't know the
 * language.
 */
const textsIn = (language: Language) => textReader(recordTexts, () => language);
type Texts = ReturnType<typeof textsIn>;

/**
 * The values are keys of the record texts, not labels. The "satisfies" makes a new kind of target
 * a type error until it has an entry here.
 */
const actions = {
  "thread-approval": "viewApproval",
  "prompt-image-result": "viewResult",
  "prompt-video-result": "viewResult",
  "image-to-ui-result": "viewResult",
  "prompt-drama-result": "viewShot",
} as const satisfies Record<TaskAttentionTarget["kind"], string>;

export function actionLabel(target: TaskAttentionTarget, language: Language): string {
  // A drama target stands for a single shot unless it carries a productionId; then it is the film
  // as a whole.
  const isFilm = target.kind === "prompt-drama-result" && target.productionId !== undefined;
  return textsIn(language)(isFilm ? "viewFilm" : actions[target.kind]);
}

/**
 * Builds the words anew from the record's target, status and counts, so one stored record can be
 * shown in either language. The stored title and message come through only where they hold
 * something that the texts can't supply.
 */
export function displayCopy(record: TaskAttentionRecord, language: Language): DisplayCopy {
  const t = textsIn(language);
  const { target, status, title, message } = record;
  switch (target.kind) {
    case "image-to-ui-result":
      // The stored words are Chinese already, so they need no mapping in that language.
      return language === "zh-CN" ? { title, message } : pageCopy(record, t);
    case "thread-approval":
      // The stored message ends in a fixed phrase; it is cut off so that only the operation is put
      // into the translated sentence.
      return {
        title: t("approvalTitle"),
        message: t("approvalMessage", { operation: message.replace(APPROVAL_ENDING, "") }),
      };
    case "prompt-drama-result":
      // A film fails or succeeds as a whole, whatever became of its shots.
      if (target.productionId) {
        return { title: t(status === "failed" ? "filmFailed" : "filmDone"), message: dramaPlace(message, t) };
      }
      return { title: t(status === "failed" ? "shotFailed" : "shotDone"), message: dramaPlace(message, t) };
    default:
      // The image and video results of a prompt end up here.
      return mediaCopy(record, target.kind === "prompt-video-result" ? "video" : "image", t);
  }
}

/**
 * The host names the drama, its episode and the shot, each in Chinese if the user gave it no name that can be shown. The
 * one episode of a quick film has the film's name.
 */
const dramaPlace = (message: string, t: Texts): string =>
  [...new Set(message.split(" · "))]
    .map((name) => {
      // Only these exact placeholders are translated; a name that the user gave passes through
      // unchanged. Equal names were merged before this step, so they are compared as stored, not
      // as translated.
      if (name === "短剧项目") return t("drama");
      if (name === "本集") return t("episode");
      if (name === "历史镜头") return t("earlierShot");
      // The pattern must match the whole name: "镜头 12" gives the number 12, while a longer name
      // that merely begins so has no match and is kept.
      const [, number] = /^镜头 (\d+)$/.exec(name) ?? [];
      return number ? t("shotNumber", { number }) : name;
    })
    .join(" · ");

/** The host words these in Chinese. */
function pageCopy({ status, metadata, title, message }: TaskAttentionRecord, t: Texts): DisplayCopy {
  const { succeededCount: succeeded, failedCount: failed } = metadata ?? {};
  // Two known counts go before the status. They are compared with undefined because 0 is a valid
  // count.
  if (succeeded !== undefined && failed !== undefined) {
    return { title: t("pagePartly"), message: t("partlyCounts", { succeeded, failed }) };
  }
  if (status === "succeeded") return { title: t("pageDone"), message: t("pageSaved") };
  if (status === "failed") return { title: t("pageFailed"), message: t("pageKept") };
  if (status === "cancelled") return { title: t("pageCancelled"), message: t("pageKept") };
  // A status that none of these lines names keeps the stored words, whatever the language.
  return status === "interrupted" ? { title: t("pageInterrupted"), message: t("pageKept") } : { title, message };
}

function mediaCopy(
  { status, title, message, metadata }: TaskAttentionRecord,
  medium: "image" | "video",
  t: Texts,
): DisplayCopy {
  const { succeededCount: succeeded, failedCount: failed } = metadata ?? {};
  if (status === "failed") {
    // A refusal over content is told apart from other failures for videos only, and its stored
    // message is kept inside the hint.
    if (medium === "video" && safeMediaContentPolicyMessage(message))
      return { title: t("contentRefused"), message: t("contentHint", { message }) };
    return { title: t("generationFailed"), message: t(`${medium}.failed`) };
  }
  if (status === "partially-succeeded") {
    // If either count is unknown, the stored message is shown in place of the counts.
    const isCounted = succeeded !== undefined && failed !== undefined;
    return { title: t(`${medium}.partly`), message: isCounted ? t("partlyCounts", { succeeded, failed }) : message };
  }
  if (medium === "video") return { title: t("videoDone"), message: t("videoMade") };
  // At least one picture is reported: a missing count and 0 both become 1, and 2.7 becomes 2.
  const count = Math.max(1, Math.trunc(succeeded ?? 1));
  return { title: safeTaskTitle(title) ?? t("imagesDone"), message: t("imageCount", { count }) };
}
