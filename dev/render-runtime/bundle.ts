/*
 * Bundles the player and the driver with Vite in memory, each into the code of one script. The
 * settings in `bundle` override the caller's, so nothing is written to disk.
 */
import { join } from "node:path";
import { build, type InlineConfig, type Rolldown } from "vite";

async function bundle(config: InlineConfig): Promise<string> {
  const result = await build({
    ...config,
    configFile: false,
    publicDir: false,
    logLevel: "error",
    build: { ...config.build, write: false, target: "esnext" },
  });
  // Vite may return one output or a list; `flat` evens that out, and the first chunk is taken.
  return ([result].flat()[0] as Rolldown.RolldownOutput).output[0].code;
}

/** The player with React and the framework. A classic script, since modules don't load from "file:". */
export function bundlePlayer(): Promise<string> {
  return bundle({
    define: { "process.env.NODE_ENV": '"production"' },
    build: { lib: { entry: join(import.meta.dirname, "player", "main.ts"), formats: ["iife"], name: "player" } },
  });
}

export const bundleDriver = (): Promise<string> =>
  bundle({ build: { ssr: join(import.meta.dirname, "driver", "main.ts") } });
