import { join } from "node:path";
import { buildWhenOutdated, builtFolder, checkout } from "./when-outdated.ts";

/** Builds the page and the bridge script. */
export function buildPage(): Promise<void> {
  return buildWhenOutdated(
    "page",
    ["page"],
    [
      {
        root: join(checkout, "page"),
        base: "./",
        build: {
          outDir: join(builtFolder, "page"),
          emptyOutDir: true,
          target: "esnext",
          assetsInlineLimit: 0,
          // The page is read from disk, so its size costs no download.
          chunkSizeWarningLimit: 4_000,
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
    ],
  );
}
