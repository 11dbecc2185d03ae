/*
 * Provides the title and slogan motions, where the letters themselves fall, stretch, fill or act
 * as a window. One constant carries the family's traits and search words, and its `cards` function
 * hands out the styles grouped by kinship of movement. Content is kept to a short line, sometimes
 * with a second line, a few keywords, a logo or a picture.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * `risks` lists screenshots and charts, which matches the limitation that no product is shown.
 * Change the two together, or the words and the text shown to people will disagree.
 */
export const kineticType: MotionFamily = {
  id: "kinetic-type",
  name: bilingual("动态文字", "Kinetic type"),
  fit: bilingual("适合片头标题、口号和一句话主张", "For opening titles, slogans and one-line claims"),
  limitation: bilingual("只承载一句短文案，不展示产品界面", "Carries one short line and shows no product"),
  role: "hook",
  energy: "lively",
  tempo: "steady",
  durationInFrames: 120,
  intent: "title slogan headline announce opening intro 标题 口号 片头 开场 宣传 文案",
  subject: "text typography words 文字 字体",
  character: "bold expressive minimal 醒目 大胆 极简",
  risks: "screenshot chart 截图 图表",
  // The title of `text-on-path` ends with " · " on purpose: on a closed ring the last letter meets
  // the first, and without the mark "每日新鲜" would run into "FRESH". Do not trim it.
  // `karaoke-fill-sync` has no title because its 3 `items` are the lines that fill in turn.
  // `flying-words` has both, a title and 6 keywords. In `letterform-zoom` the subtitle is the line
  // reached after passing through the title, so their order matters.
  cards: () => [
    [
      style(
        "letter-drop-physics",
        "sun",
        "字母坠落",
        ["文字一个个落下，弹跳着站稳", "Letters fall, bounce and settle"],
        { title: "BOUNCE" },
      ),
    ],
    [
      style(
        "split-text-stagger",
        "paper",
        "逐字升起",
        ["两行大字从基线后错峰升起", "Two lines rise from behind their baseline"],
        { title: "好的设计", subtitle: "自己会说话" },
      ),
      style("blur-slide", "night", "模糊滑入", ["文字带着虚影滑入，逐渐清晰", "Letters slide in out of a blur"], {
        title: "渐入佳境",
        subtitle: "Coming into focus",
      }),
    ],
    [
      style(
        "tracking-expand",
        "forest",
        "字距舒展",
        ["紧凑的标题缓缓拉开字距", "A tight title slowly opens its spacing"],
        { title: "HORIZON", subtitle: "二〇二七 春夏系列" },
      ),
      style(
        "letterspace-materialize",
        "blush",
        "疏字凝现",
        ["散开的文字在雾中聚拢成形", "Scattered letters gather out of a haze"],
        { title: "春日来信", subtitle: "A LETTER FROM SPRING" },
      ),
    ],
    [
      style(
        "font-weight-pump",
        "carbon",
        "字重呼吸",
        ["粗细的波浪穿过三行文字", "A wave of weight runs through three lines"],
        { title: "VARIABLE" },
      ),
    ],
    [
      style(
        "outline-word-fill",
        "ember",
        "描边填色",
        ["层叠的空心字中，一行被颜色灌满", "One line in a stack of outlines fills with color"],
        { title: "全力以赴" },
      ),
    ],
    [
      style("text-on-path", "mint", "环形文字", ["文字沿圆环绕着标志旋转", "Words circle the logo on a ring"], {
        title: "FRESH EVERY DAY · 每日新鲜 · ",
        logo: true,
      }),
    ],
    [
      style("flying-words", "night", "词语飞掠", ["关键词从深处迎面飞来", "Keywords fly past from the distance"], {
        title: "灵感",
        items: ["Create", "想象", "Build", "探索", "Ship", "连接"],
      }),
    ],
    [
      style("text-as-mask", "carbon", "文字镂空", ["画面在粗体字里流动", "A picture drifts inside heavy letters"], {
        title: "WILD",
        pictures: 1,
      }),
      style(
        "letterform-zoom",
        "cobalt",
        "穿字而入",
        ["镜头穿过巨大的字形，落到下一句", "The camera dives through a letter to the next line"],
        { title: "GO", subtitle: "进入新世界" },
      ),
    ],
    [
      style("gradient-word-sweep", "night", "渐变扫字", ["一道渐变色扫过标题", "A gradient sweeps across the title"], {
        title: "智能，无处不在",
        subtitle: "Intelligence, everywhere",
      }),
      style("karaoke-fill-sync", "plum", "歌词填色", ["文字像歌词一样逐行染色", "Lines fill with color like lyrics"], {
        items: ["把每一个想法", "都唱成作品", "让世界听见"],
      }),
    ],
  ],
};
