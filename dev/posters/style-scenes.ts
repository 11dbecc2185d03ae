// A style's scene with its default content, as a render would get it.
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { getAvatarGridSource } from "../../host/features/video/scene/templates/avatar-grid.ts";
import { createField } from "../../page/features/video/clip/default-values.ts";
import { assembleScene, type SceneAssets } from "../../page/features/video/scenes/assemble-scene.ts";
import { AVATAR_GRID_STYLE_KEY, type VideoReelmarkStyle } from "../../shared/video/catalog/style.ts";
import { checkout } from "../build/when-outdated.ts";
import type { StillScene } from "../render-runtime/stills.ts";

const scenes = join(checkout, "page", "features", "video", "scenes");

/**
 * The avatar grid has a template of its own. Any other style is put together from all files of the
 * kit, followed by the one file of its family, so a new kit file is picked up without being listed
 * anywhere.
 */
async function sourceOf({ key, recipe }: VideoReelmarkStyle, assets: SceneAssets): Promise<string> {
  if (key === AVATAR_GRID_STYLE_KEY) return getAvatarGridSource(assets.pictures ?? []);
  const kit = (await readdir(join(scenes, "kit"))).map((name) => join(scenes, "kit", name));
  const files = [...kit, join(scenes, "families", `${recipe.family}.tsx`)];
  return assembleScene(await Promise.all(files.map((file) => readFile(file, "utf8"))), recipe, assets);
}

/**
 * Pictures and logo go into the source, while the fields' values go into the props. A caller can
 * therefore change texts in the props without assembling the source again, as text-rooms.ts does.
 * The duration is in frames.
 */
export async function defaultScene(style: VideoReelmarkStyle, assets: SceneAssets = {}): Promise<StillScene> {
  const { fields, timing } = style.editableSchema;
  return {
    source: await sourceOf(style, assets),
    props: { clipCustomization: { styleKey: style.key, fields: fields.map(createField) } },
    durationFrames: timing.durationInFrames,
  };
}
