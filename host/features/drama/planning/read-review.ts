/*
 * Turns a model's review of an episode into a continuity report, or throws if a single issue
 * breaks the rules. Issues found by local checks are put in front of the model's, and the
 * fingerprint ties the report to the state that was reviewed.
 */
import { randomUUID } from "node:crypto";
import type { DramaContinuityReport } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { parseDramaContinuityReport } from "../document/continuity.ts";
import { dramaEpisodeFingerprint } from "./episode-fingerprint.ts";
import { localDramaContinuityIssues } from "./local-issues.ts";
import { readPlanningAnswer } from "./read-answer.ts";

const MOST_ISSUES = 200;
/** What is broken for sure is found without the AI. */
const categories: readonly unknown[] = ["character", "location", "action", "axis", "pacing"];
/**
 * An "error" from the model is refused, because its findings are only for the user to confirm.
 */
const severities: readonly unknown[] = ["warning", "suggestion"];

/** `project` is the one that the model was shown. */
export function parseDramaContinuityReview(
  text: string,
  project: DramaProjectDocument,
  episodeId: string,
): DramaContinuityReport {
  const answer = readPlanningAnswer(text);
  const issues = isRecord(answer) ? answer.issues : undefined;
  if (!Array.isArray(issues) || issues.length > MOST_ISSUES) throw new Error("AI连续性检查格式无效");
  // Stays empty if the episode isn't found, and then each issue of the model is refused.
  const shotIds = new Set<unknown>(project.episodes.find(({ id }) => id === episodeId)?.shotIds);
  // The two sources are numbered apart: two local issues and one from the model give local-1,
  // local-2 and ai-1.
  return parseDramaContinuityReport({
    id: `continuity-${randomUUID()}`,
    episodeId,
    createdAt: nowIso(),
    sourceFingerprint: dramaEpisodeFingerprint(project, episodeId),
    scope: "script-only",
    issues: [
      ...localDramaContinuityIssues(project, episodeId),
      ...issues.map((issue: unknown, index) => ({ id: `ai-${index + 1}`, ...readIssue(issue, shotIds), source: "ai" })),
    ],
  });
}

function readIssue(issue: unknown, ofEpisode: ReadonlySet<unknown>) {
  const { shotIds, category, severity, message, evidence, suggestion } = isRecord(issue) ? issue : {};
  // The test for an empty list is needed because every() is true for one.
  if (!Array.isArray(shotIds) || shotIds.length === 0 || !shotIds.every((id) => ofEpisode.has(id))) {
    throw new Error("AI连续性意见必须定位到本集镜头");
  }
  if (!categories.includes(category) || !severities.includes(severity)) {
    throw new Error("AI连续性意见只能是待确认的建议");
  }
  if (![message, evidence, suggestion].every(isNonBlank)) {
    throw new Error("AI连续性意见缺少问题、依据或修改建议");
  }
  // Passes on only these members, so an id in the answer can't replace the one given above.
  return { shotIds, category, severity, message, evidence, suggestion };
}
