const names = [
  "canvas-ground",
  "canvas-placeholder",
  "slice-pick",
  "slice-line",
  "board-pick",
  "board-crop",
  "canvas-handle",
] as const;

// A script reads the colour of a registered property, and only the words of any other.
for (const name of names) {
  CSS.registerProperty({ name: `--${name}`, syntax: "<color>", inherits: true, initialValue: "transparent" });
}

export type CanvasColours = Record<(typeof names)[number], string>;

/** The colours of the theme in which the canvas is shown at this moment. */
export function coloursOf(canvas: HTMLElement): CanvasColours {
  const style = getComputedStyle(canvas);
  return Object.fromEntries(names.map((name) => [name, style.getPropertyValue(`--${name}`)])) as CanvasColours;
}
