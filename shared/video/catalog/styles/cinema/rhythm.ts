/*
 * Defines twelve fast-cut styles for trailers, teasers and montages. The shared traits stand on
 * the family object and cards() returns the styles in eight groups, each group being the variants
 * of one card. Since the clips are silent, the sample words and pictures have to carry the beat,
 * and their number sets how much there is to cut between.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The limitation about silence belongs to the family and so applies to every style below; a style
 * that needed sound would not fit here. At 120 frames the preview ratio of 0.6 gives frame 72 as
 * the resting moment, well inside the run of cuts.
 */
export const rhythm: MotionFamily = {
  id: "rhythm",
  name: bilingual("节奏剪辑", "Rhythm and cuts"),
  fit: bilingual("适合预告片、快闪和音乐感的混剪", "For trailers, teasers and montages with a beat"),
  limitation: bilingual("成片没有声音，节拍只体现在画面上", "The clip is silent; the beat is only visual"),
  role: "hook",
  energy: "intense",
  tempo: "fast",
  durationInFrames: 120,
  intent: "trailer teaser montage music event sport 预告 快闪 混剪 音乐 运动 卡点",
  subject: "pictures beat words 图片 节拍",
  character: "energetic fast rhythmic 动感 快速 节奏",
  risks: "calm slow 安静 舒缓",
  // Each entry sets either a title or items, not both: one headline for a single move, or a list
  // of words to cut through. Where items and pictures occur together there are three of each, as
  // in flash-cut, whose description promises a new picture and word with every flash; a fourth
  // word would want a fourth picture. strobe-black-frames and trailer-bumper work with words
  // alone, and beat-cut-accelerando has four pictures under one title.
  cards: () => [
    [
      style("beat-pump", "plum", "节拍鼓动", ["标题和同心圆随节拍鼓动", "The title and its rings pump to a beat"], {
        title: "BEAT",
      }),
    ],
    [
      style("beat-cut-accelerando", "carbon", "渐快剪辑", ["画面越切越快，叠成一摞", "Cuts come faster and pile up"], {
        title: "停不下来",
        pictures: 4,
      }),
      style(
        "wright-triple-cut",
        "ember",
        "三连快切",
        ["三个特写接连推入", "Three close-ups punch in one after another"],
        { items: ["开机", "对焦", "开拍"], pictures: 3 },
      ),
    ],
    [
      style(
        "flash-cut",
        "snow",
        "闪白切换",
        ["每次闪白换一张图和一个词", "Each white flash brings a new picture and word"],
        { items: ["日出", "正午", "黄昏"], pictures: 3 },
      ),
      style(
        "strobe-black-frames",
        "night",
        "黑帧断奏",
        ["黑帧把词语切成断奏", "Black frames chop the words into staccato"],
        { items: ["READY", "SET", "GO"] },
      ),
    ],
    [
      style(
        "paparazzi-flash",
        "carbon",
        "闪光灯",
        ["闪光灯此起彼伏，照片接连落下", "Flashes go off as prints pile up"],
        { title: "焦点所在", pictures: 3 },
      ),
    ],
    [
      style(
        "card-footage-cadence",
        "cobalt",
        "字卡与画面",
        ["字卡和画面交替推进", "Title cards and pictures take turns"],
        { items: ["去看", "去听", "去感受"], pictures: 3 },
      ),
    ],
    [
      style(
        "trailer-bumper",
        "ocean",
        "预告字幕",
        ["宽银幕上的字幕伴着光斑推近", "Widescreen titles push in under a flare"],
        { items: ["这个冬天", "一个想法", "即将上映"] },
      ),
    ],
    [
      style(
        "speed-ramp",
        "mint",
        "变速掠过",
        ["画面飞驰而来，在主角处放慢", "Pictures race by and slow down on the hero"],
        { title: "慢下来看", pictures: 3 },
      ),
      style(
        "sakuga-timing-shift",
        "blush",
        "蓄力爆发",
        ["小球一顿一顿地蓄力，再猛然弹出", "A ball winds up in steps, then shoots off"],
        { title: "蓄势而发" },
      ),
    ],
    [
      style(
        "smear-multiples",
        "sun",
        "残影分身",
        ["标题冲过画面，拖出一串分身", "The title dashes in with a trail of copies"],
        { title: "FAST" },
      ),
      style("axial-stretch", "forest", "弹性拉伸", ["文字被依次拉长再弹回", "Letters stretch tall and snap back"], {
        title: "STRETCH",
      }),
    ],
  ],
};
