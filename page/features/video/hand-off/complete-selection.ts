// From "generate" to a composer that is ready to send. Nothing is sent here.
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { findVideoReelmarkStyle } from "../../../../shared/video/catalog/catalog.ts";
import type { VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import { isBound, type VideoCorvantaContextAttachment } from "../../../../shared/video/context/envelope.ts";
import type { FrozenVideoCorvantaContext } from "../../../../shared/video/context/frozen-context.ts";
import { stableVideoCorvantaHash } from "../../../../shared/video/digest.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { freezeVideoCorvantaContext } from "../context/freeze.ts";
import type { LogoLook } from "../scenes/assemble-scene.ts";
import { sceneSourceOf } from "../scenes/scene-source.ts";
import type { VideoReelmarkSelection } from "../workbench/callbacks.ts";
import { lookOfLogo } from "../workbench/logo-look.ts";
import {
  buildVideoReelmarkAdditionalDirection,
  buildVideoReelmarkContinuationPrompt,
  sceneAssetsOf,
} from "./continuation-prompts.ts";
import { coordinateVideoReelmarkFinalHandoff, type VideoReelmarkHandoffResult } from "./coordinate-handoff.ts";
import type { Opening, VideoRoad } from "./road.ts";
import { t } from "./texts.ts";
import { buildVideoReelmarkVisibleContinuationPrompt } from "./visible-prompt.ts";

/** Rejects with a sentence for the user, which the workbench shows beside its button. */
export async function completeVideoReelmarkSelection(
  road: VideoRoad,
  selection: VideoReelmarkSelection,
): Promise<void> {
  // Remembers which opening this run belongs to. After each longer wait it is compared with
  // road.opening, which differs once the workbench has been opened anew.
  const { opening, page } = road;
  // Looked up again by key, so that the recipe and the schema come from the catalog and not from
  // the selection.
  const style = findVideoReelmarkStyle(selection.style.key);
  if (!style) throw new Error(t("confirmAgain"));
  // Comes before any change of thread, so a refusal here leaves the user in the workbench with
  // everything filled in.
  const frozen = freezeSelection(road, selection, style, await missingAttachments(road));
  const logoLook = await lookOfHeldLogo(road, frozen);
  const source = await sceneSourceOf(style, { ...sceneAssetsOf(frozen), logoLook });
  // Ends quietly, before a thread is opened or anything is stored for a workbench that is no
  // longer the current one.
  if (road.opening !== opening) return;

  const result = await handOff(road, selection, frozen);
  if (result.kind === "failure") {
    page.reportError("Failed to finalize Video Corvanta handoff", new Error(result.reason, { cause: result.cause }));
    // The way into the thread has hidden the panel, which still holds what the user filled in.
    if (road.opening === opening) await road.showPanel();
    throw new Error(t(result.reason));
  }
  const { session } = result;
  // The user has gone to another thread while the host was saving.
  if (page.viewedSessionId() !== session.id) return;
  road.window.showThread(session);
  road.workbench.close();
  // The composer gets a short sentence in the user's language. The full prompt for the model is
  // kept beside it as the pending continuation, with the session id and the hashes of what was
  // frozen.
  road.window.prepareComposer(
    buildVideoReelmarkVisibleContinuationPrompt(frozen.generation.objective, style, currentLanguage()),
    resolveVideoReelmarkFrozenAttachments(frozen.envelope.attachments, opening.videoCorvantaPrivateAttachments),
    {
      sessionId: session.id,
      providerPrompt: buildVideoReelmarkContinuationPrompt(session.id, style, frozen, source),
      envelopeHash: frozen.envelopeHash,
      generationProjectionHash: frozen.generation.projectionHash,
    },
  );
}

/**
 * The look is optional: without a path for the logo, or when its picture can't be read, this gives
 * undefined and the hand-off goes on.
 */
async function lookOfHeldLogo(
  { opening, page }: VideoRoad,
  { generation: { clipCustomization } }: FrozenVideoCorvantaContext,
): Promise<LogoLook | undefined> {
  const logo = clipCustomization?.fields.find((field) => field.kind === "logo");
  const path = opening.videoCorvantaPrivateAttachments.get(logo?.attachmentId ?? "")?.path;
  // The render says what is wrong with a picture that can't be read.
  return path
    ? page
        .thumbnailAddress(path)
        .then(lookOfLogo)
        .catch(() => undefined)
    : undefined;
}

/**
 * Keeps the order of the attachments and skips one whose id has no private file, so the result can
 * be shorter than the list. Where a gap must not pass, handOff throws instead.
 */
export const resolveVideoReelmarkFrozenAttachments = (
  attachments: readonly VideoCorvantaContextAttachment[],
  privateAttachments: Opening["videoCorvantaPrivateAttachments"],
): PromptAttachmentSnapshot[] =>
  attachments.filter(isBound).flatMap(({ attachmentId }) => privateAttachments.get(attachmentId) ?? []);

/** A file that the chat once named may be gone by now, and the workbench has no way to take it out. */
async function missingAttachments({ opening, page }: VideoRoad): Promise<Set<string>> {
  const { videoCorvantaEnvelope, videoCorvantaPrivateAttachments } = opening;
  const files = resolveVideoReelmarkFrozenAttachments(
    videoCorvantaEnvelope.attachments,
    videoCorvantaPrivateAttachments,
  );
  // The answers come in the order of the files, so the same index fits both. A lookup that gives
  // no answer counts as a missing file, while one that rejects stops the whole completion.
  const found = await Promise.all(files.map(({ path }) => page.api.getArtifactFileCapabilities(path)));
  return new Set(files.filter((_, index) => !found[index]?.exists).map(({ id }) => id));
}

/**
 * Matched against the whole error message, so a changed wording in the freezing code also has to
 * be changed here. A message without an entry falls back to the reason that reportError returns.
 */
const freezeRefusals = new Map<string, Parameters<typeof t>[0]>([
  ["Video Corvanta context budget exceeded", "tooMuch"],
  ["Video Corvanta customization media binding is invalid", "pictureGone"],
]);

function freezeSelection(
  { opening, page }: VideoRoad,
  { source, intent, customizationSpec, recommendationEvidence: evidence }: VideoReelmarkSelection,
  style: VideoReelmarkStyle,
  missingAttachmentIds: Set<string>,
): FrozenVideoCorvantaContext {
  const envelope = opening.videoCorvantaEnvelope;
  const { lastCheckedRevision, savedSnapshotConsentRevision, unresolvedConflictIds } = envelope.refresh;
  if (!envelope.objective) throw new Error(t("noObjective"));
  // Nothing is frozen while a question is open. A merge that finds a conflict fills
  // unresolvedConflictIds, and so blocks this step until the list is empty again.
  if (unresolvedConflictIds.length > 0 || envelope.uncertainties.length > 0) throw new Error(t("openQuestions"));
  // A task's chat can move on while the workbench is open. If its source is at revision B, was
  // last checked at A and has no consent for B, the user must confirm again. A direct selection
  // has no such check.
  if (source === "task" && ![lastCheckedRevision, savedSnapshotConsentRevision].includes(envelope.source.revision))
    throw new Error(t("confirmAgain"));

  let frozen: FrozenVideoCorvantaContext;
  try {
    // The recipe goes in as a hash, while the prompt spells it out from the same style object, so
    // the two belong together.
    frozen = freezeVideoCorvantaContext(envelope, {
      styleKey: style.key,
      recipeHash: stableVideoCorvantaHash(style.recipe),
      additionalDirection: buildVideoReelmarkAdditionalDirection(envelope.objective.value, intent),
      clipCustomization: customizationSpec,
      clipCustomizationSchema: style.editableSchema,
      missingAttachmentIds,
    });
  } catch (error) {
    // Reported in every case, so that the original error isn't lost when the user gets a
    // friendlier sentence.
    const reason = page.reportError("Failed to finalize Video Corvanta context", error);
    const known = freezeRefusals.get(errorMessage(error));
    throw new Error(known ? t(known) : reason);
  }
  const { envelopeVersion, projectionHash } = frozen.recommendation;
  // The selection must rest on the very recommendation that freezing yields now, in version and in
  // content. Missing evidence fails the first comparison, so the second never reads from
  // undefined.
  if (evidence?.envelopeVersion !== envelopeVersion || evidence.recommendationProjectionHash !== projectionHash)
    throw new Error(t("confirmAgain"));
  return frozen;
}

function handOff(
  { opening, page, window }: VideoRoad,
  { source }: VideoReelmarkSelection,
  frozen: FrozenVideoCorvantaContext,
): Promise<VideoReelmarkHandoffResult> {
  // Called while persist prepares its request, so the coordinator catches the throw and answers
  // with persistence_failed.
  function fileOf({ attachmentId: id }: { attachmentId: string }) {
    const path = opening.videoCorvantaPrivateAttachments.get(id)?.path;
    if (!path) throw new Error(`Missing frozen Video Corvanta attachment: ${id}`);
    return { id, path };
  }
  return coordinateVideoReelmarkFinalHandoff({
    source,
    sourceSessionId: frozen.envelope.source.sessionId,
    reusableDirectSessionId: opening.videoReelmarkDirectDestinationSessionId,
    getActiveSessionId: page.viewedSessionId,
    openSession: page.openThread,
    // The id is stored right away, so that a second try after a failed save opens this thread
    // again instead of creating another. The coordinator then expects the new thread to be the
    // viewed one, which is why it is shown here.
    async createSession() {
      const session = await page.api.createSessionDraft();
      opening.videoReelmarkDirectDestinationSessionId = session.id;
      window.showThread(session);
      return session;
    },
    // Sends files just for the materials of the frozen generation, which may be fewer than the
    // attachments the envelope holds.
    persist: (sessionId) =>
      page.api.videoCorvantaPersistContext({
        context: { sessionId, frozen },
        attachments: frozen.generation.materials.map(fileOf),
      }),
  });
}
