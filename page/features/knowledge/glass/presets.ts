/**
 * Chooses the look of a card's liquid and carries it through the DOM. `llmWikiFluidPreset` derives
 * palette and seed from the article's id, `fluidSettings` writes them as data attributes, and
 * `readFluidSettings` turns these back into values for the renderer, with defaults for what is
 * missing or unreadable. Writer and reader must agree on the attribute names.
 */
export interface FluidPreset {
  /** The two colours of the liquid and that of its shadows, as "#rrggbb". */
  a: string;
  b: string;
  c: string;
  speed: number;
  intensity: number;
  pointer: number;
  seed: number;
}

/**
 * The position matters: the hash picks by index, so adding or reordering palettes can recolour
 * existing articles.
 */
const palettes = [
  { a: "#00e7d2", b: "#3cc8ff", c: "#075f68" },
  { a: "#6ea8ff", b: "#b89bff", c: "#2b3480" },
  { a: "#ffc46b", b: "#ff8a7a", c: "#8a3d3a" },
  { a: "#7fe3a1", b: "#35c9c0", c: "#155e4d" },
  { a: "#ff9ec4", b: "#a99bff", c: "#5c2f78" },
  { a: "#58d3ff", b: "#5b8cff", c: "#143f7d" },
] as const;

const defaults = { ...palettes[0], speed: 0.92, intensity: 1.02, pointer: 0.82, seed: 1.7 };

/** An article keeps its look whenever its card is made. */
export function llmWikiFluidPreset(articleId: string): FluidPreset {
  // For "ab" the hash goes from 97 to 97 · 31 + 98 = 3105, which picks palette 3 and seed 0.1. The
  // unsigned shift keeps it from going negative, so the remainder is a valid index.
  let hash = 0;
  for (const character of articleId) hash = (Math.imul(hash, 31) + character.codePointAt(0)!) >>> 0;
  return { ...defaults, ...palettes[hash % palettes.length]!, seed: (hash % 97) / 10 };
}

/** The data attributes by which a card asks for its glass. */
export function fluidSettings(key: string, { a, b, c, speed, intensity, pointer, seed }: FluidPreset): DOMStringMap {
  // `fluidGlassKey` becomes `data-fluid-glass-key`, the attribute by which the glass manager finds
  // its cards.
  return {
    fluidGlassKey: key,
    fluidA: a,
    fluidB: b,
    fluidC: c,
    fluidSpeed: String(speed),
    fluidIntensity: String(intensity),
    fluidPointer: String(pointer),
    fluidSeed: String(seed),
    fluidSurface: ".08",
  };
}

export function readFluidSettings(card: HTMLElement): FluidPreset & { surface: number } {
  return {
    a: card.dataset.fluidA || defaults.a,
    b: card.dataset.fluidB || defaults.b,
    c: card.dataset.fluidC || defaults.c,
    speed: dataNumber(card, "fluidSpeed", defaults.speed),
    intensity: dataNumber(card, "fluidIntensity", defaults.intensity),
    pointer: dataNumber(card, "fluidPointer", defaults.pointer),
    seed: dataNumber(card, "fluidSeed", defaults.seed),
    surface: dataNumber(card, "fluidSurface", 0.08),
  };
}

function dataNumber(card: HTMLElement, key: string, fallback: number): number {
  // Testing for a finite number keeps a stored 0, which `||` would replace by the default.
  const value = Number.parseFloat(card.dataset[key] ?? "");
  return Number.isFinite(value) ? value : fallback;
}

/** Red, green and blue from 0 to 1. */
export const hexToRgb = (colour: string): number[] =>
  [1, 3, 5].map((start) => Number.parseInt(colour.slice(start, start + 2), 16) / 255);
