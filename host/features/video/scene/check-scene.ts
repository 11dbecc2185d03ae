/*
 * Puts real file names in place of the aliases and then validates the result. The order matters:
 * the validator receives the target names as its asset names, so it must see the rewritten source.
 */
import { materializeVideoCorvantaAssetAliases } from "./asset-aliases.ts";
import { SCENE_ENTRYPOINT, type SceneToCheck, type ValidatedVideoCorvantaScene } from "./scene-records.ts";
import { validateVideoCorvantaSceneSource } from "./validate-scene.ts";

/** All that a render asks of its scene. */
export function checkScene({ source, aliases, props, durationSeconds }: SceneToCheck): ValidatedVideoCorvantaScene {
  return validateVideoCorvantaSceneSource({
    files: [{ relativePath: SCENE_ENTRYPOINT, source: materializeVideoCorvantaAssetAliases(source, aliases) }],
    assetNames: aliases.map(({ targetName }) => targetName),
    props,
    durationSeconds,
    requiredSceneProps: ["clipCustomization"],
  });
}
