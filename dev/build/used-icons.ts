// The icon fonts bring a rule for each of their nine thousand glyphs, which the window would parse at every start.
import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "postcss";

const glyphRule = /^\.(?<className>(?:ti-(?<name>[a-z0-9-]+))|ri-[a-z0-9-]+):before$/;

/** Every word of the sources that could name an icon: a class such as "ri-add-line", or the "plus" of `icon("plus")`. */
export function wordsOfSources(checkout: string): Set<string> {
  const files = globSync("{page,shared}/**/*.{ts,html}", {
    cwd: checkout,
    exclude: ["**/*.test.ts", "**/*.fixture.ts"],
  });
  const text = files.map((file) => readFileSync(join(checkout, file), "utf8")).join("\n");
  return new Set(text.match(/[a-z0-9]+(?:-[a-z0-9]+)*/g));
}

/** Drops the rules of icons that no word names, so an icon's name must never be put together from parts. */
export function keepUsedIcons(words: ReadonlySet<string>): Plugin {
  return {
    postcssPlugin: "keep-used-icons",
    Once(styles) {
      styles.walkRules(glyphRule, (rule) => {
        const { className = "", name = "" } = glyphRule.exec(rule.selector)?.groups ?? {};
        if (!words.has(className) && !words.has(name)) rule.remove();
      });
    },
  };
}
