/** The colours of a scene. The user may replace `accent` by one of `accentChoices`. */
export interface Palette {
  ground: string;
  panel: string;
  ink: string;
  accent: string;
  second: string;
}

const onDark = ["#7C8CFF", "#38D0FF", "#9BE870", "#FFD43B", "#FF8A4C", "#FF6FB5"];
const onLight = ["#2F5BFF", "#5B3DF5", "#0B8F63", "#E8502E", "#D92B5A", "#B8740A"];
const onBlue = ["#FFD43B", "#9BE870", "#A8E6FF", "#FFC2DA"];
const onRed = [...onBlue, "#1D1310"];

/**
 * Each row holds its accent list, then ground, panel, ink, accent and second. paletteOf reads the
 * colours by position, and all five are strings, so two swapped colours still compile. `as const`
 * keeps each row a tuple, so the list and the colours keep separate types.
 */
const palettes = {
  night: [onDark, "#0B0D14", "#1A1E2E", "#F4F5FA", "#7C8CFF", "#4DE3C1"],
  carbon: [onDark, "#111111", "#222222", "#F6F4EE", "#D4FF3F", "#9A8CFF"],
  forest: [onDark, "#0C2B24", "#164237", "#EEF7EC", "#9BE870", "#FFC857"],
  plum: [onDark, "#1E0F33", "#331D57", "#FAF2FF", "#FF6FB5", "#FFB454"],
  ocean: [onDark, "#06202F", "#0F384D", "#EAF8FF", "#38D0FF", "#FFB86B"],
  cobalt: [onBlue, "#1F3DE0", "#1329A8", "#FFFFFF", "#FFD43B", "#FF9EC4"],
  ember: [onRed, "#EE4E2A", "#B93214", "#FFF6EA", "#FFD43B", "#2A1410"],
  sun: [onLight, "#FFD43B", "#FFF6D6", "#1A1708", "#E5382B", "#1F3DE0"],
  paper: [onLight, "#F2ECDF", "#FFFDF8", "#1D1B18", "#E8502E", "#2447D6"],
  snow: [onLight, "#E9EDF4", "#FFFFFF", "#10141F", "#2F5BFF", "#FF8A4C"],
  blush: [onLight, "#FBDDD6", "#FFF7F4", "#3A1420", "#D92B5A", "#FFA53D"],
  mint: [onLight, "#D3F0E0", "#F8FFFB", "#0D2A20", "#0B8F63", "#FF7A59"],
  lilac: [onLight, "#E2DBFF", "#FBF9FF", "#1C1440", "#5B3DF5", "#FF7AB8"],
  chalk: [onLight, "#F3F3F1", "#FFFFFF", "#111113", "#22A565", "#F5A524"],
} as const;

export type PaletteName = keyof typeof palettes;

export function paletteOf(name: PaletteName): Palette {
  const [, ground, panel, ink, accent, second] = palettes[name];
  return { ground, panel, ink, accent, second };
}

/** The palette's own accent first, then those that are readable on its ground. */
export function accentChoices(name: PaletteName): string[] {
  // A Set keeps the first insertion, so an accent that is also in the list moves to the front:
  // forest's #9BE870 is third in onDark and comes out first of six. Carbon's #D4FF3F is not in
  // onDark, so carbon gets seven choices.
  return [...new Set([paletteOf(name).accent, ...palettes[name][0]])];
}

/**
 * Compares the array itself, not its colours, so a row holding a copy of onDark would give false.
 * Cobalt and ember have lists of their own and give false too, despite their light ink.
 */
export const isDarkPalette = (name: PaletteName): boolean => palettes[name][0] === onDark;
