/*
 * Compares a render request, and later the materials found for it, with what was confirmed. Both
 * assertions return nothing and throw at the first group of values that differs. Attachments go
 * through the same ordered comparison in both, which keeps each material at the position of its
 * binding.
 */
import { isAbsolute } from "node:path";
import { isSameBinding, type VideoCorvantaAttachmentBinding } from "../../../../shared/video/attachment-roles.ts";
import { projectClipCustomizationRenderProps } from "../../../../shared/video/clip-customization/render-props.ts";
import type { VideoCorvantaRenderAuthority, VideoCorvantaRenderRequest } from "../../../../shared/video/render.ts";
import type { ResolvedMaterial } from "../files/artifacts.ts";

type Bindings = readonly VideoCorvantaAttachmentBinding[];

/**
 * Order counts. The length is compared first because `every` walks only `one` and would miss extra
 * entries in `other`.
 */
const areSameBindings = (one: Bindings, other: Bindings) =>
  one.length === other.length && one.every((binding, index) => isSameBinding(binding, other[index]!));

/** The model's request must be exactly what the user confirmed. */
export function assertRenderAuthority(
  request: VideoCorvantaRenderRequest,
  authority: VideoCorvantaRenderAuthority,
): void {
  const isSameRender =
    (["taskId", "generationConsent", "recipeHash", "frozenEnvelopeHash"] as const).every(
      (key) => request[key] === authority[key],
    ) &&
    (["styleKey", "envelopeVersion", "recommendationProjectionHash"] as const).every(
      (key) => request.selectedStyle[key] === authority.selectedStyle[key],
    );
  if (!isSameRender) throw new Error("Video Corvanta render authority mismatch");

  const { durationInFrames, fps } = authority.clipCustomization.templateTiming;
  // The expected props are worked out anew from the confirmed customization, so the request's own
  // props are never the measure.
  const props = projectClipCustomizationRenderProps(authority.clipCustomization);
  // 150 frames at 30 fps require exactly 5 seconds. The props are compared as JSON text, so key
  // order counts too: `{"a":1,"b":2}` doesn't match `{"b":2,"a":1}`.
  if (request.durationSeconds !== durationInFrames / fps || JSON.stringify(request.props) !== JSON.stringify(props)) {
    throw new Error("Video Corvanta customization authority mismatch");
  }
  if (!areSameBindings(request.attachmentBindings, authority.confirmedAttachmentBindings)) {
    throw new Error("Video Corvanta attachment authority mismatch");
  }
}

export function assertResolvedMaterials(bindings: Bindings, materials: readonly ResolvedMaterial[]): void {
  // Bindings are compared first, so a material that is missing, extra or out of order fails even
  // if its path is absolute.
  if (
    !areSameBindings(bindings, materials as Bindings) ||
    !materials.every(({ sourcePath }) => isAbsolute(sourcePath))
  ) {
    throw new Error("Video Corvanta frozen attachment resolution failed");
  }
}
