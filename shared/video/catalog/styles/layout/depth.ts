/*
 * Describes ten styles that suggest space with stacked layers, rings, cubes and parallax. The
 * depth comes from flat layers, so no entry refers to a model; the content is limited to titles,
 * items and a number of pictures. cards() returns eight groups, of which the carousels and the
 * cubes have two variants each.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The 150 frames and calm energy give slow turns time to be read as depth; a preview at 0.6 rests
 * on frame 90, when the objects should already be standing or turning.
 */
export const depth: MotionFamily = {
  id: "depth",
  name: bilingual("立体空间", "Depth and 3D"),
  fit: bilingual("适合表现层次、结构和空间感", "For layers, structure and a sense of space"),
  limitation: bilingual("由平面图层构成，不导入三维模型", "Built from flat layers; imports no 3D model"),
  role: "showcase",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 150,
  intent: "showcase structure layers product gallery 展示 结构 层次 立体 空间",
  subject: "3d cube layers pictures 三维 立方体 图层",
  character: "spatial modern premium 立体 现代 高级",
  risks: "flat minimal 扁平",
  // The items of exploded-view run from the surface inwards, "界面" first and "基础设施" last, so their
  // order describes the stack. cube-navigation has four items because the cube turns one face for
  // each, whereas cube-rotate takes three pictures and a title. The counts differ between variants
  // of one card, as with four pictures for carousel-3d and five for carousel-coverflow, so each
  // entry must state its own. The town, the tunnel, the book and the ridges need just a title.
  cards: () => [
    [
      style("exploded-view", "night", "爆炸分层", ["产品拆成悬浮的几层", "A product separates into floating layers"], {
        items: ["界面", "逻辑", "数据", "基础设施"],
      }),
    ],
    [
      style("carousel-3d", "blush", "旋转木马", ["图片围成一圈缓缓转动", "Pictures turn on a ring"], {
        title: "新品系列",
        pictures: 4,
      }),
      style(
        "carousel-coverflow",
        "carbon",
        "封面长廊",
        ["封面带着倒影依次滑到正中", "Covers slide to the center over their reflection"],
        { title: "本月歌单", pictures: 5 },
      ),
    ],
    [
      style("cube-rotate", "sun", "立方翻转", ["贴满图片的立方体转动展示", "A cube of pictures turns"], {
        title: "面面俱到",
        pictures: 3,
      }),
      style(
        "cube-navigation",
        "ocean",
        "立方导航",
        ["菜单每切一项，立方体转一面", "The cube turns a face for each menu item"],
        { items: ["首页", "发现", "消息", "我的"] },
      ),
    ],
    [
      style(
        "basic-3d-scene",
        "lilac",
        "等距小城",
        ["方块在等距地面上长成一座小城", "Blocks grow into an isometric town"],
        { title: "搭建你的世界" },
      ),
    ],
    [
      style(
        "cloner-depth-echo",
        "ember",
        "纵深回声",
        ["标题复制成一条通向深处的隧道", "The title echoes down a tunnel of frames"],
        { title: "ECHO" },
      ),
    ],
    [
      style("popup-book-rise", "mint", "立体书", ["纸片从翻开的书页上立起", "Cut-outs stand up from an open book"], {
        title: "故事开始了",
      }),
    ],
    [
      style(
        "page-waterfall-wall",
        "cobalt",
        "页面瀑布墙",
        ["倾斜的页面墙上下流动", "A slanted wall of pages flows by"],
        { title: "千款模板", pictures: 4 },
      ),
    ],
    [
      style(
        "multiplane",
        "plum",
        "多层视差",
        ["远山近岭以不同的速度移动", "Near and far ridges move at different speeds"],
        { title: "山外有山" },
      ),
    ],
  ],
};
