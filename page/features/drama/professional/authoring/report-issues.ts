import type { DramaContinuityIssue } from "../../../../../shared/drama/authoring-records.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { t } from "./texts.ts";

/** What a continuity report says to the user. */
export interface ReportIssue extends Pick<DramaContinuityIssue, "id" | "shotIds" | "message" | "suggestion"> {
  evidence?: string;
  /** The suggestion can be given to the AI as what a shot's revision should change. */
  isWish: boolean;
}

/**
 * The AI's issues are shown as they are. Those that the host finds by itself name records by their ids: they are put into
 * words that help, and all that concern the scenes into one. Scenes that nobody has planned can't be wrong.
 */
export function reportIssues(issues: readonly DramaContinuityIssue[], hasScenes: boolean): ReportIssue[] {
  const shown = issues.flatMap((issue): ReportIssue[] => {
    if (issue.source === "ai") return [{ ...issue, isWish: true }];
    const { id, shotIds } = issue;
    if (issue.message === "镜头时长不受支持") {
      return [{ id, shotIds, isWish: false, message: t("lengthFault"), suggestion: t("lengthAdvice") }];
    }
    if (issue.message !== "镜头参考素材无效") return [];
    const evidence = dramaAuthoringErrorMessage(issue.evidence);
    return [{ id, shotIds, isWish: false, message: t("referenceFault"), evidence, suggestion: t("referenceAdvice") }];
  });
  const found = issues.filter(({ source }) => source === "local").length;
  const told = shown.filter(({ isWish }) => !isWish).length;
  if (!hasScenes || found === told) return shown;
  const scenes = { id: "scenes", shotIds: [], isWish: false, message: t("sceneFault"), suggestion: t("sceneAdvice") };
  return [...shown, scenes];
}
