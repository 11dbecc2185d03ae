// Pictures that sell something: campaigns and the first picture of a shop's page.
import type { Cases } from "./case.ts";

/**
 * Holds the texts for still pictures, keyed by name, with title, description and prompt in fixed
 * order for `zh` and `en`. Each prompt opens with one or two labelled lines whose square brackets
 * mark what a user swaps; in `leather-handbag` the body then says only "the background colour", so
 * replacing bottle green in the bracket is enough there. A line break inside the backticks ends
 * such a labelled line and belongs to the prompt. Four keys, `perfume-still-life`,
 * `coast-roadster`, `lakeside-house` and `sneaker-main-image`, also exist in `films`, so spreading
 * both objects into one would drop an entry for each.
 */
export const products = {
  "perfume-still-life": {
    taxonomy: "product-marketing minimalism product",
    zh: [
      "香水静物",
      "护肤、香氛、蜡烛都能套用的柔光静物，换掉产品和主色即可。",
      `产品：[琥珀色方形玻璃香水瓶，黑色瓶盖，标签写着“晨雾”]
主色：[柔和的裸粉色]
高级产品静物摄影。产品立在米白色石膏圆台正中，背后是一道浅浮雕拱门，左侧斜插几片橄榄绿的叶子，只露出一半。柔光箱从左上方打下，玻璃边缘有一道细长高光，液体透出暖色焦散，台面留下柔软的接触阴影。85 毫米镜头，平视，产品占画面高度的六成，四周留白。标签文字清晰端正，除此之外没有任何文字。`,
    ],
    en: [
      "Perfume still life",
      "A soft-light set for perfume, skincare or candles. Swap the product and the main colour.",
      `Product: [a square amber glass perfume bottle with a black cap, its label reading "MORNING MIST"]
Main color: [soft nude pink]
Premium product still life. The product stands centred on a round off-white plaster plinth in front of a shallow arched niche; a few olive-green leaves enter from the left, half out of frame. One softbox from the upper left draws a thin highlight along the glass edge, warm caustics through the liquid and a soft contact shadow. 85 mm lens at eye level, the product fills 60 % of the height, generous empty space around it. The label is crisp and straight; no other text anywhere.`,
    ],
  },
  "lemon-soda-ad": {
    taxonomy: "product-marketing illustration food-drink",
    zh: [
      "青柠汽水广告",
      "夏日饮料的竖版主视觉，口味、罐身文字和标题都能换。",
      `口味：[青柠]
夏季饮料广告主视觉，竖版，扁平又带一点立体感的插画。一罐冰镇汽水向右倾斜十五度，悬在画面中央，罐身挂着水珠，正面是饱满的汉字“青柠”。切开的果片、薄荷叶和大小不一的气泡绕着罐子旋转，近处的几片虚化，形成前后层次。背景从薄荷绿过渡到奶油黄。顶部居中一行粗圆体标题“一口入夏”，字高约为画面的十分之一。罐底留出放价格的空白。颜色明亮但不荧光。`,
    ],
    en: [
      "Lime soda ad",
      "A portrait key visual for a summer drink. Change the flavour, the can and the headline.",
      `Flavour: [lime]
Portrait key visual for a summer drink, flat illustration with a hint of volume. An ice-cold can floats in the centre, tilted fifteen degrees to the right, beaded with water, the word "LIME" in plump letters on its front. Cut citrus slices, mint leaves and bubbles of different sizes swirl around it; the nearest ones are blurred for depth. The background runs from mint green to cream yellow. One bold rounded headline at the top, "A SIP OF SUMMER", a tenth of the picture high. Leave the area under the can free for a price. Bright, never neon.`,
    ],
  },
  "autumn-lookbook": {
    taxonomy: "product-marketing photography influencer-model",
    zh: [
      "秋装画册",
      "服装上新的全身造型照，影棚、人物和衣服分开写，方便整季统一。",
      `服装：[驼色系带风衣、白色高领针织衫、黑色直筒长裤、棕色皮靴]
人物：[三十岁左右的亚洲女性，黑色齐耳短发，神情平静]
秋季服装画册内页，全身照。模特自然站立，重心落在一条腿上，一只手插在口袋里，目光越过镜头。背景是影棚里搭的砖红色拱门和米色地面，没有其他道具。大面积柔光从正面偏右打来，面料的斜纹和垂坠感清楚可见，脚下有真实的投影。50 毫米镜头，机位在腰部高度，头顶留出五分之一的空白放标题。皮肤保留纹理，不磨皮，手指完整。`,
    ],
    en: [
      "Autumn lookbook",
      "A full-length fashion page. Set, person and clothes are separate, so a whole season can match.",
      `Outfit: [a belted camel trench coat, white turtleneck, straight black trousers, brown leather boots]
Character: [an Asian woman of about thirty with a black bob and a calm expression]
Full-length page of an autumn lookbook. The model stands at ease with her weight on one leg and one hand in a pocket, looking past the camera. Studio set: a brick-red arch on a beige floor and nothing else. A large soft source slightly right of the camera shows the twill and how the cloth falls; the feet cast a real shadow. 50 mm lens at waist height, the top fifth left empty for a headline. Natural skin texture without retouching, complete hands.`,
    ],
  },
  "coast-roadster": {
    taxonomy: "product-marketing photography vehicle",
    zh: [
      "海岸公路跑车",
      "汽车广告的标准跟拍镜头，换车型和路段就是一组。",
      `车型：[红色双门敞篷跑车，线条圆润]
地点：[清晨的海岸公路]
汽车广告摄影，正侧面跟拍。车身完全清晰，车轮和路面带横向的动态模糊，时速感在八十公里左右。低机位，与轮毂同高，一道晨光沿着腰线从车头滑到车尾，漆面映出天空。背景依次是白色护栏、深蓝的海、雾里的远山，层次由暖到冷。车位于画面左侧三分之一，前方留出行驶空间。没有车标、车牌和文字。`,
    ],
    en: [
      "Coastal roadster",
      "The classic tracking shot of a car campaign. Change the car and the road for a series.",
      `Car: [a red two-seat convertible with soft curves]
Place: [a coastal road in the early morning]
Automotive advertising photograph, tracked exactly from the side. The body is tack sharp while wheels and road streak sideways, as at 80 km/h. Low camera at hub height; one line of morning light runs along the shoulder from nose to tail, the paint mirrors the sky. Behind it a white guard rail, deep blue sea and hills in haze, from warm to cool. The car sits on the left third with room to drive into. No badge, no number plate, no text.`,
    ],
  },
  "leather-handbag": {
    taxonomy: "product-marketing 3d-render fashion-item",
    zh: [
      "焦糖色手袋",
      "一束顶光讲材质，适合皮具、鞋履和腕表的新品海报。",
      `产品：[焦糖色梯形手袋，弧形翻盖，米色缝线，金色方扣]
背景色：[墨绿色]
奢侈品三维渲染，照片级真实。产品正面朝前，放在粗糙的米色洞石台上。唯一的一束窄光从正上方落下，边缘柔和，光束里有极细的浮尘，其余部分沉入背景色。皮革能看到荔枝纹、油边和轻微的使用弯折，金属扣反射出一小块暖光。机位略低于产品中心，产品占画面宽度的一半。画面上方三分之一保持干净。`,
    ],
    en: [
      "Caramel handbag",
      "One beam from above that is all about material. For leather goods, shoes and watches.",
      `Product: [a caramel trapezoid handbag with a curved flap, cream stitching and a square gold clasp]
Background color: [bottle green]
Photorealistic 3D render in the manner of a luxury campaign. The product faces the camera on a rough travertine block. A single narrow beam falls from directly above with soft edges and barely visible dust; everything else sinks into the background colour. Pebbled grain, painted edges and a slight natural fold in the leather, a small warm reflection in the metal. Camera just below the centre of the product, which takes half the width. Keep the upper third clean.`,
    ],
  },
  "lakeside-house": {
    taxonomy: "product-marketing 3d-render architecture-interior",
    zh: [
      "湖畔住宅",
      "建筑方案的黄昏主图，竖线垂直，可以直接放进汇报文件。",
      `建筑：[两层住宅，一层通透的落地玻璃，二层清水混凝土体块向右悬挑四米]
时段：[日落后二十分钟]
建筑效果图，照片级真实，正立面一点透视，所有竖线严格垂直。室内亮着 2700K 的暖光，看得见木质天花、长餐桌和一个走动的人影，用来交代尺度。室外是均匀的蓝色天光，平静的湖面映出完整倒影，只在近处有一点涟漪。背景是两层灰蓝的山。24 毫米移轴镜头，建筑占画面宽度的三分之二。混凝土保留模板缝和孔位。`,
    ],
    en: [
      "House by the lake",
      "The dusk view for an architecture pitch, with true verticals, ready for the presentation.",
      `Building: [a two-storey house, glass walls below, an exposed-concrete volume above that cantilevers four metres to the right]
Time of day: [twenty minutes after sunset]
Photorealistic architectural visualisation, straight-on elevation in one-point perspective with strictly vertical lines. Inside, warm 2700 K light on a timber ceiling, a long dining table and one walking figure for scale. Outside, even blue skylight; the calm lake holds the full reflection with a few ripples close to us. Two layers of grey-blue hills behind. 24 mm shift lens, the house two thirds of the width. The concrete keeps its formwork joints and tie holes.`,
    ],
  },
  "living-room": {
    taxonomy: "product-marketing photography architecture-interior",
    zh: [
      "午后的客厅",
      "家具与软装的场景图，把自家产品写进方括号就能用。",
      `产品：[一张燕麦色三人布艺沙发，圆润的扶手，胡桃木细脚]
家居品牌场景摄影。产品正对镜头靠墙摆放，上面随意搭着一条芥末黄的毯子。旁边是一盏弧形落地灯、一盆高大的龟背竹和一张圆形小边几，几上有一本翻开的书和半杯茶。米白色墙面挂一幅抽象画，人字拼橡木地板。午后三点的阳光从左侧窗户斜射进来，在墙上投下窗格的影子。35 毫米镜头，坐姿高度，横竖线平直。像真的有人住，但没有杂物。`,
    ],
    en: [
      "Living room, three o'clock",
      "A lifestyle set for furniture and homeware. Put your own product into the brackets.",
      `Product: [an oat-coloured three-seat fabric sofa with rounded arms and slim walnut legs]
Lifestyle photograph for a furniture brand. The product stands square to the camera against the wall, a mustard throw tossed over one arm. Beside it an arc lamp, a tall monstera and a small round table with an open book and half a cup of tea. Off-white wall with one abstract painting, oak herringbone floor. Three o'clock sun slants in from a window on the left and lays the shadow of its bars across the wall. 35 mm lens at seated height, straight lines. It looks lived in, without clutter.`,
    ],
  },
  "headphones-main-image": {
    taxonomy: "ecommerce-main-image minimalism product",
    zh: [
      "耳机电商主图",
      "符合平台要求的白底主图，按规格写清占比、投影和禁用元素。",
      `产品：[藏蓝色头戴式耳机，哑光外壳，香槟金色转轴]
电商平台主图。产品正面朝前，悬浮在纯白背景（#FFFFFF）中央，占画面面积的七成五，四边留出相等的空隙。两侧各一块大柔光板，外壳过渡均匀，转轴上有一点清楚的高光，耳罩看得出蛋白皮的细纹。正下方一片很淡的椭圆投影。边缘干净，方便抠图。不要文字、标志、道具、手和倒影。`,
    ],
    en: [
      "Headphones on white",
      "A marketplace main image that meets the rules: coverage, shadow and what must not appear.",
      `Product: [navy over-ear headphones with a matte shell and champagne-gold hinges]
Marketplace main image. The product faces the camera and floats in the centre of a pure white background (#FFFFFF), filling 75 % of the frame with equal margins on all sides. One large softbox on each side gives the shell even gradients, the hinges a single crisp highlight and the ear pads visible fine grain. A very faint oval shadow directly below. Clean edges, easy to cut out. No text, logo, props, hands or mirror reflection.`,
    ],
  },
  "sneaker-main-image": {
    taxonomy: "ecommerce-main-image photography fashion-item",
    zh: [
      "运动鞋主图",
      "鞋类第一张图：正侧面、微微离地，材质分区一眼看清。",
      `产品：[浅灰色网面运动鞋，橙色后跟，藏蓝色鞋带，米白色厚底配生胶大底]
鞋类电商主图，正侧面，鞋头朝左，只有一只。鞋子离地约两厘米，下方投影由实到虚。纯白背景，顶光加左前方补光，网布的孔眼、麂皮拼接和中底的颗粒都能看清，鞋带系得对称。100 毫米微距镜头，f/11，前后都清晰。产品占画面宽度的八成，居中略偏下。没有商标、文字和脚。`,
    ],
    en: [
      "Sneaker, side view",
      "The first picture of a shoe listing: true profile, just off the ground, every material readable.",
      `Product: [a light grey mesh sneaker with an orange heel, navy laces, thick off-white midsole and gum outsole]
Main image of a shoe listing, exact side view, toe to the left, one shoe only. It hovers two centimetres above the ground; the shadow below goes from firm to soft. Pure white background, light from above and a fill from the front left, so that mesh holes, suede panels and midsole grain are all visible and the laces are tied evenly. 100 mm macro lens at f/11, sharp throughout. The shoe takes 80 % of the width, slightly below centre. No logo, no text, no foot.`,
    ],
  },
  "serum-main-image": {
    taxonomy: "ecommerce-main-image photography product",
    zh: [
      "精华液主图",
      "护肤品主图的进阶版：浅水、倒影和一滴正在落下的精华。",
      `产品：[透明滴管瓶，淡金色精华液，白色胶头，瓶身写着“光 30ml”]
护肤品电商主图。瓶子立在一层浅浅的清水里，水面一圈圈涟漪向外扩散，映出瓶身的倒影。滴管悬在瓶口上方，一滴精华正要落下。背景是从浅香槟色到白色的渐变，右后方一块逆光把液体照得通透，玻璃厚度清晰，内部只有三四个小气泡。平视微距，瓶身居中，占画面高度的七成。标签端正清楚，没有其他文字和花瓣。`,
    ],
    en: [
      "Serum in shallow water",
      "A main image with a little drama: ripples, a reflection and one falling drop.",
      `Product: [a clear dropper bottle with pale gold serum and a white bulb, its label reading "GLOW 30 ml"]
Main image for skincare. The bottle stands in a thin layer of clear water; ripples run outward and carry its reflection. The pipette hovers above the neck with one drop about to fall. The background fades from pale champagne to white; a light from the back right makes the liquid glow, shows the thickness of the glass and only three or four tiny bubbles. Macro at eye level, centred, 70 % of the height. The label is straight and readable; no other text, no petals.`,
    ],
  },
  "blind-box-figure": {
    taxonomy: "ecommerce-main-image 3d-render character",
    zh: [
      "盲盒小宇航员",
      "把任何角色做成潮玩公仔，连包装盒一起出图。",
      `角色：[戴透明圆头盔的小宇航员，怀里抱着一颗黄色的星星]
潮流盲盒公仔的产品渲染。三头身，大头小身体，圆眼睛离得略远，脸颊两点腮红，表情有点呆。材质是哑光软胶，头盔是透明亚克力，星星带一层珠光漆，接缝和脚底浇口若隐若现，像真的能拿在手里。公仔站在左边，右后方立着同色系的包装盒，盒子正面印着它的侧影。浅紫色无缝背景，柔和的棚拍光，一圈轮廓光。公仔高约八厘米，微距景深。`,
    ],
    en: [
      "Blind-box astronaut",
      "Turns any character into a collectible toy, with its box.",
      `Character: [a little astronaut in a clear round helmet hugging a yellow star]
Product render of a designer blind-box toy. Three heads tall, big head and small body, round eyes set slightly apart, two blushes, a faintly dazed look. Matte vinyl body, clear acrylic helmet, pearlescent paint on the star, seams just visible, as if you could pick it up. The figure stands on the left; behind it on the right is its box in matching colours with the toy's silhouette on the front. Seamless lilac background, soft studio light with a rim light. The figure is about 8 cm tall, macro depth of field.`,
    ],
  },
} satisfies Cases;
