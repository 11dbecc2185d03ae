/// <reference types="vite/client" />
// The text of the scenes goes to the model, which hands it to the render.
import { AVATAR_GRID_STYLE_KEY, type VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import { assembleScene, type SceneAssets } from "./assemble-scene.ts";

const kit = import.meta.glob<string>("./kit/*", { query: "?raw", import: "default", eager: true });
const families = import.meta.glob<string>("./families/*.tsx", { query: "?raw", import: "default" });

/** The scene module of a style; undefined for the one whose scene the host supplies. */
export async function sceneSourceOf(
  { key, recipe }: VideoReelmarkStyle,
  assets: SceneAssets = {},
): Promise<string | undefined> {
  if (key === AVATAR_GRID_STYLE_KEY) return undefined;
  const family = await families[`./families/${recipe.family}.tsx`]!();
  return assembleScene([...Object.values(kit), family], recipe, assets);
}
