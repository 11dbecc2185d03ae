// Pictures with a layout: posters, infographics, and what apps and sites are made of.
import type { Cases } from "./case.ts";

/**
 * Checked with satisfies rather than annotated as Cases, which keeps the literal keys in the type;
 * with plain string keys, cases.ts could not prove that its spread covers each DrawingName.
 * Taxonomy holds three slugs split by spaces, in the order use, style, subject. Where a prompt has
 * a bracketed value, both languages have one, on a labelled first line. The line break after it
 * belongs to the prompt, so indenting the next line would add spaces to the text. Later wording
 * can depend on the value: weather-icon-set lists six topics, then asks for six icons and names
 * six colours, so change them together.
 */
export const design = {
  "ink-mountains": {
    taxonomy: "poster-flyer ink-chinese-style landscape-nature",
    zh: [
      "水墨远山",
      "留白足够题字的竖幅山水，做海报、屏风和包装底图。",
      `竖幅水墨山水。三重远山由浓到淡隐入云雾，用泼墨和渴笔，不勾轮廓。江面只有一叶小舟和一位戴斗笠的渔翁，人物不超过画面高度的三十分之一。右上方一轮淡朱色的落日，几只飞鸟排成斜线。生宣质感，墨色有自然晕开的边和飞白。画面中段一大片空白就是江雾，不要填满。左下角一枚朱红方印，印文模糊不可读。除此之外没有文字。`,
    ],
    en: [
      "Ink mountains",
      "A tall landscape with room for calligraphy, for posters, screens and packaging.",
      `Tall Chinese ink landscape. Three ranges fade from dark to pale into mist, done in splashed ink and dry brush without outlines. On the river a single boat and a fisherman in a straw hat, no taller than a thirtieth of the picture. A pale vermilion sun at the upper right, a few birds in a slanting line. Raw rice paper, ink that bleeds at its edges, streaks where the brush ran dry. The large empty area in the middle is the mist; don't fill it. One red square seal in the lower left, its characters illegible. No other writing.`,
    ],
  },
  "ink-koi": {
    taxonomy: "poster-flyer ink-chinese-style animal-creature",
    zh: [
      "水墨锦鲤",
      "新年、茶室和餐饮都合用的写意画，只有两点红。",
      `竖幅写意水墨。两条锦鲤一上一下，首尾相接成一个不闭合的圆，一条浓墨带朱红斑，一条只用淡墨。鱼身一笔成形，尾鳍用水多的笔拖出半透明的丝，鳞片只点几处。水不画出来，只用三五道极淡的弧线暗示。上方斜伸出两片荷叶，一片浓、一片残。宣纸纤维可见，留白占六成。左侧竖排空间留给题字，右下角一枚小红印。`,
    ],
    en: [
      "Two koi in ink",
      "A free brush painting for New Year, tea rooms and restaurants, with red in two places only.",
      `Tall freehand ink painting. Two koi, one above the other, form a circle that doesn't close: one in dark ink with vermilion patches, one in pale ink alone. Each body is a single stroke, the tail fins trail off in translucent threads of a wet brush, just a few scales are dotted in. The water isn't painted, only hinted at by three or five very faint arcs. Two lotus leaves lean in from above, one dark, one withered. Paper fibres visible, sixty percent left empty. A column on the left stays free for calligraphy, a small red seal at the lower right.`,
    ],
  },
  "retro-travel-poster": {
    taxonomy: "poster-flyer retro-vintage landscape-nature",
    zh: [
      "复古旅行海报",
      "把任何目的地印成五十年代的丝网海报，地名换掉就行。",
      `地点：[雪山脚下的湖，岸边一排松树]
上世纪五十年代的丝网印旅行海报，竖版。景物概括成大块平面，山体分亮暗两面，背后是一圈圈扩散的金色阳光，湖面用几道横条表示倒影。只有墨绿、湖蓝、橙黄和米白四色，叠印处颜色变深，边缘有轻微错版和纸纹。米白色宽边框。底部大字“去山里”，下面一行小字“INTO THE MOUNTAINS”，字体是当年的几何黑体，字距略宽。不要出现其他文字。`,
    ],
    en: [
      "Vintage travel poster",
      "Prints any destination as a fifties screen print. Change the place and its name.",
      `Place: [a lake below snowy mountains with a row of pines on its shore]
Screen-printed travel poster from the fifties, portrait. Everything is reduced to large flat areas; each mountain has a lit and a shaded face, golden sunlight spreads in rings behind them, a few bars stand for the reflection in the lake. Only forest green, lake blue, warm orange and cream, darker where inks overlap, with slight misregistration and paper grain. Wide cream border. Large lettering at the bottom, "INTO THE MOUNTAINS", below it in small type "BY TRAIN, EVERY MORNING", in a geometric sans of the time with generous spacing. No other text.`,
    ],
  },
  "mid-autumn-poster": {
    taxonomy: "poster-flyer illustration text-typography",
    zh: [
      "中秋节海报",
      "节日海报的稳妥版式：主角在上、标题居中、落款留空。",
      `节日：[中秋节]
竖版节日海报，国潮插画，对称构图。深蓝夜空中一轮金色满月占画面宽度的六成，白兔坐在月前的祥云上，抬头看月。两角各挂一盏红灯笼，流苏向内飘。月亮和云纹用烫金质感的细线，其余是磨砂的平涂色。下方金色宋体标题“月满中秋”，副标题“今夜 · 与你共此时”，字号比为四比一。底部留出一条深色空白放品牌落款。文字准确，没有错别字，没有多余的字。`,
    ],
    en: [
      "Mid-autumn poster",
      "A dependable festival layout: hero above, title in the centre, space for your logo.",
      `Festival: [the Mid-Autumn Festival]
Portrait festival poster, contemporary Chinese illustration, symmetrical. In a deep blue night a golden full moon takes sixty percent of the width; a white rabbit sits on a cloud in front of it and looks up. A red lantern hangs in each upper corner, its tassel drifting inwards. Moon and clouds are drawn in fine gold-foil lines, everything else in matt flat colour. Below, a golden serif title, "FULL MOON", and in small type "TONIGHT, WHEREVER YOU ARE", at four to one in size. A dark strip at the foot stays free for a logo. Correct spelling, no extra text.`,
    ],
  },
  "geometric-poster": {
    taxonomy: "poster-flyer minimalism abstract-background",
    zh: [
      "几何构成",
      "展览、播放列表和品牌辅助图形的万能底子。",
      `配色：[朱红、钴蓝、明黄、黑、米白]
几何构成海报，竖版，三列四行等大的方格。每格只放一个图形：圆、半圆、四分之一圆、三角或整块颜色。相邻两格颜色不同，同一种颜色在对角线上呼应；两处图形跨过格线连成更大的形状，打破规律。色块平涂，边缘锐利，格与格之间没有缝。疏密要有节奏：右上密，左下松。没有渐变、阴影、纹理和文字。`,
    ],
    en: [
      "Geometry",
      "A base for exhibitions, playlists and a brand's own patterns.",
      `Color palette: [vermilion, cobalt, bright yellow, black and cream]
Geometric composition, portrait, an even grid of three by four squares. Each square holds one shape: circle, half circle, quarter circle, triangle or a solid colour. Neighbours never share a colour, and colours answer each other along the diagonals; in two places shapes cross the grid and join to a larger one. Flat colour, sharp edges, no gaps between squares. Give it a rhythm: dense at the upper right, open at the lower left. No gradients, shadows, textures or text.`,
    ],
  },
  "botanical-line-art": {
    taxonomy: "poster-flyer sketch-line-art landscape-nature",
    zh: [
      "植物线稿",
      "三张一组挂在沙发上方的极简装饰画。",
      `植物：[三枝尤加利]
极简植物装饰画，竖版。植物插在一只圆肩陶瓶里，全部用均匀的黑色细线勾勒，线条流畅，叶脉只画主脉，叶片有正面、侧面和翻转三种姿态。线稿背后错位衬一块杏色和一块灰绿色的圆形色块，像两张叠放的纸。米白色水彩纸底，主体占画面高度的六成，重心略低，四周大量留白。没有阴影、渐变和文字。`,
    ],
    en: [
      "Botanical lines",
      "A quiet print that hangs well in threes above a sofa.",
      `Plant: [three stems of eucalyptus]
Minimal botanical print, portrait. The plant stands in a round-shouldered clay vase, all in even thin black lines that flow; only the main vein of each leaf, and leaves seen from the front, from the side and turning over. Behind the drawing, slightly off register, one apricot and one sage-green disc like two sheets of paper. Off-white watercolour paper, the subject sixty percent of the height and a little low, plenty of space around it. No shading, gradients or text.`,
    ],
  },
  "city-bicycle": {
    taxonomy: "poster-flyer sketch-line-art vehicle",
    zh: [
      "花篮自行车",
      "老物件的钢笔说明图，适合店铺开业卡和明信片。",
      `交通工具：[一辆城市自行车，藤编车篮里放着三朵珊瑚色的花]
钢笔线稿，正侧面，像旧产品目录里的插图。结构准确：辐条根根分明，链条、刹车线和脚撑都在该在的位置；近处线粗，远处线细，用短排线表示金属的暗面。只有花是彩色的。背后衬一个淡黄色的大圆，圆心对准车座。米白纸张，地面只有一条细线。画面下方留出一行字的位置。`,
    ],
    en: [
      "Bicycle with flowers",
      "A pen drawing as from an old catalogue, for opening cards and postcards.",
      `Vehicle: [a city bicycle with three coral flowers in its wicker basket]
Pen drawing, exact side view, like an illustration in an old product catalogue. The construction is right: every spoke, the chain, the brake cables and the stand are where they belong; lines are heavier in front and finer behind, short hatching for the dark side of the metal. Only the flowers have colour. A large pale yellow disc behind, centred on the saddle. Off-white paper, the ground is one thin line. Leave room for one line of text below.`,
    ],
  },
  "wheat-field-oil": {
    taxonomy: "poster-flyer oil-painting landscape-nature",
    zh: [
      "风中的麦田",
      "厚涂油画的笔触感，适合大幅装饰和专辑封面。",
      `地点：[成熟的麦田，田边一座红顶小屋和一棵柏树]
厚涂油画，宽幅。风从左向右吹，麦浪、云和柏树都顺着同一股弧线起伏。颜料用刮刀和硬毛刷直接堆上去，笔触短而有方向，凸起处带着侧光的小亮边，几处露出底色的赭红。金黄与群青对比强烈，暗部用深绿和紫，不用黑。地平线在画面三分之一处。近看是笔触，远看是风。不要描摹照片，不要光滑过渡。`,
    ],
    en: [
      "Wheat in the wind",
      "Thick paint for large prints and album covers.",
      `Place: [a ripe wheat field with a red-roofed cottage and one cypress]
Impasto oil painting, wide. The wind blows from left to right and wheat, clouds and cypress all follow the same curve. Paint laid on with knife and bristle in short directional strokes; the ridges catch a little side light, an ochre ground shows through in places. Strong contrast of gold and ultramarine, shadows in dark green and violet, never black. Horizon at one third. From close up it is brushwork, from afar it is wind. Not a traced photograph, no smooth blending.`,
    ],
  },
  "pears-in-oil": {
    taxonomy: "poster-flyer oil-painting food-drink",
    zh: [
      "梨与陶罐",
      "古典静物的明暗练习，餐厅和食品品牌的气质底图。",
      `物品：[三只黄梨，一只灰蓝色陶罐，垂下桌沿的亚麻布]
古典静物油画，横幅。唯一的光从左上方的小窗照来，梨的亮面朝光，暗面带一点桌布的反光，陶罐半隐在深褐色的背景里。三只梨高低不同，一只侧倒，梗的方向各异；布的褶子把视线从桌角引到梨上。薄涂打底，亮部稍厚，边缘有虚有实。表面有细微的龟裂和旧清漆的暖色。构图低而稳，上方三分之一几乎全黑。没有文字。`,
    ],
    en: [
      "Pears and a jug",
      "A study in light and dark that gives a restaurant or a food brand its tone.",
      `Object: [three yellow pears, a grey-blue clay jug, linen hanging over the edge of the table]
Classical still life in oil, landscape. The only light comes from a small window on the upper left; the pears turn their bright side to it and catch a little of the linen in their shade, the jug half disappears into dark brown. The pears differ in height, one lies on its side, every stalk points elsewhere; the folds lead the eye from the corner of the table to the fruit. Thin underpainting, thicker lights, edges lost and found. Fine craquelure and the warmth of old varnish. Low and steady, the upper third almost black. No text.`,
    ],
  },
  "jazz-night-poster": {
    taxonomy: "poster-flyer retro-vintage text-typography",
    zh: [
      "爵士之夜",
      "两色套印的演出海报，时间地点直接改在提示词里。",
      `演出海报，竖版，六十年代爵士唱片封面的版式。上半部是一张只露出大半的黑胶唱片，橙红色的圆标，沟槽是细密的同心圆。中间是粗壮的标题“爵士之夜”，占满版心宽度。下面一行小字“周六 20:00 · 河畔剧场”。底边是一排钢琴键，其中一个键是橙红色的。只用黑与橙红两色印在泛黄的纸上，叠印处更深，油墨有轻微的颗粒和缺口。版心四边等距，文字一个不多、一个不少。`,
    ],
    en: [
      "Jazz night",
      "A two-colour gig poster. Put your own date and place into the prompt.",
      `Gig poster, portrait, laid out like a jazz sleeve from the sixties. The upper half is a vinyl record, mostly in view, with an orange-red label and grooves of fine concentric circles. In the middle the heavy title "JAZZ NIGHT" fills the measure. Below it one small line: "SATURDAY 8 PM · RIVERSIDE THEATRE". Along the foot a row of piano keys, one of them orange-red. Only black and orange-red on yellowed paper, darker where they overprint, with a little grain and a few gaps in the ink. Equal margins all round; exactly this text and no more.`,
    ],
  },
  "slow-type-poster": {
    taxonomy: "poster-flyer minimalism text-typography",
    zh: [
      "一个字的海报",
      "只靠一个大字说话，适合展览、书封和情绪板。",
      `实验排版海报，竖版。整个画面只有一个巨大的汉字“慢”，粗黑体，从上到下被切成九条横带，每条依次向右多错开一点，像慢门拖出的影子；最下面一条几乎滑出画面。字是深墨色，底是暖灰，只有一条横带是橙色。错开后仍然认得出是哪个字。左下角一行极小的英文“take your time”，与字的左边缘对齐。没有图片、纹理和装饰。`,
    ],
    en: [
      "One-word poster",
      "One big word does all the talking, for exhibitions, book covers and mood boards.",
      `Experimental type poster, portrait. Nothing but the huge word "SLOW" in a heavy grotesque, cut into nine horizontal bands from top to bottom, each shifted a little further to the right like the trail of a long exposure; the last one almost slides off the sheet. Dark ink on warm grey, a single band in orange. The word can still be read. In the lower left corner one tiny line, "take your time", aligned with the left edge of the letters. No pictures, textures or ornament.`,
    ],
  },
  "coffee-infographic": {
    taxonomy: "infographic-edu-visual illustration diagram-chart",
    zh: [
      "咖啡配方图",
      "同一套图示讲清几种配方，换成奶茶、鸡尾酒也成立。",
      `横版信息图，标题“一杯咖啡的配方”。四只同样大小的玻璃杯剖面排成一行，等距，分别标注“浓缩”“美式”“拿铁”“玛奇朵”。杯内用分层色块按真实比例表示：深棕是咖啡，米色是牛奶，浅蓝是热水，奶泡用白色圆点。每层旁边标毫升数：浓缩 30；美式 30 + 120；拿铁 30 + 180 + 奶泡；玛奇朵 30 + 奶泡。底部一行图例。米色背景，深棕色圆角线条，一种字体两个字号，所有标注对齐。数字和汉字必须准确。`,
    ],
    en: [
      "Coffee recipes",
      "One visual system that explains several recipes. Works for tea and cocktails too.",
      `Landscape infographic titled "FOUR COFFEES". Four glasses of the same size in section, evenly spaced in a row, labelled "Espresso", "Americano", "Latte" and "Macchiato". Layers show the true proportions: dark brown coffee, beige milk, pale blue water, white dots for foam. Millilitres beside each layer: espresso 30; americano 30 + 120; latte 30 + 180 + foam; macchiato 30 + foam. One line of legend at the bottom. Beige ground, rounded dark brown lines, one typeface in two sizes, all labels aligned. Words and figures must be exact.`,
    ],
  },
  "capsule-wardrobe": {
    taxonomy: "infographic-edu-visual minimalism fashion-item",
    zh: [
      "一周穿搭图",
      "清单式穿搭图，读者会存下来的那一种。",
      `服装：[白、藏蓝、驼、灰绿、砖红五件长袖上衣]
横版穿搭信息图，标题“五件上衣，穿一周”。一根细横杆横贯画面，衣服等距挂在木衣架上，大小一致，朝向一致，用扁平色块加一道褶子表现。每件下面标注“周一”到“周五”，再下面一行更小的字写搭配的下装：牛仔裤、西裤、长裙、卡其裤、灯芯绒裤。米色背景，柔和低饱和，所有文字与衣架中心对齐，行距统一。没有人物和标志。`,
    ],
    en: [
      "A week of outfits",
      "A checklist picture, the kind that readers save.",
      `Clothes: [five long-sleeved tops in white, navy, camel, sage and brick red]
Landscape wardrobe infographic titled "FIVE TOPS, ONE WEEK". A thin rail runs across the picture; the tops hang on wooden hangers, evenly spaced, the same size and direction, as flat shapes with a single fold. Under each "Mon" to "Fri", and below that in smaller type what to wear with it: jeans, tailored trousers, long skirt, chinos, corduroys. Beige ground, soft muted colours, all text centred under its hanger with equal spacing. No people, no logos.`,
    ],
  },
  "dumpling-recipe": {
    taxonomy: "infographic-edu-visual watercolor food-drink",
    zh: [
      "手绘饺子食谱",
      "一张图讲完一道菜，像家里冰箱上贴的那张。",
      `菜名：[白菜猪肉饺子]
横版手绘食谱，水彩加细钢笔线。标题写在左上角，下面一行“三十个 · 四十分钟”。画面从左到右分四步，用虚线箭头连成一条弯曲的路：和面、拌馅、包、煮，每步一幅小图和一句不超过八个字的说明，序号写在圆圈里。右下角单独画一盘煮好的饺子，冒着热气，旁边一小碟醋。米白色纸，颜色清淡，食材之间有自然的水渍和两三处面粉印。字迹工整好认。`,
    ],
    en: [
      "Hand-painted recipe",
      "A whole dish on one sheet, like the one on your family's fridge.",
      `Dish: [pork and cabbage dumplings]
Landscape hand-drawn recipe in watercolour and fine pen. The dish's name at the upper left, below it "makes 30 · 40 minutes". Four steps from left to right on a winding dotted path: make the dough, mix the filling, fold, boil. Each has a small picture, a circled number and a caption of at most five words. At the lower right a plate of finished dumplings steams beside a little dish of vinegar. Off-white paper, light colours, natural water marks and two or three floury fingerprints. Neat, readable handwriting.`,
    ],
  },
  "volcano-section": {
    taxonomy: "infographic-edu-visual illustration landscape-nature",
    zh: [
      "火山剖面图",
      "地理课件里最常用的一张，标注位置都替你定好了。",
      `主题：[层状火山的内部结构]
面向初中生的科普剖面图，横版扁平插画。画面中央是一座被切开一半的火山，左半是外表，右半露出内部：岩浆房、主通道、侧通道、一层火山灰一层熔岩交替的山体。山顶喷出烟柱，烟向右飘。六个标注用细引线连到对应部位，文字全部放在画面左右两侧的空白处，引线不交叉：岩浆房、火山通道、火山口、熔岩流、火山灰、地壳。暖色只用于岩浆，其余是低饱和的棕与蓝。比例合理，不夸张。`,
    ],
    en: [
      "Inside a volcano",
      "The section that every geography lesson needs, with the labels already placed.",
      `Topic: [the structure of a stratovolcano]
Educational cutaway for ages twelve to fifteen, landscape, flat illustration. A volcano in the centre is cut in half: its outside on the left, its inside on the right, with magma chamber, main vent, side vent and a cone of alternating ash and lava. Smoke rises from the top and drifts to the right. Six labels on thin leaders that never cross, all text in the empty margins: magma chamber, vent, crater, lava flow, ash, crust. Warm colours for magma only, the rest in muted browns and blues. Sensible proportions, no drama.`,
    ],
  },
  "weather-icon-set": {
    taxonomy: "app-web-design minimalism diagram-chart",
    zh: [
      "天气图标一套",
      "风格统一的应用图标，按网格出图，切开就能用。",
      `主题：[晴、多云、雨、雷、雪、夜]
六枚应用图标，排成两行三列，间距相等。每枚都是同样大小的圆角方块，圆角为边长的四分之一，带从上到下的双色渐变：晴用橙黄，多云用天蓝，雨用青绿，雷用紫，雪用灰蓝，夜用藏蓝。中间一个纯白符号，线条粗细一致，端点圆润，占方块面积的一半，视觉重心居中。浅灰背景，没有文字、阴影和装饰。`,
    ],
    en: [
      "Weather icons",
      "Matching app icons on a grid. Cut them apart and use them.",
      `Topic: [sun, cloud, rain, thunder, snow, night]
Six app icons in two rows of three with equal gaps. Each is a rounded square of the same size, its radius a quarter of the side, with a two-colour gradient from top to bottom: orange, sky blue, teal, violet, grey-blue and navy. A pure white symbol in the middle with one stroke weight and rounded ends, half the area, optically centred. Light grey background, no text, shadows or ornament.`,
    ],
  },
  "habit-app-screen": {
    taxonomy: "app-web-design minimalism diagram-chart",
    zh: [
      "习惯打卡界面",
      "用来讨论方向的首页稿，文字都是真的，不是占位符。",
      `应用名称：[习惯打卡]
手机应用首页设计稿，iOS 比例，正视，带细边框的手机外形。顶部状态栏，大标题“今日习惯”，下面是显示“3 / 4”的绿色进度环。再下面四张圆角卡片，依次为“晨间拉伸”“阅读半小时”“喝八杯水”“早点睡觉”，每张左边一枚彩色图标，右边一个勾选圈，前三项已打勾。底部四个标签，第一个选中。浅色界面，间距以 8 为单位，一种无衬线字体，一种强调色。文字清晰准确，没有乱码。`,
    ],
    en: [
      "Habit tracker",
      "A home screen to discuss a direction with. The words are real, not placeholders.",
      `App: [a habit tracker]
Home screen of a phone app, straight on, inside a thin phone outline. Status bar, large title "Today", below it a green progress ring that says "3 / 4". Then four rounded cards: "Morning stretch", "Read for 30 minutes", "Drink 8 glasses", "Early to bed", each with a coloured icon on the left and a check circle on the right, the first three checked. Four tabs at the bottom, the first selected. Light interface, spacing in steps of 8, one sans serif, one accent colour. Crisp and correct text, no gibberish.`,
    ],
  },
  "team-banner": {
    taxonomy: "app-web-design illustration group-couple",
    zh: [
      "团队招聘横幅",
      "招聘页和关于我们的首屏插画，品牌色一换就成自己的。",
      `品牌色：[橙、蓝、红、绿、紫]
招聘页面的横幅插画，宽幅。五位同事并肩站成一排，高矮胖瘦各不相同，有人坐轮椅，有人抱着笔记本，有人比划着说话；每人外套用一种品牌色。扁平矢量风格，不画五官，用姿势表达性格，手脚比例略夸张。浅蓝背景，地面一条柔和的弧线。上方居中标题“一起做点好东西”。两侧各留五分之一空白，手机裁切时人物仍然完整。`,
    ],
    en: [
      "Hiring banner",
      "A hero illustration for careers and about pages. Your brand's colours make it yours.",
      `Brand colors: [orange, blue, red, green and violet]
Wide banner for a careers page. Five colleagues stand side by side, all of different build; one uses a wheelchair, one holds a laptop, one talks with her hands. Each wears a jacket in one of the brand colours. Flat vector style without faces: posture shows character, hands and feet slightly large. Pale blue background, a soft curve of ground. Centred headline above them: "LET'S MAKE GOOD THINGS". A fifth of the width stays empty on both sides, so a phone's crop keeps everyone.`,
    ],
  },
  "glossy-spheres": {
    taxonomy: "app-web-design 3d-render abstract-background",
    zh: [
      "糖果色球体",
      "网站首屏的抽象背景，左侧给标题留了位置。",
      `配色：[紫、粉、青、杏]
网站首屏用的抽象三维背景，宽幅。六个大小不一的球体落在同一平面上，材质各不相同：两个高光陶瓷，两个磨砂玻璃，一个软橡胶，一个珠光金属。球体集中在右下方，最大的一个被画面切掉四分之一。淡紫到浅粉的无缝空间，一盏大面积柔光加一道冷色轮廓光，球与球之间互相映出颜色，接触处有柔软的投影。左侧一半干净、明度均匀，保证深色标题可读。没有文字。`,
    ],
    en: [
      "Candy spheres",
      "An abstract background for a landing page, with the left half free for your headline.",
      `Color palette: [violet, pink, teal and apricot]
Abstract 3D background for a landing page, wide. Six spheres of different sizes rest on one plane, each of another material: two glossy ceramics, two frosted glasses, one soft rubber, one pearlescent metal. They gather at the lower right; a quarter of the largest is cut off. Seamless space from lilac to pale pink, one large soft light and a cool rim light; the spheres tint each other and have soft contact shadows. The left half is clean and even, so that dark type stays readable. No text.`,
    ],
  },
  "sales-dashboard": {
    taxonomy: "app-web-design minimalism diagram-chart",
    zh: [
      "销售看板",
      "桌面端数据看板的视觉稿，数字合理，图表对得上。",
      `桌面端销售看板设计稿，正视，16:9。左侧窄导航栏为深蓝色，五个图标，第一个选中。顶部三张等宽卡片：“订单 1,284”“访客 9,630”“转化 13.3%”，各带一条小趋势线。下方左侧三分之二是七天的柱状图，标“周一”到“周日”，周六最高；右侧是三段环形图，图例“自然 52%”“广告 31%”“推荐 17%”。浅灰底，白色圆角卡片，主色蓝，唯一的强调色黄。网格对齐，数字等宽，留白充足，没有乱码和多余控件。`,
    ],
    en: [
      "Sales dashboard",
      "A desktop dashboard whose figures make sense and match their charts.",
      `Desktop sales dashboard, straight on, 16:9. Narrow dark blue navigation on the left with five icons, the first selected. Three equal cards on top: "Orders 1,284", "Visitors 9,630", "Conversion 13.3%", each with a small trend line. Below on the left two thirds a bar chart of seven days, "Mon" to "Sun", Saturday the highest; on the right a ring of three parts with the legend "Organic 52%", "Ads 31%", "Referral 17%". Light grey ground, white rounded cards, blue as main colour and yellow as the only accent. On a grid, tabular figures, plenty of air, no gibberish.`,
    ],
  },
  "isometric-street": {
    taxonomy: "app-web-design isometric cityscape-street",
    zh: [
      "等距街角",
      "产品官网常用的场景插画，换店铺就能讲自己的业务。",
      `建筑：[街角咖啡店，绿白条纹雨棚，门口两张小桌]
等距视角的街角插画，三十度轴测，没有透视。一块切下来的正方形街区，边缘看得到泥土和管线的剖面。建筑在中央，两层，窗里亮着灯；周围有一棵圆树、一盏路灯、一辆送货自行车和三个走动的人，每样东西都守在同一套网格上。日光从左上方来，所有阴影朝同一方向。明亮的低饱和配色，几何体块干净，边缘不描线。浅紫色纯色背景，四周留空，方便抠图。招牌上不写字。`,
    ],
    en: [
      "Isometric corner",
      "The scene that product sites love. Change the shop to tell your own business.",
      `Building: [a corner café with a green and white awning and two small tables outside]
Isometric illustration, thirty-degree axonometry without perspective. A square piece cut out of a street; its edges show earth and pipes. The building stands in the middle, two storeys with lit windows; around it a round tree, a street lamp, a delivery bicycle and three people walking, all on the same grid. Daylight from the upper left, every shadow in one direction. Bright muted colours, clean solids without outlines. Plain lilac background with room around it, easy to cut out. No words on the sign.`,
    ],
  },
} satisfies Cases;
