// The catalog as the workbench shows it.
import { VIDEO_REELMARK_DISPLAY_NAMES } from "../../../../shared/video/catalog/display-names.ts";
import type { VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { withSamplesIn } from "../clip/samples/samples.ts";
import { videoReelmarkPosterUrl, videoReelmarkPreviewUrl } from "../posters.ts";

const FOURTEEN_DAYS = 14 * 24 * 60 * 60 * 1000;
/**
 * The order here is the order of display. A key that the cards lack is skipped by
 * videoReelmarkPopularStyles.
 */
const POPULAR_KEYS = ["bento-light-up", "tilt-reveal", "logo-shrink-wordmark-lockup"];

type Wording = Record<"name" | "description" | "fit" | "limitation", string>;

/**
 * The four wordings keep the catalog's language here. Pass them through worded before showing
 * them.
 */
export interface VideoReelmarkPanelStyle extends Wording {
  key: string;
  cardName: string;
  category: string;
  tags: string[];
  materials: string[];
  sourceMaterialNeed: string[];
  previewUrl: string | undefined;
  posterUrl: string | undefined;
  recipe: string;
  evidence: string[];
  isNew: boolean;
  editableSchema: ClipCustomizationSchema;
  /** The catalog's own texts and their English versions. */
  translations: ReadonlyMap<string, string>;
}

export interface VideoReelmarkGalleryCard {
  id: string;
  name: string;
  category: string;
  tags: string[];
  variants: VideoReelmarkPanelStyle[];
}

/**
 * Flattens a catalog style for display. The name falls back from the display name to the card's
 * title and then to the key, and the fit falls back to the card's description.
 */
export function panelStyle(style: VideoReelmarkStyle): VideoReelmarkPanelStyle {
  const { key, card, limitation, english } = style;
  const name = VIDEO_REELMARK_DISPLAY_NAMES.get(key) ?? card.title ?? key;
  const fit = style.fit[0] ?? card.description;
  // A list that is absent becomes an empty one, so callers needn't check for it.
  const withoutNone = (materials: string[] = []) => materials.filter((material) => material !== "none");
  // Tags are copied and the schema is cloned, so changing a panel style leaves the catalog as it
  // was. The order of the translations matters to worded, which goes through them from the last to
  // the first. If fit fell back to the description, both share one entry and the value given for
  // fit wins.
  return {
    key,
    cardName: card.key,
    name,
    category: card.category,
    tags: [...card.tags],
    description: card.description,
    fit,
    materials: withoutNone(style.materials),
    sourceMaterialNeed: withoutNone(style.sourceMaterialNeed),
    limitation,
    previewUrl: videoReelmarkPreviewUrl(style.preview.url),
    posterUrl: videoReelmarkPosterUrl(key),
    recipe: reviewedRecipe(style),
    evidence: style.evidence.map(({ kind, locator }) => `${kind}: ${locator}`),
    isNew: newWithinFourteenDays(card.updatedAt),
    editableSchema: structuredClone(style.editableSchema),
    translations: new Map([
      [name, card.title ?? key],
      [card.description, english.description],
      [fit, english.fit],
      [limitation, english.limitation],
    ]),
  };
}

/**
 * A text of the style in the window's language. A model's explanation in `fit` is shown as it was written, except for the
 * texts of the style that it cites.
 */
export function worded({ translations, ...style }: VideoReelmarkPanelStyle, text: keyof Wording): string {
  const own = style[text];
  if (currentLanguage() !== "en-US") return own;
  // The longer texts come last, and may hold the name.
  const cited = [...translations].reverse();
  // A text that is a catalog text as a whole is looked up directly. Otherwise the catalog texts
  // inside it are replaced one after another, each at its first occurrence, so "It holds your
  // picture: " plus the fit keeps its beginning and gets the English fit. An entry without an
  // English version is passed over. The replacement is a function because a dollar sign in a plain
  // replacement string has a special meaning.
  return (
    translations.get(own) || cited.reduce((shown, [from, to]) => (to ? shown.replace(from, () => to) : shown), own)
  );
}

/** What the user may edit in the style, with its samples in the window's language. */
export const schemaOf = ({ editableSchema }: VideoReelmarkPanelStyle): ClipCustomizationSchema =>
  withSamplesIn(currentLanguage(), editableSchema);

export function videoReelmarkPanelCards(catalog: { styles: VideoReelmarkStyle[] }): VideoReelmarkGalleryCard[] {
  // A card stands where the order of its first style puts it, and a missing order counts as 0:
  // orders 2, none and 1 come out as none, 1, 2.
  return [...Map.groupBy(catalog.styles, (style) => style.card.key)]
    .sort(([, [one]], [, [other]]) => (one!.card.order ?? 0) - (other!.card.order ?? 0))
    .map(([id, styles]) => {
      const variants = styles.map(panelStyle);
      // Read before the variants are sorted in place below. The card is named after the style that
      // the catalog lists first, which needn't be the first by key.
      const { name, category, tags } = variants[0]!;
      return { id, name, category, tags: [...tags], variants: variants.sort((a, b) => a.key.localeCompare(b.key)) };
    });
}

/**
 * Without a key, or with an unknown one, the result is undefined.
 */
export const findStyle = (cards: VideoReelmarkGalleryCard[], key?: string): VideoReelmarkPanelStyle | undefined =>
  cards.flatMap((card) => card.variants).find((style) => style.key === key);

export const videoReelmarkPopularStyles = (cards: VideoReelmarkGalleryCard[]): VideoReelmarkPanelStyle[] =>
  POPULAR_KEYS.flatMap((key) => findStyle(cards, key) ?? []);

function newWithinFourteenDays(updatedAt: string): boolean {
  // An unreadable date gives NaN, which fails both comparisons, and a date in the future gives a
  // negative age. Neither counts as new, while an age of exactly fourteen days still does.
  const age = Date.now() - Date.parse(updatedAt);
  return age >= 0 && age <= FOURTEEN_DAYS;
}

/**
 * Builds the plain text that the recipe drawer shows and copies, with one indented line for each
 * colour of the palette.
 */
function reviewedRecipe({ key, recipe, experience, editableSchema }: VideoReelmarkStyle): string {
  return [
    `style: ${key}`,
    `motion: ${recipe.motion}`,
    `family: ${recipe.family} (${experience.energy}, ${experience.tempo})`,
    `timing: ${recipe.durationInFrames} frames at ${recipe.fps} fps`,
    `content: ${editableSchema.fields.map((field) => field.fieldId).join(", ")}`,
    "palette:",
    ...Object.entries(recipe.palette).map(([role, color]) => `  ${role}: ${color}`),
  ].join("\n");
}
