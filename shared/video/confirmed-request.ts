/*
 * Turns a frozen context into a render request in two steps. First the confirmed selection is
 * picked from the frozen record, then the request is derived from that selection alone, so the
 * second step needs no access to the context. The scene source is left for the caller to add.
 */
import { projectClipCustomizationRenderProps } from "./clip-customization/render-props.ts";
import { boundAttachments } from "./context/envelope.ts";
import type { FrozenVideoCorvantaContext } from "./context/frozen-context.ts";
import type { VideoCorvantaRenderAuthority, VideoCorvantaRenderRequest } from "./render.ts";

/** What the user confirmed: a render authority without the folders, which only the host knows. */
export type ConfirmedSelection = Omit<
  VideoCorvantaRenderAuthority,
  "workspaceRoot" | "outputRoot" | "verifiedRetryIdentity"
>;

export function confirmedSelectionOf(taskId: string, frozen: FrozenVideoCorvantaContext): ConfirmedSelection {
  const { generation, recommendation } = frozen;
  // A frozen context can lack a customization, and both the selection and the later request need
  // one.
  if (!generation.clipCustomization) throw new TypeError("Video Corvanta customization is invalid");
  return {
    taskId,
    generationConsent: frozen.hostPrivate.generationConsent,
    selectedStyle: {
      styleKey: generation.styleKey,
      envelopeVersion: recommendation.envelopeVersion,
      recommendationProjectionHash: recommendation.projectionHash,
    },
    recipeHash: generation.recipeHash,
    frozenEnvelopeHash: frozen.envelopeHash,
    clipCustomization: generation.clipCustomization,
    confirmedAttachmentBindings: boundAttachments(frozen.envelope),
  };
}

/** The only render request that a selection permits, less the scene. */
export function confirmedRequestOf(
  selection: ConfirmedSelection,
): Omit<VideoCorvantaRenderRequest, "compositionSource"> {
  // With 90 frames at 30 fps the duration is 3 seconds. The props are projected before the
  // division below runs, so a spec with 0 fps is refused by the parser first.
  const { durationInFrames, fps } = selection.clipCustomization.templateTiming;
  return {
    operation: "render",
    taskId: selection.taskId,
    selectedStyle: selection.selectedStyle,
    recipeHash: selection.recipeHash,
    frozenEnvelopeHash: selection.frozenEnvelopeHash,
    props: projectClipCustomizationRenderProps(selection.clipCustomization),
    attachmentBindings: selection.confirmedAttachmentBindings,
    durationSeconds: durationInFrames / fps,
    generationConsent: selection.generationConsent,
  };
}
