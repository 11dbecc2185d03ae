/*
 * Has a model read an episode for contradictions and stores what it finds as the episode's
 * continuity report. The report is assigned in the last step, so a failed request or an unreadable
 * answer leaves the previous report in place.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InDramaEpisode } from "../../../../shared/drama/requests.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { completeDramaAuthoringPrompt } from "../authoring/complete-prompt.ts";
import { runDramaAuthoringTask } from "../authoring/run-task.ts";
import { dramaProject } from "../projects/find-project.ts";
import { buildDramaContinuityPrompt } from "./continuity-prompt.ts";
import { parseDramaContinuityReview } from "./read-review.ts";
import { unchangedEpisode } from "./unchanged-episode.ts";

/** Looks for what doesn't fit together in an episode's script. */
export async function checkPromptCorvantaDramaContinuity(
  host: CorvantaBackendHost,
  { projectId, episodeId }: InDramaEpisode,
): Promise<DramaProjectDocument> {
  const project = dramaProject(host, projectId);
  if (!project?.episodes.some(({ id }) => id === episodeId)) throw new Error("请选择要检查的短剧本集");
  // The project may be edited while the model works. With this copy the answer is read against the
  // same script that the prompt was built from.
  const snapshot = copyPlainData(project);
  return runDramaAuthoringTask(host, projectId, { kind: "continuity", episodeId }, async (job) => {
    const prompt = buildDramaContinuityPrompt(snapshot, episodeId);
    const { content } = await completeDramaAuthoringPrompt(host, prompt, "AI连续性检查", job);
    const report = parseDramaContinuityReview(content, snapshot, episodeId);
    const stale = "本集草稿或设定已发生变化，请重新检查连续性";
    // Writes to the episode returned by this call, not to the snapshot, which is thrown away.
    unchangedEpisode(host, projectId, report, stale).continuityReport = report;
  });
}
