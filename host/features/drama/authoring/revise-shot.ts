/*
 * Has the model rewrite a single shot after the user's wish, then stores a proposal or writes the
 * text into the live shot. The fingerprint covers that shot as its target, and is compared again
 * after the call. The prompt is built from a copy of the whole project made at the time of the
 * request.
 */
import { authoringSource } from "../../../../shared/drama/authoring-source.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaShotRevisionRequest } from "../../../../shared/drama/requests.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { chosenEpisode } from "./chosen-episode.ts";
import { completeDramaAuthoringPrompt } from "./complete-prompt.ts";
import { proposeShotTexts } from "./propose.ts";
import { runDramaAuthoringTask } from "./run-task.ts";
import { trimmedWish } from "./trimmed-wish.ts";
import { writeShotTexts } from "./write-shot-texts.ts";

const NO_SHOT = "请选择本集中的镜头";

/** Writes one shot anew, as the user wishes. */
export async function revisePromptCorvantaDramaShot(
  host: CorvantaBackendHost,
  request: DramaShotRevisionRequest,
): Promise<DramaProjectDocument> {
  const { shotId } = request;
  const { project, episode } = chosenEpisode(host, request, NO_SHOT);
  // The episode's list and the project's shots are both checked, so an id left in only one of them
  // is refused before a task starts.
  if (!episode.shotIds.includes(shotId) || !project.shots.some(({ id }) => id === shotId)) throw new Error(NO_SHOT);
  // Absent stays undefined and blank becomes "". The prompt treats both as "", but a proposal
  // records an instruction only if one was given.
  const instruction = trimmedWish(request.instruction, "镜头修改要求格式或长度无效");

  const { id: projectId } = project;
  const target = { episodeId: episode.id, shotId };
  const source = authoringSource(project, target);
  const snapshot = copyPlainData(project);
  const isPreview = request.preview === true;
  // The key passed last joins mode and wish, such as "apply:改成白天". The same wish clicked twice
  // makes one call, while another wish for the same shot runs by itself.
  return runDramaAuthoringTask(
    host,
    projectId,
    { kind: "shot", episodeId: episode.id, targetId: shotId },
    async (job) => {
      const script = await import("../prompt-corvanta-drama-script.ts");
      const prompt = script.buildDramaShotRevisionPrompt(snapshot, episode.id, shotId, instruction ?? "");
      const { content } = await completeDramaAuthoringPrompt(host, prompt, "AI镜头修改", job);
      const texts = [{ shotId, ...script.parseDramaShotRevision(content, shotId) }];
      const live = dramaProject(host, projectId);
      // The answer has been parsed by now, so an unreadable one is reported as such even if the
      // shot has changed too.
      if (!live || authoringSource(live, target) !== source) throw new Error("镜头已发生变化，请重新请求AI修改");
      if (isPreview) {
        const wish = instruction === undefined ? {} : { instruction };
        proposeShotTexts(live, { kind: "shot", ...target, ...wish, sourceFingerprint: source, shots: texts });
      } else {
        // Changes the live project in place; the task runner schedules the save when it settles
        // the task.
        writeShotTexts(live, texts);
      }
    },
    `${isPreview ? "preview" : "apply"}:${instruction ?? ""}`,
  );
}
