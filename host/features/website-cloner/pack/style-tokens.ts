/*
 * Picks design values out of style samples by pattern, each kind with its own limit. The
 * breakpoints are fixed lines and don't depend on the samples.
 */
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import type { DesignTokens } from "./pack-records.ts";

export function extractStyleTokensFromSamples(samples: readonly string[]): DesignTokens {
  const text = samples.join("\n");
  const found = (pattern: RegExp, most: number) =>
    firstDistinct(
      (text.match(pattern) ?? []).map((value) => value.trim()),
      most,
    );
  // Spacing keeps its "padding=" or "gap=", since the list mixes both. The lookbehinds drop the
  // key where a list holds one kind. A value ends at a semicolon or line break.
  return {
    colors: found(/rgba?\([^()]*\)|#[\da-f]{3,8}/gi, 24),
    typography: found(/(?<=font=)[^;\n]*/g, 16),
    spacing: found(/(?:padding|gap)=[^;\n]+/g, 16),
    radii: found(/(?<=radius=)[^;\n]*/g, 16),
    shadows: found(/(?<=shadow=)[^;\n]*/g, 12),
    breakpoints: [
      "desktop: 1440px evidence viewport",
      "tablet: 768px evidence viewport",
      "mobile: 390px evidence viewport",
    ],
  };
}
