import { interpolate } from "./interpolate.ts";

let brush: OffscreenCanvasRenderingContext2D | undefined;

/** Red, green, blue and alpha of any CSS colour, as the browser reads it. */
function channelsOf(color: string): number[] {
  brush ??= new OffscreenCanvas(1, 1).getContext("2d")!;
  brush.fillStyle = "transparent";
  // The relative form makes the browser write every colour as "color(srgb r g b / alpha)".
  brush.fillStyle = `color(from ${color} srgb r g b / alpha)`;
  const [red = 0, green = 0, blue = 0, alpha = 1] = brush.fillStyle.match(/-?[\d.]+(e-?\d+)?/g)?.map(Number) ?? [];
  return [red * 255, green * 255, blue * 255, alpha];
}

export function interpolateColors(input: number, inputRange: readonly number[], colors: readonly string[]): string {
  const stops = colors.map(channelsOf);
  const channel = (index: number) =>
    interpolate(
      input,
      inputRange,
      stops.map((stop) => stop[index]!),
      { extrapolateLeft: "clamp", extrapolateRight: "clamp" },
    );
  return `rgba(${[0, 1, 2].map((index) => Math.round(channel(index))).join(", ")}, ${Number(channel(3).toFixed(3))})`;
}
