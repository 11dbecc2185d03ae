/*
 * Offers eight styles that explain with lines and nodes: hubs, flows, trees, arcs and drawings.
 * The nodes are short labels in items, and no style here takes a picture or a screen, so the words
 * and the drawing carry everything. cards() yields the styles in seven groups, and the shared
 * traits come from the family object.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The limitation on node count is a promise for the whole family, and the samples keep to it: none
 * has more than six items.
 */
export const diagrams: MotionFamily = {
  id: "diagrams",
  name: bilingual("连线图解", "Lines and diagrams"),
  fit: bilingual("适合解释流程、架构和连接关系", "For flows, architecture and connections"),
  limitation: bilingual("节点数量有限，不适合复杂的系统图", "Few nodes; not for a complex system chart"),
  role: "explain",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 150,
  intent: "explain workflow integration architecture process network 流程 架构 集成 连接 讲解 生态",
  subject: "diagram nodes lines map 图解 节点 连线 地图",
  character: "clear technical logical 清晰 理性 技术",
  risks: "photo emotion 照片",
  // In several styles the order of items is the message. orb-flyline-relay passes from "下单" to
  // "送达" and stroke-segment-build from "想法" to "上线", so sorting or shuffling the labels would
  // spoil the story. In integration-hub-map the six items are equal services around the hub, and
  // it is the one entry that sets logo. diagram-cascade uses its title as the top of the tree,
  // with the three items below it.
  cards: () => [
    [
      style(
        "integration-hub-map",
        "snow",
        "集成中枢",
        ["连线从中心伸向每一个服务", "Lines reach from the hub to every service"],
        { items: ["邮件", "日历", "文档", "表格", "聊天", "网盘"], logo: true },
      ),
    ],
    [
      style(
        "bezier-source-converge-merge",
        "night",
        "多源汇流",
        ["多条曲线汇入同一个终点", "Many curves flow into one"],
        { title: "统一视图", items: ["订单", "库存", "客服", "广告"] },
      ),
    ],
    [
      style("diagram-cascade", "mint", "层级展开", ["结构图自上而下逐级展开", "A tree unfolds from the top"], {
        title: "年度目标",
        items: ["产品", "增长", "服务"],
      }),
    ],
    [
      style("flyline-arc", "ocean", "地球飞线", ["弧线越过地平线，连起各座城市", "Arcs join cities over the horizon"], {
        title: "连接全球",
        items: ["上海", "巴黎", "纽约", "悉尼"],
      }),
      style("orb-flyline-relay", "plum", "光球接力", ["光球沿弧线一站站传递", "An orb is relayed from stop to stop"], {
        items: ["下单", "打包", "运输", "送达"],
      }),
    ],
    [
      style(
        "wireframe-draw-on",
        "cobalt",
        "蓝图绘制",
        ["界面线框在蓝图上一笔笔画出", "A wireframe draws itself on a blueprint"],
        { title: "从草图开始" },
      ),
    ],
    [
      style("draw-svg-trace", "blush", "一笔成画", ["一根线条连续画出花形", "One line traces a rosette"], {
        title: "一气呵成",
        subtitle: "Drawn in a single line",
      }),
    ],
    [
      style(
        "stroke-segment-build",
        "paper",
        "线路搭建",
        ["彩色线路一段段铺到各站", "Colored routes are laid stop by stop"],
        { items: ["想法", "原型", "内测", "上线"] },
      ),
    ],
  ],
};
