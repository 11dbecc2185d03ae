/*
 * Turns a model's answer into a pending proposal for one episode, or throws. Each shot in the
 * answer is joined with the stored shot of the same id, the result goes through the document's own
 * parsers, and only then is it checked against the project. The fingerprint comes from the same
 * project as the prompt, so that a later change to the episode can be noticed. Nothing is stored
 * here.
 */
import { randomUUID } from "node:crypto";
import type { DramaEpisodePlanningProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { DEFAULT_DRAMA_CHANNEL, DEFAULT_DRAMA_TIER } from "../../../../shared/drama/reading-rules.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { parseDramaEpisodePlanningProposal } from "../document/planning.ts";
import { parsePromptCorvantaDramaStructure } from "../document/structure.ts";
import { validateDramaEpisodePlan } from "./check-plan.ts";
import { dramaEpisodeFingerprint } from "./episode-fingerprint.ts";
import { readPlanningAnswer } from "./read-answer.ts";

/** `project` is the one that the model was shown. */
export function parseDramaEpisodePlan(
  text: string,
  project: DramaProjectDocument,
  episodeId: string,
): DramaEpisodePlanningProposal {
  const answer = readPlanningAnswer(text);
  // An answer that isn't an object yields no shots and fails on the next line.
  const { summary, shots, structure } = isRecord(answer) ? answer : {};
  if (!Array.isArray(shots)) throw new Error("AI拆场提案缺少镜头");
  const existing = new Map(project.shots.map((shot) => [shot.id, shot]));
  const proposal = parseDramaEpisodePlanningProposal({
    id: `plan-${randomUUID()}`,
    episodeId,
    createdAt: nowIso(),
    sourceFingerprint: dramaEpisodeFingerprint(project, episodeId),
    summary,
    shots: shots.map((entry: unknown) => {
      if (!isRecord(entry)) throw new Error("AI镜头格式无效");
      const { id, prompt, subtitle, durationMs, assetRevisionIds } = entry;
      // A shot that stays keeps its videos and how it is generated.
      const known = existing.get(id as string);
      const kept = known
        ? copyPlainData(known)
        : { generationAttemptIds: [], mode: DEFAULT_DRAMA_TIER, channel: DEFAULT_DRAMA_CHANNEL };
      // The answer's members come last and win even when undefined: a subtitle that the model
      // leaves out doesn't fall back to the stored one.
      return { ...kept, id, prompt, subtitle, durationMs, assetRevisionIds };
    }),
    structure: parsePromptCorvantaDramaStructure(structure),
    status: "pending",
  });
  validateDramaEpisodePlan(project, episodeId, proposal);
  return proposal;
}
