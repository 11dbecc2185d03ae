/*
 * Runs a set of Vite builds only when their sources changed after the last successful run. A stamp
 * file per name holds that moment as its modification time, and the newest change below the source
 * paths is compared with it. Vite is imported after that check, so an up-to-date build doesn't pay
 * for loading it.
 */
import { existsSync, readdirSync, statSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { InlineConfig } from "vite";

export const checkout = join(import.meta.dirname, "..", "..");
export const builtFolder = join(checkout, "dist");

const commonSources = ["bridge", "shared", "resources", "package-lock.json", "dev/build"];
const common: InlineConfig = {
  configFile: false,
  logLevel: "warn",
  publicDir: false,
  root: checkout,
  build: { rolldownOptions: { checks: { bundlerTimings: false } } },
};

/** Runs the builds, unless what they are made of is older than their last run. */
export async function buildWhenOutdated(name: string, sources: string[], builds: () => InlineConfig[]): Promise<void> {
  // Written after all builds succeed, so a failed run is repeated next time.
  const stamp = join(builtFolder, `${name}-built`);
  const newest = Math.max(...[...sources, ...commonSources].map((path) => newestChange(join(checkout, path))));
  if (existsSync(stamp) && statSync(stamp).mtimeMs > newest) return;
  const { build, mergeConfig } = await import("vite");
  await Promise.all(builds().map((config) => build(mergeConfig(common, config))));
  await writeFile(stamp, "");
}

/**
 * A folder's own time counts too, which reveals a removed file.
 */
export function newestChange(path: string): number {
  const entry = statSync(path);
  if (!entry.isDirectory()) return entry.mtimeMs;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))));
}
