import { existsSync, readdirSync, statSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { InlineConfig } from "vite";

export const checkout = join(import.meta.dirname, "..", "..");
export const builtFolder = join(checkout, "dist");

const sources = ["page", "bridge", "shared", "resources", "package-lock.json", "dev/build"];
const common: InlineConfig = { configFile: false, logLevel: "warn", publicDir: false };

/** Builds the page and the bridge script, unless what they are made of is older than the last build. */
export async function buildPage(): Promise<void> {
  const stamp = join(builtFolder, "built");
  const newest = Math.max(...sources.map((path) => newestChange(join(checkout, path))));
  if (existsSync(stamp) && statSync(stamp).mtimeMs > newest) return;
  const { build } = await import("vite");
  await Promise.all([
    build({
      ...common,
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
    }),
    build({
      ...common,
      root: checkout,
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
    }),
  ]);
  await writeFile(stamp, "");
}

function newestChange(path: string): number {
  const entry = statSync(path);
  if (!entry.isDirectory()) return entry.mtimeMs;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))));
}
