/*
 * Holds the festive family of confetti, fireworks, sand and sparks, pitched as a lively and fast
 * ending. Fixed traits and bilingual search words sit beside `cards`, which returns a new set of
 * grouped styles per call. Most samples are a single short title, in keeping with the stated limit
 * of one line.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The Chinese and English words in `intent` name the same occasions, such as milestone and 里程碑, so
 * a brief in either language can share words with it. Add a new occasion in both languages to keep
 * that balance.
 */
export const particles: MotionFamily = {
  id: "particles",
  name: bilingual("粒子庆祝", "Particles"),
  fit: bilingual("适合庆祝里程碑、节日和成功时刻", "For milestones, holidays and moments of success"),
  limitation: bilingual("画面热闹，只放得下一句话", "A busy picture with room for one line"),
  role: "outro",
  energy: "lively",
  tempo: "fast",
  durationInFrames: 120,
  intent: "celebrate milestone success thanks holiday anniversary 庆祝 里程碑 成功 感谢 节日 周年",
  subject: "confetti particles fireworks 彩纸 粒子 烟花",
  character: "festive joyful playful 欢乐 喜庆 活泼",
  risks: "serious formal 严肃 正式",
  // The counters take their target as finished text: "1,000,000" and "¥86,400" already carry
  // separators and currency, so a plain number would lose them. In `grain-dissolve` the title is
  // the line that blows away and the subtitle the one that remains; swapping them reverses the
  // message.
  cards: () => [
    [
      style(
        "confetti-crossfire",
        "lilac",
        "彩纸对射",
        ["两门礼炮从两角喷出彩纸", "Two cannons fire confetti from the corners"],
        { title: "我们上线啦" },
      ),
      style("firework-finale", "night", "烟花谢幕", ["烟花在标题上空接连绽放", "Fireworks bloom above the title"], {
        title: "新年快乐",
      }),
    ],
    [
      style(
        "counter-confetti",
        "ember",
        "数字庆典",
        ["数字冲到目标，彩纸炸开", "Confetti bursts as the count arrives"],
        { title: "1,000,000", subtitle: "感谢每一位用户" },
      ),
      style(
        "counter-tick-sparks",
        "carbon",
        "火花计数",
        ["进度一路向前，溅出火花", "Sparks fly from a running count"],
        { title: "¥86,400", subtitle: "众筹进行中" },
      ),
    ],
    [
      style("particle-sand-fill", "paper", "流沙填充", ["细沙落下，渐渐堆满画面", "Sand pours down and piles up"], {
        title: "积少成多",
      }),
    ],
    [
      style(
        "bubble-swarm-takeover",
        "mint",
        "气泡占屏",
        ["成群的气泡升起，占满画面", "A swarm of bubbles takes over the frame"],
        { title: "元气满满" },
      ),
    ],
    [
      style(
        "grain-dissolve",
        "ocean",
        "化作微尘",
        ["标题被风吹散，留下新的一句", "The title blows away and leaves a new line"],
        { title: "繁琐流程", subtitle: "从此消失" },
      ),
    ],
    [
      style("pop-burst-confirm", "snow", "成功弹出", ["对勾弹出，迸出一圈彩点", "A tick pops with a ring of sparks"], {
        title: "支付成功",
      }),
    ],
    [
      style(
        "drift-assembly",
        "plum",
        "星尘聚形",
        ["漂浮的微粒旋聚成环，托出标志", "Drifting specks gather in a ring round the logo"],
        { logo: true },
      ),
    ],
  ],
};
