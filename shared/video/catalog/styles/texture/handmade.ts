/*
 * Gathers the paper, ink and marker motions under one slow, calm family. Its traits and search
 * words are fixed values, and `cards` returns the styles in small groups of related techniques,
 * each with sample text that suits its effect. Nothing here draws anything; the object only
 * describes the motions and their sample content.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * `character` and `risks` pull in opposite directions: warm and handmade on one side, futuristic
 * and neon on the other. A word added to one list should not also appear in the other, or the two
 * would contradict each other.
 */
export const handmade: MotionFamily = {
  id: "handmade",
  name: bilingual("手作纸感", "Paper and ink"),
  fit: bilingual("适合温暖、有人情味的品牌和笔记", "For warm, personal brands and notes"),
  limitation: bilingual("手作质感，不适合精密的科技画面", "A handmade look, not a precise technical one"),
  role: "statement",
  energy: "calm",
  tempo: "slow",
  durationInFrames: 120,
  intent: "story quote note education culture 故事 语录 笔记 教育 文化 手账",
  subject: "paper ink sketch 纸张 水墨 手绘",
  character: "warm handmade friendly 温暖 手作 文艺 国风",
  risks: "futuristic neon 科技 霓虹",
  // `masking-tape-slap` is the one style here without a title. It has 3 `items` and 3 `pictures`,
  // one caption for each photo, so the two numbers should change together. In `stamp-approve` the
  // title is the word on the stamp and the subtitle names the document under it.
  cards: () => [
    [
      style(
        "paper-title-card",
        "blush",
        "剪纸标题",
        ["层层彩纸铺开，托出标题卡", "Layers of cut paper frame a title card"],
        { title: "慢慢生活", subtitle: "第一话" },
      ),
    ],
    [
      style(
        "marker-underline-title",
        "snow",
        "马克笔划线",
        ["荧光笔在重点下面划过", "A marker sweeps under the point"],
        { title: "只做重要的事", subtitle: "今天的笔记" },
      ),
      style(
        "marker-circle-title",
        "sun",
        "手绘圈重点",
        ["一笔圈住标题，再画上箭头", "A loop circles the title and an arrow follows"],
        { title: "看这里", subtitle: "别错过" },
      ),
    ],
    [
      style("masking-tape-slap", "mint", "胶带贴照片", ["照片被胶带啪地贴上墙", "Photos are slapped on with tape"], {
        items: ["出发那天", "半山腰", "终于到了"],
        pictures: 3,
      }),
      style("stamp-approve", "paper", "盖章通过", ["印章重重盖在文件上", "A stamp thumps onto a document"], {
        title: "通过",
        subtitle: "项目申请书",
      }),
    ],
    [
      style("line-boil", "cobalt", "抖动涂鸦", ["手绘线条像定格动画一样轻轻抖动", "Doodles wobble like stop motion"], {
        title: "你好呀",
      }),
    ],
    [
      style(
        "hatch-depth",
        "paper",
        "排线立体字",
        ["排线阴影从文字背后长出", "A hatched shadow grows from the letters"],
        { title: "CRAFT", subtitle: "手工打磨 · 始于 2019" },
      ),
    ],
    [
      style(
        "ink-bleed-reveal",
        "chalk",
        "水墨晕开",
        ["墨滴在纸上晕开，显出标题", "Ink bleeds into the paper around the title"],
        { title: "山水之间", subtitle: "雅集" },
      ),
    ],
  ],
};
