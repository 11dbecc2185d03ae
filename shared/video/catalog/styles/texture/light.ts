/*
 * Collects the motions built on glow, neon and spotlights for reveals on a dark ground. The object
 * pairs a fixed description of the mood with `cards`, which creates the grouped styles at the
 * moment it is called. Samples range from a single title to a list of words, a member card with a
 * logo, or a screen to be lit, depending on what the light falls on.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The limitation is backed by the entries: the short names passed as second arguments are only
 * plum, ocean, night, carbon and forest, with none of the "paper" or "snow" found in other
 * families. A new style should stay within such dark choices, or the limitation text stops being
 * true.
 */
export const light: MotionFamily = {
  id: "light",
  name: bilingual("光效氛围", "Light and glow"),
  fit: bilingual("适合发布会式的揭晓和高级感氛围", "For keynote reveals and a premium mood"),
  limitation: bilingual("依赖深色背景，不适合浅色品牌画面", "Needs a dark ground; not for light brand looks"),
  role: "hook",
  energy: "calm",
  tempo: "slow",
  durationInFrames: 120,
  intent: "launch reveal premium highlight teaser 发布 揭晓 亮点 预告 氛围",
  subject: "light glow neon 光效 霓虹 聚光",
  character: "premium dark futuristic elegant 高级 科技 优雅 深色",
  risks: "playful bright 活泼 明亮",
  // Styles with `items` and no title spread the light over several words: the marquee has 3
  // entries for its three lines, the sliding spotlight has 3 words to visit in order, and the
  // floating labels have 5. For the marquee the number is tied to the caption, which promises
  // three lines. The two styles with `screens: 1` light or dim an interface, so they need a screen
  // as well as a title.
  cards: () => [
    [
      style(
        "neon-frame-forerun",
        "plum",
        "霓虹描框",
        ["一道霓虹先跑完边框，再点亮标题", "Neon runs round the frame, then lights the title"],
        { title: "今夜开场" },
      ),
      style(
        "neon-frame-orbit-drop",
        "ocean",
        "霓虹落框",
        ["层层霓虹框旋转着落定", "Neon frames spin down into place"],
        { title: "LIVE" },
      ),
    ],
    [
      style(
        "neon-triple-marquee",
        "night",
        "三行霓虹",
        ["三行灯牌文字相向滚动", "Three neon lines scroll against each other"],
        { items: ["NEW DROP", "限时登场", "TONIGHT"] },
      ),
    ],
    [
      style(
        "halation-bloom",
        "carbon",
        "日蚀光晕",
        ["光环从暗处晕开，托起标题", "A halo blooms from the dark behind the title"],
        { title: "破晓", subtitle: "FIRST LIGHT" },
      ),
    ],
    [
      style(
        "light-leak-burn",
        "plum",
        "胶片漏光",
        ["暖色漏光漫过胶片画面", "A warm leak burns across a strip of film"],
        { title: "那年夏天", pictures: 1 },
      ),
    ],
    [
      style("sheen-sweep", "night", "流光掠过", ["一道高光掠过会员卡面", "A sheen passes over a member card"], {
        title: "PRO",
        subtitle: "尊享会员",
        logo: true,
      }),
    ],
    [
      style(
        "spotlight-sweep",
        "ocean",
        "追光扫场",
        ["两束追光扫过舞台，停在标题上", "Two beams sweep the stage and find the title"],
        { title: "主角登场" },
      ),
      style(
        "corner-spotlight-reveal",
        "forest",
        "角光揭幕",
        ["一束角光逐渐照亮界面", "Light from a corner uncovers the screen"],
        { title: "终于来了", screens: 1 },
      ),
      style(
        "slide-spotlight-pan",
        "carbon",
        "光斑巡游",
        ["光斑横移，依次照亮每个词", "A pool of light visits each word"],
        { items: ["更快", "更稳", "更安静"] },
      ),
    ],
    [
      style(
        "glow-wake-sleep-panel",
        "night",
        "辉光唤醒",
        ["面板边缘亮起流动的辉光", "A panel wakes with a moving glow"],
        { title: "有什么可以帮你？" },
      ),
      style(
        "dashboard-glow-highlight-pill",
        "ocean",
        "指标高亮",
        ["界面暗下去，一枚发光标签浮起", "The screen dims and a glowing label rises"],
        { title: "转化率 +32%", screens: 1 },
      ),
    ],
    [
      style(
        "floating-glossy-label-pills",
        "plum",
        "悬浮光泽标签",
        ["糖果般的标签在空中漂浮", "Glossy labels float in the air"],
        { items: ["灵感", "自动化", "协作", "安全", "极速"] },
      ),
    ],
  ],
};
