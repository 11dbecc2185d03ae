// What the host says when it refuses or fails. Its Chinese sentences are shown as they are; its other messages need one.
import { currentLanguage } from "../../texts/texts.ts";

/**
 * The Chinese part is left out where the host's own message is already a Chinese sentence, which
 * is then shown as it came. An entry for an English message needs both parts, or a Chinese user
 * would see the English one.
 */
type Sentence = readonly [english: string, chinese?: string];

/**
 * Several messages of the host share one of these sentences, so a change here shows at each of
 * them. The plain texts are only the English part; an entry wraps them in a tuple and can add
 * Chinese to them.
 */
const changed = "The shots have changed meanwhile. Ask the AI again.";
const planGone = "This plan is out of date. Ask the AI for a new one.";
const proposalGone = "This suggestion is out of date. Ask the AI for a new one.";
const noProject = "This project no longer exists.";
const incomplete = "The AI's answer was incomplete. Try again; your script is kept.";
const noAsset = "This asset is no longer in the library.";
/**
 * Complete pairs, unlike the texts above, because the messages that lead to them are in English
 * and need words in both languages.
 */
const noClip: Sentence = ["The clip's file is missing or damaged.", "生成的片段文件丢失或损坏。"];
const missingTake: Sentence = [
  "Every shot needs a finished clip before the film can be made.",
  "每个镜头都需要一条已完成的片段，才能导出成片。",
];

/** By the whole message, or by its beginning. */
const sentences: Readonly<Record<string, Sentence>> = {
  短剧项目不存在: [noProject],
  短剧项目或分集不存在: [noProject],
  项目或镜头不存在: ["This shot no longer exists."],
  项目或镜头已不存在: ["This shot no longer exists."],
  本集不存在: ["This episode no longer exists."],
  短剧项目或创作任务已不存在: [noProject],
  提交的分集已删除: ["This episode was deleted."],
  短剧画布模板不存在: ["This template no longer exists."],
  "模板名称需要 1–120 个字符": ["A template's name has 1 to 120 characters."],
  请先写下本集的故事想法: ["Write the story of this episode first."],
  请先写下本集的完整故事或剧本: ["Write the story or script of this episode first."],
  请填写有效的续写剧情: ["Write how the story goes on first."],
  "请先使用AI拆场生成镜头，再精修剧本": ["Let the AI plan the shots first, then refine them."],
  "分镜已发生变化，请重新确认生成": ["The shots have changed meanwhile. Check their price again."],
  分镜已发生变化: [changed],
  镜头已发生变化: [changed],
  短剧项目已发生变化: ["The project has changed meanwhile. Try again."],
  本集草稿或设定已发生变化: ["The episode has changed meanwhile. Ask the AI again."],
  该模块说明已发生变化: ["These notes have changed meanwhile. Ask the AI again."],
  拆场提案不存在: [planGone],
  创作提案不存在: [proposalGone],
  创作提案已取消: [proposalGone],
  镜头草稿已发生变化: [proposalGone],
  AI返回: [incomplete],
  AI连续性: [incomplete],
  AI镜头: [incomplete],
  AI场次: [incomplete],
  AI拆场提案缺少镜头: [incomplete],
  拆场提案不能自动替换: ["The plan changes references that you chose, so it can't be used. Ask for a new one."],
  拆场提案更新了镜头: ["A new plan has changed this shot. Check whether its clip still fits."],
  续写不能修改已有镜头: ["The plan changes finished shots, so it can't be used. Ask for a new one."],
  AI创作已中断: ["The AI was interrupted. Try again."],
  任务已中断: ["The task was interrupted. Try again."],
  创作总览的说明太长: [
    "The notes of the overview are too long: with the shot's text they can have 20,000 characters. Shorten them first.",
  ],
  请补充镜头画面描述: ["Describe every shot before you generate it."],
  请添加首帧图片: ["Add a first frame."],
  尾帧必须与首帧一起使用: ["A last frame needs a first frame."],
  参考素材类型与用途不匹配: ["A reference doesn't fit its use."],
  "首帧和尾帧各最多 1 个": ["A shot takes one first and one last frame."],
  镜头已从本集移除: ["This shot was removed from the episode."],
  请等待本集生成任务结束后再导出: ["Wait until all shots of this episode are done, then export it."],
  短剧项目或本集已删除: ["The episode was deleted, so its film wasn't kept."],
  成片导出失败: ["The film could not be exported. Try again."],
  部分镜头生成失败: ["Some shots failed. Only these need another try."],
  视频生成未成功: ["The video failed. Check your service and balance."],
  生成结果缺少有效的本地: ["The video didn't arrive as a valid file."],
  视频合成组件暂时无法准备: [
    "The program that joins the shots can't be fetched. Check the connection and try again. Your shots are kept.",
  ],
  图片生成未返回可用文件: ["The picture didn't arrive. Try again later."],
  画布节点已修改或取消: ["This picture has changed or was cancelled. Confirm it again."],
  画布生图已取消: ["The picture was cancelled."],
  镜头视频生成已取消: ["The video was cancelled."],
  任务已取消: ["The task was cancelled."],
  原任务结果尚未确认: ["It isn't known yet what became of the last order. Don't order it again."],
  导演台启动失败: ["The director desk didn't start. Try again."],
  导演台组件尚未准备好: ["The director desk isn't installed."],
  导演台工程超过5MB: ["The scene is larger than 5 MB."],
  相机截图: ["The camera's picture can't be used."],
  "A complete delivery requires": missingTake,
  "Delivery requires a complete": missingTake,
  "Selected take": ["A chosen clip is gone. Choose another.", "所选片段已不存在，请重新选择。"],
  已提交的分集已删除: ["This episode was deleted."],
  "项目、分集或素材不存在": ["The project, episode or asset no longer exists."],
  请选择有效镜头: ["Choose the shots again."],
  请选择本集: ["Choose shots of this episode."],
  参考素材必须是图片或视频: ["A reference must be a picture or a video."],
  快捷成片不存在: ["This film is no longer being made."],
  当前快捷成片无需重试导出: ["This film doesn't need to be joined again."],
  每个镜头需要选择一个版本: ["Choose a clip for each shot."],
  所选片段不存在: ["A chosen clip is gone. Choose another."],

  素材不存在或已从素材库删除: [noAsset],
  素材名称不能为空: ["Give the asset a name."],
  请选择同一素材的不同设定版本: ["These are settings of different assets."],
  项目引用已发生变化: ["The projects have changed meanwhile. Check again and choose anew."],
  请选择要更新的镜头: ["Choose the shots to update."],
  更新范围无效: ["The shots have changed. Check again."],
  镜头已变化或被重复选择: ["The shots have changed. Check again."],
  本集设定不能超过: ["The notes can have at most 4,000 characters."],
  "Drama asset revision not found": [noAsset, "素材不存在或已从素材库删除"],
  "Asset file does not exist": ["The file is gone. Choose it again.", "素材文件不存在，请重新选择。"],
  "Unsupported MIME type": [
    "This format isn't supported. Choose a picture or a video.",
    "暂不支持该素材格式，请选择图片或视频。",
  ],

  "Generated video artifact": noClip,
  "Generation returned no local video": noClip,
  "Drama brief is required": ["Write the story first.", "请先写下故事。"],
  "Drama project not found": [noProject, "短剧项目不存在"],
};

/** Chinese sentences that hold more than fixed words. */
const patterns: readonly (readonly [RegExp, string])[] = [
  [
    /^镜头 (\d+) 的片段无法使用.*/,
    "The clip of shot $1 can't be used, and can't be fetched again. Check the connection and join the film again, or generate this shot again.",
  ],
  [
    /^(.+)的设定已更新，请检查镜头连续性。.*/,
    "The settings of “$1” have changed. Check that this shot still fits the others. Finished clips are kept.",
  ],
  [/^AI.{2,6}暂不可用.*/, "The AI isn't available. Check the text model in the settings, then try again."],
  [/^AI.{2,6}(?:请求超时|服务请求失败).*/, "The AI didn't answer. Try again in a moment; your script is kept."],
  [/^AI.{2,6}未返回文字内容.*/, "The AI answered without text. Try again; your script is kept."],
];

/** Which shot's clip stops an export; the rest of such a message comes from the media programs. */
const brokenClip = /^镜头 (\d+)（[^）]*）：/;

/** A message of the host in the user's language; one that isn't known stays as it is. */
export function hostSentence(message: string): string {
  // Any language other than "en-US" takes the Chinese way through the function.
  const isEnglish = currentLanguage() === "en-US";
  // Comes first and applies to both languages, since even the Chinese message has a tail that
  // isn't meant for the user. "镜头 3（…）：…" gives "3", and everything after the colon is dropped.
  // The brackets and the colon are the full-width ones; with ASCII ones the form doesn't match.
  const number = brokenClip.exec(message)?.[1];
  if (number) {
    return isEnglish
      ? `The clip of shot ${number} can't be used. Choose another, or generate the shot again.`
      : `镜头 ${number} 的片段无法使用，请选择另一条片段，或重新生成这个镜头。`;
  }
  // Only English needs the patterns: in Chinese this is false, and the message goes on to the
  // table. They come before the table because their messages can share a beginning with it.
  // "AI镜头精修暂不可用" would otherwise match the key "AI镜头" and be reported as an incomplete answer, not
  // as an AI that isn't available.
  const pattern = isEnglish && patterns.find(([form]) => form.test(message));
  // The pair spreads into the form and its replacement, where `$1` takes the captured text: "镜头 4
  // 的片段无法使用" becomes a sentence about shot 4. Each form starts at `^` and ends in `.*`, so the
  // rest of the line is replaced too; without that, Chinese words would trail behind the English.
  if (pattern) return message.replace(...pattern);
  // The first key in written order wins, so a longer key has to stand above a shorter one that it
  // begins with. "分镜已发生变化，请重新确认生成" stands above "分镜已发生变化" for this reason: the other way round,
  // the advice to check the price would never appear. The comparison is exact from the first
  // character, and so relies on `dramaAuthoringErrorMessage` having removed spaces and "Error:" in
  // front.
  const beginning = Object.keys(sentences).find((known) => message.startsWith(known));
  // Texts of the page's own errors also come through here, already in the user's language, and
  // leave unchanged.
  if (!beginning) return message;
  // The default keeps the host's whole message, with whatever follows the key. Under "短剧项目不存在",
  // which has no Chinese part, a Chinese user reads the message itself; under "Selected take" the
  // stored Chinese sentence replaces it.
  const [english, chinese = message] = sentences[beginning]!;
  return isEnglish ? english : chinese;
}
