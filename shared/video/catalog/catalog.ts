// Expands the families' short entries into the catalog that the page shows.
import { buildEditableSchema } from "./editable-schema.ts";
import { motionFamilies } from "./families.ts";
import type { MotionFamily, StyleEntry } from "./family.ts";
import { isDarkPalette, paletteOf } from "./palettes.ts";
import { AVATAR_GRID_STYLE_KEY, type VideoReelmarkStyle } from "./style.ts";

/**
 * Every card gets this same date, so `updatedAt` cannot put one card before another.
 */
const PUBLISHED_AT = "2026-12-01T00:00:00.000Z";

/**
 * The array stays grouped by family, then card, then variant; only `card.order` interleaves the
 * families. With 20 families, the first card of the second family gets 0 * 20 + 1 = 1 and its
 * second card 21. Variants of one card share its order and the key of its first variant, and
 * differ in `variant`. Adding or moving a family therefore renumbers the cards.
 */
export const videoReelmarkCatalogData: { styles: VideoReelmarkStyle[] } = {
  styles: motionFamilies.flatMap((family, familyIndex) =>
    family.cards().flatMap((variants, cardIndex) =>
      // The gallery takes one card of each family in turn, so that its first screen shows the whole range.
      variants.map((entry, variant) =>
        expand(entry, family, {
          key: variants[0]!.key,
          order: cardIndex * motionFamilies.length + familyIndex,
          variant,
        }),
      ),
    ),
  ),
};

/**
 * A Map has no inherited names, so looking up "constructor" gives undefined. Of two styles with
 * one key, the later would win.
 */
const stylesByKey = new Map(videoReelmarkCatalogData.styles.map((style) => [style.key, style]));

export const findVideoReelmarkStyle = (key: string): VideoReelmarkStyle | undefined => stylesByKey.get(key);

/**
 * `place` is spread into the card, so `card.key` is the key of the first variant, while the
 * style's own `key` is that of this entry.
 */
function expand(
  entry: StyleEntry,
  family: MotionFamily,
  place: { key: string; order: number; variant: number },
): VideoReelmarkStyle {
  const { key, name, description, sample, palette } = entry;
  const words = key.split("-");
  // "ring-share" gives the title "Ring Share" and the component "RingShare". Each part between
  // hyphens needs at least one character, since an empty one has no first letter and would throw
  // while the module loads.
  const capitalized = words.map((word) => (word === "3d" ? "3D" : word[0]!.toUpperCase() + word.slice(1)));
  const component = capitalized.join("");
  const editableSchema = buildEditableSchema(entry, family);
  // A missing member leaves undefined here and a count of 0 leaves 0; the filter drops both, and
  // an empty list becomes "none" below.
  const materials = [sample.pictures && "image", sample.screens && "screenshot", sample.logo && "logo"].filter(
    (material) => typeof material === "string",
  );
  // The component, the preview and the poster are all named after the key, so renaming a style
  // means renaming its scene and files too.
  return {
    key,
    card: {
      ...place,
      title: capitalized.join(" "),
      category: family.id,
      tags: [name, family.name["zh-CN"], family.name["en-US"]],
      description: description["zh-CN"],
      updatedAt: PUBLISHED_AT,
    },
    fit: [family.fit["zh-CN"], family.fit["en-US"], description["en-US"]],
    limitation: family.limitation["zh-CN"],
    materials: materials.length > 0 ? materials : ["none"],
    subject: family.subject.split(" "),
    intent: family.intent.split(" "),
    role: family.role,
    motion: { family: family.id, patterns: words },
    character: [...family.character.split(" "), ...(isDarkPalette(palette) ? ["dark", "深色"] : ["bright", "明亮"])],
    experience: { energy: family.energy, tempo: family.tempo },
    risks: family.risks.split(" "),
    reviewed: true,
    preview: { url: `../assets/video-reelmark-previews/${key}.webm` },
    recipe: {
      motion: description["en-US"],
      family: family.id,
      component,
      palette: paletteOf(palette),
      ...editableSchema.timing,
    },
    evidence: [
      { kind: "scene", locator: key === AVATAR_GRID_STYLE_KEY ? "built in" : `${family.id}/${component}` },
      { kind: "poster", locator: `${key}.jpg` },
    ],
    editableSchema,
    english: { description: description["en-US"], fit: family.fit["en-US"], limitation: family.limitation["en-US"] },
  };
}
