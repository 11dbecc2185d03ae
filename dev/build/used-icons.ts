// The icon fonts bring nine thousand glyphs and a rule for each, which the window would load at every start.
import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Rule, Plugin as StylePlugin } from "postcss";
import subsetFont from "subset-font";
import type { Plugin } from "vite";

const glyphRule = /^\.(?<className>(?:ti-(?<name>[a-z0-9-]+))|ri-[a-z0-9-]+):before$/;
const iconFont = /^(tabler-icons|remixicon)\b/;

/** Every word of the sources that could name an icon: a class such as "ri-add-line", or the "plus" of `icon("plus")`. */
export function wordsOfSources(checkout: string): Set<string> {
  const files = globSync("{page,shared}/**/*.{ts,html}", {
    cwd: checkout,
    exclude: ["**/*.test.ts", "**/*.fixture.ts"],
  });
  const text = files.map((file) => readFileSync(join(checkout, file), "utf8")).join("\n");
  return new Set(text.match(/[a-z0-9]+(?:-[a-z0-9]+)*/g));
}

/**
 * Drops the rules of icons that no word names, so an icon's name must never be put together from parts. Adds the
 * characters of those that stay to `glyphs`.
 */
export function keepUsedIcons(words: ReadonlySet<string>, glyphs = new Set<string>()): StylePlugin {
  return {
    postcssPlugin: "keep-used-icons",
    Once(styles) {
      styles.walkRules(glyphRule, (rule) => {
        const { className = "", name = "" } = glyphRule.exec(rule.selector)?.groups ?? {};
        if (!words.has(className) && !words.has(name)) rule.remove();
        else glyphs.add(glyphOf(rule));
      });
      // The window reads the one format. Each file named here would be built.
      styles.walkDecls("src", (source) => {
        const [modern] = /url\([^)]*\.woff2[^)]*\) format\("woff2"\)/.exec(source.value) ?? [];
        if (modern) source.value = modern;
        else if (/\.eot/.test(source.value)) source.remove();
      });
    },
  };
}

function glyphOf(rule: Rule): string {
  const [, code = ""] = /content:\s*"\\([0-9a-f]+)/i.exec(rule.toString()) ?? [];
  return code && String.fromCodePoint(Number.parseInt(code, 16));
}

/** Leaves these characters in the icon fonts of the build. */
export const cutIconFonts = (glyphs: ReadonlySet<string>): Plugin => ({
  name: "cut-icon-fonts",
  async generateBundle(_options, bundle) {
    const fonts = Object.values(bundle).filter((file) => file.type === "asset" && iconFont.test(file.names[0] ?? ""));
    for (const font of fonts) {
      if (font.type !== "asset") continue;
      const options = { targetFormat: "woff2", noLayoutClosure: true } as const;
      font.source = await subsetFont(Buffer.from(font.source), [...glyphs].join(""), options);
    }
  },
});
