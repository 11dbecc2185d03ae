/*
 * Checks which prompts make the latest reply part of making a video. Each row becomes a chat in
 * which a reply follows every prompt, and the last reply is judged against the expected answer.
 */
import { expect, test } from "vitest";
import { isPromptCorvantaVideoCreationTurn } from "./video-turn.ts";

const video = "请帮我制作一个产品宣传视频";

test.each<[string[], boolean]>([
  [[video], true],
  [["Write a video script about cats"], true],
  [["Please make a short film. Keep it calm"], true],
  [["让 3D 角色给孩子讲一个故事"], true],
  [["整理成分镜"], true],
  [["设计一个视频，不要视频里出现字幕"], true],
  [["请写一份分镜，先出分镜，暂不生成视频"], true],
  [["不要制作视频，只写文案"], false],
  [["写一个视频播放器"], false],
  [["Write a video player"], false],
  [["视频很好。请写总结"], false],
  [["设计分镜，最终只要海报"], false],
  [["写一个广告脚本，不要视频"], false],
  [["Write a storyboard for the comic, no video."], false],
  [["先设计分镜，只要图片，不生成视频"], false],
  [["再短一点"], false],
  [[video, "再短一点！", "Shorten the second shot"], true],
  [[video, "今天天气如何", "再短一点"], false],
])("the reply after %j is part of making a video: %s", (prompts, expected) => {
  // Every reply repeats a clear video request, so the rows that expect false also prove that
  // assistant messages are not read.
  const messages = prompts.flatMap((content, index) => [
    { id: `prompt-${index}`, role: "user", content } as const,
    { id: `reply-${index}`, role: "assistant", content: video } as const,
  ]);
  expect(isPromptCorvantaVideoCreationTurn(messages, messages.at(-1)!.id)).toBe(expected);
  // An unknown id has no prompt before it, whatever the chat holds.
  expect(isPromptCorvantaVideoCreationTurn(messages, "gone")).toBe(false);
});
