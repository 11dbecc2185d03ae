// The cases of the offline library. Each is shown with one of our own drawings, not with a model's result.
import { landscapes } from "./landscapes.ts";
import { stillLifes } from "./still-lifes.ts";

export const drawings = { ...landscapes, ...stillLifes };

/** `taxonomy` is a use case, a style and a subject. */
type Case = [title: string, taxonomy: string, prompt: string];

export const imageCases: Record<keyof typeof drawings, Case> = {
  "ink-mountains": [
    "水墨远山",
    "poster-flyer ink-chinese-style landscape-nature",
    "竖幅水墨山水，三重远山由浓到淡隐入云雾。江面只有一叶小舟和一位戴斗笠的渔翁，天上一轮朱红落日、几只飞鸟。宣纸质感，大面积留白，左下角一枚红色印章。",
  ],
  "perfume-still-life": [
    "香水静物",
    "product-marketing minimalism product",
    "一瓶琥珀色方形香水立在米白色圆柱展台上，标签写着“晨雾”。背后是一道拱门和几片橄榄绿的叶子，整体为柔和的裸粉色调。左上方柔光，玻璃边缘有细长高光，正面平视，画面居中。",
  ],
  "aurora-camp": [
    "极光下的营地",
    "social-media-post illustration landscape-nature",
    "冬夜雪原，绿色与紫色的极光像帘幕一样横过星空。画面中央一顶橙色帐篷透出暖光，两侧是松林剪影，远处群山起伏。冷暖对比鲜明，宽幅构图，安静辽阔。",
  ],
  "shiba-avatar": [
    "柴犬头像",
    "profile-avatar chibi-q-style animal-creature",
    "Q 版柴犬正面头像，圆脸，吐着舌头微笑，系一条红色三角巾。薄荷绿背景上有一个浅色圆形，扁平色块，没有描边，缩小到 64 像素仍然清楚。",
  ],
  "retro-travel-poster": [
    "复古旅行海报",
    "poster-flyer retro-vintage landscape-nature",
    "上世纪五十年代风格的丝网印旅行海报：雪山、湖泊和松树，背后是一圈圈扩散的金色阳光。只用墨绿、湖蓝、橙黄和米白，留米白色边框。底部大字“去山里”，下面一行小字“INTO THE MOUNTAINS”。",
  ],
  "isometric-study": [
    "等距小书房",
    "game-asset isometric architecture-interior",
    "等距视角的小书房剖面：两面奶油色的墙，木地板，摆满彩色书的书架，窗下的书桌上有一台电脑，旁边是一把青色椅子和一盆绿植。柔和的日光，淡紫色纯色背景，干净的几何体块。",
  ],
  "neon-city": [
    "雨夜霓虹城",
    "youtube-thumbnail cyberpunk-sci-fi cityscape-street",
    "雨夜的未来都市天际线，高楼的窗户和楼顶亮着青色与品红色的霓虹，湿漉漉的路面映出长长的倒影。紫色薄雾里有一轮巨大的月亮，细雨斜落，宽银幕构图。",
  ],
  "ramen-top-view": [
    "俯拍一碗拉面",
    "social-media-post illustration food-drink",
    "正上方俯视的一碗酱油拉面：两片叉烧、对半切开的溏心蛋、海苔和葱花，白瓷碗口有一圈红线。深青色桌面，右侧放一双木筷。色彩饱满的美食插画。",
  ],
  "mid-autumn-poster": [
    "中秋节海报",
    "poster-flyer illustration text-typography",
    "中秋节竖版海报。深蓝夜空中一轮金色满月，白兔坐在月前的祥云上，两角各挂一盏红灯笼。下方金色标题“月满中秋”，副标题“今夜 · 与你共此时”。对称构图，温暖雅致。",
  ],
  "weather-icon-set": [
    "天气图标一套",
    "app-web-design minimalism diagram-chart",
    "六枚天气应用图标，排成两行三列：晴、多云、雨、雷、雪、夜。每枚都是带竖向渐变的圆角方块，中间一个纯白符号，线条粗细和留白一致。浅灰背景，没有文字。",
  ],
  "lemon-soda-ad": [
    "青柠汽水广告",
    "product-marketing illustration food-drink",
    "夏日饮料广告：一罐绿色汽水微微倾斜地悬在画面中央，罐身写着“青柠”，四周飘着柠檬片、薄荷叶和气泡。背景从薄荷绿渐变到浅黄，顶部标题“一口入夏”。清爽明亮。",
  ],
  "whale-depths": [
    "深海的鲸",
    "comic-storyboard illustration animal-creature",
    "一头座头鲸从深蓝的海水中缓缓游过，阳光从海面斜射下来形成光束，一群小鱼衬出它的巨大。侧面全景，只用蓝色的深浅变化，绘本插画风格。",
  ],
  "headphones-main-image": [
    "耳机电商主图",
    "ecommerce-main-image minimalism product",
    "电商主图：一副藏蓝色头戴式耳机正面悬浮在白色背景中央，哑光外壳，香槟金色转轴，下方有柔和的投影。产品占画面七成，边缘清晰，没有文字和道具。",
  ],
  "geometric-poster": [
    "几何构成",
    "poster-flyer minimalism abstract-background",
    "三列四行的几何构成海报，每格是一个圆、半圆、扇形或三角形。只用朱红、钴蓝、明黄、黑和米白，色块平涂，边缘锐利，疏密有节奏，没有文字。",
  ],
  "desert-balloons": [
    "日出热气球",
    "social-media-post illustration landscape-nature",
    "日出时分的峡谷上空，四只条纹热气球由近到远升起，最近的一只红白相间。层层山丘从赭红淡到浅橙，天空由杏色过渡到浅蓝。宽幅扁平插画，空气通透。",
  ],
  "potion-game-assets": [
    "药水道具图标",
    "game-asset illustration product",
    "六个奇幻游戏的药水图标，排成两行三列。圆形、锥形和多边形的玻璃瓶，软木塞，液体分别发出红、蓝、绿、金、紫、青色的微光。每个放在带金边的深紫色格子里，互不重叠，便于切图。",
  ],
  "habit-app-screen": [
    "习惯打卡界面",
    "app-web-design minimalism diagram-chart",
    "习惯打卡应用的手机首页。标题“今日习惯”，下面是显示“3 / 4”的绿色进度环，再下面四张圆角卡片：晨间拉伸、阅读半小时、喝八杯水、早点睡觉，前三项已打勾。浅色界面，留白充足。",
  ],
  "lighthouse-dusk": [
    "黄昏灯塔",
    "comic-storyboard cinematic-film-still landscape-nature",
    "黄昏的海岬上，一座红白相间的灯塔刚刚亮起，光束扫向左侧的海面。太阳半沉入海，水面有一道金色倒影，天空从靛蓝过渡到玫瑰色。灯塔位于右侧三分线上，电影感宽幅画面。",
  ],
  "botanical-line-art": [
    "植物线稿",
    "poster-flyer sketch-line-art landscape-nature",
    "极简装饰画：陶瓶里插着三枝细叶植物，只用均匀的黑色细线勾勒。背后衬一块杏色和一块灰绿色的圆形色块，米白纸张底色，竖幅，大量留白。",
  ],
  "coffee-infographic": [
    "咖啡配方图",
    "infographic-edu-visual illustration diagram-chart",
    "横版信息图，标题“一杯咖啡的配方”。四只同样大小的杯子剖面排成一行，分别标注浓缩、美式、拿铁、玛奇朵，用分层色块表示咖啡、牛奶和热水的比例，底部有图例。米色背景，深棕色线条。",
  ],
  "pixel-platformer": [
    "像素横版关卡",
    "game-asset pixel-art landscape-nature",
    "像素风横版游戏关卡：紫衣小冒险家站在草地上，前方有一道水沟和两块悬浮平台，平台上方排着金币。蓝天白云，远山只用一种颜色。像素大小一致，没有抗锯齿，没有界面元素。",
  ],
  "ringed-planet": [
    "环形行星",
    "youtube-thumbnail cyberpunk-sci-fi landscape-nature",
    "一位小小的宇航员站在紫色的外星荒原上，仰望占据半个天空的橙色环形行星，旁边有一颗小卫星，群星清晰。用大小对比表现孤独与壮阔，科幻小说封面风格。",
  ],
};

/** A film is a slow move into the drawing of that name. */
export const videoCases: Partial<Record<keyof typeof drawings, Case>> = {
  "aurora-camp": [
    "推近极光营地",
    "social-media-post illustration landscape-nature",
    "冬夜雪原的远景，镜头缓慢向前推近一顶透出暖光的橙色帐篷。头顶的绿色极光像帘幕一样轻轻摆动，星星微微闪烁。一个连续镜头，只有风声。",
  ],
  "neon-city": [
    "驶入霓虹雨夜",
    "youtube-thumbnail cyberpunk-sci-fi cityscape-street",
    "雨夜的未来都市，镜头贴着湿漉漉的路面匀速向前。青色与品红色的霓虹在积水里晃动，细雨斜落，窗户的灯一盏盏亮起。低沉的合成器音乐和雨声。",
  ],
  "whale-depths": [
    "与鲸同游",
    "comic-storyboard illustration animal-creature",
    "水下侧面全景，一头座头鲸缓缓摆尾游过，镜头慢慢靠近它的眼睛。光束随海面晃动，气泡上升，小鱼群散开又聚拢。节奏舒缓，远处传来鲸歌。",
  ],
  "lighthouse-dusk": [
    "灯塔亮起",
    "comic-storyboard cinematic-film-still landscape-nature",
    "黄昏的海面，太阳慢慢沉入地平线，镜头平稳地推向海岬。第二秒灯塔亮起，光束扫过海面，天空从玫瑰色转为靛蓝。海浪声，没有剪辑。",
  ],
  "desert-balloons": [
    "热气球升空",
    "social-media-post illustration landscape-nature",
    "日出时分的航拍镜头，缓慢飞向一只红白条纹的热气球。其余热气球以不同速度上升，近处的山丘比远处移动得更快，晨光逐渐变亮。偶尔有燃烧器的声音。",
  ],
  "ringed-planet": [
    "行星升起",
    "youtube-thumbnail cyberpunk-sci-fi landscape-nature",
    "宇航员静立在外星荒原上，巨大的环形行星从地平线后缓缓升起。镜头从他身后慢慢推向天空，细尘被风吹过地面。庄严的弦乐渐强。",
  ],
};
