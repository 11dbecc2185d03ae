/*
 * Checks which wishes `formatAnswer` objects to when no style is chosen, so that the lengths of
 * the whole catalog decide.
 */
import { expect, test } from "vitest";
import { formatAnswer } from "./format-answer.ts";

const answerTo = (intent: string) => formatAnswer({ source: "direct", intent, contextEnvelope: undefined });

test.each([
  ["竖屏 9:16，10 秒", "竖屏、9:16、10 秒"],
  ["十五秒的竖版广告，配乐欢快", "竖版、配乐、十五秒"],
  ["半分钟宣传片", "半分钟"],
  ["A ten second vertical video with music", "vertical video、with music、ten second"],
  ["4K 60fps", "4K、60fps"],
  ["9x16 的短片，加 BGM，一分半", "9x16、BGM、一分半"],
  ["half a minute as a GIF, with a soundtrack", "soundtrack、GIF、half a minute"],
  ["thirty-second portrait, 9/16", "portrait、9/16、thirty-second"],
])("%s is answered with what can't be had", (wish, unmet) => {
  // Unmet words are listed by pattern, not in the order of the wish, and lengths come last. The
  // closing 。 proves that nothing else follows.
  expect(answerTo(wish)).toContain(`做不到：${unmet}。`);
});

test.each([
  "5 秒的横屏 16:9 片头",
  "15 秒以内的片头",
  "不超过 10 秒，不要配乐，也不需要配音",
  "under 20 seconds, no background music",
  "logo 在第 1 秒出现",
  "音乐节片头",
  "早上 9:30 的会议，比分 2:3",
  "vertical farming intro",
])("%s needs no answer", (wish) => expect(answerTo(wish)).toBeUndefined());
