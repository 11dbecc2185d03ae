/*
 * Supplies the styles that explain an app or product through a drawn interface, together with the
 * words and traits that describe such a family. The constant is plain data except for `cards`,
 * which puts together a new nested list on each call. The sample content varies in shape from
 * style to style, because a list, a table row, a phone and a product card need different material.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * At 150 frames these run longer than a 120-frame family: 5 seconds against 4 at 30 frames per
 * second. The frame rate is not set here, so the length in seconds depends on whoever plays the
 * clip.
 */
export const productDemos: MotionFamily = {
  id: "product-demos",
  name: bilingual("界面演示", "Interface demos"),
  fit: bilingual("适合介绍功能、更新和操作步骤", "For features, updates and how-tos"),
  limitation: bilingual("界面是示意图，不是真实的录屏", "The interface is a drawing, not a recording"),
  role: "explain",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 150,
  intent: "feature update changelog onboarding app saas product 功能 更新 介绍 应用 产品 上手",
  subject: "interface list phone cursor 界面 列表 手机 光标",
  character: "clean friendly modern 简洁 清爽 现代",
  risks: "cinematic 电影感",
  // `list-stack-press` gives `rows` where its neighbours give `title` and `items`, since a notice
  // has two texts: "新订单" is the heading and "刚刚收到 ¥299" the detail. The order inside the pair
  // therefore matters. `screens: 1` asks for a screen image and is a different key from
  // `pictures`, which the product card uses for its photo.
  cards: () => [
    [
      style(
        "radial-ripple-phone-chips",
        "cobalt",
        "手机涟漪",
        ["涟漪从手机荡开，带出功能标签", "Ripples spread from a phone and carry labels"],
        { items: ["秒速记账", "智能分类", "预算提醒", "多端同步"], screens: 1 },
      ),
    ],
    [
      style("list-reveal", "paper", "清单浮现", ["要点一条条滑入", "Points slide in one by one"], {
        title: "三步开始",
        items: ["导入你的素材", "挑一个镜头", "生成并分享"],
      }),
      style(
        "list-stack-press",
        "plum",
        "通知堆叠",
        ["新通知落下，把旧的压下去", "New notices press the older ones down"],
        {
          rows: [
            ["新订单", "刚刚收到 ¥299"],
            ["新评价", "五星好评，太好用了"],
            ["新关注", "又有 128 人关注了你"],
          ],
        },
      ),
      style("row-embed", "snow", "嵌入一行", ["表格让出位置，新的一行嵌入", "A table makes room for a new row"], {
        title: "新品发布视频",
        items: ["需求评审", "视觉设计", "上线复盘"],
      }),
    ],
    [
      style(
        "changelog-scroll-brake",
        "carbon",
        "更新日志",
        ["长长的日志飞速滚动，停在最新版本", "A long changelog brakes at the latest release"],
        { title: "v3.0", items: ["全新编辑器", "启动快两倍", "支持离线使用"] },
      ),
    ],
    [
      style(
        "cursor-performance",
        "lilac",
        "光标协作",
        ["几枚光标各自忙碌，一起完成画面", "Several cursors build one picture together"],
        { title: "一起创作", items: ["林夏", "周野", "苏晴"] },
      ),
    ],
    [
      style(
        "product-card-progressive-assemble",
        "blush",
        "商品卡拼装",
        ["图片、名称、价格和按钮依次到位", "Picture, name, price and button fall into place"],
        { title: "日落香薰", subtitle: "¥168", items: ["柑橘", "雪松", "海盐"], pictures: 1 },
      ),
    ],
    [
      style(
        "doc-park-left-pill-deal",
        "forest",
        "文档提炼",
        ["文档停到左侧，要点一枚枚飞出", "A document parks left and deals out its points"],
        { title: "会议纪要", items: ["周五前定稿", "预算增加一成", "下月启动内测"] },
      ),
    ],
    [
      style("attention-bounce", "ocean", "图标弹跳", ["程序坞里的图标跳起来提醒你", "An icon bounces in the dock"], {
        title: "有新消息",
        logo: true,
      }),
    ],
  ],
};
