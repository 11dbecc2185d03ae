// The fields that prompts ask their reader to fill in, and the names by which they do so.
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { currentLanguage } from "../../../texts/texts.ts";

/**
 * What a name in a prompt resolves to. candidateOf copies the key, label and kind from here into
 * each candidate, with "replacement" where there is no kind: "[brand]" becomes a replacement and
 * "[ratio]" a setting. The kind also decides what a click on the chip does, since the editor opens
 * its box only for fields without one and passes the key of the others to onReference or
 * onSetting.
 */
export interface FieldDefinition {
  /**
   * Reaches the caller of the editor through onReference and onSetting, so renaming one changes
   * what those callbacks receive. NAME_PATTERNS, INSTRUCTION_PATTERNS and SENTINELS name rows by
   * this key as well. It is looked up through the same map as the aliases, so a key that an
   * earlier row already has as an alias would lead definitionOf to that earlier row.
   */
  semanticKey: string;
  /**
   * In the current language at the moment it is read. candidateOf reads it once, so a candidate
   * keeps the language that was in use when it was made.
   */
  readonly label: string;
  /** Absent for a field that the user fills in. */
  kind?: "reference" | "setting";
  /**
   * Case, underscores, hyphens and repeated spaces don't matter here, since both the alias and the
   * name from the prompt go through normalizeSemantic before they are compared. Articles and
   * plurals do matter, which is why "ingredient" lists "ingredients".
   */
  aliases: readonly string[];
}

/**
 * Makes one row of the table. The aliases come as one string split at ASCII commas, so an alias
 * can't contain one, and the key and the Chinese label are put before them. The row for
 * brand_color starts with "brand_color", "品牌色", "brand colour". The English label isn't added:
 * "Place" is found for location only because "place" is in its list. A trailing comma would add an
 * empty alias, and then an empty name would resolve to that row.
 */
function field(
  semanticKey: string,
  chinese: string,
  english: string,
  aliases: string,
  kind?: FieldDefinition["kind"],
): FieldDefinition {
  // The Record type asks for a label in each language, so a language added to Language doesn't
  // compile until it has one here.
  const labels: Record<Language, string> = { "zh-CN": chinese, "en-US": english };
  // The object has to be passed on as it is. Spreading it into another would call the getter once
  // and leave a fixed string in its place.
  return {
    semanticKey,
    // A getter, because the table is built once when the module loads. A plain string would hold
    // the language of that moment and stay the same after the user switches.
    get label() {
      return labels[currentLanguage()];
    },
    ...(kind && { kind }),
    aliases: [semanticKey, chinese, ...aliases.split(",").map((alias) => alias.trim())],
  };
}

/** An alias that two rows have belongs to the first. */
export const FIELD_DEFINITIONS: readonly FieldDefinition[] = [
  field(
    "reference_image",
    "参考图",
    "Reference image",
    "reference photo, image reference, source image, input image, 参考图片, 图片参考",
    "reference",
  ),
  field(
    "reference_video",
    "参考视频",
    "Reference video",
    "video reference, source video, input video, 视频参考",
    "reference",
  ),
  field(
    "reference_audio",
    "参考音频",
    "Reference audio",
    "audio reference, source audio, input audio, 音频参考",
    "reference",
  ),
  field("ratio", "画面比例", "Aspect ratio", "aspect ratio, image ratio, 比例, 宽高比, 长宽比", "setting"),
  field("model", "模型", "Model", "ai model, image model, video model, 生成模型", "setting"),
  field(
    "resolution",
    "分辨率",
    "Resolution",
    "image resolution, video resolution, output resolution, 清晰度",
    "setting",
  ),
  field("duration", "时长", "Duration", "video duration, video length, clip length, 视频时长", "setting"),

  field("product", "产品", "Product", "product here, item for sale, 商品, 产品图"),
  field("product_name", "产品名称", "Product name", "name of the product, name of product, 产品名, 商品名称, 商品名"),
  field("product_type", "产品类别", "Product type", "product category, type of product, 产品类型, 商品类别, 品类"),
  field("brand_name", "品牌名称", "Brand name", "brand, name of the brand, 品牌, 品牌名"),
  field("brand_color", "品牌色", "Brand color", "brand colour, brand colors, brand colours, 品牌颜色"),
  field("logo", "标志", "Logo", "brand logo, company logo, 品牌标志, 徽标"),
  field(
    "app_company",
    "应用或公司",
    "App or company",
    "app name, app, company name, company, business name, startup name, 公司, 公司名称, 应用名称",
  ),
  field("industry", "行业", "Industry", "sector, niche, field of work, 领域"),
  field("audience", "目标人群", "Audience", "target audience, target group, customer, 受众, 目标用户, 目标受众"),
  field("price", "价格", "Price", "price tag, cost, discount, offer, 售价, 优惠, 折扣"),
  field("call_to_action", "行动号召", "Call to action", "cta text, cta button, button text, 按钮文字"),

  field(
    "person_name",
    "人物姓名",
    "Name",
    "name, full name, person, character name, your name, 姓名, 名字, 人名, 角色名",
  ),
  field("subject", "主体", "Subject", "main subject, central subject, main object, 主角, 画面主体"),
  field("character", "角色", "Character", "main character, hero, protagonist, 人物"),
  field("animal", "动物", "Animal", "pet, creature, species, breed, 宠物, 物种"),
  field("profession", "职业", "Profession", "occupation, job, role, job title, 职位, 身份"),
  field("age", "年龄", "Age", "age group, 年龄段"),
  field("gender", "性别", "Gender", "man or woman, man/woman"),
  field("nationality", "国籍", "Nationality", "ethnicity, 民族"),
  field("hairstyle", "发型", "Hairstyle", "hair, hair color, hair colour, 发色"),
  field("outfit", "服装", "Outfit", "clothing, clothes, costume, dress, 服饰, 衣服, 穿搭"),
  field("expression", "表情", "Expression", "facial expression, emotion, 情绪"),
  field("pose", "姿势", "Pose", "body pose, gesture, 动作姿势, 姿态"),
  field("action", "动作", "Action", "activity, movement, verb, 行为"),

  field(
    "scene",
    "场景",
    "Scene",
    "setting, environment, landscape, background, backdrop, room, interior, 背景, 环境, 房间",
  ),
  field("background_color", "背景色", "Background color", "background colour, backdrop color, 背景颜色, 底色"),
  field("location", "地点", "Place", "place, venue, 位置, 地方"),
  field("landmark", "地标", "Landmark", "famous landmark, monument, 标志性建筑"),
  field("city", "城市", "City", "city name, name of the city, town, 城市名称"),
  field("country", "国家", "Country", "country name, region, 地区"),
  field("building", "建筑", "Building", "house, architecture, 房屋"),
  field("vehicle", "交通工具", "Vehicle", "car, car model, motorcycle, 汽车, 车型"),
  field("plant", "植物", "Plant", "flower, tree, 花, 花卉"),
  field("season", "季节", "Season", "time of year"),
  field("time_of_day", "时段", "Time of day", "daytime, time, 时间, 时刻"),
  field("weather", "天气", "Weather", "weather condition, 气候"),
  field("era", "年代", "Era", "time period, decade, century, year, 时代, 年份"),
  field("date", "日期", "Date", "event date, 活动日期"),
  field("event", "活动", "Event", "occasion, holiday, festival, event name, 节日, 活动名称"),

  field("food_dish", "美食", "Food", "food, dish, drink, meal, cocktail, recipe, cuisine, 菜品, 食物, 饮品, 菜名"),
  field("ingredient", "食材", "Ingredient", "ingredients, flavor, flavour, 配料, 口味"),
  field("object", "物品", "Object", "item, prop, thing, everyday object, 道具, 物体"),
  field("material", "材质", "Material", "surface, texture, fabric, 材料, 质感, 纹理"),
  field("shape", "形状", "Shape", "form, silhouette, 造型"),
  field("pattern", "图案", "Pattern", "print, motif, 花纹"),
  field("feature", "卖点", "Feature", "key feature, selling point, benefit, 特点, 功能"),
  field("quantity", "数量", "Number", "number, amount, count, 个数"),

  field("title", "标题", "Title", "headline, main title, heading, 主标题, 大标题"),
  field("subtitle", "副标题", "Subtitle", "subheading, sub headline, 小标题"),
  field("tagline", "标语", "Tagline", "slogan, motto, 口号, 广告语, 宣传语"),
  field("text", "文字", "Text", "copy, words, message, caption, body text, word, quote, 文案, 内容, 文本, 字样"),
  field("topic", "主题", "Topic", "theme, subject matter, 话题"),
  field(
    "context",
    "补充信息",
    "Context",
    "idea, background information, details, description, 语境, 补充语境, 描述, 创意",
  ),
  field("language", "语言", "Language", "text language, 文字语言"),
  field("font", "字体", "Font", "typeface, font style, typography, 字体风格"),

  field("style", "风格", "Style", "art style, visual style, aesthetic, artistic style, 艺术风格, 画风, 视觉风格"),
  field("mood", "氛围", "Mood", "atmosphere, vibe, tone, feeling, 气氛, 基调"),
  field("lighting", "光线", "Lighting", "light, light source, 灯光, 光影"),
  field(
    "color",
    "颜色",
    "Color",
    "colour, colors, colours, color palette, colour palette, color scheme, main color, 色彩, 配色, 主色",
  ),
  field("camera", "镜头", "Camera", "camera angle, camera movement, angle, lens, shot type, 机位, 视角, 运镜"),
  field("composition", "构图", "Composition", "layout, framing, 版式, 布局"),
  field("genre", "类型", "Genre", "movie genre, music genre, film genre, 题材"),
];

/**
 * Ties a phrase to the row it stands for. The English patterns have no i flag, so "YOUR BRAND NAME
 * HERE" matches as a whole and "your brand" doesn't match. One key may have several entries, as
 * text has. Where one phrase begins like another, the shorter pattern has to rule out the longer:
 * the one for product refuses a following "NAME", which leaves "YOUR PRODUCT NAME" to
 * product_name.
 */
interface Sentinel {
  /**
   * A plain string, so the compiler doesn't notice a key that no row of FIELD_DEFINITIONS has.
   */
  semanticKey: string;
  /** Has to be global. */
  pattern: RegExp;
}

/** Texts that stand for a field without any brackets. Capitals tell them from a sentence about "your brand". */
export const SENTINELS: readonly Sentinel[] = [
  { semanticKey: "brand_name", pattern: /\bYOUR[ _]BRAND(?:[ _]NAME)?(?:[ _]HERE)?\b/g },
  { semanticKey: "product_name", pattern: /\bYOUR[ _]PRODUCT[ _]NAME(?:[ _]HERE)?\b/g },
  { semanticKey: "product", pattern: /\bYOUR[ _]PRODUCT(?:[ _]HERE)?\b(?![ _]NAME)/g },
  { semanticKey: "logo", pattern: /\bYOUR[ _]LOGO(?:[ _]HERE)?\b/g },
  { semanticKey: "tagline", pattern: /\b(?:YOUR|INSERT)[ _](?:TAGLINE|SLOGAN)(?:[ _]HERE)?\b/g },
  { semanticKey: "title", pattern: /\b(?:YOUR|INSERT)[ _](?:TITLE|HEADLINE)(?:[ _]HERE)?\b/g },
  { semanticKey: "text", pattern: /\b(?:YOUR|INSERT)[ _]TEXT(?:[ _]HERE)?\b/g },
  { semanticKey: "text", pattern: /(?:在此处?|在这里)(?:输入|填写|填入)(?:你的|您的)?(?:文字|文案|内容)/g },
  { semanticKey: "brand_name", pattern: /(?:XX+|××+|某某)品牌/gi },
  { semanticKey: "product", pattern: /(?:XX+|××+|某某)产品/gi },
];

/** Opens a list of values that the user may change, one a line. */
export const USER_INPUT_BLOCK =
  /^(?:#+\s*|\*\*\s*)?(?:user (?:inputs?|customi[sz]ations?|variables)|customi[sz]able (?:fields|inputs|variables)|(?:your )?inputs?|variables|用户输入|自定义(?:内容|字段|变量)?|可替换(?:内容|字段)?|请填写(?:以下内容)?)\s*(?:\*\*)?\s*[:：]?\s*(?:\*\*)?$/i;

/**
 * Gives each name bare and then with 1 to 20: "shot" becomes "shot", "shot 1" and so on to "shot
 * 20", 21 entries in all, and "shot 21" isn't among them. They are in lower case with single
 * spaces because the set is asked with normalized text, which turns "Shot_3" into "shot 3". The
 * bare name has to stay first: the call for "scene" drops it with slice(1), so that "[scene]"
 * remains a field while "[scene 1]" is a storyboard label.
 */
const numbered = (names: readonly string[]): string[] =>
  names.flatMap((name) => [name, ...Array.from({ length: 20 }, (_, index) => `${name} ${index + 1}`)]);

/** What brackets hold in a storyboard: the names of its parts. */
export const EXCLUDED_BRACKET_LABELS: ReadonlySet<string> = new Set([
  ...numbered(["shot", "cut", "clip", "act", "part", "section", "beat", "panel", "frame", "镜头", "分镜", "片段"]),
  ...numbered(["scene"]).slice(1),
  ...["hook", "intro", "outro", "opening", "ending", "opening scene", "final scene", "opening shot", "closing shot"],
  ...[
    "final shot",
    "transition",
    "close up",
    "wide shot",
    "medium shot",
    "establishing shot",
    "b roll",
    "cta",
    "end card",
  ],
  ...["voiceover", "voice over", "vo", "narrator", "narration", "dialogue", "sfx", "sound effects", "music", "bgm"],
  ...["开场", "结尾", "转场", "特写", "全景", "中景", "远景", "近景", "旁白", "字幕", "音乐", "音效", "台词"],
]);
