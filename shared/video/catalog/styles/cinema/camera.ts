/*
 * Describes thirteen styles that move a camera around a still, as plain data for the catalog;
 * nothing is drawn here. The family object states once what its styles share, and cards() lists
 * the styles in groups, one group for each gallery card. editableSchemaOf calls cards(), flattens
 * the groups, looks for a style key and passes the entry on together with its family, so an entry
 * can leave out whatever the family already says.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * Role, energy, tempo and length are set here for the whole family, and no entry overrides them,
 * so a change reaches all thirteen styles. Intent, subject, character and risks are single strings
 * of English and Chinese terms parted by spaces; a term with a space inside would read as two.
 */
export const camera: MotionFamily = {
  id: "camera",
  name: bilingual("镜头运动", "Camera moves"),
  fit: bilingual("适合用运镜把视线带到产品界面上", "For leading the eye to a product's screen"),
  limitation: bilingual(
    "镜头围绕一张静态画面运动，不演示操作",
    "The camera moves around one still; it shows no interaction",
  ),
  role: "showcase",
  energy: "calm",
  tempo: "slow",
  durationInFrames: 150,
  intent: "camera reveal product launch tour 运镜 推拉 环绕 俯视 景深 产品 发布",
  subject: "screenshot interface product 截图 界面 产品",
  character: "cinematic deep premium 电影感 高级 沉稳",
  risks: "static flat 静态",
  // The nesting matters: each inner array holds the variants of one card, and the lookup flattens
  // exactly one level. Moving a style to another group regroups the gallery but leaves its key
  // findable. Each entry sets one screen or one picture, never both, except runway-ground-skim,
  // which has just a title. The third group, for instance, joins crane-rise-reveal and tilt-reveal
  // as two variants with one screen each.
  cards: () => [
    [
      style(
        "slow-push-in",
        "ocean",
        "缓慢推近",
        ["镜头缓缓推向画面，标题浮现", "The camera eases in while the title appears"],
        { title: "向远方出发", pictures: 1 },
      ),
      style(
        "jump-cut-punch-in",
        "blush",
        "跳切推近",
        ["三次硬切，一次比一次近", "Three hard cuts, each closer than the last"],
        { title: "再近一点", screens: 1 },
      ),
    ],
    [
      style(
        "crash-zoom-punch",
        "sun",
        "急推特写",
        ["镜头猛地冲向关键数字", "The camera crashes in on the key figure"],
        { title: "+248%", screens: 1 },
      ),
    ],
    [
      style(
        "crane-rise-reveal",
        "mint",
        "摇臂升起",
        ["镜头升高，露出成片的界面", "The camera rises over a field of screens"],
        { title: "看见全局", screens: 1 },
      ),
      style("tilt-reveal", "night", "仰起亮相", ["平躺的界面缓缓立起", "A screen tilts up from lying flat"], {
        title: "全新工作台",
        screens: 1,
      }),
    ],
    [
      style(
        "drone-dive-landing",
        "forest",
        "俯冲降落",
        ["从高空旋转俯冲，落在一块屏幕上", "A spinning dive that lands on one screen"],
        { title: "就是这里", screens: 1 },
      ),
      style(
        "overhead-tabletop-drop",
        "paper",
        "桌面俯拍",
        ["设备和便签依次落在桌面上", "Devices and notes drop onto a desk"],
        { title: "今日待办", screens: 1 },
      ),
    ],
    [
      style(
        "dutch-roll-to-level",
        "ember",
        "斜角回正",
        ["倾斜的画面滚转回水平", "A tilted frame rolls back to level"],
        { title: "回到正轨", screens: 1 },
      ),
    ],
    [
      style(
        "bullet-time-freeze-orbit",
        "plum",
        "凝固环绕",
        ["碎片悬停半空，镜头绕着主角转", "Fragments hang in the air as the camera orbits"],
        { title: "这一刻", pictures: 1 },
      ),
    ],
    [
      style(
        "runway-ground-skim",
        "night",
        "贴地飞行",
        ["镜头贴着跑道冲向地平线", "The camera skims a runway towards the horizon"],
        { title: "即刻起飞" },
      ),
    ],
    [
      style("graze-face-tour", "lilac", "掠面巡览", ["镜头贴着界面斜斜掠过", "The camera grazes across the screen"], {
        title: "每处细节",
        screens: 1,
      }),
      style(
        "steep-tilt-glide",
        "carbon",
        "陡角滑行",
        ["一排界面以陡峭的角度滑过", "A row of screens glides by at a steep angle"],
        { title: "一路顺畅", screens: 1 },
      ),
      style(
        "cursor-flyover",
        "cobalt",
        "光标领航",
        ["镜头跟着光标飞越界面", "The camera follows a cursor over the screen"],
        { title: "从这里开始", screens: 1 },
      ),
    ],
  ],
};
