/*
 * Supplies the twelve forceful, text-led styles for sales, match-ups and announcements. What they
 * have in common sits on the family object, while cards() gives each style its key, palette, names
 * and sample content. The entries are built when cards() is called, not when the module loads, and
 * a lookup by key sees them as one flat list in the order written here.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * Ninety frames suit a single blow. At the preview ratio of 0.6 a clip of this length rests on
 * frame 54, so the hit has to have landed and be legible by then.
 */
export const impact: MotionFamily = {
  id: "impact",
  name: bilingual("冲击强调", "Impact"),
  fit: bilingual("适合促销、对决和需要一击即中的消息", "For sales, match-ups and news that must hit hard"),
  limitation: bilingual("动作猛烈，不适合严肃或安静的内容", "Too forceful for solemn or quiet content"),
  role: "hook",
  energy: "intense",
  tempo: "fast",
  durationInFrames: 90,
  intent: "sale promotion versus game announce 促销 对决 游戏 爆款 强调 活动",
  subject: "text score comic 文字 比分 漫画",
  character: "energetic loud anime bold 热血 动漫 冲击 醒目",
  risks: "calm quiet elegant 安静 沉稳 优雅",
  // Sample figures such as "9.8", "32" and "5折" are titles, hence text and not numbers, and may
  // carry signs or units. Where a style needs several words they go in items, in the order they
  // appear: versus-slam has one for each side, and keycap-smash-cut has one for each key, next to
  // its title. comic-panel-split is the one entry with pictures, three of them for its three
  // captions, so the two counts should change together.
  cards: () => [
    [
      style(
        "anime-impact",
        "paper",
        "动漫集中线",
        ["集中线炸开，大字砸向画面", "Focus lines burst as the word slams in"],
        { title: "登场！" },
      ),
      style(
        "kanada-perspective-snap",
        "cobalt",
        "夸张透视",
        ["立体大字带着闪电甩到眼前", "Extruded letters snap forward with lightning"],
        { title: "超进化" },
      ),
    ],
    [
      style("versus-slam", "night", "对决", ["两方从左右撞到一起", "Two sides slam together"], {
        items: ["旧方法", "新方案"],
      }),
    ],
    [
      style("score-slam", "forest", "评分砸落", ["分数重重落下，激起冲击波", "The score lands with a shock wave"], {
        title: "9.8",
        subtitle: "年度口碑之作",
      }),
      style("hit-counter", "plum", "连击计数", ["数字一击一跳，越打越高", "The count jumps with every hit"], {
        title: "32",
        subtitle: "COMBO",
      }),
    ],
    [
      style(
        "impact-burst-kit",
        "cobalt",
        "爆炸贴纸",
        ["层层爆炸框弹出促销语", "Layers of starburst pop out an offer"],
        { title: "5折", subtitle: "仅限今天" },
      ),
    ],
    [
      style("cel-flash-stomp", "sun", "色块踩点", ["词语一个个踩进倾斜的色块", "Words stomp in on slanted blocks"], {
        items: ["更快", "更强", "更敢"],
      }),
    ],
    [
      style("keycap-smash-cut", "lilac", "键帽重击", ["巨大的键帽被依次按下", "Giant keys are smashed down"], {
        title: "一键唤起",
        items: ["Ctrl", "K"],
      }),
    ],
    [
      style(
        "drop-blackout-slam",
        "carbon",
        "黑场砸字",
        ["黑场之后，标题砸裂地面", "After a blackout the title cracks the floor"],
        { title: "重磅" },
      ),
      style("smash-cut", "ember", "静动硬切", ["一句低语，硬切成满屏大字", "A whisper cuts to a full-frame shout"], {
        title: "来了",
        subtitle: "嘘，先别眨眼",
      }),
    ],
    [
      style(
        "comic-panel-split",
        "sun",
        "漫画分格",
        ["斜切的画格带着对白依次闯入", "Slanted panels barge in with captions"],
        { items: ["出发！", "冲啊！", "到了！"], pictures: 3 },
      ),
    ],
    [
      style(
        "fracture",
        "ocean",
        "碎裂",
        ["画面裂成碎片，露出背后的标题", "The picture shatters and uncovers the title"],
        { title: "打破常规" },
      ),
    ],
  ],
};
