// What a case is for, how it looks and what it shows.
import type { MediaKind } from "../../../../../shared/account/media-models.ts";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import type { PromptLibraryFilters } from "./filters.ts";

/**
 * These keys are plural, while the filters name their choices in the singular; the functions below
 * pair the two by hand.
 */
export type TaxonomyDimension = keyof PromptLibraryCase["taxonomy"];
export type TaxonomyChoices = Pick<PromptLibraryFilters, "useCase" | "style" | "subject">;
/**
 * Filters hold and compare the value. The label is for display only and changes with the language.
 */
export interface TaxonomyOption {
  value: string;
  label: string;
}

type Row = readonly [value: string, chinese: string, english: string];
type Table = Record<TaxonomyDimension, readonly Row[]>;

/**
 * The order of the rows is the order in which the options are offered. This table must stand
 * before the one for videos, which takes rows from it while the module loads.
 */
const IMAGE_TAXONOMY: Table = {
  useCases: [
    ["profile-avatar", "个人资料 / 头像", "Profile / avatar"],
    ["social-media-post", "社交媒体帖子", "Social media post"],
    ["infographic-edu-visual", "信息图 / 教育视觉图", "Infographic / teaching"],
    ["youtube-thumbnail", "YouTube 缩略图", "YouTube thumbnail"],
    ["comic-storyboard", "漫画 / 故事板", "Comic / storyboard"],
    ["product-marketing", "产品营销", "Product marketing"],
    ["ecommerce-main-image", "电商主图", "Shop main image"],
    ["game-asset", "游戏素材", "Game asset"],
    ["poster-flyer", "海报 / 传单", "Poster / flyer"],
    ["app-web-design", "App / 网页设计", "App / web design"],
  ],
  styles: [
    ["photography", "摄影", "Photography"],
    ["cinematic-film-still", "电影 / 电影剧照", "Cinematic / film still"],
    ["anime-manga", "动漫 / 漫画", "Anime / manga"],
    ["illustration", "插画", "Illustration"],
    ["sketch-line-art", "草图 / 线稿", "Sketch / line art"],
    ["comic-graphic-novel", "漫画 / 图画小说", "Comic / graphic novel"],
    ["3d-render", "3D 渲染", "3D render"],
    ["chibi-q-style", "Q 版 / Q 萌风", "Chibi"],
    ["isometric", "等距", "Isometric"],
    ["pixel-art", "像素艺术", "Pixel art"],
    ["oil-painting", "油画", "Oil painting"],
    ["watercolor", "水彩画", "Watercolor"],
    ["ink-chinese-style", "水墨 / 中国风", "Ink / Chinese style"],
    ["retro-vintage", "复古 / 怀旧", "Retro / vintage"],
    ["cyberpunk-sci-fi", "赛博朋克 / 科幻", "Cyberpunk / sci-fi"],
    ["minimalism", "极简主义", "Minimalism"],
  ],
  subjects: [
    ["portrait-selfie", "人像 / 自拍", "Portrait / selfie"],
    ["influencer-model", "网红 / 模特", "Influencer / model"],
    ["character", "角色", "Character"],
    ["group-couple", "团体 / 情侣", "Group / couple"],
    ["product", "产品", "Product"],
    ["food-drink", "食品 / 饮料", "Food / drink"],
    ["fashion-item", "时尚单品", "Fashion item"],
    ["animal-creature", "动物 / 生物", "Animal / creature"],
    ["vehicle", "车辆", "Vehicle"],
    ["architecture-interior", "建筑 / 室内设计", "Architecture / interior"],
    ["landscape-nature", "风景 / 自然", "Landscape / nature"],
    ["cityscape-street", "城市风光 / 街道", "Cityscape / street"],
    ["diagram-chart", "图表", "Diagram / chart"],
    ["text-typography", "文本 / 排版", "Text / typography"],
    ["abstract-background", "摘要 / 背景", "Abstract / background"],
  ],
};

/** Styles and subjects are rows of the image table, so that both media together list none twice. */
const VIDEO_TAXONOMY: Table = {
  useCases: [
    ["product-ad", "产品广告", "Product ad"],
    ["short-drama", "短剧", "Short drama"],
    ["social-clip", "社交短视频", "Social clip"],
    ["brand-film", "品牌片", "Brand film"],
    ["tutorial", "教学", "Tutorial"],
    ["music-video", "MV", "Music video"],
  ],
  styles: IMAGE_TAXONOMY.styles.filter(
    ([value]) => !["sketch-line-art", "chibi-q-style", "isometric", "pixel-art"].includes(value),
  ),
  subjects: IMAGE_TAXONOMY.subjects.filter(([value]) => value !== "diagram-chart"),
};

const tables: Record<MediaKind, Table> = { image: IMAGE_TAXONOMY, video: VIDEO_TAXONOMY };
/**
 * Sets the order of a case's labels and search words.
 */
const dimensions = ["useCases", "styles", "subjects"] as const;

/**
 * The language is read at each call, so options kept from before a change of language still have
 * their old labels. Any language but en-US gets the Chinese label.
 */
const optionOf = ([value, chinese, english]: Row): TaxonomyOption => ({
  value,
  label: currentLanguage() === "en-US" ? english : chinese,
});

/** Any other media means both; a value of both tables keeps its place among the images and takes the videos' label. */
export function promptLibraryTaxonomyOptions(media: string, dimension: TaxonomyDimension): TaxonomyOption[] {
  if (media === "image" || media === "video") return tables[media][dimension].map(optionOf);
  const rows = [...IMAGE_TAXONOMY[dimension], ...VIDEO_TAXONOMY[dimension]];
  // A Map keeps a key at its first place while a later entry replaces its content. The 16 image
  // styles and the 12 video styles, all of them repeats, thus give 16 options; the use cases share
  // no value and give 10 + 6 = 16.
  return [...new Map(rows.map((row) => [row[0], optionOf(row)])).values()];
}

/** The distinct labels in the user's language: use cases, then styles, then subjects. */
export function promptLibraryTaxonomyLabels(item: PromptLibraryCase): string[] {
  return [...new Set(rowsOf(item).map((row) => optionOf(row).label))];
}

/** Both languages, since a search must not depend on the one in which the window is shown. */
export const taxonomySearchWords = (item: PromptLibraryCase): string[] =>
  rowsOf(item).flatMap(([, chinese, english]) => [chinese, english]);

/** A value that the table lacks is its own label. */
function rowsOf({ category, taxonomy }: PromptLibraryCase): Row[] {
  // Each value is looked up in the table of the case's own category. A video with the style
  // "pixel-art", which only the image table has, is therefore labelled and found as "pixel-art". A
  // case without a taxonomy has no rows.
  return dimensions.flatMap((dimension) =>
    (taxonomy?.[dimension] ?? []).map(
      (value): Row => tables[category][dimension].find(([known]) => known === value) ?? [value, value, value],
    ),
  );
}

/**
 * A case may have several values in a dimension, and one equal to the choice is enough, but all
 * three dimensions must agree. Values are compared as they stand, without the tables, so a value
 * that no table lists can match too.
 */
export function matchesPromptLibraryTaxonomy(
  { taxonomy }: PromptLibraryCase,
  { useCase, style, subject }: TaxonomyChoices,
): boolean {
  // Without a taxonomy the lookups give undefined, which the comparison with true turns into a
  // plain false. Such a case passes only if all three choices are "all".
  return (
    (useCase === "all" || taxonomy?.useCases.includes(useCase) === true) &&
    (style === "all" || taxonomy?.styles.includes(style) === true) &&
    (subject === "all" || taxonomy?.subjects.includes(subject) === true)
  );
}

/** Replaces every value that the chosen media doesn't offer by "all". */
export function resolvePromptCorvantaTaxonomyFilters(filters: PromptLibraryFilters): PromptLibraryFilters {
  // With images chosen, the use case "short-drama" becomes "all", as otherwise a choice that isn't
  // among the options would go on hiding cases. "all" is no option itself but comes out unchanged.
  const offered = (dimension: TaxonomyDimension, value: string) =>
    promptLibraryTaxonomyOptions(filters.category, dimension).some((option) => option.value === value) ? value : "all";
  // A new object; the query, model and page are carried over as they were.
  return {
    ...filters,
    useCase: offered("useCases", filters.useCase),
    style: offered("styles", filters.style),
    subject: offered("subjects", filters.subject),
  };
}
