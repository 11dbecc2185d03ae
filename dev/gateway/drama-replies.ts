// What the practice partner writes for short dramas: texts in the form of a real answer, marked as practice.
import type { GatewayFeature } from "./routes.ts";

interface ShownShot {
  id: string;
  prompt: string;
  durationMs: number;
}

interface Shown {
  title: string;
  brief: string;
  episode?: { brief?: string };
  shots: ShownShot[];
  shotId?: string;
  instruction?: string;
  section?: string;
}

export const drama: GatewayFeature = {
  reply(prompt) {
    if (!/你是短剧/.test(prompt) || !prompt.includes("只返回JSON")) return null;
    const shown: Shown = JSON.parse(prompt.slice(prompt.lastIndexOf("\n{") + 1));
    return { text: JSON.stringify(answerTo(shown)) };
  },
};

function answerTo(shown: Shown) {
  const { shots, shotId, instruction, section } = shown;
  const story = shown.episode?.brief || shown.brief || shown.title;
  if (section !== undefined) return { section, text: `练习文本：围绕“${opening(story)}”，本集先统一冷色，结尾转暖。` };
  if (shotId !== undefined) {
    const { prompt = "" } = shots.find(({ id }) => id === shotId) ?? {};
    const change = instruction || "人物先停顿两秒，再抬头看向镜头左侧";
    return { shotId, prompt: `${prompt.trim()}（练习修订：${change}）`, subtitle: "我一直在等这一刻。" };
  }
  const texts = shots.map(({ id }, index) => ({ shotId: id, ...beatOf(story, index, shots.length) }));
  return { shots: texts };
}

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
  const { picture, subtitle } = beats[Math.min(2, Math.floor((index * 3) / count))]!;
  return { prompt: `练习分镜${index + 1}，${opening(story)}。${picture}`, subtitle };
}

const opening = (story: string) => (story.split(/[。！？.!?\n]/)[0] ?? "").slice(0, 40);
