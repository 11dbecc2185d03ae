/*
 * Holds eleven styles that show one state turning into another: before and after, light and dark,
 * placeholder and content, small and large. The family object sets the calm pace and the proof
 * role for all of them, and cards() delivers the styles in eight groups. A lookup by key goes
 * through the flattened groups and then uses the entry together with this family.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The export is named stateChange because an identifier can't hold a hyphen, while the id is
 * "state-change"; the two are separate, and renaming one leaves the other as it is. "before-after"
 * in intent is hyphenated so that it stays one term in a list parted by spaces.
 */
export const stateChange: MotionFamily = {
  id: "state-change",
  name: bilingual("状态变化", "Before and after"),
  fit: bilingual("适合展示前后对比、修复结果和模式切换", "For comparisons, repairs and switching modes"),
  limitation: bilingual("只对比两个状态，不讲述过程", "Compares two states; does not tell the steps between"),
  role: "proof",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 120,
  intent: "before-after comparison repair resolved upgrade switch 对比 前后 修复 改善 升级 切换",
  subject: "interface screenshot state 界面 截图 状态",
  character: "clear convincing smooth 清晰 直观 流畅",
  risks: "celebration 庆祝",
  // Where pictures and items occur together their counts agree: two for before-after-slider-scrub,
  // three for skeleton-reveal. In the first the order matters, since "处理前" must stand for the
  // earlier state. In segmented-thumb-hero and chip-lift-to-user-pill the items are options to
  // choose from, under a title that names the choice. Styles such as theme-sweep-toggle and
  // autolayout-gap-dial set just a title, so the interface they change is not taken from the
  // user's material.
  cards: () => [
    [
      style(
        "before-after-slider-scrub",
        "snow",
        "前后对比滑杆",
        ["滑杆来回拖动，对比处理前后", "A slider scrubs between before and after"],
        { items: ["处理前", "处理后"], pictures: 2 },
      ),
    ],
    [
      style(
        "theme-sweep-toggle",
        "lilac",
        "明暗切换",
        ["开关一拨，深色扫过整个界面", "A switch sweeps dark mode across the screen"],
        { title: "深色模式" },
      ),
      style("palette-theme-ripple", "paper", "换色涟漪", ["新的配色像涟漪一样扩散", "A new palette ripples outwards"], {
        title: "换上你的颜色",
      }),
    ],
    [
      style("skeleton-reveal", "mint", "骨架屏显影", ["灰色占位块依次变成真实内容", "Placeholders turn into content"], {
        items: ["晨间山谷", "午后海湾", "黄昏沙丘"],
        pictures: 3,
      }),
    ],
    [
      style(
        "segmented-thumb-hero",
        "cobalt",
        "分段开关",
        ["巨大的滑块在选项间滑动", "A giant thumb slides between options"],
        { title: "随你切换", items: ["日", "周", "月"] },
      ),
    ],
    [
      style(
        "shared-element-morph",
        "blush",
        "缩略图展开",
        ["列表里的小图放大成详情页", "A thumbnail grows into its detail page"],
        { title: "海边小屋", pictures: 1 },
      ),
      style(
        "panel-to-canvas",
        "carbon",
        "面板变画布",
        ["侧边面板舒展成一整块画布", "A side panel opens into a canvas"],
        { title: "无限画布", items: ["想法", "草图", "成稿"] },
      ),
    ],
    [
      style("svg-shape-morph", "forest", "形状变换", ["一个形状流畅地变成下一个", "One shape melts into the next"], {
        items: ["灵活", "多变", "自如"],
      }),
    ],
    [
      style(
        "hashtag-to-pill-materialize",
        "sun",
        "话题成签",
        ["输入的话题词凝成一枚枚标签", "Typed hashtags become pills"],
        { items: ["旅行", "摄影", "周末去哪儿"] },
      ),
      style(
        "chip-lift-to-user-pill",
        "ocean",
        "指派成员",
        ["一枚名字从列表升起，落进负责人一栏", "A name lifts from the list into the owner's field"],
        { title: "负责人", items: ["林夏", "周野", "苏晴"] },
      ),
    ],
    [
      style(
        "autolayout-gap-dial",
        "night",
        "间距调节",
        ["拖动数值，布局跟着舒展", "The layout breathes as the gap is dialled"],
        { title: "自动布局" },
      ),
    ],
  ],
};
