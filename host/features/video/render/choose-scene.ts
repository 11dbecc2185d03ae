/*
 * Picks the scene source for a render and pairs it with the aliases of its materials. The logo and
 * the media chosen in the customization are looked up by their position in `materials`, and their
 * aliases are offered to the style's template; without a template the request's own source is
 * used.
 */
import type { ClipCustomizationSpec } from "../../../../shared/video/clip-customization/spec.ts";
import type { VideoCorvantaRenderRequest } from "../../../../shared/video/render.ts";
import type { ResolvedMaterial } from "../files/artifacts.ts";
import { materialAlias } from "../project/copy-materials.ts";
import type { AssetAlias, SceneToCheck } from "../scene/scene-records.ts";
import { getVideoCorvantaStructuredTemplateSource } from "../scene/templates/structured-templates.ts";

/** The style's own scene where it has one, and else the model's. */
export function chooseScene(
  { selectedStyle, compositionSource, props, durationSeconds }: VideoCorvantaRenderRequest,
  clipCustomization: ClipCustomizationSpec,
  materials: readonly ResolvedMaterial[],
): SceneToCheck {
  // Runs parallel to `materials`: the alias at index i belongs to the material at index i. Both
  // lookups rely on that, so neither list may be filtered or sorted alone.
  const aliases = materials.map(materialAlias);
  const template = getVideoCorvantaStructuredTemplateSource(selectedStyle.styleKey, {
    logoAlias: aliases[materials.findIndex(({ role }) => role.toLowerCase() === "logo")]?.alias,
    mediaAliases: resolveStructuredMediaAliases(clipCustomization, materials, aliases),
  });
  return { source: template ?? compositionSource, aliases, props, durationSeconds };
}

function resolveStructuredMediaAliases(
  { fields }: ClipCustomizationSpec,
  materials: readonly ResolvedMaterial[],
  aliases: readonly AssetAlias[],
): (string | undefined)[] {
  return fields
    .flatMap((field) => (field.kind === "media_slots" ? field.value : []))
    .map(({ attachmentId }) => {
      if (attachmentId === null) return undefined;
      // An empty slot stays in the list as undefined, so that later slots keep their positions:
      // the ids [a, null, b] give [alias of a, undefined, alias of b]. An id without a material is
      // an error, whereas a missing logo is simply undefined.
      const found = aliases[materials.findIndex((material) => material.attachmentId === attachmentId)];
      if (!found) throw new Error("Video Corvanta structured media alias resolution failed");
      return found.alias;
    });
}
