import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { BrandAssets } from "../../../bridge/channels/desktop.ts";

/** The product's pictures as data addresses; a missing one is empty, so that the page's start never fails for it. */
export async function readBrandAssets(resourcesFolder: string): Promise<BrandAssets> {
  const read = async (name: string) => {
    try {
      const picture = await readFile(join(resourcesFolder, "brand", name));
      return `data:image/svg+xml;base64,${picture.toString("base64")}`;
    } catch {
      return "";
    }
  };
  const [logoLight, logoDark, icon] = await Promise.all(["logo-light.svg", "logo-dark.svg", "mark.svg"].map(read));
  return { logoLight: logoLight ?? "", logoDark: logoDark ?? "", icon: icon ?? "" };
}
