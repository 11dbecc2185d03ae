// Loading the host's many source files one by one takes more than twice as long as loading one.
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Plugin } from "vite";
import { buildWhenOutdated, builtFolder, checkout } from "./when-outdated.ts";

const outDir = join(builtFolder, "host");

/** Code that finds a file from its own place means the place of its source. */
const keepSourcePlaces: Plugin = {
  name: "keep-source-places",
  transform: {
    filter: { code: "import.meta." },
    handler(code, file) {
      const places = { dirname: dirname(file), filename: file, url: pathToFileURL(file).href };
      return code.replace(/import\.meta\.(dirname|filename|url)\b/g, (_, name: keyof typeof places) =>
        JSON.stringify(places[name]),
      );
    },
  },
};

export function buildHost(): Promise<void> {
  const build = { ssr: join(checkout, "host", "shell", "main.ts"), outDir, target: "esnext" };
  return buildWhenOutdated("host", ["host", "desktop"], () => [
    { plugins: [keepSourcePlaces], ssr: { noExternal: ["zod"] }, build },
  ]);
}

export async function loadHost(): Promise<typeof import("../../host/shell/main.ts")> {
  await buildHost();
  return import(pathToFileURL(join(outDir, "main.js")).href);
}
