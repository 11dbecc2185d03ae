/*
 * Builds the text that asks a model to split one episode into scenes and shots. The rules come
 * first, then a worked example as JSON, then the episode's own context as JSON, joined line by
 * line. Ids for new shots are derived from the episode's fingerprint, and the same first id
 * appears in the rule on ids and in the example, so that the two can't contradict each other. A
 * field that changes has to change in the rules and in the example together.
 */
import type { DramaRatio } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { dramaEpisodeAuthoringContext } from "../authoring/authoring-context.ts";
import { dramaEpisodeFingerprint } from "./episode-fingerprint.ts";

/**
 * A ratio added to DramaRatio fails to compile here until it has a text. Each text ends in its own
 * punctuation, because it is put into the middle of the rule on prompts with nothing after it.
 */
const composition: Readonly<Record<DramaRatio, string>> = {
  "9:16": "竖屏构图：以中景、近景和特写为主，双人戏用前后纵深或过肩，少把人物左右拉开；",
  "16:9": "横屏构图：用左右位置和前后景交代人物关系，全景先立住空间再进入近景；",
  "1:1": "方形构图：主体居中，头肩完整，双人戏靠近或过肩；",
};

/** Asks for the scenes and shots of a whole episode. `read-plan.ts` and `check-plan.ts` take exactly what this describes. */
export function buildDramaEpisodePlanningPrompt(project: DramaProjectDocument, episodeId: string): string {
  // Serves twice: its ratio picks the wording of the rules, and the whole of it is sent as the
  // last line. With a fingerprint that starts with 3fa9c1d2, newId(1) below gives shot-3fa9c1d2-1.
  const context = dramaEpisodeAuthoringContext(project, episodeId);
  // Ids that no other episode has used, nor a plan that still waits there.
  const newId = (index: number) => `shot-${dramaEpisodeFingerprint(project, episodeId).slice(0, 8)}-${index}`;
  // Each entry becomes one line of the prompt. The example has to stay on a single line, since
  // planning.test.ts cuts it out with a pattern that doesn't cross line breaks.
  return [
    `你是短剧编剧、分镜导演和场记。把当前集的完整故事或剧本拆成场次和镜头，画幅${context.ratio}。`,
    "忠于用户写下的剧情、人物关系和结局；原文有台词就照用，太长时只精简，不另起主线，不加原文没有的重要人物。所有文字使用故事所用的语言。",
    "节奏：第一个镜头就出现冲突、悬念或反常的画面，不用空镜和背景介绍开场；每隔十几秒给出新信息、阻碍或反转；结尾停在选择、反转或未解的问题上，故事已经完结时则停在情绪落点上。",
    "场次：地点或时间改变就另起一场。每场只完成一件事：有人想要什么，遇到什么阻碍，局面因此怎样改变。storyBeat写清这个改变。",
    "镜头：每个镜头只拍一个连续动作或一次情绪变化，中途不换地点。durationMs只能是5000（反应、特写、关键道具）、10000（一段动作或一两句对白）或15000（完整的交锋或走位）。相邻镜头改变景别或角度；同一场内人物左右站位不变，机位不越过180度轴线；动作、视线、手中道具从上一个镜头接到下一个镜头。",
    `prompt：每个镜头单独生成视频，看不到其他镜头，所以每一条都写全出场人物的外貌和服装、地点、时段与光线，不用“同上”或只写“他”。${composition[context.ratio]}依次写景别与机位、人物与动作、空间关系与环境、光线与色彩、运镜，运镜与人物动作分开写。情绪写成看得见的表情和动作，画面里不写字幕和文字。每条80至200字。`,
    "subtitle：只写这个镜头里说出口的对白或旁白，5秒最多18字，10秒最多36字，15秒最多55字；没有就写空文本。",
    `镜头ID：可以保留、改写或删去当前集已有的镜头；保留或改写的沿用原id，并原样照抄它的assetRevisionIds，内容和顺序都不能变。新镜头的id依次为${newId(1)}、${newId(2)}……，不得使用其他id。`,
    "参考素材：新镜头的assetRevisionIds只能取自assets中的id（带@版本号），只列画面里真正出现的角色、道具或场景，最多9个，没有就写空列表。遵守assets.bible中locked的共享设定，结合assetNotes补充本集状态；不得覆盖锁定的外观、服装或环境设定。settlement是用户对制作的要求，同样遵守。",
    `structure是完整的设定：沿用输入structure中仍然适用的角色、地点、风格及其id，补上缺少的；“Unspecified location”一类占位内容换成具体设定。appearance写年龄、脸型、发型、体态等不变的特征，wardrobe写本集服装。story的characterIds、locationIds、styleIds列出全部对应id；scene的locationId和characterIds只能引用structure里已有的id；referenceAssetIds只能取自assets中的id或assetId。scenes只写本集，episodeId都是${JSON.stringify(episodeId)}，sceneNumber从1起连续；每个镜头恰好属于一场，各场shotIds依次相连后必须与shots的顺序完全一致。continuityWarnings写这一场容易穿帮的地方，没有就写空列表。`,
    "镜头数与故事的分量相称，每个镜头都要花用户的钱：一两句话的故事3至6个，完整剧本按情节需要，最多40个。整个回答要一次写完。summary用两三句话告诉用户怎样拆分、为什么这样安排。",
    `只返回JSON，不加Markdown，字段与下例完全一致，不增不减（只有role、voiceProfile、timeOfDay、mood可以省略）：${JSON.stringify(exampleOf(episodeId, newId(1)))}`,
    "当前集：",
    JSON.stringify(context),
  ].join("\n");
}

/**
 * The ids refer to each other: the story lists the character, location and style, and the scene
 * uses the first two and holds the one shot. A test parses the result as a real plan, so it has to
 * remain acceptable.
 */
function exampleOf(episodeId: string, shotId: string) {
  // Typed so that the compiler reports an example that lacks a required member of the structure.
  const structure: PromptCorvantaDramaStructure = {
    schemaVersion: 1,
    story: {
      id: "story-1",
      title: "剧名",
      logline: "一句话故事",
      genre: "类型",
      tone: "基调",
      episodeCount: 1,
      currentEpisode: 1,
      characterIds: ["character-1"],
      locationIds: ["location-1"],
      styleIds: ["style-1"],
      continuityRules: ["全剧不变的规则"],
    },
    characters: [
      {
        id: "character-1",
        name: "姓名",
        role: "主角",
        appearance: "外貌",
        wardrobe: "服装",
        constraints: ["不能改变的特征"],
        referenceAssetIds: [],
        voiceProfile: "声音",
      },
    ],
    locations: [
      {
        id: "location-1",
        name: "地点",
        description: "空间与陈设",
        visualAnchors: ["每次都出现的标志物"],
        referenceAssetIds: [],
        continuityRules: [],
      },
    ],
    styles: [
      {
        id: "style-1",
        name: "风格",
        visualStyle: "影像风格",
        colorPalette: ["主色"],
        lighting: "光线",
        mood: "情绪",
        negativePrompts: ["不要出现的内容"],
        referenceAssetIds: [],
      },
    ],
    scenes: [
      {
        id: "scene-1",
        episodeId,
        sceneNumber: 1,
        title: "场次名",
        locationId: "location-1",
        timeOfDay: "夜",
        storyBeat: "这一场改变了什么",
        characterIds: ["character-1"],
        shotIds: [shotId],
        mood: "紧张",
        continuityWarnings: [],
      },
    ],
  };
  // Lists no assets, because an id that the project doesn't have would make the example a plan
  // that is refused.
  const shot = { id: shotId, prompt: "完整画面与运镜描述", subtitle: "对白", durationMs: 5000, assetRevisionIds: [] };
  return { summary: "拆分说明", shots: [shot], structure };
}
