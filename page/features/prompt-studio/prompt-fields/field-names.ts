// Tells which field a name in a prompt means.
import { FIELD_DEFINITIONS, type FieldDefinition } from "./field-definitions.ts";

/** Lets "background_color", "Background color" and "background-color" meet. */
export const normalizeSemantic = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[\s_-]+/g, " ")
    .trim();

/**
 * The keys are normalized, so a lookup has to normalize its name too. The ready pairs are
 * reversed, not the table, which keeps its order.
 */
export const SEMANTIC_BY_ALIAS: ReadonlyMap<string, FieldDefinition> = new Map(
  // Reversed, since the last entry of a map wins.
  FIELD_DEFINITIONS.flatMap((definition) =>
    definition.aliases.map((alias) => [normalizeSemantic(alias), definition] as const),
  ).reverse(),
);

/**
 * Finds a row by any of its names, not by the key alone: "brand_name" is looked up as "brand
 * name".
 */
export const definitionOf = (semanticKey: string): FieldDefinition | undefined =>
  SEMANTIC_BY_ALIAS.get(normalizeSemantic(semanticKey));

/** The first pattern that a whole name matches gives the field. */
const NAME_PATTERNS: readonly (readonly [pattern: RegExp, semanticKey: string])[] = [
  [/^(?:image|img) ?\d+$|^image references$|\breference image ?\d+\b/, "reference_image"],
  [/^(?:video|vid) ?\d+$/, "reference_video"],
  [/^audio ?\d+$/, "reference_audio"],
  [/^colou?r ?\d+$/, "color"],
  [/^feature ?\d+$/, "feature"],
  [/^tagline ?(?:one|two|three|\d+)$/, "tagline"],
  [/^product ?\d+$/, "product"],
  [/^landmark ?\d+$/, "landmark"],
  [/^landscape ?\d+$/, "scene"],
  [/^(?=.*\bcolou?r\b).*\b(?:hex|top|bottom|left|right)\b/, "color"],
  [/^upload\b.*\bimage\b/, "reference_image"],
  [/^upload\b.*\bvideo\b/, "reference_video"],
  [/^upload\b.*\baudio\b/, "reference_audio"],
];

/** For a name that tells the user what to do: "insert your brand name". */
const INSTRUCTION_PATTERNS: typeof NAME_PATTERNS = [
  [/\bbackground colou?r\b/, "background_color"],
  [/\bbrand colou?r\b/, "brand_color"],
  [/\bbrand name\b/, "brand_name"],
  [/\bproduct name\b/, "product_name"],
  [/\bproduct (?:type|category)\b/, "product_type"],
  [/\b(?:app|company) name\b/, "app_company"],
  [/\b(?:person|full) name\b/, "person_name"],
  [/\b(?:wall|building)\b/, "scene"],
  [/\btitle\b/, "title"],
  [/\b(?:tagline|slogan)\b/, "tagline"],
  [/\b(?:word|text|copy)\b/, "text"],
  [/\b(?:idea|context)\b/, "context"],
  [/\b(?:cocktail|dish|food|drink)\b/, "food_dish"],
  [/\b(?:prop|object|item)\b/, "object"],
  [/\bproduct\b/, "product"],
  [/\b(?:location|place)\b/, "location"],
  [/\b(?:scene|background)\b/, "scene"],
  [/\b(?:material|surface|texture)\b/, "material"],
  [/\bstyle\b/, "style"],
  [/\bcolou?r\b/, "color"],
];

const matching = (patterns: typeof NAME_PATTERNS, name: string) => {
  // The first match wins, so narrow patterns have to stand before wide ones: "product name" before
  // "product", "background color" before "color".
  const key = patterns.find(([pattern]) => pattern.test(name))?.[1];
  return key && definitionOf(key);
};

/**
 * Goes from the surest reading to the loosest: the whole name, the patterns for names, the name
 * without its instruction words, and last a single word within an instruction. The whole name has
 * to come first, since "type of product" is an alias that would lose its "type".
 */
export function semanticDefinition(value: string): FieldDefinition | undefined {
  const name = normalizeSemantic(value);
  // "your" is taken off twice because it may follow a verb: "insert your product here" becomes
  // "your product here", then "product here", then "product".
  const bare = name
    .replace(/^(?:your|insert|enter|type|describe|upload|replace with|use) /, "")
    .replace(/^your /, "")
    .replace(/ (?:here|input|value|placeholder)$/, "")
    .trim();
  // The loosest patterns are tried only for a name that opens with a verb of instruction.
  // "describe the wall behind her" gives scene, while a mere description with "wall" in it gives
  // nothing.
  return (
    SEMANTIC_BY_ALIAS.get(name) ||
    matching(NAME_PATTERNS, name) ||
    SEMANTIC_BY_ALIAS.get(bare) ||
    (/^(?:insert|enter|type|describe|upload)\b/.test(name) && matching(INSTRUCTION_PATTERNS, name)) ||
    undefined
  );
}

/** For an example in the place of a name: "Style: watercolour" or "ceramic surface". */
export function semanticDefinitionFromExample(value: string): FieldDefinition | undefined {
  // Takes what stands before the first colon, or the whole value if there is none: "Style:
  // watercolour" is looked up as "Style".
  const [name = ""] = value.split(/[:：]/, 1);
  const words = normalizeSemantic(value).split(" ");
  // The last word usually names the thing in English: "ceramic surface" is unknown as a whole, but
  // "surface" leads to material. A single word has been tried already.
  return semanticDefinition(name.trim()) ?? (words.length > 1 ? semanticDefinition(words.at(-1)!) : undefined);
}
