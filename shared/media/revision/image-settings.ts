/*
 * Checks the settings of an image and rebuilds them with known members only. Faults go into the
 * caller's list instead of stopping the check, so one pass can report several. The presence of a
 * billing member decides which keys are required and which models are allowed.
 */
import { velmoraMediaModel } from "../../account/media-models.ts";
import { hasExactKeys, isText } from "../../rules.ts";
import { isPromptCorvantaImageModel } from "../image-models.ts";
import { isImageResolution, isPromptCorvantaAspectRatio } from "../image-sizes.ts";
import type { ImageSettings, RevisionValidationCode } from "./records.ts";

/** The result is valid only if nothing was added to `errors`. */
export function readImageSettings(settings: Record<string, unknown>, errors: RevisionValidationCode[]): ImageSettings {
  const { aspectRatio, model, billingMode, billingVersion, resolution } = settings;
  // Presence counts, not value: billingMode without billingVersion still means gateway billing,
  // and gives shape_invalid for the missing key and context_invalid for the version.
  const isGatewayBilled = "billingMode" in settings || "billingVersion" in settings;
  const hasResolution = "resolution" in settings;

  const required = ["aspectRatio", "model", ...(isGatewayBilled ? ["billingMode", "billingVersion"] : [])];
  if (!hasExactKeys(settings, required, ["resolution"])) errors.push("shape_invalid");
  if (isGatewayBilled && (billingMode !== "velmora" || billingVersion !== 1)) errors.push("context_invalid");
  if (hasResolution && !isImageResolution(resolution)) errors.push("context_invalid");
  if (!isPromptCorvantaAspectRatio(aspectRatio)) errors.push("image_aspect_ratio_unsupported");

  const isKnownModel = isGatewayBilled
    ? isText(model) && velmoraMediaModel(model)?.kind === "image"
    : isPromptCorvantaImageModel(model);
  if (!isKnownModel) errors.push("image_model_unsupported");

  // Spreading false adds nothing, so absent optional members stay absent instead of becoming
  // undefined.
  return {
    aspectRatio,
    model,
    ...(isGatewayBilled && { billingMode, billingVersion }),
    ...(hasResolution && { resolution }),
  } as ImageSettings;
}
