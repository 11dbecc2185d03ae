// Videos. Each is shown by a slow move into the drawing of that name.
import type { Cases } from "./case.ts";

/**
 * Pairs a picture name with the texts of a timed video prompt; nothing runs here, the object is
 * plain data. In each entry `zh` and `en` hold title, short description and prompt in that order,
 * so the position alone tells them apart. Prompts are template literals, so their line breaks are
 * part of the text. Time ranges have to add up to the stated length: in `capsule-wardrobe` five
 * tops at 1.5 s take 7.5 s, and the closing half second makes eight. `satisfies` checks the
 * entries against `Cases` yet keeps the exact keys in the type, which an annotation would widen.
 */
export const films = {
  "perfume-still-life": {
    taxonomy: "product-ad photography product",
    zh: [
      "香水的一束光",
      "八秒新品广告：光扫过、雾升起、停在标签上。",
      `产品：[琥珀色方形玻璃香水瓶，黑色瓶盖]
八秒产品广告，一个连续镜头。0–3 秒：画面几乎全黑，一道窄光从左向右缓缓扫过瓶身，先勾出边缘，再照透液体。3–6 秒：镜头以极慢的速度推近并绕产品右移十度，底部升起一层薄雾，叶影在背景上轻轻晃动。6–8 秒：光停在标签上，镜头停稳，最后一秒完全静止，留给品牌落版。微距镜头，浅景深，产品形状和标签全程不变。声音：一声低频的呼吸感合成音，最后一记清脆的玻璃轻响。没有人手和字幕。`,
    ],
    en: [
      "A beam across the bottle",
      "An eight-second launch ad: light passes, mist rises, and it rests on the label.",
      `Product: [a square amber glass perfume bottle with a black cap]
Eight-second product ad in one continuous shot. 0–3 s: almost black; a narrow beam travels slowly from left to right over the bottle, first drawing its edge, then shining through the liquid. 3–6 s: the camera pushes in very slowly and drifts ten degrees to the right, thin mist rises at the base, shadows of leaves sway behind. 6–8 s: the light rests on the label, the camera settles and the last second is perfectly still for the logo. Macro lens, shallow focus; shape and label never change. Sound: a low breathing synth, one clear touch of glass at the end. No hands, no captions.`,
    ],
  },
  "sneaker-main-image": {
    taxonomy: "product-ad 3d-render fashion-item",
    zh: [
      "球鞋拆解",
      "材质分层悬浮再合拢，讲清楚一双鞋贵在哪里。",
      `产品：[浅灰色网面运动鞋，橙色后跟，生胶大底]
六秒三维产品动画，纯白空间。0–2 秒：鞋子正侧面悬浮，缓慢自转十五度。2–4 秒：鞋面、内衬、中底、大底沿垂直方向依次分开，等距悬停，每层轻微上下浮动，边缘亮起一圈细光。4–6 秒：各层加速合拢，落地的一刻中底压缩又回弹，扬起一点粉尘，镜头停稳。材质写实：网布孔眼、泡棉颗粒、橡胶纹路清楚。镜头固定，只有产品在动。声音：分层时四下轻快的咔嗒，合拢时一声闷响。没有文字。`,
    ],
    en: [
      "Sneaker, taken apart",
      "Layers float apart and snap together, which explains what a shoe costs.",
      `Product: [a light grey mesh sneaker with an orange heel and gum outsole]
Six-second 3D product animation in a pure white space. 0–2 s: the shoe hovers in side view and turns fifteen degrees. 2–4 s: upper, lining, midsole and outsole separate vertically one after the other and hang at equal distances, each bobbing slightly, a thin light along the edges. 4–6 s: they accelerate together; on landing the midsole compresses and springs back, a puff of dust, all is still. Real materials: mesh holes, foam grain, rubber tread. Locked camera, only the product moves. Sound: four light clicks, then one dull thud. No text.`,
    ],
  },
  "coast-roadster": {
    taxonomy: "product-ad photography vehicle",
    zh: [
      "海岸线跟拍",
      "汽车广告的一镜到底：并行、贴近、超越。",
      `车型：[红色双门敞篷跑车]
八秒汽车广告，一个连续镜头，清晨的海岸公路。0–3 秒：摄影车与跑车并行，正侧面，车身占画面一半，护栏飞快后退，远山几乎不动。3–6 秒：镜头降到轮毂高度并慢慢贴近，晨光沿着腰线从车头滑到车尾，看得见轮胎压过路面的细小颠簸。6–8 秒：跑车加速驶出画面右侧，镜头停在原地，留下空荡荡的公路和海。车身外形、颜色、车轮数量始终一致，没有车标车牌。声音：引擎由远及近再远去，最后只剩海浪。`,
    ],
    en: [
      "Along the coast",
      "A car ad in one take: alongside, closer, gone.",
      `Car: [a red two-seat convertible]
Eight-second car ad in one continuous shot on a coastal road in the early morning. 0–3 s: the camera car runs alongside, exact side view, the body half of the frame; the guard rail flies past, the hills hardly move. 3–6 s: the camera sinks to hub height and comes closer, light slides along the shoulder from nose to tail, the tyres take the small bumps of the road. 6–8 s: the car accelerates out of the right edge and the camera stays behind with the empty road and the sea. Shape, colour and wheels stay the same, no badge or plate. Sound: the engine approaches and leaves, then only waves.`,
    ],
  },
  "lakeside-house": {
    taxonomy: "product-ad 3d-render architecture-interior",
    zh: [
      "暮色中的住宅",
      "楼盘和建筑方案的漫游镜头，灯一盏盏亮起来。",
      `建筑：[湖畔两层住宅，一层落地玻璃，二层混凝土体块悬挑]
十秒建筑漫游，一个连续镜头，日落后二十分钟。镜头贴着平静的湖面匀速向前，离水面三十厘米。0–4 秒：建筑还是剪影，只有天光。4–8 秒：室内的灯从左到右依次亮起，一个人影穿过客厅，倒影随细浪轻轻摇动。8–10 秒：镜头抬升到视平线，停在正立面的中轴上。竖线始终垂直，建筑比例和窗格数量不变。声音：水声、虫鸣，灯亮时极轻的一声开关。没有文字。`,
    ],
    en: [
      "The house lights up",
      "A walk-through for property and architecture, with the lamps coming on one by one.",
      `Building: [a two-storey house by a lake, glass below, a cantilevered concrete volume above]
Ten-second architectural film in one continuous shot, twenty minutes after sunset. The camera glides forward over the calm lake at constant speed, thirty centimetres above the water. 0–4 s: the house is a silhouette against the sky. 4–8 s: the lamps inside come on from left to right, a figure crosses the living room, the reflection sways with small waves. 8–10 s: the camera rises to eye level and stops on the axis of the façade. Verticals stay vertical, proportions and window bars never change. Sound: water, crickets, a faint switch. No text.`,
    ],
  },
  "aurora-camp": {
    taxonomy: "brand-film photography landscape-nature",
    zh: [
      "帐篷里的灯",
      "户外品牌片的收尾镜头，最后两秒留给标语。",
      `产品：[橙色双人四季帐]
八秒户外品牌片，一个连续镜头，零下二十度的雪原。远景，镜头以步行的速度向前推近，微微起伏像踩在雪里。头顶的绿色极光像帘幕一样慢慢摆动，星空清晰。0–4 秒：帐篷是黑的，只有极光照着雪面。4–6 秒：里面的灯亮起，篷布整片透出橙色暖光，看得见一个人影坐起来。6–8 秒：镜头停住，呼出的白气从镜头前飘过，上半部天空留空。真实的夜景噪点，不过曝。声音：风声、踩雪声，灯亮后安静下来。`,
    ],
    en: [
      "A light in the tent",
      "The closing shot of an outdoor brand film. The last two seconds are for the slogan.",
      `Product: [an orange two-person four-season tent]
Eight-second outdoor brand film in one continuous shot on a snowfield at minus twenty. From far away the camera moves in at walking pace, swaying slightly as if through snow. Green aurora drifts overhead like a curtain, the stars are sharp. 0–4 s: the tent is dark, only the aurora lights the snow. 4–6 s: a lamp comes on inside, the whole fabric glows orange and a figure sits up. 6–8 s: the camera stops, a breath of white air passes the lens, the sky stays empty. Natural night grain, no blown highlights. Sound: wind and steps in snow, then silence.`,
    ],
  },
  "ink-koi": {
    taxonomy: "brand-film ink-chinese-style animal-creature",
    zh: [
      "墨入水成鱼",
      "新中式品牌的片头：一滴墨化成两条锦鲤。",
      `八秒水墨动画，竖屏，米白宣纸底。0–2 秒：一滴浓墨落在画面正中，沿纸纹晕开。2–5 秒：墨迹收拢成两条锦鲤，一浓一淡，首尾相接绕圈游动，尾鳍拖出半透明的墨丝，经过处留下渐渐消失的水痕。5–7 秒：其中一条背上浮现朱红的斑。7–8 秒：两鱼停成一个不闭合的圆，圆心留空放标志。俯视，镜头不动，只有墨在动。全程没有硬边线条和三维感。声音：水滴一声，古琴三个音，余韵拖到结尾。没有文字。`,
    ],
    en: [
      "Ink becomes koi",
      "An opener for a Chinese-style brand: one drop of ink turns into two fish.",
      `Eight-second ink animation, vertical, on off-white rice paper. 0–2 s: a drop of dark ink falls in the centre and bleeds along the fibres. 2–5 s: it gathers into two koi, one dark and one pale, circling head to tail; their fins trail translucent threads and leave water marks that fade. 5–7 s: vermilion patches appear on the back of one. 7–8 s: they come to rest as a circle that doesn't close, its centre empty for the logo. From above, the camera doesn't move, only the ink. No hard outlines, nothing three-dimensional. Sound: one drop, three notes of a guqin that ring to the end. No text.`,
    ],
  },
  "glossy-spheres": {
    taxonomy: "brand-film minimalism abstract-background",
    zh: [
      "糖果色球体",
      "可以无缝循环的抽象动态背景，发布会和官网首屏都用得上。",
      `配色：[紫、粉、青、杏]
六秒抽象动态背景，首尾无缝循环。六个光滑的球体在淡紫到浅粉的空间里缓慢滚动，彼此轻轻碰到又分开，碰撞时表面略微凹陷再弹回。球体集中在右下方，左侧一半始终干净，用来放标题。一盏大面积柔光从左上方来，球与球之间互相映出颜色，投影柔软。镜头固定，动作极慢，没有突然的加速；最后一帧的位置与第一帧完全相同。没有声音和文字。`,
    ],
    en: [
      "Candy spheres in motion",
      "A seamless loop for keynotes and landing pages.",
      `Color palette: [violet, pink, teal and apricot]
Six-second abstract background that loops seamlessly. Six glossy spheres roll slowly through a space from lilac to pale pink, touch and part again; where they meet, the surface gives a little and springs back. They stay at the lower right, the left half remains clean for a headline. One large soft light from the upper left, the spheres tint each other, soft shadows. Locked camera, very slow motion without sudden changes; the last frame is identical to the first. No sound, no text.`,
    ],
  },
  "team-banner": {
    taxonomy: "brand-film illustration group-couple",
    zh: [
      "团队亮相",
      "招聘页和年会开场的扁平动效，五个人五种走法。",
      `标语：[一起做点好东西]
六秒扁平矢量动画，浅蓝背景。0–3 秒：五位同事依次从左侧进入画面，各有各的走法：蹦跳、看着手机、推着轮椅、抱着一摞书、倒着走和后面的人说话，外套分别是橙、蓝、红、绿、紫。3–5 秒：他们站成一排，一起转向镜头挥手，标语逐字弹出在头顶。5–6 秒：全体定格，只有一个人的头发还在晃。动作带一点预备和回弹，人物比例始终一致，文字准确。声音：拍手节奏，每进来一个人加一层鼓点。`,
    ],
    en: [
      "Meet the team",
      "Flat animation for careers pages and openings: five people, five ways of walking.",
      `Tagline: [Let's make good things]
Six-second flat vector animation on pale blue. 0–3 s: five colleagues enter from the left one by one, each in a manner of their own: skipping, looking at a phone, rolling a wheelchair, carrying a pile of books, walking backwards to talk to the one behind. Jackets in orange, blue, red, green and violet. 3–5 s: they line up, turn to us and wave while the tagline pops up letter by letter. 5–6 s: everybody freezes, only one person's hair still swings. Anticipation and overshoot in every move, constant proportions, correct text. Sound: handclaps, with one more drum for every person.`,
    ],
  },
  "lighthouse-dusk": {
    taxonomy: "short-drama cinematic-film-still landscape-nature",
    zh: [
      "灯塔亮起",
      "短剧的开场空镜：天黑、灯亮、有人回来了。",
      `十秒短剧开场空镜，宽银幕，一个连续镜头。黄昏的海岬，镜头从海面上方平稳推向灯塔。0–4 秒：太阳沉入海平线，天空从玫瑰色转为靛蓝。4–7 秒：灯塔亮起，光束第一次扫过海面，照出远处一艘小船的轮廓。7–10 秒：塔下小屋的窗户也亮了，有人掀开窗帘向外看。光束匀速旋转，方向不变，海浪符合风向。轻微的胶片颗粒，暗部有细节。声音：海浪、远处一声船笛，最后门闩响了一下。没有文字和剪辑。`,
    ],
    en: [
      "The lighthouse is lit",
      "The opening of a short drama: night falls, the lamp comes on, somebody is back.",
      `Ten-second opening shot of a short drama, widescreen, one take. A headland at dusk; the camera moves steadily over the sea towards the lighthouse. 0–4 s: the sun sinks, the sky turns from rose to indigo. 4–7 s: the lamp is lit, its beam sweeps the sea for the first time and catches the outline of a small boat. 7–10 s: a window of the cottage lights up as well and someone draws the curtain to look out. The beam turns evenly in one direction, the waves follow the wind. Slight film grain, detail in the shadows. Sound: waves, a distant horn, at the end the click of a latch. No text, no cuts.`,
    ],
  },
  "seaside-couple": {
    taxonomy: "short-drama cinematic-film-still group-couple",
    zh: [
      "走向落日",
      "短剧里和好的那一刻，不说话，只靠手。",
      `八秒短剧镜头，宽银幕，一个连续镜头。日落的海滩，两个人背对镜头并肩走着，中间隔着半步，只见剪影。镜头在身后两米低低地跟随。0–3 秒：各走各的，浪花漫过脚面。3–5 秒：女生的手碰到男生的手背，停了一下。5–8 秒：他握住那只手，两人没有转头，继续向前，太阳正好落在牵着的手后面，闪出一圈光晕。动作克制，步伐自然，手指数量正确。200 毫米长焦的压缩感。声音：海浪、很轻的钢琴单音，没有对白。`,
    ],
    en: [
      "Towards the sun",
      "The moment of making up, told by two hands and no words.",
      `Eight-second shot of a short drama, widescreen, one take. Sunset on a beach; two people walk side by side with their backs to us, half a step apart, pure silhouettes. The camera follows low, two metres behind. 0–3 s: each walks alone, water runs over their feet. 3–5 s: her hand touches the back of his and stops. 5–8 s: he takes it; neither turns the head, they go on, and the sun sits exactly behind their joined hands and flares. Restrained, natural steps, correct fingers. The compression of a 200 mm lens. Sound: waves, single quiet piano notes, no dialogue.`,
    ],
  },
  "night-train": {
    taxonomy: "short-drama cinematic-film-still vehicle",
    zh: [
      "列车过桥",
      "离家或归来的转场镜头，从大远景推到一扇窗。",
      `十秒短剧转场，宽银幕，一个连续镜头。月夜的大远景，一列亮着灯的旧火车从左向右驶过高高的石拱桥。0–4 秒：火车很小，薄雾从桥下飘过，车头灯照亮前方。4–8 秒：镜头持续推近其中一扇车窗，速度与列车同步，窗里的人把额头靠在玻璃上。8–10 秒：玻璃上的雾气被手指抹开一道，露出眼睛，列车进入隧道，画面变黑。车厢数量和窗距保持一致。声音：有节奏的车轮声，进隧道前一声汽笛。没有文字。`,
    ],
    en: [
      "Across the viaduct",
      "A transition for leaving or coming home, from the widest shot to one window.",
      `Ten-second transition of a short drama, widescreen, one take. On a moonlit night a lit old train crosses a tall stone viaduct from left to right. 0–4 s: the train is tiny, mist drifts under the arches, the headlamp lights the way. 4–8 s: the camera pushes in on one window, moving with the train; inside, someone rests their forehead against the glass. 8–10 s: a finger wipes a line through the mist on the pane and shows the eyes; the train enters a tunnel and all goes black. Carriages and windows stay consistent. Sound: the rhythm of the wheels, a whistle before the tunnel. No text.`,
    ],
  },
  "rooftop-stargazer": {
    taxonomy: "short-drama anime-manga character",
    zh: [
      "流星划过",
      "动画短剧的情绪点：抬头、许愿、手机亮了。",
      `角色：[戴红围巾的少年]
八秒日本动画风格短剧镜头，一个连续镜头。夜晚的天台，角色靠着栏杆低头看手机，屏幕是暗的。0–2 秒：风吹动围巾，远处的灯逐渐亮起。2–5 秒：一颗流星从右上方划过，他抬起头，镜头顺着视线仰向星空，流星的光在他眼睛里一闪。5–8 秒：镜头落回，他闭上眼，手机屏幕忽然亮了，把脸照成暖色。手绘质感，人物一拍二，背景一拍一，线条稳定不抖动，服装不变。声音：风声、一段钢琴，最后一声消息提示音。`,
    ],
    en: [
      "A wish on the roof",
      "The beat of an animated short: look up, wish, and the phone lights up.",
      `Character: [a boy with a red scarf]
Eight-second shot in the style of a Japanese animated film, one take. A roof at night; the character leans on the railing over a dark phone. 0–2 s: wind moves the scarf, lights come on across the city. 2–5 s: a shooting star crosses from the upper right, the head lifts and the camera tilts along the gaze into the stars; the trail flashes in the eyes. 5–8 s: back down, eyes closed; suddenly the phone lights up and warms the face. Hand-drawn feeling, figures on twos, backgrounds on ones, steady lines, the clothes never change. Sound: wind, a piano phrase, at the end one message tone.`,
    ],
  },
  "ringed-planet": {
    taxonomy: "short-drama cyberpunk-sci-fi character",
    zh: [
      "行星升起",
      "科幻短剧的首镜，用十秒把孤独和壮阔讲完。",
      `角色：[穿旧白色宇航服的宇航员，左臂有一条红色布带]
十秒科幻短剧首镜，宽银幕，一个连续镜头。宇航员背对镜头站在紫色的外星荒原上，细尘贴着地面被风吹过。0–4 秒：地平线后先亮起一道弧光，巨大的橙色行星缓缓升起。4–8 秒：镜头从他身后慢慢升高，光环横贯天空，他的影子在沙地上越拉越短。8–10 秒：他抬起手挡光，手套上有裂口，远处的沙丘后闪过一点不该有的灯光。行星匀速移动，尺度可信。声音：头盔里的呼吸声，低沉的弦乐渐强，在灯光出现时突然停住。`,
    ],
    en: [
      "Planetrise",
      "The first shot of a science-fiction short: lonely and vast in ten seconds.",
      `Character: [an astronaut in a worn white suit with a red band around the left arm]
Ten-second opening of a science-fiction short, widescreen, one take. The astronaut stands with his back to us on a violet alien plain, fine dust blows along the ground. 0–4 s: an arc of light appears behind the horizon and a huge orange planet slowly rises. 4–8 s: the camera climbs behind him, the rings span the sky, his shadow shortens on the sand. 8–10 s: he lifts a torn glove against the light; far off, behind a dune, flashes a lamp that should not be there. Constant motion, credible scale. Sound: breath inside the helmet, low strings that swell and stop dead when the lamp appears.`,
    ],
  },
  "podcast-cover": {
    taxonomy: "social-clip comic-graphic-novel influencer-model",
    zh: [
      "播客片头",
      "四秒就认出你的节目，每期只换标题。",
      `标题：[下班以后]
四秒视频播客片头，美式漫画风格。橙红色放射线缓缓旋转，带网点。0–1 秒：主持人从右侧探身入画，戴上白色耳机。1–2.5 秒：标题从左侧弹入，撞到画面中央停住，周围炸开几颗漫画星星。2.5–4 秒：主持人对着镜头挑眉一笑，定格成一张带白边的贴纸。动作干脆，每个重音落在鼓点上。人物外形保持一致，文字准确，手机上也能看清。声音：一段四秒的放克鼓点，以一声清脆的镲片收尾。`,
    ],
    en: [
      "Podcast opener",
      "Four seconds that people recognise. Only the title changes.",
      `Title: [AFTER WORK]
Four-second opener for a video podcast in American comic style. Orange-red rays with halftone dots turn slowly. 0–1 s: the host leans in from the right and puts on white headphones. 1–2.5 s: the title shoots in from the left, hits the middle and stops while comic stars burst around it. 2.5–4 s: the host raises an eyebrow, smiles at us and freezes into a sticker with a white border. Snappy moves, every accent on a drum hit. Consistent face, correct text, readable on a phone. Sound: four seconds of funk drums that end on a crisp cymbal.`,
    ],
  },
  "desert-balloons": {
    taxonomy: "social-clip photography landscape-nature",
    zh: [
      "热气球升空",
      "旅行短视频的航拍开头，三秒内就有看点。",
      `地点：[日出时的红色峡谷]
八秒旅行短视频，真实航拍质感，一个连续镜头。0–2 秒：镜头从一只红白条纹热气球的正上方垂直俯视，球顶占满画面。2–5 秒：镜头下降并后退，露出吊篮里挥手的人和整片峡谷。5–8 秒：继续后退，十几只热气球以不同速度升起，近处的山丘比远处移动得更快，晨光越过山脊照进镜头。无人机的平稳运动，没有突然的转向。气球形状稳定。声音：燃烧器的喷火声两次，风声，远处有人欢呼。`,
    ],
    en: [
      "Balloons take off",
      "A drone opening for travel clips, with something to see within three seconds.",
      `Place: [a red canyon at sunrise]
Eight-second travel clip that looks like real drone footage, one take. 0–2 s: straight down on top of a red and white striped balloon that fills the frame. 2–5 s: the camera sinks and backs away and shows people waving from the basket and the whole canyon. 5–8 s: further back, a dozen balloons rise at different speeds, near hills move faster than far ones, the sun comes over the ridge into the lens. Smooth drone motion without sudden turns, stable shapes. Sound: two bursts of the burner, wind, distant cheers.`,
    ],
  },
  "whale-depths": {
    taxonomy: "social-clip photography animal-creature",
    zh: [
      "与鲸同游",
      "纪录片质感的治愈短片，适合静音循环。",
      `动物：[座头鲸]
十秒自然纪录片镜头，水下，一个连续镜头。侧面全景，动物缓缓摆尾从左向右游过，镜头以同样的速度并行，再慢慢靠近它的眼睛。光束随海面晃动，在皮肤上投下游动的光纹，看得见藤壶和旧伤疤；小鱼群散开又聚拢，细小的悬浮颗粒飘过镜头。最后两秒，眼睛转向镜头，眨了一下。自然的蓝绿色，不过度饱和。动作沉重缓慢，符合它的体重。声音：水下的闷响，远处传来鲸歌。没有人和文字。`,
    ],
    en: [
      "Swimming with a whale",
      "A calming clip that looks like a documentary and works without sound.",
      `Animal: [a humpback whale]
Ten-second shot of a nature documentary, under water, one take. In full profile the animal passes slowly from left to right; the camera keeps pace and drifts closer to its eye. Shafts of light sway with the surface and run over its skin, barnacles and old scars are visible; small fish part and close again, fine particles float past the lens. In the last two seconds the eye turns to us and blinks. Natural blue-green, not oversaturated. Heavy, slow movement that fits its weight. Sound: the muffled sea, whale song far away. No people, no text.`,
    ],
  },
  "ramen-top-view": {
    taxonomy: "social-clip photography food-drink",
    zh: [
      "一碗面的六秒",
      "美食账号的万能开头：倒汤、落蛋、热气上来。",
      `菜品：[酱油拉面]
六秒美食短视频，正上方俯拍，机位固定。0–2 秒：空碗里躺着叠好的面，热汤从右上角倒入，汤面迅速升高，面条轻轻散开。2–4 秒：叉烧、海苔、葱花依次由手放下，最后半颗溏心蛋落在正中，蛋黄颤了一下。4–6 秒：手退出画面，热气升起漫过镜头，筷子夹起一束面离开汤面，滴下三滴。真实的油光和蒸汽，配料位置不跳变。声音：倒汤声、蛋落下的轻响、吸面前的一口气。没有音乐和文字。`,
    ],
    en: [
      "Six seconds of ramen",
      "An opening for every food account: broth in, egg down, steam up.",
      `Dish: [soy ramen]
Six-second food clip from directly above, locked camera. 0–2 s: folded noodles lie in an empty bowl; hot broth pours in from the upper right, rises fast and loosens them. 2–4 s: a hand lays down chashu, nori and spring onion one after the other, last a halved soft egg in the centre whose yolk trembles. 4–6 s: the hand leaves, steam drifts over the lens, chopsticks lift a bundle of noodles and three drops fall. Real sheen and steam, nothing jumps. Sound: pouring, the soft landing of the egg, the breath before the first slurp. No music, no text.`,
    ],
  },
  "watercolour-canal": {
    taxonomy: "social-clip watercolor cityscape-street",
    zh: [
      "会流动的水乡",
      "把旅行照片变成会呼吸的水彩，发动态比照片耐看。",
      `城市：[江南水乡]
八秒水彩动画，一个固定镜头。0–3 秒：白纸上先出现几根钢笔线，随后颜色从线条里晕开，白墙、黛瓦、石拱桥依次浮现。3–6 秒：画活了：水面的反光缓缓流动，一只小船从桥洞里滑出来，檐下的红灯笼轻轻摆。6–8 秒：落下几点雨，雨滴落处颜色化开一小圈，画面边缘重新变成白纸。始终保留纸纹和颜料沉淀，没有照片质感。声音：橹声、细雨、远处一声叫卖。没有文字。`,
    ],
    en: [
      "A town that flows",
      "Turns a travel memory into a breathing watercolour.",
      `City: [an old canal town]
Eight-second watercolour animation, locked camera. 0–3 s: a few pen lines appear on white paper, then colour bleeds out of them: white walls, dark roofs, a stone arch bridge. 3–6 s: the picture comes alive: reflections drift, a small boat slides out from under the bridge, red lanterns sway. 6–8 s: a few drops of rain fall and each dissolves a little ring of colour; the edges turn back into paper. Paper grain and settled pigment throughout, never photographic. Sound: an oar, light rain, a street vendor far away. No text.`,
    ],
  },
  "window-portrait": {
    taxonomy: "social-clip photography portrait-selfie",
    zh: [
      "会动的头像",
      "五秒循环的动态肖像，上传照片作首帧最像本人。",
      `人物：[深棕色长发的年轻女性，米白色毛衣]
五秒动态肖像，竖屏，固定镜头，首尾可以循环。人物坐在窗边，先看着窗外，一秒后转回头看向镜头，眼神停住，嘴角慢慢上扬，眨一次眼，再看回窗外。午后的光透过纱帘，纱帘被风带起又落下，光影在脸上缓缓移动。几根碎发轻轻飘动。如果有首帧图，五官、发型和衣服与首帧完全一致；不要张嘴说话，不要夸张表情。85 毫米镜头，背景虚化。声音：室内的安静，远处有鸟叫。`,
    ],
    en: [
      "A portrait that moves",
      "A five-second loop for a profile. Use a photo as first frame for the best likeness.",
      `Character: [a young woman with long dark brown hair and an off-white sweater]
Five-second living portrait, vertical, locked camera, loops. The person sits by a window looking out, turns to the camera after a second, holds the gaze, slowly smiles, blinks once and looks out again. Afternoon light through a sheer curtain that lifts and falls with the air; light moves slowly over the face, a few stray hairs drift. With a first frame, keep features, hair and clothes exactly; no talking, no exaggerated expression. 85 mm lens, soft background. Sound: a quiet room, birds outside.`,
    ],
  },
  "coffee-infographic": {
    taxonomy: "tutorial illustration food-drink",
    zh: [
      "一杯拿铁怎么来",
      "信息图动起来的教学短片，换成任何配方都成立。",
      `饮品：[拿铁]
十秒教学动画，扁平插画，米色背景，机位固定。画面中央一只透明玻璃杯的剖面。0–3 秒：深棕色的浓缩咖啡从上方注入，到三分之一处停，右侧弹出“浓缩 30 毫升”。3–7 秒：米色的牛奶缓缓加入，与咖啡交界处自然晕开，弹出“热牛奶 180 毫升”。7–9 秒：白色奶泡铺满杯口，弹出“奶泡 1 厘米”。9–10 秒：杯子轻轻一跳，三条标注对齐成一列。液面上升匀速，文字准确、停留足够读完。声音：倒液体的声音和三下轻轻的提示音。`,
    ],
    en: [
      "How a latte is made",
      "An infographic that moves. Works for any recipe.",
      `Drink: [latte]
Ten-second tutorial in flat illustration on beige, locked camera. In the centre a clear glass in section. 0–3 s: dark espresso pours in from above and stops at a third; "Espresso 30 ml" pops up on the right. 3–7 s: beige milk follows slowly and blends where they meet; "Hot milk 180 ml". 7–9 s: white foam covers the top; "Foam 1 cm". 9–10 s: the glass gives a little hop and the three labels line up. Even filling, correct text that stays long enough to read. Sound: pouring, and three soft chimes.`,
    ],
  },
  "capsule-wardrobe": {
    taxonomy: "tutorial minimalism fashion-item",
    zh: [
      "五件上衣穿一周",
      "定格动画式的穿搭教学，一拍一套，看完就会。",
      `服装：[白、藏蓝、驼、灰绿、砖红五件长袖上衣]
八秒定格动画穿搭短片，俯拍，米色地板，机位固定。五件上衣一字排开。每一秒半，一件上衣滑到画面中央，下面依次跳出搭配好的裤装或裙装、鞋和一件小配饰，自动铺平整齐，左上角的字从“周一”换到“周五”。最后半秒，所有衣物缩回一个小行李箱，箱盖合上。每秒十二帧的停顿感，边角对齐，颜色低饱和。没有人物和手。声音：布料的沙沙声，每换一套一声响指。`,
    ],
    en: [
      "Five tops, one week",
      "A stop-motion styling lesson with one outfit a beat.",
      `Clothes: [five long-sleeved tops in white, navy, camel, sage and brick red]
Eight-second stop-motion clip from above on a beige floor, locked camera. Five tops lie in a row. Every second and a half one slides to the centre, and matching trousers or skirt, shoes and one accessory hop in below it and smooth themselves out, while the word at the upper left changes from "Mon" to "Fri". In the last half second everything shrinks into a small suitcase that shuts. Twelve frames a second, aligned edges, muted colours. No people, no hands. Sound: rustling cloth, a finger snap for every outfit.`,
    ],
  },
  "clay-robot": {
    taxonomy: "tutorial 3d-render character",
    zh: [
      "机器人讲解员",
      "让吉祥物开口介绍功能，台词写在方括号里。",
      `角色：[天蓝色黏土小机器人，深色屏幕脸，橙色天线]
文案：[你好！点右上角的加号，就能新建第一张图。]
八秒产品教学短片，黏土定格质感，蜜桃色背景。0–1 秒：角色从画面下方探出头，天线晃两下。1–6 秒：它对着镜头说出文案，屏幕上的眼睛随语气变化，说到“右上角”时举手指向画面右上角，那里亮起一个圆形加号。6–8 秒：它竖起大拇指，停住。口型与声音同步，声音清亮、友好，像十岁的孩子。手的数量和位置始终正确，机位固定。没有字幕。`,
    ],
    en: [
      "The robot explains",
      "Your mascot introduces a feature. Its line is in the brackets.",
      `Character: [a sky-blue clay robot with a dark screen for a face and an orange antenna]
Copy: [Hi! Press the plus in the upper right corner to make your first picture.]
Eight-second product tutorial in clay stop motion on peach. 0–1 s: the character pops up from below, the antenna wobbles twice. 1–6 s: it speaks the copy to the camera; the eyes on the screen follow the tone, and at "upper right corner" it points there, where a round plus lights up. 6–8 s: thumbs up, hold. Lips and voice in sync, a bright and friendly voice like a ten-year-old's. Hands always correct in number and place, locked camera. No captions.`,
    ],
  },
  "neon-city": {
    taxonomy: "music-video cyberpunk-sci-fi cityscape-street",
    zh: [
      "驶入霓虹雨夜",
      "电子乐 MV 的行进镜头，剪在副歌前正好。",
      `十秒音乐录影带镜头，宽银幕，一个连续镜头。雨夜的未来都市，镜头贴着湿漉漉的路面匀速向前，离地二十厘米。青色与品红色的霓虹在积水里晃动，每过一个路口，两侧的灯就随节拍整排亮起。0–5 秒：街上空无一人。5–8 秒：前方出现一个撑透明伞的背影，镜头从他身边掠过。8–10 秒：镜头冲进一面水洼，画面翻转成倒影里的城市。透视稳定，雨丝方向一致，招牌上没有可读文字。声音：低沉的合成器，每秒两拍，雨声垫底。`,
    ],
    en: [
      "Into the neon rain",
      "A travelling shot for electronic music, made to be cut before the chorus.",
      `Ten-second music video shot, widescreen, one take. A future city on a rainy night; the camera races over the wet street at constant speed, twenty centimetres above it. Cyan and magenta neon trembles in the puddles, and at every crossing the lights on both sides come on in rows with the beat. 0–5 s: nobody in the street. 5–8 s: a figure with a clear umbrella ahead, the camera brushes past. 8–10 s: it dives into a puddle and the picture flips into the mirrored city. Stable perspective, rain in one direction, no readable signs. Sound: deep synth at two beats a second over rain.`,
    ],
  },
  "synthwave-drive": {
    taxonomy: "music-video retro-vintage vehicle",
    zh: [
      "合成波公路",
      "可以循环一整首歌的八十年代行车动画。",
      `八秒循环动画，八十年代合成波风格。黑色楔形跑车在紫色发光网格上驶向地平线中央的巨大落日，车在画面里的位置不变，网格和两侧的棕榈树匀速向后流动。落日的横条缓慢下移，尾灯随节拍忽明忽暗，每两秒有一颗流星划过。第八秒的画面与第一帧完全相同，可以无缝循环。轻微的扫描线、色差和录像带抖动。镜头固定，左右对称。声音：复古合成器琶音，每分钟一百拍。没有文字。`,
    ],
    en: [
      "Synthwave loop",
      "An eighties drive that can run under a whole song.",
      `Eight-second loop in eighties synthwave style. A black wedge-shaped sports car drives over a glowing violet grid towards a huge sun on the horizon; the car keeps its place in the frame while grid and palms flow past evenly. The sun's bars move slowly down, the tail lights pulse with the beat, a shooting star passes every two seconds. The last frame equals the first, so it loops seamlessly. Slight scan lines, colour fringing and tape jitter. Locked camera, symmetrical. Sound: a retro synth arpeggio at 100 beats a minute. No text.`,
    ],
  },
  "wheat-field-oil": {
    taxonomy: "music-video oil-painting landscape-nature",
    zh: [
      "会动的油画",
      "民谣 MV 的空镜，一笔一笔把风画出来。",
      `十秒油画动画，厚涂质感，一个连续镜头。麦浪顺着笔触的方向从左向右起伏，每一阵风来，笔触就重新排列一次；云在天空中翻卷，柏树轻轻摇晃。镜头缓缓推向红顶小屋。6 秒时屋门打开，一个穿蓝裙子的小女孩跑进麦田，只用三四笔画成。最后两秒，风停了，所有笔触一起静止，成为一幅完整的画。始终保留颜料的厚度和侧光，每秒八帧的手绘跳动。声音：木吉他分解和弦、风声和远处的鸟鸣。`,
    ],
    en: [
      "A painting in the wind",
      "An interlude for a folk song, with wind that is painted stroke by stroke.",
      `Ten-second oil-paint animation with thick impasto, one take. Waves run through the wheat from left to right along the strokes, and with every gust the strokes rearrange; clouds roll, the cypress sways. The camera moves slowly towards the red-roofed cottage. At 6 s its door opens and a girl in a blue dress, made of three or four strokes, runs into the field. In the last two seconds the wind stops, every stroke comes to rest and it is a finished painting. Thickness and side light throughout, a hand-painted flicker at eight frames a second. Sound: picked acoustic guitar, wind, distant birds.`,
    ],
  },
  "jazz-night-poster": {
    taxonomy: "music-video retro-vintage text-typography",
    zh: [
      "海报唱起来",
      "演出预告的动态海报，信息随节拍一行行出现。",
      `标题：[爵士之夜]
八秒动态海报，竖屏，黑与橙红两色套印在泛黄的纸上。0–2 秒：唱针落下，黑胶唱片开始转动，沟槽的反光随之旋转。2–5 秒：标题的笔画随小号的节奏逐个弹入，稍微错版再对齐；下面依次出现“周六 20:00”和“河畔剧场”。5–8 秒：底部的琴键按旋律起伏，被按下的键变成橙红色，最后一个和弦时全部静止。保留油墨颗粒和纸纹，文字准确，不变形。机位固定。声音：黑胶底噪，低音提琴行走低音，一句小号。`,
    ],
    en: [
      "The poster plays",
      "A moving poster for a gig, with its details arriving on the beat.",
      `Title: [JAZZ NIGHT]
Eight-second moving poster, vertical, in black and orange-red on yellowed paper. 0–2 s: the needle drops, the record starts to turn and the shine on its grooves with it. 2–5 s: the letters of the title pop in with the trumpet, slightly off register, then align; below them appear "SATURDAY 8 PM" and "RIVERSIDE THEATRE". 5–8 s: the piano keys along the foot follow the tune, pressed keys turn orange-red, and on the last chord all is still. Ink grain and paper throughout, correct and undistorted text. Locked camera. Sound: vinyl crackle, walking bass, one phrase of trumpet.`,
    ],
  },
} satisfies Cases;
