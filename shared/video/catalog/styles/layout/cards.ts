/*
 * Provides eleven styles that deal, stack, flip or line up cards holding works, products or
 * people. The word card has two senses here: the objects in the clip, and the gallery cards into
 * which cards() groups the styles. An entry's content says how many pictures it wants and which
 * captions go with them, and the family object covers the rest.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The export has the same name as its method, so the list is reached as cards.cards(). The
 * limitation of one picture and one short caption per card is what the samples follow, with
 * captions of a few characters.
 */
export const cards: MotionFamily = {
  id: "cards",
  name: bilingual("卡片编排", "Cards"),
  fit: bilingual("适合展示作品、商品、案例或人物", "For works, products, cases or people"),
  limitation: bilingual("每张卡片只有一张图和一个短标题", "Each card holds one picture and a short caption"),
  role: "showcase",
  energy: "lively",
  tempo: "steady",
  durationInFrames: 120,
  intent: "portfolio collection products gallery team 作品 商品 案例 合集 人物 相册",
  subject: "cards photos pictures 卡片 照片 图片",
  character: "playful tactile friendly 活泼 亲切 轻快",
  risks: "code terminal 代码",
  // Captions and pictures pair up by number: deck-deal-flyin has four of each, card-stack and
  // card-flip-reveal three, and cast-ensemble four rows for four portraits. Adding a caption
  // without a picture would break the pairing. Rows hold two texts, such as a name and a job, or a
  // source and its finding in research-card-stack-scroll, which uses no pictures. Styles with just
  // a title, such as magician-card-flourish, are free to choose their number;
  // outro-group-photo-launch has the most with six.
  cards: () => [
    [
      style("deck-deal-flyin", "forest", "发牌入场", ["卡片像发牌一样飞到各自的位置", "Cards are dealt into a row"], {
        items: ["山野", "海岸", "城市", "沙丘"],
        pictures: 4,
      }),
      style("magician-card-flourish", "ember", "魔术开扇", ["一叠卡片旋开成扇面", "A deck spreads into a fan"], {
        title: "任你挑选",
        pictures: 3,
      }),
    ],
    [
      style("card-stack", "blush", "卡片堆叠", ["最上面的卡片被一张张划走", "The top card is swiped off the stack"], {
        title: "下一张更好",
        items: ["周末露营", "海边日落", "城市漫步"],
        pictures: 3,
      }),
      style(
        "research-card-stack-scroll",
        "snow",
        "资料卡滚动",
        ["一摞资料卡依次翻到眼前", "Source cards scroll to the front one by one"],
        {
          rows: [
            ["行业报告", "市场规模三年翻番"],
            ["用户访谈", "八成用户每天使用"],
            ["竞品分析", "速度领先两倍"],
            ["实验结论", "留存提升 18%"],
          ],
        },
      ),
    ],
    [
      style("card-flip-reveal", "lilac", "翻牌揭晓", ["背面朝上的卡片依次翻开", "Face-down cards turn over in turn"], {
        items: ["惊喜", "好礼", "彩蛋"],
        pictures: 3,
      }),
    ],
    [
      style(
        "card-flock-tumble",
        "cobalt",
        "卡片群飞",
        ["成群的卡片翻滚着绕过标题", "A flock of cards tumbles around the title"],
        { title: "灵感满天飞", pictures: 4 },
      ),
    ],
    [
      style("domino-cascade", "sun", "多米诺", ["一张推倒一张，连锁到底", "One tile topples the next"], {
        title: "连锁反应",
      }),
    ],
    [
      style(
        "spotlight-hero-card",
        "night",
        "主角卡片",
        ["一张卡片从队列中走到台前", "One card steps out of the line"],
        { title: "年度之选", pictures: 3 },
      ),
    ],
    [
      style(
        "contact-shadow-lift",
        "mint",
        "悬浮抬起",
        ["卡片离开桌面，影子随之散开", "A card lifts off and its shadow softens"],
        { title: "轻若无物", subtitle: "仅重 198 克", pictures: 1 },
      ),
    ],
    [
      style("cast-ensemble", "paper", "群像登场", ["成员肖像依次站成一排", "Portraits line up one after another"], {
        title: "认识我们",
        rows: [
          ["林夏", "设计"],
          ["周野", "工程"],
          ["苏晴", "产品"],
          ["陈墨", "增长"],
        ],
        pictures: 4,
      }),
      style(
        "outro-group-photo-launch",
        "lilac",
        "合影谢幕",
        ["头像从下方跃起，围住结束语", "Portraits leap up around the closing line"],
        { title: "感谢有你", pictures: 6 },
      ),
    ],
  ],
};
