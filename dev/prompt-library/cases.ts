// The cases of the offline library. Each is shown with one of our own drawings, not with a model's result.
import { landscapes } from "./landscapes.ts";
import { people } from "./people.ts";
import { stillLifes } from "./still-lifes.ts";
import { things } from "./things.ts";

/**
 * Joins the four groups into one record, whose keys are the names of all drawings. Both tables
 * below take their keys from it: `imageCases` needs an entry for every drawing, and `videoCases`
 * may have one for some of them. A new drawing therefore fails the type check until it has an
 * image case, and so does a case whose drawing was renamed or removed. Names have to be unique
 * across the groups, since a later group replaces an earlier one's drawing of the same name.
 */
export const drawings = { ...landscapes, ...stillLifes, ...people, ...things };

/** `taxonomy` is a use case, a style and a subject. */
type Case = [title: string, taxonomy: string, prompt: string];

/**
 * Each entry is a tuple, so the order counts: title, taxonomy, prompt. The taxonomy is one string
 * of three words with a space between them, and hyphens stay inside a word. For "ink-mountains"
 * the use case is poster-flyer, the style ink-chinese-style and the subject landscape-nature. The
 * compiler sees only a string there, so it notices neither a misspelt word nor a missing one. A
 * film of the same drawing has an entry of its own and may be filed differently:
 * "rooftop-stargazer" has the subject cityscape-street here, but character among the films.
 */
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
  "window-portrait": [
    "窗边人像",
    "profile-avatar photography portrait-selfie",
    "窗边的半身人像，一位深棕色长发的年轻女子穿米白色毛衣，看着镜头微笑。午后的阳光从左侧斜照进来，背景虚化成暖色光斑。85 毫米镜头，大光圈，保留真实的皮肤质感。",
  ],
  "anime-avatar": [
    "樱花下的少女",
    "profile-avatar anime-manga character",
    "动画风格的少女头像：蓝紫色长发，青色的大眼睛，水手领上系着红色领结。樱花瓣从浅蓝到粉色的天空中飘落。赛璐璐上色，阴影边缘清晰，正面居中。",
  ],
  "autumn-lookbook": [
    "秋装画册",
    "product-marketing photography influencer-model",
    "秋装画册的全身照，模特穿驼色系带风衣和黑色长裤，自然站在一道砖红色拱门前。米色影棚，柔和的正面光，衣料纹理清楚。顶部是字距很宽的标题“AUTUMN”。",
  ],
  "seaside-couple": [
    "海边的两个人",
    "social-media-post cinematic-film-still group-couple",
    "日落的海边，一对恋人牵着手站在沙滩上，逆光中只见剪影。巨大的太阳正好落在两人身后，天空从紫色过渡到杏色，海面有细碎的反光。长焦，宽银幕，轻微的胶片颗粒。",
  ],
  "team-banner": [
    "团队招聘横幅",
    "app-web-design illustration group-couple",
    "招聘页面的横幅插画：五位同事并肩站成一排，分别穿橙、蓝、红、绿、紫色的外套，高矮略有不同。浅蓝背景，上方标题“一起做点好东西”。扁平色块，不画五官，两侧留白。",
  ],
  "hero-comic-page": [
    "英雄登场",
    "comic-storyboard comic-graphic-novel character",
    "一页三格的漫画。左上格是月下的城市，右上格只有一声“救命!”，下方的大格里，蓝衣红披风的蒙面英雄迎面登场，胸前有一道闪电。橙黄色放射线，粗黑边框，高饱和的印刷色。",
  ],
  "mage-turnaround": [
    "法师配色设定",
    "game-asset anime-manga character",
    "游戏角色设定图：同一位戴尖顶帽、手持木杖的小法师并排站三次，长袍分别是紫、红、绿色，腰带和杖头都是金色。姿势和比例完全一致，米色底上有身高参考线，没有文字。",
  ],
  "rooftop-stargazer": [
    "天台上的流星",
    "comic-storyboard anime-manga cityscape-street",
    "动画电影的一幕：少年独自站在天台的栏杆前，红围巾被风吹起，一颗流星划过深蓝的星空。城市的轮廓上还留着一线粉色晚霞。人物在左侧三分线上，天空占画面的三分之二。",
  ],
  "podcast-cover": [
    "播客封面",
    "youtube-thumbnail comic-graphic-novel influencer-model",
    "视频播客的封面：右侧是戴白色耳机、面带微笑的主持人，背后是橙红色放射线。左侧白色大字“下班以后”，下面的黑底黄字写着“聊聊副业这件事”。缩小后文字仍然醒目。",
  ],
  "clay-robot": [
    "黏土小机器人",
    "profile-avatar 3d-render character",
    "一个圆滚滚的天蓝色小机器人举起一只手打招呼，深色的屏幕脸上是两只笑弯的绿眼睛，头顶一根橙色天线。哑光黏土材质，蜜桃色背景，柔和的棚拍光，三维渲染。",
  ],
  "coast-roadster": [
    "海岸公路跑车",
    "product-marketing photography vehicle",
    "一辆红色双门跑车行驶在海岸公路上，正侧面跟拍，车身有一道细长的高光。背后是白色护栏、蓝色的海和远山。清晨的光线，车身清晰，路面略带动态模糊，没有车标。",
  ],
  "night-train": [
    "夜行列车",
    "comic-storyboard cinematic-film-still vehicle",
    "月夜，一列墨绿色的火车驶过高高的石拱桥，每扇车窗都亮着暖黄的灯，车头的光束照向前方。深蓝的群山和星空，侧面大远景，安静而略带乡愁。",
  ],
  "city-bicycle": [
    "花篮自行车",
    "poster-flyer sketch-line-art vehicle",
    "钢笔线稿：一辆城市自行车的正侧面，辐条根根分明，车篮里放着三朵珊瑚色的花。背后只衬一个淡黄色的圆，米白纸张，线条干净，没有阴影。",
  ],
  "sneaker-main-image": [
    "运动鞋主图",
    "ecommerce-main-image photography fashion-item",
    "电商主图：一只浅灰色运动鞋的正侧面，橙色后跟，藏蓝色鞋带，米白厚底配生胶大底。鞋子微微悬空，纯白背景，下方有淡淡的投影。网面纹理清晰，没有商标和文字。",
  ],
  "leather-handbag": [
    "焦糖色手袋",
    "product-marketing 3d-render fashion-item",
    "一只焦糖色梯形皮手袋放在米色石台上，弧形翻盖，浅色缝线，金色方扣。墨绿背景，一束光从正上方落下，突出皮革的细纹。正面平视，写实的三维渲染。",
  ],
  "capsule-wardrobe": [
    "一周穿搭图",
    "infographic-edu-visual minimalism fashion-item",
    "穿搭信息图，标题“五件上衣，穿一周”。一根横杆上等距挂着白、藏蓝、驼、灰绿、砖红五件长袖上衣，下面依次标注周一到周五。米色背景，扁平色块，排版整齐。",
  ],
  "wheat-field-oil": [
    "风中的麦田",
    "poster-flyer oil-painting landscape-nature",
    "厚涂油画：金黄的麦田在风中起伏，田边有一座红顶小屋和一棵深绿的柏树，蓝天里是翻卷的白云。短促而有方向的笔触，看得见颜料的厚度，蓝与黄对比强烈。",
  ],
  "pears-in-oil": [
    "梨与陶罐",
    "poster-flyer oil-painting food-drink",
    "古典静物油画：三只黄梨放在垂下桌沿的亚麻布上，旁边是一只灰蓝色陶罐。深褐色背景，唯一的光从左上方照来，明暗过渡柔和，表面有细微的龟裂纹。",
  ],
  "watercolour-poppies": [
    "水彩虞美人",
    "social-media-post watercolor landscape-nature",
    "水彩花卉：五枝高低错落的红色虞美人，半透明的花瓣层层相叠，细茎在底部收成一束。背景是一片淡青色的水渍，边缘自然晕开，粗纹水彩纸，四周留白。",
  ],
  "watercolour-canal": [
    "水乡速写",
    "social-media-post watercolor cityscape-street",
    "江南水乡的水彩速写：两岸白墙黛瓦，檐下挂着红灯笼，一座石拱桥连起两岸，桥下漂着一只小船。湿画法，灰蓝色调，只有灯笼是暖色，画面边缘不涂满。",
  ],
  "glossy-spheres": [
    "糖果色球体",
    "app-web-design 3d-render abstract-background",
    "网站首屏的抽象背景：六个大小不一的光滑球体散落在地面上，紫、粉、青、杏四种糖果色。淡紫到浅粉的渐变空间，柔和的反射和投影。球体集中在右下方，左上留出标题的位置。",
  ],
  "lakeside-house": [
    "湖畔住宅",
    "product-marketing 3d-render architecture-interior",
    "建筑效果图：暮色中的湖畔两层住宅，一层是透出暖光的落地玻璃，二层的清水混凝土体块向右挑出。平静的湖面映出完整的倒影，背后是蓝灰色的山。正立面，竖线垂直。",
  ],
  "sales-dashboard": [
    "销售看板",
    "app-web-design minimalism diagram-chart",
    "桌面端销售看板。左侧是深蓝色导航栏，顶部三张卡片写着“订单 1,284”“访客 9,630”“转化 13.3%”，下方是七天的柱状图和一张环形图。浅灰底，白色圆角卡片，主色为蓝色。",
  ],
  "jazz-night-poster": [
    "爵士之夜",
    "poster-flyer retro-vintage text-typography",
    "复古音乐会海报：上半部是一张橙红色标签的黑胶唱片，下面是粗体标题“爵士之夜”和小字“周六 20:00 · 河畔剧场”，底边是一排钢琴键。泛黄的纸，只用黑与橙红两色套印。",
  ],
};

/** A film is a slow move into the drawing of that name, which has to be 16:9. */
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
  "podcast-cover": [
    "播客片头",
    "youtube-thumbnail comic-graphic-novel influencer-model",
    "四秒的播客片头：橙红色放射线缓缓旋转，主持人戴上白色耳机，对着镜头一笑。标题“下班以后”从左侧弹入，副标题随后滑出，镜头轻轻推近。以一声清脆的鼓点收尾。",
  ],
  "seaside-couple": [
    "走向落日",
    "social-media-post cinematic-film-still group-couple",
    "日落的海滩，一对恋人的剪影牵着手走向海水，镜头在他们身后低低地跟随。浪花漫过脚面，裙摆被风吹起，太阳在两人之间闪出光晕。慢动作，海浪声和轻柔的钢琴。",
  ],
  "coast-roadster": [
    "海岸线跟拍",
    "product-marketing photography vehicle",
    "清晨的海岸公路，镜头与一辆红色跑车并行，再慢慢贴近车身。护栏飞快后退，远山几乎不动，阳光沿着腰线滑过。一个连续镜头，引擎声由远及近。",
  ],
  "night-train": [
    "列车过桥",
    "comic-storyboard cinematic-film-still vehicle",
    "月夜的大远景，一列亮着灯的火车从左向右驶过石拱桥，镜头缓缓推向其中一扇车窗。薄雾从桥下飘过，车轮声有节奏地回响，结尾传来一声汽笛。",
  ],
  "rooftop-stargazer": [
    "流星划过",
    "comic-storyboard anime-manga character",
    "动画风格，少年站在天台上，红围巾随风翻动。第二秒一颗流星从右上方划过，他抬起头，镜头顺着他的视线推向星空。城市的灯逐渐亮起，风声里响起一段钢琴。",
  ],
  "team-banner": [
    "团队亮相",
    "app-web-design illustration group-couple",
    "扁平风格的动效：五位同事依次走入画面，站成一排向镜头挥手，标题“一起做点好东西”逐字出现。镜头轻轻推近，最后定格一秒。轻快的拍手节奏。",
  ],
  "lakeside-house": [
    "暮色中的住宅",
    "product-marketing 3d-render architecture-interior",
    "建筑漫游：镜头贴着平静的湖面，匀速靠近暮色中的两层住宅。室内的灯从左到右依次亮起，倒影随细浪轻轻摇动。竖线始终垂直，只有水声和虫鸣。",
  ],
  "wheat-field-oil": [
    "会动的油画",
    "social-media-post oil-painting landscape-nature",
    "一幅厚涂油画慢慢动了起来：麦浪顺着笔触的方向起伏，云在天空中翻卷，柏树轻轻摇晃。镜头缓缓推向红顶小屋，始终保留颜料的质感。风声和远处的鸟鸣。",
  ],
};
