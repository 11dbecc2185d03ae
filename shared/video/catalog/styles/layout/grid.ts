/*
 * Describes the grid motions as one constant: the family's traits and matching words, plus a
 * function that builds its sample styles on demand. The `bilingual` texts are made once, when the
 * module loads, while the `style` calls wait until `cards()` runs. Each style passes an id, a
 * short name such as "chalk", a Chinese title, a caption pair and the sample content for that
 * motion.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * In the `bilingual` pairs and in the captions below, Chinese comes first and English second, an
 * order that new entries must keep. The four word lists mix both languages in one string, parted
 * by spaces, so a phrase of two words reads as two separate words. `risks` holds themes at odds
 * with a grid, here story and narrative.
 */
export const grid: MotionFamily = {
  id: "grid",
  name: bilingual("网格阵列", "Grids"),
  fit: bilingual("适合展示规模、覆盖面和一组并列的能力", "For scale, coverage and a set of equal features"),
  limitation: bilingual("格子里只放短词和图标，不适合长文", "Cells hold short words and icons, not long texts"),
  role: "showcase",
  energy: "lively",
  tempo: "steady",
  durationInFrames: 120,
  intent: "overview scale team features status dashboard 总览 规模 团队 功能 状态 成员 监控",
  subject: "grid tiles icons avatars 网格 图标 头像",
  character: "orderly modern clean 整齐 现代 简洁",
  risks: "story narrative 叙事",
  // An inner array groups styles with a related idea, such as the two icon motions, so a new
  // variant belongs beside its relatives. Sample counts follow the motion: the four-way split has
  // 4 items and 4 pictures. The avatar grid asks for 4 pictures, a number separate from the
  // thirty-eight cards in its caption.
  cards: () => [
    [
      style(
        "avatar-grid-radial-build-colorize",
        "chalk",
        "头像网格点亮",
        ["三十八张卡片由中心向外弹出，其中几张转为告警色", "Thirty-eight cards pop outwards; a few turn to an alert"],
        { pictures: 4 },
      ),
    ],
    [
      style(
        "bento-light-up",
        "night",
        "便当格点亮",
        ["大小不一的功能格逐块亮起", "Feature tiles of mixed sizes light up one by one"],
        { title: "一处搞定", items: ["实时协作", "版本历史", "自动备份", "开放接口"] },
      ),
    ],
    [
      style(
        "grid-wave-flip",
        "cobalt",
        "波浪翻格",
        ["方格沿对角线翻面，露出标题", "Tiles flip along a diagonal and uncover the title"],
        { title: "焕新" },
      ),
      style(
        "grid-flash-mosaic",
        "paper",
        "马赛克闪现",
        ["几何图块随机闪入，拼成整面墙", "Geometric tiles flash in until they fill the wall"],
        { title: "百种可能" },
      ),
    ],
    [
      style(
        "flip-grid-reflow",
        "snow",
        "网格重排",
        ["一列条目平滑地重排成网格", "A list rearranges itself smoothly into a grid"],
        { title: "换个视图", pictures: 6 },
      ),
      style(
        "mosaic-reframe",
        "carbon",
        "拼贴重构",
        ["均分的画格让位给一张主图", "Equal frames make room for one hero picture"],
        { title: "本周精选", pictures: 5 },
      ),
    ],
    [
      style(
        "icon-field-colorize",
        "snow",
        "图标田上色",
        ["灰色图标由中心向外染上颜色", "Gray icons take on color from the center outwards"],
        { title: "500+ 模板" },
      ),
      style("icon-flip-bloom", "plum", "图标绽放", ["图标翻转着绽成两圈花环", "Icons flip open into two rings"], {
        logo: true,
      }),
    ],
    [
      style("radial-wave", "ocean", "点阵涟漪", ["一圈圈波纹穿过整片点阵", "Ripples run through a field of dots"], {
        title: "触达每个人",
      }),
    ],
    [
      style(
        "quad-split-parallel-scenes",
        "paper",
        "四格并行",
        ["四个画面从四边滑入，同时上演", "Four scenes slide in and play side by side"],
        { items: ["设计", "开发", "测试", "发布"], pictures: 4 },
      ),
    ],
    [
      style(
        "value-stagger-gradient",
        "carbon",
        "渐变阶梯",
        ["一排色柱错峰起伏，颜色逐级过渡", "Staggered bars swell through a gradient"],
        { title: "找到节奏" },
      ),
    ],
  ],
};
