/*
 * Groups the motions that show one short word after another, by flap, roller, pill or film frame.
 * A fixed description says when such a list fits, and `cards` builds the styles with sample words
 * on each call. Where a sample has both a title and items, the title is the still part of the
 * sentence and the items take turns beside it.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The rule of one short word per item shapes the samples below and is mirrored in `risks`, which
 * names paragraphs and long texts. Longer items would break what the limitation tells people.
 */
export const wordCycles: MotionFamily = {
  id: "word-cycles",
  name: bilingual("词语轮换", "Word cycles"),
  fit: bilingual("适合列举卖点、人群或使用场景", "For listing benefits, audiences or uses"),
  limitation: bilingual("每一项只能是一个短词", "Each item is one short word"),
  role: "statement",
  energy: "lively",
  tempo: "steady",
  durationInFrames: 150,
  intent: "features benefits list audience options 卖点 列举 场景 人群 选择",
  subject: "words list labels 词语 列表 标签",
  character: "rhythmic clean modern 节奏 简洁 现代",
  risks: "paragraph 长文",
  // `split-flap-board` uses `rows` of time and label, so "09:00" must stay before "OPENING". For
  // the pill, the title "专为" joins with each item in turn, giving "专为设计师" and then "专为开发者"; every
  // item has to complete the phrase. The filmstrip and the portrait carousel each pair 4 items
  // with 4 pictures, so a word added to either needs a picture too. Items are shown in array
  // order, which gives sequences such as "想", "做", "成" their sense.
  cards: () => [
    [
      style("split-flap-title", "carbon", "翻牌标题", ["机械翻牌逐格翻出标题", "Split flaps clatter into the title"], {
        title: "NEXT STOP",
        subtitle: "下一站，未来",
      }),
      style(
        "split-flap-board",
        "cobalt",
        "航班信息牌",
        ["整面信息牌逐行翻新", "A departure board updates row by row"],
        {
          rows: [
            ["09:00", "OPENING"],
            ["10:30", "KEYNOTE"],
            ["14:00", "DEMO"],
            ["18:00", "PARTY"],
          ],
        },
      ),
    ],
    [
      style(
        "pill-slot-cycle",
        "lilac",
        "胶囊换词",
        ["句子里的胶囊不断换词", "A pill in the sentence keeps changing its word"],
        { title: "专为", items: ["设计师", "开发者", "创业者", "每个人"] },
      ),
      style(
        "pill-chip-slot-cycle-handled",
        "forest",
        "逐项搞定",
        ["任务标签滚过，一项项打上勾", "Task chips roll by and are ticked off"],
        { title: "交给我们", items: ["报销", "排期", "周报", "合同"] },
      ),
    ],
    [
      style(
        "vertical-word-roll-blur-cycle",
        "ember",
        "竖向滚词",
        ["词语带着虚影向上滚动", "Words roll upwards through a blur"],
        { title: "一起", items: ["写作", "绘画", "编程", "创造"] },
      ),
    ],
    [
      style(
        "picker-carousel-feature-cycle",
        "snow",
        "滚轮选择",
        ["功能名在滚轮上逐个停靠", "Features click through a picker wheel"],
        { items: ["智能摘要", "实时翻译", "语音输入", "一键成片", "云端同步"] },
      ),
    ],
    [
      style(
        "word-relay-filmstrip",
        "sun",
        "胶片接力",
        ["胶片一格格前进，每格一个词", "A filmstrip advances one word a frame"],
        { items: ["构思", "拍摄", "剪辑", "上映"], pictures: 4 },
      ),
      style(
        "word-relay-geometry",
        "paper",
        "几何接力",
        ["每个词乘着一个几何形滚入", "Each word rolls in on its own shape"],
        { items: ["想", "做", "成"] },
      ),
    ],
    [
      style(
        "beat-step-list-theme-cycle",
        "night",
        "踩点清单",
        ["高亮逐行下移，背景随之换色", "The highlight steps down and the color follows"],
        { items: ["Plan 计划", "Build 构建", "Ship 发布", "Grow 增长"] },
      ),
    ],
    [
      style(
        "avatar-bracket-carousel",
        "mint",
        "取景框轮播",
        ["头像依次滑进取景框", "Portraits slide through a bracket"],
        { items: ["设计师", "工程师", "运营", "创始人"], pictures: 4 },
      ),
    ],
    [
      style(
        "brace-expand",
        "plum",
        "花括号展开",
        ["一对花括号撑开，词语在其中轮换", "Braces open and words cycle inside"],
        { items: ["ideas", "code", "anything"] },
      ),
    ],
  ],
};
