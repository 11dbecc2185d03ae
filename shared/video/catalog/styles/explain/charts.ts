/*
 * Describes twelve styles that present figures, from columns and rings to dials and a timeline.
 * The figures are part of each entry's sample content and come from no file or service. They take
 * two shapes: data holds pairs of a label and a number, for values that are drawn to scale, and
 * rows holds pairs of texts. As in the other families, cards() groups the variants of a card, and
 * the shared traits are stated once on the family object.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The limitation tells users that a clip shows just what was typed in, so a style that fetched its
 * values would break the promise made for the whole family. The 150 frames leave time for figures
 * to count up and still be read; the 0.6 preview moment falls on frame 90.
 */
export const charts: MotionFamily = {
  id: "charts",
  name: bilingual("数据图表", "Numbers and charts"),
  fit: bilingual("适合汇报增长、指标和里程碑", "For growth, metrics and milestones"),
  limitation: bilingual("只呈现填入的数字，不读取数据文件", "Shows the figures typed in; reads no data file"),
  role: "proof",
  energy: "lively",
  tempo: "steady",
  durationInFrames: 150,
  intent: "data growth metrics report results milestone 数据 增长 指标 汇报 业绩 年报 统计",
  subject: "chart numbers graph 图表 数字",
  character: "precise credible business 专业 可信 商务",
  risks: "mood emotion 氛围",
  // The samples are chosen to show each motion. The ring-share values are parts of a whole, 46 +
  // 28 + 16 + 10 = 100, while the three ring-progress values are separate percentages and need no
  // common sum. bar-race is given out of order, so the bars have places to swap: 72, 95, 84, 58,
  // 66 ends as 95, 84, 72, 66, 58. axis-rescale-shock needs its outlier last, 96 after values of
  // at most 9. The odometer figure is a title, so its comma is plain text.
  cards: () => [
    [
      style(
        "column-rise",
        "snow",
        "柱状增长",
        ["柱子依次长高，数值同步跳动", "Columns grow while their figures count up"],
        {
          title: "季度营收",
          data: [
            ["Q1", 32],
            ["Q2", 48],
            ["Q3", 67],
            ["Q4", 94],
          ],
        },
      ),
      style("bar-race", "night", "条形竞速", ["横条你追我赶，排出名次", "Bars race each other into their ranks"], {
        title: "城市榜单",
        data: [
          ["上海", 72],
          ["深圳", 95],
          ["杭州", 84],
          ["成都", 58],
          ["北京", 66],
        ],
      }),
    ],
    [
      style("odometer-digit-roll", "carbon", "里程表滚数", ["每一位数字滚动到位", "Every digit rolls into place"], {
        title: "128,406",
        subtitle: "位创作者已经加入",
      }),
    ],
    [
      style(
        "axis-rescale-shock",
        "paper",
        "坐标轴爆表",
        ["最后一个值冲破图表，坐标轴被迫缩放", "The last value breaks out and the axis rescales"],
        {
          title: "增长 12 倍",
          data: [
            ["一月", 5],
            ["二月", 7],
            ["三月", 6],
            ["四月", 9],
            ["五月", 96],
          ],
        },
      ),
    ],
    [
      style(
        "dataviz-landscape-open",
        "plum",
        "数据山峦",
        ["层层曲线隆起成一片山脉", "Lines of data swell into a mountain range"],
        { title: "年度数据报告" },
      ),
    ],
    [
      style("ring-share", "mint", "环形占比", ["圆环按比例一段段合拢", "A ring closes share by share"], {
        title: "用户来源",
        data: [
          ["推荐", 46],
          ["搜索", 28],
          ["社区", 16],
          ["其他", 10],
        ],
      }),
      style("ring-progress", "carbon", "目标圆环", ["三道同心环各自跑向目标", "Three rings run towards their goals"], {
        title: "今日目标",
        data: [
          ["活动", 92],
          ["锻炼", 74],
          ["站立", 58],
        ],
      }),
    ],
    [
      style(
        "needle-sweep-selftest",
        "night",
        "仪表自检",
        ["指针扫满表盘，再落回读数", "A needle sweeps the dial and settles"],
        { data: [["性能得分", 86]] },
      ),
    ],
    [
      style(
        "tape-scroll-fixed-pointer",
        "sun",
        "刻度尺滑动",
        ["刻度在固定的指针下滑到目标值", "A tape slides under a fixed pointer"],
        { data: [["续航小时", 72]] },
      ),
    ],
    [
      style(
        "unit-dot-swarm-regroup",
        "paper",
        "点阵归类",
        ["散落的圆点聚成几组", "Scattered dots gather into groups"],
        {
          title: "每一个点都是一位用户",
          data: [
            ["新用户", 48],
            ["活跃", 80],
            ["付费", 32],
          ],
        },
      ),
    ],
    [
      style(
        "countdown-arc-scatter",
        "ember",
        "圆弧倒数",
        ["刻度环随倒数飞散，亮出标题", "A ring of ticks scatters as the count runs down"],
        { title: "正式开售" },
      ),
    ],
    [
      style(
        "timeline-travel",
        "ocean",
        "时间线穿行",
        ["镜头沿着时间线走过每个里程碑", "The view travels along the milestones"],
        {
          rows: [
            ["2021", "第一行代码"],
            ["2023", "十万用户"],
            ["2025", "走向海外"],
            ["2027", "全新起点"],
          ],
        },
      ),
    ],
  ],
};
