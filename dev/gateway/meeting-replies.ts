/*
 * Answers summary prompts by pattern: first the question for a meeting's date, then a Chinese
 * transcript, then an English one. A prompt that fits none gets null.
 */
import type { GatewayFeature } from "./routes.ts";

function englishReply(prompt: string): { text: string } | null {
  const [, name, said] = /Below (?:is|are) .*?“(.*?)”.*?\n\n(?:Transcript:|\[Part 1\])\n(.*)/s.exec(prompt) ?? [];
  if (!said) return null;
  // Keeps what follows a time mark such as "[12:30] " or a "- ", five lines at most.
  const points = said.match(/(?<=^(?:\**\[[\d:]+\]\** |- )).+/gm)?.slice(0, 5) ?? [];
  return {
    text: `## Topic\n${name} (practice summary)\n\n## Key points\n${points.map((point) => `- ${point}`).join("\n")}`,
  };
}

const laterSections = ["决议", "行动项（含负责人）", "未决问题"].map((title) => `## ${title}\n未提及`);

/** The practice partner quotes a transcript instead of summarizing it. */
export const meetings: GatewayFeature = {
  reply(prompt) {
    // A date directly followed by "T" belongs to a timestamp and is passed over.
    if (prompt.includes("这场会议本身是哪一天召开的？"))
      return { text: /\d{4}-\d\d-\d\d(?!T)/.exec(prompt)?.[0] ?? "未知" };
    const [, name, material] =
      /下面是《(.*?)》(?:这|一)场会议.*?\n\n(?:转写：|【第 1 段总结】)\n(.*)/s.exec(prompt) ?? [];
    if (!material) return englishReply(prompt);
    const said = [...material.matchAll(/^(?:\**\[[\d:]+\]\**|-) (?!开始时间|时长|语言|音轨|采集)(.+)/gm)].map(
      ([, line]) => `- ${line}`,
    );
    // Repeated lines are dropped before the five are counted.
    const points = [...new Set(said)].slice(0, 5).join("\n") || "未提及";
    return { text: [`## 会议主题\n${name}（练习总结）`, `## 关键讨论\n${points}`, ...laterSections].join("\n\n") };
  },
};
