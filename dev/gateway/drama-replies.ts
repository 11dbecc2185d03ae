// What the practice partner writes for short dramas: texts in the form of a real answer, marked as practice.
import type { GatewayFeature } from "./routes.ts";

/**
 * A shot as the prompt shows it. `beatOf` replaces the prompt text, while the id has to come back
 * unchanged in the answer.
 */
interface ShownShot {
  id: string;
  prompt: string;
  durationMs: number;
}

/**
 * The JSON that a prompt carries, taken over without a check of its shape. The optional members
 * decide in `answerTo` which kind of answer is due.
 */
interface Shown {
  title: string;
  brief: string;
  episode?: { brief?: string };
  shots: ShownShot[];
  shotId?: string;
  instruction?: string;
  section?: string;
  episodeId?: string;
}

export const drama: GatewayFeature = {
  reply(prompt) {
    // With the flags `m` and `s` the dots cross lines and `^` finds line starts, so the greedy
    // middle part settles on the last line that begins with `{"title"`. The capture then runs to
    // the end of the prompt, and `split` keeps just the JSON line.
    const data = /你是短剧.*只返回JSON.*^(\{"title".*)$/ms.exec(prompt)?.[1]?.split("\n")[0];
    if (!data) return null;
    const shown: Shown = JSON.parse(data);
    // For “新镜头的id依次为abc-1、” this is `abc`, the stem from which `planOf` builds its ids. It stays
    // undefined when the prompt asks for no new shots.
    const [, newShot] = /新镜头的id依次为(\S+)-1、/.exec(prompt) ?? [];
    return { text: JSON.stringify(answerTo(shown, newShot)) };
  },
};

/**
 * The order of the cases matters: a plan also uses `episodeId`, so `newShot` has to be tested
 * before the case that takes `episodeId` alone as a wish for issues. Without any of these marks,
 * each shot gets a new text.
 */
function answerTo(shown: Shown, newShot: string | undefined) {
  const { shots, shotId, instruction, section, episodeId } = shown;
  // `||` also passes over an empty brief, so the title is the last resort.
  const story = shown.episode?.brief || shown.brief || shown.title;
  if (section !== undefined) return { section, text: `练习文本：围绕“${opening(story)}”，本集先统一冷色，结尾转暖。` };
  if (shotId !== undefined) {
    const { prompt = "" } = shots.find(({ id }) => id === shotId) ?? {};
    const change = instruction || "人物先停顿两秒，再抬头看向镜头左侧";
    return { shotId, prompt: `${prompt.trim()}（练习修订：${change}）`, subtitle: "我一直在等这一刻。" };
  }
  if (newShot !== undefined) return planOf(story, episodeId!, newShot);
  // An issue names two neighbouring shots, so an episode with fewer than two gets an empty list.
  if (episodeId !== undefined) return { issues: shots.slice(0, 2).length === 2 ? [issueOf(shots)] : [] };
  const texts = shots.map(({ id }, index) => ({ shotId: id, ...beatOf(story, index, shots.length) }));
  return { shots: texts };
}

function issueOf(shots: readonly ShownShot[]) {
  return {
    shotIds: shots.slice(0, 2).map(({ id }) => id),
    category: "action",
    severity: "suggestion",
    message: "练习意见：两个镜头之间缺少衔接动作",
    evidence: "前一镜头结束时人物站着，后一镜头没有写明起始姿势",
    suggestion: "在后一镜头开头补一句“主角仍站在原处”",
  };
}

/** One scene of three short shots. */
function planOf(story: string, episodeId: string, newShot: string) {
  // The ids follow the pattern that the prompt announced: the stem `abc` gives `abc-1`, `abc-2`
  // and `abc-3`. The scene below lists the same ids.
  const shots = [0, 1, 2].map((index) => ({
    id: `${newShot}-${index + 1}`,
    ...beatOf(story, index, 3),
    durationMs: 5000,
    assetRevisionIds: [],
  }));
  const entity = { referenceAssetIds: [] };
  return {
    summary: `练习方案：把“${opening(story)}”拆成一场三个镜头，依次是悬念、转折和落点。`,
    shots,
    structure: {
      schemaVersion: 1,
      story: {
        id: "story-1",
        title: opening(story),
        logline: opening(story),
        genre: "悬疑",
        tone: "克制",
        episodeCount: 1,
        currentEpisode: 1,
        characterIds: ["character-1"],
        locationIds: ["location-1"],
        styleIds: ["style-1"],
        continuityRules: [],
      },
      characters: [
        { id: "character-1", name: "主角", appearance: "短发", wardrobe: "深色外套", constraints: [], ...entity },
      ],
      locations: [
        {
          id: "location-1",
          name: "窗边的房间",
          description: "一扇窗，一道门，一盏旧灯",
          visualAnchors: ["旧灯"],
          continuityRules: [],
          ...entity,
        },
      ],
      styles: [
        {
          id: "style-1",
          name: "写实",
          visualStyle: "电影写实",
          colorPalette: ["冷蓝", "暖黄"],
          lighting: "侧光",
          mood: "紧张",
          negativePrompts: [],
          ...entity,
        },
      ],
      scenes: [
        {
          id: "scene-1",
          episodeId,
          sceneNumber: 1,
          title: "一封信",
          locationId: "location-1",
          storyBeat: "主角从疑惑变为释然",
          characterIds: ["character-1"],
          shotIds: shots.map(({ id }) => id),
          continuityWarnings: [],
        },
      ],
    },
  };
}

/**
 * In the order suspense, turn and landing, which the summary in `planOf` also names. `beatOf`
 * counts on exactly three entries.
 */
const beats = [
  {
    picture: "中景，固定机位。主角从画面左侧走入，停在窗边，右手握紧一封信；冷色侧光，背景安静。镜头缓慢推近到面部。",
    subtitle: "这封信，怎么会写着我的名字？",
  },
  {
    picture: "近景，手持跟拍。主角拆开信后猛地抬头，转身冲向右侧的门；灯光闪了两下，影子落在墙上。",
    subtitle: "不对，时间就是现在。",
  },
  {
    picture: "全景，镜头缓慢后拉。主角在门外停下，松开手里的信，表情从紧张变为释然；暖光从右侧照到脸上。",
    subtitle: "原来你一直在这里。",
  },
];

function beatOf(story: string, index: number, count: number) {
  // Spreads the shots over the three beats in order. Of five shots, the indexes 0 and 1 get beat
  // 0, 2 and 3 get beat 1, and 4 gets beat 2; a single shot gets beat 0.
  const { picture, subtitle } = beats[Math.min(2, Math.floor((index * 3) / count))]!;
  return { prompt: `练习分镜${index + 1}，${opening(story)}。${picture}`, subtitle };
}

/**
 * The first sentence, at most 40 characters long. An ASCII full stop ends it too, so “3.5” is cut
 * to “3”.
 */
const opening = (story: string) => (story.split(/[。！？.!?\n]/)[0] ?? "").slice(0, 40);
