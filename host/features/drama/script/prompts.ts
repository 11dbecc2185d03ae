// What the model is told when it writes an episode's shots and production notes. The prompts are the whole contract: each
// shows the JSON that `answers.ts` takes.
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaEpisode, DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { dramaRatio, episodeBrief, episodeStructure, shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import {
  DRAMA_SETTLEMENT_SECTIONS,
  type DramaSettlementSection,
} from "../../../../shared/drama/settlement-sections.ts";

/**
 * For the two prompts that ask for shots. It demands looks, clothes and setting in full each time
 * because a shot's video is made without sight of the other shots.
 */
const continuity =
  "保持画面连续：同一角色的脸型、发型和服装始终一致，同一场景的光线方向、色温和时段一致；人物左右站位固定，机位不越过180度轴线。每个镜头单独生成视频，看不到其他镜头，所以各自写全人物外貌、服装和场景，不用“同上”。运镜与人物动作分开描述；先写具体动作和空间关系，再写风格形容词。prompt和subtitle使用用户故事所用的语言。";
/**
 * `assets.bible` and `assetNotes` are names in the JSON that the prompts append; renaming them
 * there would leave this rule pointing at nothing.
 */
const lockedSettings =
  "遵守assets.bible中locked的共享设定，结合本集assetNotes补充状态；不得覆盖锁定的外观、服装或环境设定。";

/** `project` holds just the episode and its shots, in playing order. */
export function buildDramaScriptPrompt(project: DramaProjectDocument): string {
  // `parseDramaScriptProposal` matches the answer to the shots by position, so it needs a project
  // with the same shots in the same order as the one shown here.
  const { title, shots, assetRevisions } = project;
  // The first episode is taken without a check; the caller has to pass a project that has one.
  const episode = project.episodes[0]!;
  return [
    `你是短剧编剧与分镜导演。根据用户的故事和参考设定编写当前集，画幅${dramaRatio(project)}，共${shots.length}个镜头，总长${secondsOf(shots)}秒。`,
    "保持每个镜头已有时长与顺序：开场建立人物目标；中段冲突或转折；结尾完成动作和情绪落点。画面必须可拍摄，每段避免过多场景切换。",
    continuity,
    lockedSettings,
    '只返回JSON，不加Markdown：{"shots":[{"shotId":"shot-1","prompt":"完整画面与运镜描述","subtitle":"简短对白或旁白，可为空"},...]}。保留输入中所有shotId及顺序。字幕不写进画面文字。不得宣称已生成视频。',
    "用户项目与当前集镜头：",
    JSON.stringify({
      title,
      brief: episodeBrief(project, episode),
      episode: writtenPartsOf(episode),
      shots,
      assets: assetRevisions.map(({ id, name, kind, bible }) => ({ id, name, kind, bible })),
    }),
  ].join("\n");
}

/**
 * The shot must belong to the episode. For a foreign id the index is -1 and the slice is empty,
 * and the prompt would speak of shot 0 with 0 seconds.
 */
export function buildDramaShotRevisionPrompt(
  project: DramaProjectDocument,
  episodeId: string,
  shotId: string,
  instruction: string,
): string {
  const context = dramaAuthoringContext(project, episodeId);
  const index = context.shots.findIndex(({ id }) => id === shotId);
  // A slice of one shot lets `secondsOf` do the conversion: 4500 ms become 4.5.
  const seconds = secondsOf(context.shots.slice(index, index + 1));
  // The example carries the real id, because `parseDramaShotRevision` refuses an answer that names
  // another shot.
  const example = { shotId, prompt: "完整画面与运镜描述", subtitle: "简短对白或旁白，可为空" };
  return [
    `你是短剧编剧与分镜导演。只改写当前集的第${index + 1}个镜头（shotId为${shotId}，共${context.shots.length}个镜头），时长${seconds}秒，画幅${context.ratio}；其他镜头只作参考，不得改动。`,
    "instruction是用户的修改要求：逐条落实，没有提到的剧情、人物和画面保持原意。要求为空时，改好这个镜头最弱的一处：动作是否具体可拍，情绪能否从表情和动作看出来，与前后镜头是否接得上。",
    "镜头从上一个镜头结束时的状态开始，并停在下一个镜头能接住的位置：人物位置、朝向、手中道具、服装和光线都要对得上。",
    `prompt依次写清景别与机位、人物与动作、空间关系与环境、光线与色彩、运镜，只写看得见的内容，动作必须能在${seconds}秒内完成。subtitle按正常语速能在镜头内说完。`,
    continuity,
    lockedSettings,
    `只返回JSON，不加Markdown：${JSON.stringify(example)}。字幕不写进画面文字。不得宣称已生成视频。`,
    "用户项目、当前集镜头与修改要求：",
    JSON.stringify({ ...context, shotId, instruction }),
  ].join("\n");
}

/**
 * The text names the section by its label, the data by its key. The answer has to bring back the
 * key, which `parseDramaSettlementExpansion` compares.
 */
export function buildDramaSettlementExpansionPrompt(
  project: DramaProjectDocument,
  episodeId: string,
  section: DramaSettlementSection,
  brief: string,
): string {
  return [
    `你是短剧创作顾问。仅补全当前集的「${DRAMA_SETTLEMENT_SECTIONS[section]}」说明，理解用户的自然语言要求；要求为空或模糊时，根据当前集剧情、镜头、素材、已有说明给出具体可用的创作方案。`,
    "保持已有角色、剧情与画面设定，不改变其他模块。音轨仅提供文字制作计划，不生成音频，不声称已有音频、配乐、视频或完成混音。",
    "遵守assets.bible中locked的共享设定，并结合本集assetNotes补充状态，不得覆盖锁定设定。",
    '只返回JSON，不加Markdown：{"section":"请求的模块标识","text":"可直接保存的完整说明"}。',
    JSON.stringify({ ...dramaAuthoringContext(project, episodeId), brief, section }),
  ].join("\n");
}

/** What the model is shown of an episode that exists. */
export function dramaAuthoringContext(project: DramaProjectDocument, episodeId: string) {
  // The `!` puts the check on the caller: an unknown id isn't reported here.
  const episode = project.episodes.find(({ id }) => id === episodeId)!;
  // The project's settlement stands in only where there is a single episode, as it can't be
  // assigned among several. With two episodes, one without its own gets undefined, and
  // `JSON.stringify` then leaves the key out.
  const settlement = episode.settlement ?? (project.episodes.length === 1 ? project.settlement : undefined);
  return {
    title: project.title,
    brief: episodeBrief(project, episode),
    ratio: dramaRatio(project),
    structure: episodeStructure(project, episode),
    episode: { ...writtenPartsOf(episode), settlement },
    shots: shotsOfEpisode(project, episode),
    assets: project.assetRevisions.map(assetForModel),
  };
}

/**
 * A list of what may be shown: a field that is added to a revision doesn't reach the model until
 * it is named here. The script prompt has a list of its own, without `roles`.
 */
const assetForModel = ({ id, name, kind, roles, bible }: DramaAssetRevision) => ({ id, name, kind, roles, bible });

/** A plan holds a second list of shots, which may be older than the episode's own; and the board's layout says nothing. */
const writtenPartsOf = ({ planningProposal, canvas, ...episode }: DramaEpisode) => episode;

/**
 * Adds up milliseconds and divides once: 1500 and 2500 give 4, and no shots give 0.
 */
const secondsOf = (shots: readonly DramaShot[]): number =>
  shots.reduce((total, { durationMs }) => total + durationMs, 0) / 1000;
