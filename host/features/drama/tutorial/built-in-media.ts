import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import manifest from "../../../../resources/drama-tutorial/manifest.json" with { type: "json" };
import gateway from "../../../../resources/gateway.json" with { type: "json" };

const SHIPPED_FOLDER = join(import.meta.dirname, "../../../../resources/drama-tutorial");

/** Without a media host of its own, a release has just the files that ship. The address below then answers nothing. */
export const builtInManifest = { ...manifest, baseUrl: gateway.dramaTutorialMedia || "https://tutorial.invalid/" };

/** Takes what ships with the application from there, and anything else from the network. */
export const fetchTutorialFile: typeof fetch = async (address, options) => {
  const name = basename(new URL(String(address)).pathname);
  const shipped = await readFile(join(SHIPPED_FOLDER, name)).catch(() => null);
  return shipped ? new Response(shipped) : fetch(address, options);
};
