import { join } from "node:path";
import { cutIconFonts, keepUsedIcons, wordsOfSources } from "./used-icons.ts";
import { buildWhenOutdated, builtFolder, checkout } from "./when-outdated.ts";

/** Builds the page and the bridge script. */
export function buildPage(): Promise<void> {
  const glyphs = new Set<string>();
  return buildWhenOutdated("page", ["page"], () => [
    {
      root: join(checkout, "page"),
      base: "./",
      css: { postcss: { plugins: [keepUsedIcons(wordsOfSources(checkout), glyphs)] } },
      plugins: [cutIconFonts(glyphs)],
      build: {
        outDir: join(builtFolder, "page"),
        emptyOutDir: true,
        target: "esnext",
        assetsInlineLimit: 0,
        // The page is read from disk, so its size costs no download.
        chunkSizeWarningLimit: 4_000,
        // Left alone, the bundler gives a file of its own to whatever a lazy panel shares with the start, and the start
        // would ask for more files with every feature.
        rolldownOptions: {
          input: ["index.html", "preview-frame.html"].map((name) => join(checkout, "page", name)),
          output: {
            codeSplitting: {
              // The preview frame is a page of its own, without scripts of ours.
              groups: [{ name: "start", tags: ["$initial"], test: (id) => !id.endsWith("preview-frame.html") }],
            },
          },
        },
      },
    },
    {
      build: {
        outDir: join(builtFolder, "bridge"),
        target: "esnext",
        lib: {
          entry: join(checkout, "bridge", "main-bridge.ts"),
          formats: ["iife"],
          name: "bridge",
          fileName: () => "main-bridge.js",
        },
      },
    },
  ]);
}
