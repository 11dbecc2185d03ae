/*
 * Has the model write one section of an episode's production notes and merges it into the notes
 * stored by then. The section's text is remembered before the call and compared after it, so an
 * edit made meanwhile wins over the answer. Nothing is stored until the answer has been parsed and
 * that comparison has passed.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { episodeNotes } from "../../../../shared/drama/reading-rules.ts";
import type { DramaSettlementExpansion } from "../../../../shared/drama/requests.ts";
import { isDramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { nowIso } from "../../../core/clock.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { chosenEpisode } from "./chosen-episode.ts";
import { completeDramaAuthoringPrompt } from "./complete-prompt.ts";
import { runDramaAuthoringTask } from "./run-task.ts";
import { trimmedWish } from "./trimmed-wish.ts";

/** Writes one section of an episode's production notes. */
export async function expandPromptCorvantaDramaSettlement(
  host: CorvantaBackendHost,
  request: DramaSettlementExpansion,
): Promise<DramaProjectDocument> {
  const { section } = request;
  const { project, episode } = chosenEpisode(host, request, "请选择要补全的本集 (episode)");
  if (!isDramaSettlementSection(section)) throw new Error("创作说明模块无效");
  const brief = trimmedWish(request.brief, "创作说明要求格式或长度无效") ?? "";

  const { id: projectId } = project;
  const { id: episodeId } = episode;
  // A missing section counts as "", so writing one for the first time passes the same comparison.
  const written = episodeNotes(project, episode)?.[section] ?? "";
  // The task starts a turn later, so the copy fixes what the prompt is built from at the time of
  // the request.
  const snapshot = copyPlainData(project);
  const scope = { kind: "settlement", episodeId, targetId: section } as const;
  return runDramaAuthoringTask(host, projectId, scope, async (job) => {
    const script = await import("../prompt-corvanta-drama-script.ts");
    const prompt = script.buildDramaSettlementExpansionPrompt(snapshot, episodeId, section, brief);
    const { content } = await completeDramaAuthoringPrompt(host, prompt, "AI创作补全", job);
    const text = script.parseDramaSettlementExpansion(content, section);
    // A save during the call may have replaced the project, so the object from before must not be
    // written to.
    const live = dramaProject(host, projectId);
    const liveEpisode = live?.episodes.find(({ id }) => id === episodeId);
    const notes = live && liveEpisode && { ...episodeNotes(live, liveEpisode) };
    // Only this section is compared. A change to another one does not stop the task, and it
    // survives because the merge below starts from the current notes.
    if (!notes || (notes[section] ?? "") !== written) {
      throw new Error("该模块说明已发生变化，请重新请求AI补全");
    }
    liveEpisode.settlement = { schemaVersion: 1, savedAt: nowIso(), notes: { ...notes, [section]: text } };
  });
}
