// Bridges from the words that users write to the words of the catalog.

/** A phrase in the objective, and the terms that it stands for. */
export const phraseAliases: [pattern: RegExp, terms: string][] = [
  [/上线|新品|首发|推出|\b(?:release|announc\w+|introduc\w+|ship\w*)\b/i, "launch reveal product"],
  [/宣传片|广告|推广|\b(?:promo\w*|ads?|advert\w*|campaign)\b/i, "announce slogan product brand"],
  [/打折|折扣|优惠|大促|双\s?(?:11|十一)|\b(?:discount|deal|black friday)\b/i, "sale promotion"],
  [
    /营收|销量|用户数|百分比|季度|财报|\b(?:revenue|sales|kpi|quarter\w*|statistics|stats)\b/i,
    "data growth metrics chart",
  ],
  [/同事|员工|招聘|社区|伙伴|\b(?:people|members?|hiring|community|staff)\b/i, "team avatars"],
  [/编程|程序员|开源|脚本|\b(?:api|cli|sdk|programm\w+|coding)\b/i, "code terminal developer"],
  [/大模型|机器人|\b(?:llm|agent|assistant|chatbot)\b/i, "ai chat prompt"],
  [/生日|新年|春节|圣诞|年会|\b(?:birthday|new year|christmas|congrat\w+)\b/i, "celebrate holiday festive"],
  [/步骤|原理|怎么用|\b(?:how it works|steps?|pipeline)\b/i, "explain process workflow"],
  [/旅游|风景|写真|\b(?:trip|vacation|album)\b/i, "travel photos gallery"],
  [/商标|\b(?:logotype|trademark)\b/i, "logo brand"],
  [/\bbefore (?:and|&) after\b/i, "before-after comparison state-change"],
];

/** Words that ask for a proof of repair, and the terms that each group adds. */
export const proofRules: [pattern: RegExp, terms: string][] = [
  [/检查|检测|核验/, "inspect review verify evidence"],
  [/问题|错误|异常/, "problem issue error correction"],
  [/修复|修正|解决/, "repair correct correction resolved state-change"],
  [/完成|已解决|改善|前后|对比/, "complete resolved before-after comparison state-change"],
];

export const cameraWords = /运镜|推拉|环绕|俯视|景深/;

const synonymGroups = [
  "feature features 功能 特性 卖点",
  "photo photos picture pictures image 照片 图片",
  "screenshot interface ui 截图 界面",
  "title headline 标题",
  "intro opener opening 片头 开场",
  "outro closer ending sign-off 片尾 结尾",
  "chart charts graph 图表",
  "brand logo 品牌 标志",
  "team avatars 团队 头像",
  "celebrate celebration 庆祝",
  "compare comparison versus 对比",
  "clean minimal simple 简洁 极简",
  "premium elegant luxury 高级 优雅",
  "energetic dynamic lively 动感 活力",
  "calm gentle quiet 安静 舒缓",
  "playful fun cute 活泼 可爱",
  "tech technical futuristic 科技",
  "dark 深色 暗色",
  "bright 明亮 浅色",
  "camera deep 运镜 推拉 环绕 俯视 景深",
].map((group) => group.split(" "));

export const synonyms: ReadonlyMap<string, string[]> = new Map(
  synonymGroups.flatMap((group) => group.map((term) => [term, group] as const)),
);

/** Nearly every objective and description has these, so they would only add noise. */
export const stopWords: ReadonlySet<string> = new Set(
  `a an the and or of to in on at for with by from as is are be it its this that my our we you your one into then each
   make create want need please video clip animation short
   一个 一段 一条 视频 动画 短片 我们 帮我 做一 制作 生成 需要 适合 可以`.split(/\s+/),
);
