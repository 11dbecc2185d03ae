// Tells by fixed words, without a model, whether a reply belongs to the making of a video.
import type { SessionMessage } from "../session/session.ts";

const anyOf = (...forms: string[]) => `(?:${forms.join("|")})`;
const words = (list: string) => `\\b(?:${list})\\b`;
/** Up to so many characters of the same sentence. */
const span = (most: number) => `[^。！？\\r\\n]{0,${most}}`;
const pattern = (...forms: string[]) => new RegExp(anyOf(...forms), "i");

const ACTION = anyOf(
  "制作|创作|生成|设计|构思|规划|策划|撰写|编写|写|提供|准备|做|组织|转化|变成|发展成|加入|讲述",
  "(?:整理|回复)[^，,]{0,30}(?:分镜|方案|脚本)",
  words("generate|create|make|produce|write|design|plan|draft"),
);
const creativeAction = pattern(ACTION);
const negatedAction = pattern(`(?:不|不要|不必|不能|不需要|无法|无需|无须|do not|don't|cannot)\\s*${ACTION}`);

const mediaObject = pattern(
  anyOf("视频|短片|短剧|影片|广告|动画|影像|分镜|镜头|转场|片头|片尾|对白表演|动态效果|动态节奏") +
    anyOf(
      "方案|脚本|剧本|创作|制作|生成|设计|准备|内容|叙事|故事|围绕|提示词",
      "的(?:分镜|方案|脚本|提示词|制作)",
      "[、，,\\s]|$",
    ),
  words("video|film|animation|storyboard|mv") +
    anyOf("\\s*(?:[.,!?;:]|$)", `\\s+${words("script|prompt|storyboard|plan|for|about|of|with|featuring|from")}`),
);
const characterStory = pattern(`3D\\s*角色${span(40)}讲${span(20)}故事`);

const planningStage = pattern(
  `(?:先|本轮|暂)${span(60)}(?:分镜|文字方案|视频方案)`,
  `(?:分镜|视频方案)${span(40)}(?:暂不|本轮只)`,
);
const imageOnly = pattern(`(?:只要|只需|只出|只生成|只制作|只输出|仅)${span(24)}(?:静态图|图片|图像|海报)`);
const finalOnly = pattern(`最终(?:交付|输出)?${span(12)}[只仅]`);

const CHANGE = "改|修改|调整|缩短|加长|重写";
const PART = "镜头|分镜|旁白|片尾|片头";
const revision = pattern(
  "^请?(?:再短一点|再长一点|再快一点|再慢一点|继续完善)[。！!\\s]*$",
  anyOf(CHANGE, words("revise|adjust|shorten|rewrite")) +
    span(30) +
    anyOf(PART, "时长", words("shot|storyboard|voiceover")),
  anyOf(PART) + span(30) + anyOf(CHANGE),
);

/** Rules a video out as the result. "No subtitles in the video" and "don't make the video too long" do not. */
export const excludedVideoOutput = pattern(
  "(?:不要|不需要|不用|不必|无需|无须|别|不)\\s{0,3}(?:再|直接|实际)?(?:生成|制作|输出|产出|做成?|出)?\\s{0,3}(?:任何|最终)?" +
    "(?:视频|短片|影片|动画)(?:了|文件)?\\s*(?:[，,。.！!？?；;、\\r\\n]|$)",
  `(?:${words("no")}|${words("do not|don't|never")}\\s+(?:generate|create|make|produce|need|want))\\s+(?:(?:an?|any|the)\\s+)?` +
    `${words("videos?|films?|animations?")}(?:\\s+(?:yet|needed|please))?\\s*(?:[.,!?;:\\r\\n]|$)`,
);

export function isVideoCreationRequest(text: string): boolean {
  return text.split(/[。！？!?；;\r\n]/).some((clause) => {
    const wanted = clause
      .split(/[，,]/)
      .filter((part) => !negatedAction.test(part))
      .join("，")
      .trim();
    return (creativeAction.test(wanted) && mediaObject.test(wanted)) || characterStory.test(wanted);
  });
}

/** The nearest prompt before the reply decides, unless it only asks to revise what an earlier one began. */
export function isPromptCorvantaVideoCreationTurn(
  messages: readonly Pick<SessionMessage, "id" | "role" | "content">[],
  messageId: string,
): boolean {
  for (let index = messages.findIndex(({ id }) => id === messageId) - 1; index >= 0; index--) {
    const { role, content } = messages[index]!;
    if (role !== "user") continue;
    if (rulesVideoOut(content)) return false;
    if (isVideoCreationRequest(content)) return true;
    if (!revision.test(content.trim())) return false;
  }
  return false;
}

function rulesVideoOut(text: string): boolean {
  if (imageOnly.test(text)) return finalOnly.test(text) || excludedVideoOutput.test(text);
  // "First the storyboard, no video yet" is still on its way to one.
  return excludedVideoOutput.test(text) && !planningStage.test(text);
}
