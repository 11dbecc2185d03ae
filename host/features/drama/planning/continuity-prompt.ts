/*
 * Builds the request for a continuity check as lines of text: the task, the meaning of each
 * category, the answer's form with an example, and finally the episode as JSON.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaEpisodeAuthoringContext } from "../authoring/authoring-context.ts";

/** Asks for what a script supervisor would note. `read-review.ts` takes exactly what this describes. */
export function buildDramaContinuityPrompt(project: DramaProjectDocument, episodeId: string): string {
  const context = dramaEpisodeAuthoringContext(project, episodeId);
  // Shows real ids from the episode: s1 and s2 out of s1, s2 and s3. Missing shots are passed
  // over, and an episode without shots gives an empty list.
  const example = {
    issues: [
      {
        shotIds: context.shots.flatMap((shot) => shot?.id ?? []).slice(0, 2),
        category: "character",
        severity: "warning",
        message: "外套颜色前后不一致",
        evidence: "前一镜头写“黑色风衣”，后一镜头写“米色风衣”，中间没有换装",
        suggestion: "把后一镜头的“米色风衣”改为“黑色风衣”",
      },
    ],
  };
  // `JSON.stringify` escapes line breaks, so a shot's prompt of several lines still stays within
  // the last line.
  return [
    "你是短剧的场记和剪辑顾问。按播放顺序通读当前集的镜头，找出观众会察觉的连续性问题。你只看到文字，没有看到视频，不得评价已生成的画面。",
    "character：人物的外貌、服装、伤痕、妆发或手中道具无故改变，人物知道了还不该知道的事，或突然出现、消失。",
    "location：同一场内的地点、陈设、天气、时段或光线方向前后矛盾。",
    "action：上一镜头结束的姿势、位置或动作接不上下一镜头的开始，或缺少必要的因果。",
    "axis：同一场内人物左右站位或视线方向颠倒，机位越过180度轴线，运动方向突然相反。",
    "pacing：动作或台词在镜头时长内完不成（正常语速每秒约4个字），连续几个镜头没有新信息，或转折来得太突然。",
    "先想一想是否有合理解释：剧情写明的换装、时间跳跃、回忆和有意的反差都不算问题。locked的共享设定、assetNotes和场次的continuityWarnings是判断依据。同一个原因只提一条，列出全部相关镜头。",
    "severity：会让观众出戏的用warning，可以更好的用suggestion。message一句话说清问题；evidence引用镜头里的原文；suggestion给出可以直接照改的文字，只改动最少的镜头。三者都使用镜头所用的语言。",
    `只返回JSON，不加Markdown：${JSON.stringify(example)}。shotIds只能是当前集的镜头id，至少一个；最重要的写在前面，最多30条；没有问题就返回{"issues":[]}，不要凑数。`,
    "当前集：",
    JSON.stringify(context),
  ].join("\n");
}
