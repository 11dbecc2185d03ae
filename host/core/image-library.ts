import { existsSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type sharp from "sharp";

const LIBRARY = "sharp";

let loading: Promise<typeof sharp> | undefined;

/** A packaged application brings its own copy, built for its platform. */
export function resolveImageLibraryModuleSpecifier({
  platform = process.platform as string,
  resourcesPath = (process as { resourcesPath?: string }).resourcesPath,
} = {}): string {
  if (!resourcesPath || (platform !== "darwin" && platform !== "win32")) return LIBRARY;
  const entry = join(resourcesPath, "image-runtime", "node_modules", LIBRARY, "dist", "index.mjs");
  return existsSync(entry) ? pathToFileURL(entry).href : LIBRARY;
}

/** The image library. It is large and most starts need no images, so it loads with the first one, and only once. */
export function loadImageLibrary(): Promise<typeof sharp> {
  loading ??= load(resolveImageLibraryModuleSpecifier());
  return loading;
}

async function load(specifier: string): Promise<typeof sharp> {
  const { default: factory } = await import(/* @vite-ignore */ specifier);
  if (typeof factory !== "function")
    throw new Error(`${LIBRARY} runtime did not export a callable factory: ${specifier}`);
  return factory;
}
