/*
 * Has the model rewrite all shots of one episode, then either stores a proposal or saves the texts
 * directly. A fingerprint of the source texts is taken before the call and compared with the live
 * project after it, before the answer is parsed. An episode without shots is given three blank
 * ones that live only in the prompt's copy until the save, so a failure leaves no empty shots
 * behind.
 */
import { randomUUID } from "node:crypto";
import { authoringSource } from "../../../../shared/drama/authoring-source.ts";
import type { DramaEpisode, DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import {
  DEFAULT_DRAMA_CHANNEL,
  DEFAULT_DRAMA_TIER,
  episodeBrief,
  shotsOfEpisode,
} from "../../../../shared/drama/reading-rules.ts";
import type { DramaScriptRequest, DramaShotUpdate } from "../../../../shared/drama/requests.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { updateOf } from "../script/shot-update.ts";
import { chosenEpisode } from "./chosen-episode.ts";
import { completeDramaAuthoringPrompt } from "./complete-prompt.ts";
import { proposeShotTexts } from "./propose.ts";
import { runDramaAuthoringTask } from "./run-task.ts";

const NEW_SHOTS = 3;
/**
 * Three shots of this length make a new episode of 45,000 ms.
 */
const NEW_SHOT_MS = 15_000;

/** Writes all shots of an episode anew. One without shots gets its first three. */
export async function refinePromptCorvantaDramaScript(
  host: CorvantaBackendHost,
  request: DramaScriptRequest,
): Promise<DramaProjectDocument> {
  const { project, episode } = chosenEpisode(host, request, "请选择要整理的本集 (episode)");
  const { id: projectId } = project;
  const { id: episodeId } = episode;
  const isPreview = request.preview === true;
  const shots = shotsOfEpisode(project, episode);
  // Either is enough: a brief for an episode without shots, or one written shot in an episode
  // without a brief.
  const hasStory = isNonBlank(episodeBrief(project, episode)) || shots.some(({ prompt }) => isNonBlank(prompt));
  if (!hasStory) throw new Error("请先写下本集的故事想法");
  // A proposal holds texts for shots that exist, and here there are none to put them into.
  if (shots.length === 0 && isPreview) throw new Error("请先使用AI拆场生成镜头，再精修剧本");

  const source = authoringSource(project, { episodeId });
  // The same scoped copy builds the prompt and checks the answer, so the new shots need their ids
  // before the call.
  const scoped = scopedProject(project, episode, shots.length > 0 ? shots : firstShots());
  const scope = { kind: "script", episodeId } as const;
  // A preview and a direct rewrite must not join each other, since one stores a proposal and the
  // other changes the shots.
  const dedupeKey = isPreview ? "preview" : "apply";
  return runDramaAuthoringTask(
    host,
    projectId,
    scope,
    async (job) => {
      const script = await import("../prompt-corvanta-drama-script.ts");
      const prompt = script.buildDramaScriptPrompt(scoped);
      const { content } = await completeDramaAuthoringPrompt(host, prompt, "AI编剧", job);
      const live = dramaProject(host, projectId);
      // Catches a deleted project as well as changed texts. Coming before the parser, it names the
      // real cause even if the answer is also unreadable.
      if (!live || authoringSource(live, { episodeId }) !== source) {
        throw new Error("分镜已发生变化，请重新请求AI精修");
      }
      const updates = script.parseDramaScriptProposal(content, scoped);
      if (isPreview) {
        const texts = updates.map(({ shotId, prompt, subtitle }) => ({ shotId, prompt, subtitle }));
        proposeShotTexts(live, { kind: "script", episodeId, sourceFingerprint: source, shots: texts });
      } else if (shots.length > 0) {
        // No episodes are passed, so this save changes shots without touching the episode lists.
        host.savePromptCorvantaDramaProject({ projectId, shots: updates });
      } else {
        host.savePromptCorvantaDramaProject(withFirstShots(live, episodeId, updates));
      }
    },
    dedupeKey,
  );
}

/** A copy that holds nothing but the episode and its shots, in playing order. */
function scopedProject(
  project: DramaProjectDocument,
  episode: DramaEpisode,
  shots: readonly DramaShot[],
): DramaProjectDocument {
  // The length is summed from the shots given, because for new ones the stored episode does not
  // count them yet.
  const durationMs = shots.reduce((total, shot) => total + shot.durationMs, 0);
  const scopedEpisode = { ...episode, shotIds: shots.map(({ id }) => id), durationMs };
  return copyPlainData({ ...project, episodes: [scopedEpisode], shots: [...shots] });
}

const firstShots = (): DramaShot[] =>
  Array.from({ length: NEW_SHOTS }, () => ({
    id: `shot-${randomUUID()}`,
    prompt: "",
    durationMs: NEW_SHOT_MS,
    assetRevisionIds: [],
    generationAttemptIds: [],
    mode: DEFAULT_DRAMA_TIER,
    channel: DEFAULT_DRAMA_CHANNEL,
  }));

/** A save with a list of episodes keeps only the shots that it names. */
function withFirstShots(project: DramaProjectDocument, episodeId: string, updates: readonly DramaShotUpdate[]) {
  const { id: projectId, episodes } = project;
  // The shots of the other episodes must go along or the save would drop them. With three shots in
  // the first episode and three new ones in the second, six are sent. They are read from the live
  // project, so edits made there during the call are kept.
  const others = episodes.filter(({ id }) => id !== episodeId).flatMap((other) => shotsOfEpisode(project, other));
  const shotIds = updates.map(({ shotId }) => shotId);
  return {
    projectId,
    episodes: episodes.map((episode) => (episode.id === episodeId ? { ...episode, shotIds } : episode)),
    shots: [...others.map(updateOf), ...updates],
  };
}
