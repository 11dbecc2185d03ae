/*
 * Checks a request, has the model plan the episode in a task, and stores the parsed answer as the
 * episode's proposal. The shots stay untouched until the proposal is adopted. A whole plan and a
 * continuation share the prompt and the path, and differ in the added text and in the parser.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { episodeBrief } from "../../../../shared/drama/reading-rules.ts";
import type { DramaPlanRequest } from "../../../../shared/drama/requests.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { chosenEpisode } from "../authoring/chosen-episode.ts";
import { completeDramaAuthoringPrompt } from "../authoring/complete-prompt.ts";
import { runDramaAuthoringTask } from "../authoring/run-task.ts";
import { parseDramaEpisodeExtension } from "./extend-episode.ts";
import { buildDramaEpisodePlanningPrompt } from "./planning-prompt.ts";
import { parseDramaEpisodePlan } from "./read-plan.ts";
import { unchangedEpisode } from "./unchanged-episode.ts";

const MOST_CHARACTERS = 20_000;
const CONTINUATION =
  "本次是续写：仅返回追加在已有剧情之后的新镜头与新场次，不要返回或改写任何已有镜头；所有新镜头ID须与项目现有ID不同。保持既有人物/地点/风格设定。续写内容：";

/** Turns an episode's story into scenes and shots, or goes on with it, as a proposal. */
export async function planPromptCorvantaDramaEpisode(
  host: CorvantaBackendHost,
  request: DramaPlanRequest,
): Promise<DramaProjectDocument> {
  const { project, episode } = chosenEpisode(host, request, "请选择要拆场的本集");
  const continuation = continuationOf(request.appendBrief);
  // A continuation may go ahead without a brief; a whole plan has nothing to work from then.
  if (continuation === undefined && !isNonBlank(episodeBrief(project, episode))) {
    throw new Error("请先写下本集的完整故事或剧本");
  }

  const { id: episodeId } = episode;
  // The project can be edited while the model answers. Prompt and parser need the same state,
  // since the new ids and the fingerprint are derived from it.
  const snapshot = copyPlainData(project);
  // Tells a whole plan from a continuation, and continuations with different texts from each
  // other.
  const dedupeKey = continuation === undefined ? "plan" : `append:${continuation}`;
  const scope = { kind: "plan", episodeId } as const;
  return runDramaAuthoringTask(
    host,
    project.id,
    scope,
    async (job) => {
      const prompt = buildDramaEpisodePlanningPrompt(snapshot, episodeId);
      const whole = continuation === undefined ? prompt : [prompt, CONTINUATION, continuation].join("\n");
      const { content } = await completeDramaAuthoringPrompt(host, whole, "AI拆场", job);
      const parse = continuation === undefined ? parseDramaEpisodePlan : parseDramaEpisodeExtension;
      const proposal = parse(content, snapshot, episodeId);
      const stale = "本集草稿或设定已发生变化，请重新请求AI拆场";
      // Looks the episode up again and throws if it has changed since the snapshot, so a late
      // answer doesn't land on a newer draft.
      unchangedEpisode(host, project.id, proposal, stale).planningProposal = proposal;
    },
    dedupeKey,
  );
}

function continuationOf(appendBrief: unknown): string | undefined {
  if (appendBrief === undefined) return undefined;
  // Anything but a text counts as blank here, so that one check refuses both. The length is
  // measured after trimming.
  const continuation = isNonBlank(appendBrief) ? appendBrief.trim() : "";
  if (continuation === "" || continuation.length > MOST_CHARACTERS) throw new Error("请填写有效的续写剧情");
  return continuation;
}
