// Pictures that are part of a story or a game.
import type { Cases } from "./case.ts";

/**
 * Holds bilingual prompts for narrative scenes, then for game art, as a plain constant checked
 * against Cases without widening its keys. Several prompts carry figures that depend on each
 * other, so a bracketed value can't always change alone: six potions fill two rows of three, and
 * three palettes match three standing mages. In pixel-hero-sheet, three columns by four rows give
 * twelve cells, and at 32 × 32 pixels the sheet is 96 × 128 before whole-number scaling. Row order
 * and frame order there must stay the same in both languages, or one sheet would be cut into the
 * wrong directions.
 */
export const stories = {
  "whale-depths": {
    taxonomy: "comic-storyboard illustration animal-creature",
    zh: [
      "深海的鲸",
      "绘本跨页，靠大小和光说话，左下留好了故事文字的位置。",
      `儿童绘本跨页，宽幅。一头座头鲸从深蓝的海水中缓缓游过，侧面全景，身体占画面宽度的七成，眼睛平静地看向读者。阳光从海面斜射下来形成四五道光束，一群小鱼在它嘴边散开，衬出它的巨大。只用蓝色的深浅变化，加眼睛里一点暖光。水粉的干笔触，边缘柔软，腹部的纹路只画几条。左下角留出一块平静的深色放两行故事。跨页中缝处不放眼睛和重要细节。`,
    ],
    en: [
      "The whale below",
      "A picture-book spread that speaks through scale and light, with room for two lines of story.",
      `Wide spread of a children's picture book. A humpback glides through deep blue water, in full profile, seventy percent of the width, its calm eye on the reader. Four or five shafts of sunlight slant down; a shoal of small fish parts at its mouth and shows how huge it is. Nothing but blues, and one warm spark in the eye. Dry gouache strokes, soft edges, only a few of the grooves. A quiet dark area in the lower left for two lines of story. Nothing important in the fold.`,
    ],
  },
  "lighthouse-dusk": {
    taxonomy: "comic-storyboard cinematic-film-still landscape-nature",
    zh: [
      "黄昏灯塔",
      "故事开场的定场镜头，时间、地点、情绪一次交代。",
      `电影定场镜头，2.39:1 宽银幕。黄昏的海岬上，一座红白相间的灯塔刚刚亮起，光束扫向左侧的海面，穿过薄薄的海雾。灯塔位于右侧三分线上，塔下一间小屋亮着一扇窗。太阳半沉入海，水面一道断续的金色倒影，天空从靛蓝过渡到玫瑰色。变形宽银幕镜头，轻微的横向光晕，颗粒细腻，暗部保留细节。画面里没有人，却像马上有人要推门出来。`,
    ],
    en: [
      "Lighthouse at dusk",
      "An establishing shot that gives time, place and mood at once.",
      `Establishing shot of a film, 2.39:1. On a headland at dusk a red and white lighthouse has just been lit; its beam sweeps the sea on the left through thin mist. The tower stands on the right third, at its foot a cottage with one lit window. The sun is half down, a broken golden path on the water, the sky turns from indigo to rose. Anamorphic lens with a slight horizontal flare, fine grain, detail in the shadows. Nobody is in the picture, and yet someone is about to open that door.`,
    ],
  },
  "hero-comic-page": {
    taxonomy: "comic-storyboard comic-graphic-novel character",
    zh: [
      "英雄登场",
      "一页三格的登场节奏：环境、呼救、亮相。",
      `角色：[蓝衣红披风的蒙面英雄，胸前一道黄色闪电]
一页竖版漫画，三格，白色格线等宽。左上格：月下的城市全景，窗户零星亮着，俯视。右上格：全白，只有一个对话框，粗体字“救命!”，笔画带裂口。下方大格占页面的三分之二：英雄从画面深处迎面跃出，一只拳头朝向读者，仰角透视强烈，披风冲破上方的格线。背后是橙黄色放射线。粗细变化明显的黑色勾线，网点阴影，高饱和的四色印刷，纸张略泛黄。除对话框外没有文字。`,
    ],
    en: [
      "Enter the hero",
      "Three panels with a proper build-up: place, cry for help, entrance.",
      `Character: [a masked hero in blue with a red cape and a yellow bolt on the chest]
One portrait comic page, three panels, white gutters of equal width. Upper left: the city under the moon from above, a few lit windows. Upper right: pure white with one balloon, "HELP!", in bold letters with cracked strokes. The large panel below takes two thirds: the hero leaps at us out of the depth, one fist towards the reader, steep low angle, the cape breaks through the panel's border. Orange rays behind. Black ink lines that swell and taper, halftone shadows, saturated four-colour print on slightly yellowed paper. No text but the balloon.`,
    ],
  },
  "rooftop-stargazer": {
    taxonomy: "comic-storyboard anime-manga cityscape-street",
    zh: [
      "天台上的流星",
      "动画电影感的情绪镜头，适合做封面、分镜和壁纸。",
      `动画电影的一幕，宽幅。少年独自站在天台的栏杆前，背对我们，红围巾被风吹向右边；他在左侧三分线上，只占画面高度的四分之一。一颗流星划过深蓝的星空，尾迹指向他。城市的轮廓上还留着一线粉色晚霞，楼顶有水箱、天线和晾着的床单，几扇窗亮着不同的暖色。背景是细密的水粉质感，人物是干净的赛璐璐。天空占三分之二。安静，稍微有点冷，像许愿前的一秒。`,
    ],
    en: [
      "Shooting star over the roof",
      "A moment from an animated film, for covers, boards and wallpapers.",
      `Scene from an animated film, wide. A boy stands alone at the railing of a roof with his back to us, his red scarf blown to the right; he is on the left third and only a quarter of the height. A shooting star crosses the deep blue sky and its trail points to him. A last line of pink along the skyline; water tanks, aerials and drying sheets on the roofs, a few windows in different warm tones. Finely painted gouache background, clean cel-shaded figure. The sky takes two thirds. Quiet, a little cold, the second before a wish.`,
    ],
  },
  "night-train": {
    taxonomy: "comic-storyboard cinematic-film-still vehicle",
    zh: [
      "夜行列车",
      "离别或归途的大远景，剧集概念图的常用一幕。",
      `电影概念图，宽银幕大远景。月夜，一列墨绿色的旧式火车驶过高高的石拱桥，从左向右，每扇车窗都亮着暖黄的灯，其中一扇窗里有个人影贴着玻璃。车头的光束照亮前方的雾，蒸汽被月光镶出银边。桥下是深谷，谷底有一线河水反光。深蓝的群山分三层，天空星点稀疏。火车只占画面高度的十二分之一。数字绘景，笔触松动但透视准确，安静而略带乡愁。`,
    ],
    en: [
      "Night train",
      "The wide shot of leaving or coming home, as concept art for a series.",
      `Concept art for a film, extreme wide shot. On a moonlit night an old dark green train crosses a tall stone viaduct from left to right, every window warm yellow, and in one of them somebody leans against the glass. The headlamp lights the mist ahead, the steam has a silver edge. Below, a deep valley with a thread of river that catches the light. Three layers of deep blue mountains, few stars. The train is only a twelfth of the height. Digital matte painting with loose strokes and exact perspective; quiet and a little homesick.`,
    ],
  },
  "fox-picture-book": {
    taxonomy: "comic-storyboard watercolor animal-creature",
    zh: [
      "小狐狸送信",
      "保持同一角色的绘本页，用它开头，再用参考图续画。",
      `角色：[橘红色小狐狸，白尾巴尖，背一只棕色小邮包]
绘本内页，横版水彩。秋天的森林里，小狐狸踩着落叶走过一座独木桥，嘴里叼着一封盖了红色火漆的信。它在画面左侧三分之一，朝右走，前方的路拐进发亮的林间空地。树干用湿画法拉长，越远越淡；落叶只有橙、褐、黄三色，有几片正落在半空。狐狸的边缘清楚，毛尖用干笔挑出来，表情认真。画面上方留出一条浅色天空放故事文字。纸纹可见，没有黑线。`,
    ],
    en: [
      "The fox who brought a letter",
      "A page that begins a series: use it as reference and go on with the same character.",
      `Character: [a small red fox with a white tail tip and a brown satchel]
Inside page of a picture book, landscape, watercolour. In an autumn wood the fox crosses a log bridge over fallen leaves, a letter with a red wax seal in its mouth. It is on the left third, walking right; ahead the path bends into a bright clearing. Trunks are pulled long wet in wet and fade with distance; the leaves are only orange, brown and yellow, some still in the air. The fox has clear edges, dry-brushed fur and a serious face. A pale strip of sky on top for the story. Visible paper grain, no black lines.`,
    ],
  },
  "isometric-study": {
    taxonomy: "game-asset isometric architecture-interior",
    zh: [
      "等距小书房",
      "经营类游戏的房间素材，换家具清单就能铺满一整栋楼。",
      `场景：[书房，有摆满彩色书的书架、窗下的书桌和电脑、青色椅子、一盆绿植]
等距视角的房间剖面，游戏素材。两面奶油色的墙和一块木地板组成敞开的角，墙厚可见。家具严格沿三十度轴线摆放，比例统一，彼此不遮挡重要轮廓。柔和的日光从窗户进来，在地板上落下一块窗形光斑，所有物体的暗面同向。低多边形的干净体块，材质只用纯色加轻微渐变。淡紫色纯色背景，四周留空，便于抠图和拼接。没有人物和文字。`,
    ],
    en: [
      "Isometric study",
      "A room for a management game. Change the furniture and fill a whole building.",
      `Room: [a study: shelves of colourful books, a desk with a computer under the window, a teal chair, a potted plant]
Isometric cutaway room as a game asset. Two cream walls and a wooden floor form an open corner with visible wall thickness. Furniture sits strictly on the thirty-degree axes, in one scale, without hiding each other's important outlines. Soft daylight lays the shape of the window on the floor; every dark side faces the same way. Clean low-poly solids in plain colours with slight gradients. Plain lilac background with room around it, easy to cut out and to tile. No people, no text.`,
    ],
  },
  "potion-game-assets": {
    taxonomy: "game-asset illustration product",
    zh: [
      "药水道具图标",
      "六格一套的背包图标，光源、描边和大小都统一。",
      `道具：[六瓶药水：红、蓝、绿、金、紫、青]
奇幻游戏的背包图标，排成两行三列。圆形、锥形和多边形的玻璃瓶交替出现，软木塞封口，液体发出同色的微光，瓶内有气泡或小晶体。每瓶放在一个带金边的深紫色圆角格子里，占格子的七成，倾斜角度一致。手绘质感，深色描边，左上方一处高光，底部一圈反光。格子大小和间距完全相等，互不重叠，便于按网格切图。没有数字和文字。`,
    ],
    en: [
      "Potion icons",
      "Six inventory icons with one light, one outline and one size.",
      `Item: [six potions in red, blue, green, gold, violet and teal]
Inventory icons for a fantasy game in two rows of three. Round, conical and faceted bottles take turns, corked, the liquid glowing softly in its own colour with bubbles or small crystals inside. Each stands in a dark violet rounded slot with a golden rim, fills seventy percent of it and leans at the same angle. Hand-painted, dark outline, one highlight at the upper left, a reflected light at the bottom. Slots and gaps are exactly equal and nothing overlaps, so they can be cut by a grid. No numbers, no text.`,
    ],
  },
  "pixel-platformer": {
    taxonomy: "game-asset pixel-art landscape-nature",
    zh: [
      "像素横版关卡",
      "可以直接讨论玩法的关卡概念图，格子和跳距都合理。",
      `场景：[草地，一道水沟，两块悬浮平台，平台上方排着金币]
16 位时代的像素风横版游戏画面，画布 320 × 180 像素，整数倍放大。紫衣小冒险家站在左侧草地上，正要起跳；水沟宽四格，平台高三格，看得出跳得过去。三层视差背景：近处灌木，中间树林，远处只用一种蓝的山。最多三十二色，像素大小一致，没有抗锯齿、渐变和半像素，轮廓用同色系的深色而不是纯黑。没有界面元素和文字。`,
    ],
    en: [
      "Pixel platformer",
      "A level mock-up you can discuss, with tiles and jumps that work.",
      `Scene: [grassland with a ditch of water, two floating platforms and a row of coins above them]
Side-scrolling game in 16-bit pixel art on a 320 × 180 canvas, scaled by a whole number. A small adventurer in violet stands on the grass at the left, about to jump; the ditch is four tiles wide and the platform three high, so the jump looks possible. Three parallax layers: shrubs, woods, and mountains in a single blue. At most 32 colours, one pixel size, no anti-aliasing, gradients or half pixels; outlines in darker shades instead of black. No interface, no text.`,
    ],
  },
  "pixel-hero-sheet": {
    taxonomy: "game-asset pixel-art character",
    zh: [
      "像素角色行走图",
      "四方向、每方向三帧，按格子切开就能动起来。",
      `角色：[绿斗篷小弓箭手，棕色靴子，背着短弓]
像素游戏角色的行走图，三列四行，共十二格，每格 32 × 32 像素，整数倍放大。四行依次为向下、向左、向右、向上；每行三帧：左脚在前、站立、右脚在前。所有帧里头部高度、身体比例和颜色完全相同，脚底落在同一条基线上，人物在格子里居中。最多十六色，深色描边，没有抗锯齿。纯浅青色背景（#CFEFEA），没有格线、阴影和文字。`,
    ],
    en: [
      "Pixel walk cycle",
      "Four directions with three frames each. Cut by the grid and it walks.",
      `Character: [a little archer in a green cloak with brown boots and a short bow on the back]
Walk-cycle sheet for a pixel game, three columns and four rows, twelve cells of 32 × 32 pixels, scaled by a whole number. The rows face down, left, right and up; each has three frames: left foot forward, standing, right foot forward. Head height, proportions and colours are identical in all frames, the feet stand on one baseline, the figure is centred in its cell. At most 16 colours, dark outline, no anti-aliasing. Plain pale teal background (#CFEFEA), no grid lines, shadows or text.`,
    ],
  },
  "mage-turnaround": {
    taxonomy: "game-asset anime-manga character",
    zh: [
      "法师配色设定",
      "一次比较三套配色的角色设定稿，给建模和换装用。",
      `角色：[戴尖顶帽、手持木杖的小法师]
配色：[紫、红、绿]
游戏角色设定图，横版。同一位角色并排站三次，正面，双臂微微张开，长袍依次用三种配色，腰带和杖头始终是金色。脸、身高、衣褶和帽子的歪斜角度完全一致，只有颜色不同。赛璐璐上色，线条干净，每套旁边一列五个色块标出所用颜色。米色底，三条贯穿全图的水平参考线：头顶、腰、脚底。没有文字和背景道具。`,
    ],
    en: [
      "Mage in three palettes",
      "A character sheet that compares colours, for modelling and skins.",
      `Character: [a little mage with a pointed hat and a wooden staff]
Color palette: [violet, red and green]
Character sheet for a game, landscape. The same character stands side by side three times, facing us, arms slightly away from the body, the robe in each of the three colours; belt and staff head are always gold. Face, height, folds and the tilt of the hat are identical, only the colours change. Cel shading, clean lines, beside each figure a column of five swatches. Beige ground with three horizontal guides across the sheet at head, waist and feet. No text, no props.`,
    ],
  },
} satisfies Cases;
