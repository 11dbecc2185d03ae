/*
 * Lists thirteen transitions that lead from one scene to the next. They differ in the shape of the
 * wipe, while their content follows one pattern: two captions and two pictures. The family object
 * holds the shared wording and pace, and cards() returns the styles grouped into eight cards,
 * which the schema lookup flattens again to find a key.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The role is transition, unlike the hook, showcase, proof and explain roles of the other
 * families. With 90 frames, a preview at 0.6 rests on frame 54, just past the middle at 45, so the
 * poster can catch the change itself and not one of the two scenes.
 */
export const wipes: MotionFamily = {
  id: "wipes",
  name: bilingual("转场擦除", "Wipes and transitions"),
  fit: bilingual("适合连接两个画面或切换章节", "For joining two pictures or changing chapter"),
  limitation: bilingual("只连接前后两个画面，不承载细节", "Joins two pictures and carries no detail"),
  role: "transition",
  energy: "lively",
  tempo: "steady",
  durationInFrames: 90,
  intent: "transition chapter switch next travel 转场 切换 章节 过渡 旅行",
  subject: "pictures scenes photos 画面 图片 照片",
  character: "graphic smooth clean 流畅 利落",
  risks: "data code 数据 代码",
  // Every entry keeps the same contract: items holds exactly two captions, pictures is 2, and no
  // title is set. Order carries meaning, since the first caption belongs to the scene that leaves
  // and the second to the one that arrives: clock-wipe goes from "昨天" to "今天", and swapping them
  // would run time backwards. Two styles may share a palette, as barn-door-split and
  // shot-transitions-6 do with ember, but keys must differ, because a lookup stops at its first
  // match.
  cards: () => [
    [
      style(
        "blinds-slice",
        "cobalt",
        "百叶窗",
        ["竖条依次翻开，换成下一幕", "Slats open in turn onto the next scene"],
        { items: ["白昼", "夜晚"], pictures: 2 },
      ),
    ],
    [
      style("barn-door-split", "ember", "对开门", ["画面从中间向两侧打开", "The picture parts in the middle"], {
        items: ["敬请期待", "正式开幕"],
        pictures: 2,
      }),
    ],
    [
      style("clock-wipe", "sun", "时钟擦除", ["指针扫过一圈，带出下一幕", "A clock hand sweeps in the next scene"], {
        items: ["昨天", "今天"],
        pictures: 2,
      }),
    ],
    [
      style("circle-match-iris", "blush", "圆形光圈", ["圆孔从中心张开", "An iris opens from the center"], {
        items: ["寻找", "发现"],
        pictures: 2,
      }),
      style("diamond-iris", "forest", "菱形光圈", ["层层菱形由内向外张开", "Nested diamonds open outwards"], {
        items: ["序章", "启程"],
        pictures: 2,
      }),
    ],
    [
      style("mask-wipe", "lilac", "斜带擦除", ["几道斜色带扫过画面", "Slanted bands wipe across the picture"], {
        items: ["上一站", "下一站"],
        pictures: 2,
      }),
      style(
        "bottom-push-stack-wipe",
        "mint",
        "层叠上推",
        ["圆角色层从底部叠着推上来", "Rounded sheets push up from below"],
        { items: ["第一章", "第二章"], pictures: 2 },
      ),
    ],
    [
      style("whip-pan", "ocean", "甩镜", ["画面带着拖影甩向下一幕", "A blurred whip to the next scene"], {
        items: ["这里", "那里"],
        pictures: 2,
      }),
      style(
        "invisible-cut",
        "paper",
        "遮挡换景",
        ["前景掠过的一瞬间换了场景", "The scene changes behind a passing pillar"],
        { items: ["出门", "抵达"], pictures: 2 },
      ),
    ],
    [
      style(
        "gradient-transition",
        "plum",
        "渐变漫过",
        ["柔和的色彩漫过画面再退去", "Soft color floods the picture and recedes"],
        { items: ["入梦", "醒来"], pictures: 2 },
      ),
    ],
    [
      style(
        "shot-transitions-4",
        "snow",
        "棋盘转场",
        ["方格交错放大，拼出下一幕", "A checkerboard grows into the next scene"],
        { items: ["之前", "之后"], pictures: 2 },
      ),
      style("shot-transitions-5", "carbon", "横条穿插", ["横条从两侧交错穿入", "Strips slide in from both sides"], {
        items: ["A 面", "B 面"],
        pictures: 2,
      }),
      style(
        "shot-transitions-6",
        "ember",
        "圆点转场",
        ["圆点逐渐长大，连成下一幕", "Dots swell until they join into the next scene"],
        { items: ["点滴", "汇聚"], pictures: 2 },
      ),
    ],
  ],
};
