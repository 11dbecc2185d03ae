// The family of shapes from which every picture is put together. Each returns SVG markup.

/** `main` and `second` are a picture's two colours; `soft` and `ground` are `main` thinned with paper. */
export type Paint = "main" | "second" | "soft" | "ground" | "paper" | "faint" | "ink";

export const disc = (paint: Paint, x: number, y: number, radius: number): string =>
  `<circle class="${paint}" cx="${x}" cy="${y}" r="${radius}"/>`;

export const block = (paint: Paint, x: number, y: number, width: number, height: number, corner = 5): string =>
  `<rect class="${paint}" x="${x}" y="${y}" width="${width}" height="${height}" rx="${corner}"/>`;

export const pill = (paint: Paint, x: number, y: number, width: number, height: number): string =>
  block(paint, x, y, width, height, Math.min(width, height) / 2);

/** The upper half of a disc. */
export const dome = (paint: Paint, x: number, y: number, radius: number): string =>
  `<path class="${paint}" d="M${x - radius} ${y}a1 1 0 0 1 ${radius * 2} 0z"/>`;

/** The lower half of a disc. */
export const bowl = (paint: Paint, x: number, y: number, radius: number): string =>
  turned(180, x, y, dome(paint, x, y, radius));

/** A polygon with softened corners. */
export const wedge = (paint: Paint, points: string): string =>
  `<polygon class="${paint} softened" points="${points}"/>`;

export const stroke = (paint: Paint, points: string, width = 7): string =>
  `<polyline class="${paint} outline" stroke-width="${width}" points="${points}"/>`;

export const ring = (paint: Paint, x: number, y: number, radius: number, width = 7): string =>
  `<circle class="${paint} outline" stroke-width="${width}" cx="${x}" cy="${y}" r="${radius}"/>`;

export const turned = (degrees: number, x: number, y: number, ...shapes: string[]): string =>
  `<g transform="rotate(${degrees} ${x} ${y})">${shapes.join("")}</g>`;

/** One shape for each value. */
export const each = (values: readonly number[], shape: (value: number, index: number) => string): string =>
  values.map(shape).join("");
