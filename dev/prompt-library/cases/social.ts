// Pictures for feeds: avatars, posts and thumbnails.
import type { Cases } from "./case.ts";

/**
 * Maps a slug to a picture prompt in Chinese and English, each a tuple in fixed order: title,
 * one-line pitch, prompt text. The taxonomy string holds three space-separated slugs, running from
 * use through style to subject, as in "social-media-post watercolor cityscape-street". Square
 * brackets at the head of many prompts hold the part to swap; scenes such as aurora-camp have
 * none. Prompts are template literals, so line breaks count and indenting a continuation line
 * would put spaces into the text. Both languages describe one picture, so change them together.
 * The satisfies clause checks the shape against Cases yet keeps the literal keys in the type.
 */
export const social = {
  "shiba-avatar": {
    taxonomy: "profile-avatar chibi-q-style animal-creature",
    zh: [
      "柴犬头像",
      "把自家宠物变成一眼能认出的小头像，缩到 64 像素也清楚。",
      `宠物：[柴犬，橘黄色短毛，白色眉斑，系红色三角巾]
Q 版宠物头像，正面，只画头和一点肩膀。脸是饱满的圆形，两眼间距略宽，吐着一点舌头笑。扁平色块，不描边，只用两级阴影，最多六种颜色。背景是薄荷绿，中间衬一个更浅的圆，耳朵稍稍越出圆外。构图居中，四周留出裁成圆形的余量。保留这只宠物最有辨识度的花纹。没有文字。`,
    ],
    en: [
      "Shiba avatar",
      "Makes your own pet a small avatar that reads even at 64 pixels.",
      `Pet: [a shiba inu with short ginger fur, white eyebrow spots and a red bandana]
Chibi pet avatar, facing us, head and a hint of shoulders. The face is a full circle, the eyes a little wide apart, the tip of the tongue showing in a smile. Flat shapes without outlines, two levels of shade, six colours at most. Mint background with a paler disc behind the head; the ears just break out of it. Centred, with room to be cropped to a circle. Keep the markings that make this pet recognisable. No text.`,
    ],
  },
  "window-portrait": {
    taxonomy: "profile-avatar photography portrait-selfie",
    zh: [
      "窗边人像",
      "自然、可信的职业头像，上传自拍作参考图效果最好。",
      `人物：[深棕色长发的年轻女性]
服装：[米白色粗针毛衣]
自然光半身人像。人物坐在窗边，身体侧向光源，脸转回来看着镜头，嘴角刚刚要笑。午后的光从左侧穿过纱帘，脸的另一侧留着柔和的阴影，瞳孔里有窗户形状的眼神光。背景是两米外的书架，虚化成暖色的光斑。85 毫米镜头，f/1.8，焦点在离镜头近的那只眼睛。保留毛孔、碎发和雀斑，不磨皮，不瘦脸。如果有参考图，五官和年龄与参考图一致。`,
    ],
    en: [
      "Portrait by the window",
      "A natural, credible profile picture. Works best with a selfie as reference.",
      `Character: [a young woman with long dark brown hair]
Outfit: [a chunky off-white knit sweater]
Half-length portrait in natural light. The person sits by a window, body towards the light, face turned back to the camera, about to smile. Afternoon light comes through a sheer curtain from the left and leaves the far side of the face in soft shade; the window is reflected in the pupils. Two metres behind, a bookshelf melts into warm blur. 85 mm at f/1.8, focus on the nearer eye. Keep pores, stray hairs and freckles; no smoothing, no slimming. If there is a reference picture, keep its features and age.`,
    ],
  },
  "anime-avatar": {
    taxonomy: "profile-avatar anime-manga character",
    zh: [
      "樱花下的少女",
      "日系赛璐璐头像，发色、瞳色和季节都能改成自己的设定。",
      `角色：[蓝紫色齐肩长发、青色眼睛的少女，水手领，红色领结]
季节：[樱花盛开的春天]
日本动画风格头像，胸部以上，正面略偏三分之一。赛璐璐上色：干净的细线，阴影只有一层，边缘锐利；眼睛里有上下两处高光和一点天空的颜色；发丝分成大束，末端被风带起。背景是从浅蓝到粉的天空，花瓣一近一远，近处的模糊。脸部留在画面中心，不被花瓣遮住。整体明亮、清澈，像片头里停住的一帧。`,
    ],
    en: [
      "Girl under cherry trees",
      "A cel-shaded anime avatar. Hair, eyes and season can be your own character's.",
      `Character: [a girl with shoulder-length violet-blue hair, teal eyes, a sailor collar and a red bow]
Season: [spring, cherry trees in bloom]
Anime avatar, chest up, turned a third away from us. Cel shading: clean thin lines, a single layer of shadow with hard edges, two highlights in each eye and a touch of sky colour in them; the hair falls in large strands whose tips lift in the wind. Sky from pale blue to pink, petals near and far, the near ones blurred. The face stays in the centre and uncovered. Bright and clear, like a frame held from an opening sequence.`,
    ],
  },
  "clay-robot": {
    taxonomy: "profile-avatar 3d-render character",
    zh: [
      "黏土小机器人",
      "给产品、社群或机器人账号做一个会打招呼的吉祥物。",
      `角色：[圆滚滚的天蓝色小机器人，深色屏幕脸，两只笑弯的绿眼睛，头顶一根橙色天线]
吉祥物三维渲染，黏土质感。全身像，抬起一只手打招呼，另一只手背在身后，重心微微偏左，像刚停下脚步。表面是哑光的手捏黏土，有浅浅的指印和不完全规整的边缘；屏幕微微发光，照亮下巴。蜜桃色无缝背景，左上方一盏大柔光灯，地面有一团柔软的投影。比例为两头身，轮廓简单，缩小后剪影仍能认出。`,
    ],
    en: [
      "Little clay robot",
      "A waving mascot for a product, a community or a bot account.",
      `Character: [a round sky-blue robot with a dark screen for a face, two smiling green eyes and an orange antenna]
3D mascot in modelling clay. Full figure, one hand raised in greeting, the other behind its back, weight slightly to the left, as if it had just stopped walking. Matte hand-pressed clay with faint fingerprints and edges that aren't quite regular; the screen glows a little and lights the chin. Seamless peach background, one large soft light from the upper left, a soft pool of shadow. Two heads tall and simple enough to be recognised by its silhouette.`,
    ],
  },
  "classic-oil-portrait": {
    taxonomy: "profile-avatar oil-painting portrait-selfie",
    zh: [
      "古典油画肖像",
      "把一张照片画成十七世纪的肖像，送人或做头像都合适。",
      `人物：[六十岁上下的男性，灰白胡须，目光温和]
服装：[黑色天鹅绒外套，白色褶皱领]
十七世纪北方画派的油画肖像。半身，四分之三侧面，眼睛看着观者。一束光从左上方的高窗落下，照亮额头、鼻梁和衣领，另一半脸沉进褐色的暗部，只留一点反光。背景是没有细节的深棕。脸部用细腻的薄涂，衣领用厚一点的笔触堆出褶子，表面有细小的龟裂和老化的清漆光泽。如果有参考图，保持本人的五官，不要美化。`,
    ],
    en: [
      "Old-master portrait",
      "Paints a photograph as a seventeenth-century portrait, as a gift or a profile picture.",
      `Character: [a man of about sixty with a grey beard and kind eyes]
Outfit: [a black velvet coat with a white ruff]
Oil portrait in the manner of the seventeenth-century North. Half length, three-quarter view, eyes on the viewer. Light falls from a high window on the upper left over brow, nose and collar; the other half of the face sinks into brown shadow with just a trace of reflected light. Plain dark brown ground. Thin glazes for the skin, thicker strokes that build the folds of the collar, fine craquelure and the sheen of aged varnish. With a reference picture, keep the person's features and don't flatter.`,
    ],
  },
  "one-line-face": {
    taxonomy: "profile-avatar sketch-line-art portrait-selfie",
    zh: [
      "一笔画侧脸",
      "一根不断的线画出一个人，适合头像、名片和纹身稿。",
      `人物：[盘着发髻的女性，左侧脸，戴一只圆耳环]
一笔画肖像。整张脸、发髻、脖子和肩线由一根连续不断的黑线完成，线宽一致，转折圆润，允许自己交叉，但不重描。只抓最能认出本人的三个特征，其余全部省略。线的背后错位叠一块赭红色和一块沙色的不规则色块，像剪纸。米白底，人物居中偏下，四周大量留白。没有阴影、渐变和文字。`,
    ],
    en: [
      "One-line profile",
      "A person drawn in a single unbroken line, for avatars, cards or a tattoo sketch.",
      `Character: [a woman in left profile with her hair in a bun and one round earring]
One-line portrait. Face, bun, neck and shoulder are a single continuous black line of even weight with rounded turns; it may cross itself but never goes over itself twice. Catch only the three features that make the person recognisable and leave everything else out. Behind the line, slightly off register, lie one terracotta and one sand-coloured shape like cut paper. Off-white ground, the figure a little below the centre, plenty of empty space. No shading, gradients or text.`,
    ],
  },
  "aurora-camp": {
    taxonomy: "social-media-post illustration landscape-nature",
    zh: [
      "极光下的营地",
      "冷暖对比的宽幅风景插画，做封面、壁纸和节气配图。",
      `宽幅风景插画。冬夜的雪原，绿色和紫色的极光像帘幕一样横过整个星空，下缘最亮，向上散成细丝。画面中央偏下是一顶亮着灯的橙色帐篷，是唯一的暖色；门口有一双靴子和一串延伸到画外的脚印。两侧松林只留剪影，远处三层山脊逐层变淡。雪面映着一点极光的绿。颗粒感的喷枪上色，形状概括，没有描边。天空占画面的三分之二，安静、寒冷、安全。`,
    ],
    en: [
      "Camp under the aurora",
      "A wide landscape of cold and warm, for covers, wallpapers and seasonal posts.",
      `Wide landscape illustration. A snowfield on a winter night; green and violet aurora crosses the whole sky like a curtain, brightest along its lower edge and dissolving into threads above. A little below the centre stands a lit orange tent, the only warm colour, with a pair of boots at its door and footprints that lead out of the picture. Pine woods in silhouette on both sides, three ridges fading into the distance, a trace of green on the snow. Grainy airbrush, simplified shapes, no outlines. The sky takes two thirds. Quiet, cold, safe.`,
    ],
  },
  "ramen-top-view": {
    taxonomy: "social-media-post illustration food-drink",
    zh: [
      "俯拍一碗拉面",
      "美食账号的固定机位，换菜名就能排成九宫格。",
      `菜品：[酱油拉面，两片叉烧、对半切开的溏心蛋、海苔、葱花]
正上方俯视的美食插画。圆碗居中，碗口有一圈红线，碗沿离画面四边等距。汤面有细小的油花，面条顺着同一个方向盘好，配料按时针的十点、两点、四点摆放，每样都看得清切面。深青色木纹桌面，右侧斜放一双竹筷。饱和但不油腻的颜色，柔和的左上光，碗外一圈淡淡的投影。没有手和文字。`,
    ],
    en: [
      "Ramen from above",
      "A fixed camera for a food account: change the dish and the grid matches.",
      `Dish: [soy ramen with two slices of chashu, a halved soft egg, nori and spring onion]
Food illustration from directly above. A round bowl in the centre with one red line under its rim, the same distance from all four sides. Fine beads of oil on the broth, the noodles folded in one direction, toppings at ten, two and four o'clock, each showing its cut face. Dark teal wooden table, bamboo chopsticks at an angle on the right. Rich, never greasy colours, soft light from the upper left, a faint shadow around the bowl. No hands, no text.`,
    ],
  },
  "breakfast-table": {
    taxonomy: "social-media-post photography food-drink",
    zh: [
      "周末早餐桌",
      "一张有生活气的俯拍桌面，适合咖啡馆、餐具和食谱账号。",
      `食物：[两份松饼配蓝莓、半个葡萄柚、一杯拿铁]
生活方式美食摄影，正上方俯拍。亚麻桌布自然起皱，食物沿一条松散的对角线摆放，有的盘子被画面切掉一角。松饼上的黄油刚开始融化，糖浆正流到盘沿。一只手从右下方入画，拿着叉子。清晨的侧光从左边窗户来，影子拉长，玻璃杯在桌布上投出光斑。50 毫米镜头，颜色自然略偏暖，像胶片扫描。留出左上角的空白。`,
    ],
    en: [
      "Weekend breakfast",
      "A table that looks lived in, for cafés, tableware and recipe accounts.",
      `Food: [two plates of pancakes with blueberries, half a grapefruit, a latte]
Lifestyle food photograph from directly above. A linen cloth with natural creases; the food lies along a loose diagonal, some plates cut off by the frame. The butter has just begun to melt and syrup is reaching the rim. One hand enters from the lower right with a fork. Early side light from a window on the left, long shadows, a glass throws flecks of light on the cloth. 50 mm lens, natural and slightly warm colours like a film scan. Keep the upper left corner empty.`,
    ],
  },
  "desert-balloons": {
    taxonomy: "social-media-post illustration landscape-nature",
    zh: [
      "日出热气球",
      "旅行主题的扁平插画，层次分明，叠字也不乱。",
      `地点：[日出时的红色峡谷]
宽幅扁平插画。四只条纹热气球由近到远升起，大小相差一倍以上，最近的一只红白相间，吊篮里看得到两个小人。山丘分成五层，从赭红逐层淡到浅橙，层与层之间有一线晨雾。太阳刚露出半个，光从右侧擦过每道山脊。天空由杏色过渡到浅蓝，左上角留给标题。色块平整，边缘干净，只用一点颗粒表现体积。`,
    ],
    en: [
      "Balloons at sunrise",
      "A flat travel illustration with clear layers that carries a headline well.",
      `Place: [a red canyon at sunrise]
Wide flat illustration. Four striped hot-air balloons rise from near to far, the nearest more than twice as large as the next, red and white, with two tiny people in its basket. Five layers of hills fade from ochre red to pale orange with a line of mist between them. Half the sun is up and its light grazes every ridge from the right. The sky runs from apricot to pale blue; the upper left is left for a headline. Even areas, clean edges, a little grain for volume.`,
    ],
  },
  "seaside-couple": {
    taxonomy: "social-media-post cinematic-film-still group-couple",
    zh: [
      "海边的两个人",
      "纪念日和婚礼账号常用的逆光剪影，不露脸也有故事。",
      `电影剧照，宽银幕。日落的海边，一对恋人牵着手站在湿漉漉的沙滩上，背对镜头，女生的裙摆被风吹起，两人之间隔着半步。巨大的太阳正好落在牵着的手后面，轮廓镶着一圈金边，人物只剩剪影。200 毫米长焦把海平线压近，海面有细碎的反光，天空从紫色过渡到杏色。人物很小，在画面下方三分之一。轻微的胶片颗粒和光晕，没有文字。`,
    ],
    en: [
      "Two by the sea",
      "The backlit silhouette that anniversary and wedding accounts love. A story without faces.",
      `Film still, widescreen. Sunset on a wet beach; a couple stands hand in hand with their backs to us, her skirt lifted by the wind, half a step between them. A huge sun sits exactly behind their joined hands and gives both a golden rim; the figures are pure silhouette. A 200 mm lens pulls the horizon close, the sea glitters, the sky goes from violet to apricot. They are small, in the lower third. Slight film grain and halation, no text.`,
    ],
  },
  "watercolour-poppies": {
    taxonomy: "social-media-post watercolor landscape-nature",
    zh: [
      "水彩虞美人",
      "可以印成贺卡或信纸的水彩小品，换花材就是一套。",
      `花：[红色虞美人，五枝，两枝含苞]
透明水彩花卉。花枝高低错落，从画面下方的一点散开，细茎带着绒毛。花瓣用湿画法，两到三层透明颜色相叠，边缘留下自然的水痕，花心点几笔浓墨般的深紫。背后只有一小片淡青色的水渍。300 克粗纹纸，纸纹和未干透的颜料沉淀清楚可见。大量留白，右侧空出写字的位置。不要描线，不要铅笔稿。`,
    ],
    en: [
      "Watercolour poppies",
      "A small study for cards and stationery. Change the flower for a set.",
      `Flower: [five red poppies, two of them still in bud]
Transparent watercolour. The stems fan out from one point at the bottom at different heights, fine and slightly hairy. Petals wet in wet, two or three layers over each other, with natural tide lines at the edges and a few strokes of dark violet at the heart. Behind them only a small pale green wash. Rough 300 g paper; its tooth and the settled pigment are visible. Mostly empty paper, with room to write on the right. No outlines, no pencil.`,
    ],
  },
  "watercolour-canal": {
    taxonomy: "social-media-post watercolor cityscape-street",
    zh: [
      "水乡速写",
      "旅行手账风格的钢笔淡彩，写上你去过的地方。",
      `城市：[江南水乡，白墙黛瓦，一座石拱桥]
旅行速写，钢笔淡彩。先用略抖的钢笔线勾出屋檐、桥和窗棂，再上两三遍淡彩，颜色故意不填满，也有几处跑出线外。整体是灰蓝调，只有檐下的红灯笼和船上的人是暖色。水面用横向的湿笔一扫而过，留出反光。画面边缘渐渐散开成白纸，右下角有一小块试色的痕迹。像坐在河边二十分钟画完的。`,
    ],
    en: [
      "Canal town sketch",
      "Pen and wash as in a travel journal. Write in the place that you visited.",
      `City: [an old canal town with white walls, dark tiled roofs and one stone arch bridge]
Travel sketch in pen and wash. Slightly shaky ink lines for eaves, bridge and window bars, then two or three thin washes that deliberately leave gaps and run over the lines in places. Grey-blue overall; only the red lanterns and the figure in the boat are warm. The water is one sweep of a wet brush with light left in it. The picture dissolves into white paper at its edges, with a few colour tests in the lower right corner. It looks like twenty minutes by the canal.`,
    ],
  },
  "cat-sticker-set": {
    taxonomy: "social-media-post chibi-q-style character",
    zh: [
      "小猫表情包",
      "一次出六个表情，白边已经留好，切开就能上传。",
      `角色：[奶油色小胖猫，脸颊有两点腮红，尾巴尖是咖啡色]
一套六枚聊天表情，排成两行三列，彼此留出空隙。同一只猫，比例、线宽和配色完全一致：开心举爪、委屈掉泪、生气鼓脸、困到打哈欠、抱着爱心、从箱子里探出头。动作夸张，一眼能懂。粗一点的深棕色圆润描边，外面再加一圈白色贴纸边和极淡的投影。浅灰色纯色背景，没有文字，方便逐个抠图。`,
    ],
    en: [
      "Kitten stickers",
      "Six reactions at once, with the white border already there. Cut and upload.",
      `Character: [a chubby cream kitten with two blushes and a coffee-coloured tail tip]
A set of six chat stickers in two rows of three with gaps between them. The same cat in exactly the same proportions, line weight and colours: paws up for joy, one tear, puffed cheeks in anger, a big yawn, hugging a heart, peeking out of a box. Broad gestures that read at a glance. Rounded dark brown outline, then a white sticker border and the faintest shadow. Plain light grey background, no text, easy to cut out one by one.`,
    ],
  },
  "neon-city": {
    taxonomy: "youtube-thumbnail cyberpunk-sci-fi cityscape-street",
    zh: [
      "雨夜霓虹城",
      "科技、游戏频道的封面底图，左侧留好了标题位。",
      `宽幅科幻城市夜景，用作视频封面。雨后的未来都市，高楼层层叠叠，窗户亮着青色与品红色的灯，楼与楼之间有飞行器的光轨。湿漉漉的街道把灯光拉成长长的倒影，街心站着一个撑透明伞的人，交代尺度。紫色薄雾里悬着一轮巨大的月亮，在右侧三分之二处。左侧三分之一压暗、少细节，用来放大标题。高对比，只用青、品红和深蓝三种主色，招牌上不出现可读的文字。`,
    ],
    en: [
      "Neon city in the rain",
      "A backdrop for tech and gaming thumbnails, with room for the title on the left.",
      `Wide science-fiction cityscape at night for a video thumbnail. A future city after rain, towers behind towers with cyan and magenta windows, light trails of aircraft between them. The wet street draws the lights into long reflections; one person with a clear umbrella stands in the middle for scale. An enormous moon hangs in violet haze at two thirds from the left. The left third is darker and plain, ready for a large title. High contrast, only cyan, magenta and deep blue, no readable words on the signs.`,
    ],
  },
  "ringed-planet": {
    taxonomy: "youtube-thumbnail cyberpunk-sci-fi landscape-nature",
    zh: [
      "环形行星",
      "用大小对比讲故事的科幻封面，适合科普和小说频道。",
      `科幻小说封面式的宽幅画面。一位小小的宇航员站在外星荒原的左下角，仰头望着占据半个天空的橙色环形行星。行星的云带清晰，光环在星球表面投下一道细影，旁边有一颗灰白的小卫星。地面是低饱和的紫色沙丘，脚印从画外延伸到他身后。唯一的光来自右侧地平线下的恒星，宇航员的面罩反射出光环。人物高度不超过画面的十分之一。孤独、壮阔，没有文字。`,
    ],
    en: [
      "The ringed planet",
      "A cover that tells its story by scale, for science and fiction channels.",
      `Wide picture like the cover of a science-fiction novel. A tiny astronaut in the lower left of an alien plain looks up at an orange ringed planet that fills half the sky. Clear cloud bands, the rings lay a thin shadow across the globe, a small pale moon beside it. Muted violet dunes, footprints lead from outside the picture to his back. The only light comes from a star below the horizon on the right; the rings are mirrored in his visor. The figure is no taller than a tenth of the picture. Lonely and vast, no text.`,
    ],
  },
  "podcast-cover": {
    taxonomy: "youtube-thumbnail comic-graphic-novel influencer-model",
    zh: [
      "播客封面",
      "人物加大字的高点击封面，每期只换标题。",
      `人物：[黑色短发的女主持人，白色头戴耳机，深蓝色上衣]
视频播客封面，美式漫画风格，宽幅。主持人在右侧，胸部以上，微笑着看向标题，轮廓外有一圈白色描边，像贴纸一样从背景里跳出来。背景是橙红色放射线，带网点。左侧两行字：第一行白色粗体“下班以后”，占画面高度的四分之一；第二行黄字衬黑色色块“聊聊副业这件事”。文字平直，不压到脸，缩到手机大小仍然能读。只用橙红、深蓝、黄、黑、白五色。`,
    ],
    en: [
      "Podcast thumbnail",
      "A face and big type that get clicked. Only the title changes each week.",
      `Character: [a host with short black hair, white headphones and a navy top]
Thumbnail for a video podcast, American comic style, wide. The host is on the right, chest up, smiling towards the title, with a white outline like a sticker that lifts her off the background: orange-red rays with halftone dots. On the left two lines of text: "AFTER WORK" in heavy white capitals, a quarter of the picture high, and below it "LET'S TALK SIDE JOBS" in yellow on a black bar. The text is level, stays off the face and can be read on a phone. Orange-red, navy, yellow, black and white only.`,
    ],
  },
  "synthwave-drive": {
    taxonomy: "youtube-thumbnail retro-vintage vehicle",
    zh: [
      "合成波公路",
      "八十年代的日落与网格，音乐合集和直播间背景都好用。",
      `八十年代合成波风格的宽幅封面。地平线中央是一轮被横条切开的巨大落日，从明黄过渡到品红；一辆黑色楔形跑车沿着正中的公路驶向太阳，两条红色尾灯连成一线。地面是发光的紫色透视网格，两侧是棕榈树剪影和棱角分明的低多边形山。天空由深紫到靛蓝，点着稀疏的星。整体有轻微的扫描线、色差和录像带噪点。严格左右对称，太阳上方留出标题的位置。没有文字。`,
    ],
    en: [
      "Synthwave highway",
      "An eighties sunset over a glowing grid, for mixes and stream backgrounds.",
      `Wide cover in eighties synthwave style. In the middle of the horizon a huge sun cut by horizontal bars, from bright yellow to magenta; a black wedge-shaped sports car drives towards it on a dead-straight road, its tail lights one red line. The ground is a glowing violet perspective grid with palm silhouettes and sharp low-poly mountains on both sides. Sky from deep purple to indigo with a few stars. Slight scan lines, colour fringing and tape noise. Strictly symmetrical, room for a title above the sun. No text.`,
    ],
  },
} satisfies Cases;
