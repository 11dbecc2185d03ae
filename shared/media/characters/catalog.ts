// The ready-made characters of the studios. Favourites name them by slug: never remove one, make it an alias.
import { LIBRARY_MEDIA_PREFIX } from "../library.ts";
import { originOf } from "../origins.ts";

export interface PromptCorvantaCharacter {
  id: string;
  /** The key of favourites. */
  slug: string;
  name: string;
  gender: string;
  age: number | null;
  occupation: string;
  nationality: string;
  appearance: string;
  bio: string;
  imageUrl: string;
}

type Row = [
  number: number,
  name: string,
  gender: string,
  age: number,
  occupation: string,
  nationality: string,
  appearance: string,
  bio: string,
];

const ROWS: Row[] = [
  [
    1,
    "林知夏",
    "女",
    24,
    "插画师",
    "中国",
    "黑色齐肩短发，姜黄色毛衣",
    "把早市和公交站画进速写本，想出一本关于故乡的绘本。",
  ],
  [2, "周砚", "男", 31, "建筑师", "中国", "黑色短发，圆框眼镜，深灰高领衫", "专修老房子，相信每一道裂缝都有来历。"],
  [3, "苏晚晴", "女", 29, "医生", "中国", "黑发盘成发髻，浅绿色上衣", "急诊科的夜班主力，越忙说话越轻。"],
  [4, "陈柏舟", "男", 68, "厨师", "中国", "白发白须，靛蓝色上衣", "守着一间四张桌子的面馆，汤底四十年没换过配方。"],
  [5, "沈星遥", "女", 20, "学生", "中国", "深棕色长发，天蓝色卫衣", "天文社社长，为一场流星雨可以坐一夜绿皮火车。"],
  [6, "顾长风", "男", 42, "侦探", "中国", "黑色短发，短胡须，驼色外套", "离开警队后只接寻人的案子，从不收定金。"],
  [
    7,
    "叶素秋",
    "女",
    63,
    "教师",
    "中国",
    "银发发髻，圆框眼镜，绛红色上衣",
    "退休的语文老师，记得每个学生的第一篇作文。",
  ],
  [8, "陆一鸣", "男", 22, "运动员", "中国", "黑色寸头，橙色运动衫", "伤愈复出的短跑选手，这个赛季是他最后的机会。"],
  [9, "高桥葵", "女", 27, "花艺师", "日本", "栗色齐肩短发，鼠尾草绿上衣", "只用当季的花，给每一束都写一张小卡片。"],
  [10, "朴俊宇", "男", 26, "音乐人", "韩国", "亚麻色卷发，黑色上衣", "白天调钢琴，夜里在地下室录自己的第一张专辑。"],
  [
    11,
    "阿玛拉",
    "女",
    34,
    "工程师",
    "尼日利亚",
    "蓬松的黑色卷发，明黄色上衣",
    "给偏远村庄架设太阳能电网，随身带着一把旧螺丝刀。",
  ],
  [
    12,
    "马特奥",
    "男",
    38,
    "厨师",
    "意大利",
    "深棕色卷发，络腮胡，白色上衣",
    "带着祖母的食谱开餐车，沿海岸线一路向北。",
  ],
  [
    13,
    "普里娅",
    "女",
    32,
    "科学家",
    "印度",
    "黑色长发，圆框眼镜，紫红色上衣",
    "研究深海微生物，一年有一半时间在船上。",
  ],
  [
    14,
    "埃里克",
    "男",
    55,
    "船长",
    "挪威",
    "灰白短发，络腮胡，藏青色毛衣",
    "开了三十年渡轮，能从云的颜色看出明天的风。",
  ],
  [15, "露西娅", "女", 25, "舞者", "西班牙", "深棕色发髻，正红色上衣", "在街头起舞，攒钱想重开母亲的舞蹈教室。"],
  [16, "卡里姆", "男", 45, "医生", "埃及", "黑色寸头，短胡须，青色上衣", "流动诊所的负责人，总把最后一杯茶留给病人。"],
  [17, "艾芙琳", "女", 48, "记者", "爱尔兰", "红棕色卷发，墨绿色外套", "追一条线索追了七年，笔记本按年份排满一面墙。"],
  [
    18,
    "夸梅",
    "男",
    29,
    "摄影师",
    "加纳",
    "黑色短卷发，圆框眼镜，砖红色上衣",
    "只拍清晨的城市，认识每一位最早开门的店主。",
  ],
  [19, "唐小满", "女", 36, "律师", "中国", "黑色齐肩短发，藏青色上衣", "替小店主打官司，开庭前一定要吃一碗馄饨。"],
  [20, "何山", "男", 51, "护林员", "中国", "花白寸头，橄榄绿外套", "独自守着一片云杉林，给每条山路都起了名字。"],
  [21, "英格丽", "女", 41, "飞行员", "瑞典", "浅金色发髻，深蓝色上衣", "飞极地补给航线，在驾驶舱里养了一株薄荷。"],
  [39, "迭戈", "男", 23, "学生", "墨西哥", "黑色卷发，薄荷绿卫衣", "学考古的研究生，在自家后院挖出了论文题目。"],
  [975, "白露", "女", 28, "茶艺师", "中国", "黑色长发，月白色上衣", "回乡接手荒废的茶园，正在等第三年的春茶。"],
  [998, "伊利亚", "男", 72, "钟表匠", "捷克", "白色卷发，圆框眼镜，棕色上衣", "修得好任何一座钟，自己却从不戴表。"],
];

const idOf = (number: number) => `ACTOR_${String(number).padStart(6, "0")}`;

const DUPLICATES = [
  [192, 5],
  [63, 12],
  [121, 39],
  [122, 39],
  [994, 975],
  [999, 998],
] as const;

/** From the id of an entry that duplicates an earlier one to the id of that one. */
export const aliases: ReadonlyMap<string, string> = new Map(
  DUPLICATES.map(([alias, first]) => [idOf(alias), idOf(first)]),
);

export const PROMPT_CORVANTA_CHARACTERS: readonly PromptCorvantaCharacter[] = [
  ...ROWS.map((row) => characterOf(row, row[0])),
  ...DUPLICATES.map(([alias, first]) => characterOf(ROWS.find(([number]) => number === first)!, alias)),
];

/** An alias has a record of its own. */
export function promptCorvantaCharacter(id: string): PromptCorvantaCharacter | undefined {
  return PROMPT_CORVANTA_CHARACTERS.find((character) => character.id === id);
}

/** Ships with the application, so it needs no network. */
export function promptCorvantaCharacterThumbnailUrl(id: string): string {
  return `${LIBRARY_MEDIA_PREFIX}characters/${aliases.get(id) ?? id}.webp`;
}

function characterOf(row: Row, number: number): PromptCorvantaCharacter {
  const [portrait, name, gender, age, occupation, nationality, appearance, bio] = row;
  const imageUrl = `${originOf("portraits")}/portrait_${String(portrait).padStart(3, "0")}.png`;
  return {
    id: idOf(number),
    slug: `character-${number}`,
    name,
    gender,
    age,
    occupation,
    nationality,
    appearance,
    bio,
    imageUrl,
  };
}
