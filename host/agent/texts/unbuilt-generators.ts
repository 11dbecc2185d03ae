// Goes with the arrival of the generators of whole projects, which recognise their prompts themselves.

import type { MessageBlock } from "../../../shared/session/message-block.ts";

const generators = [
  { name: "游戏项目生成", prompt: /(?:^|\s)\/game-live-demo\b/i },
  {
    name: "网站克隆",
    prompt:
      /(?:^|\s)\/website-cloner\b|(?:克隆|复刻)[^。\n]{0,60}(?:网站|站点|官网)|\bclone\b[^\n]{0,60}\b(?:web)?site\b/i,
  },
];

/** Says that a prompt for one of the generators was answered as an ordinary task. */
export function unbuiltGeneratorNotices(prompt: string): MessageBlock[] {
  return generators
    .filter((generator) => generator.prompt.test(prompt))
    .map(({ name }) => ({
      kind: "callout",
      tone: "info",
      title: `${name}功能尚未提供`,
      detail: "本次请求已作为普通任务处理。",
    }));
}
