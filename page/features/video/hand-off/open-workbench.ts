import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { findVideoReelmarkStyle } from "../../../../shared/video/catalog/catalog.ts";
import { projectClipCustomizationAttachmentRequirements } from "../../../../shared/video/clip-customization/attachment-requirements.ts";
import { type ClipCustomizationSpec, isCleanValidation } from "../../../../shared/video/clip-customization/spec.ts";
import { validateClipCustomizationSpecAgainstSchema } from "../../../../shared/video/clip-customization/validate-against-schema.ts";
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import { resolveVideoCorvantaTaskClassification } from "../context/apply-classification.ts";
import { collectDirectVideoCorvantaContext } from "../context/collect-direct.ts";
import { collectTaskVideoCorvantaContext } from "../context/collect-task.ts";
import { setVideoCorvantaAttachmentRole } from "../context/corrections.ts";
import { adopt, createOpening, keepAttachments, type Opening, type VideoRoad } from "./road.ts";
import { wishIn } from "./visible-prompt.ts";

/** "B" or "好的" says nothing about a video. */
const isVideoReelmarkIntentSufficient = (objective: string): boolean => objective.length >= 4;

export const prepareVideoReelmarkDirectEntry = (): Opening =>
  createOpening(collectDirectVideoCorvantaContext({ intent: "" }));

/** Opens the workbench without a thread, as the hub does. */
export function openVideoReelmarkDirect(road: VideoRoad): void {
  road.window.dropContinuation();
  road.opening = prepareVideoReelmarkDirectEntry();
  road.workbench.open({ source: "direct", context: road.opening.videoCorvantaEnvelope });
}

/** Opens the workbench at once with the rules' reading of the chat, and adds the model's when it comes. */
export async function openVideoReelmarkForTask(
  road: VideoRoad,
  session: Session,
  focus: string,
  invocationAttachments: readonly PromptAttachmentSnapshot[],
): Promise<void> {
  const collected = collectTaskVideoCorvantaContext(session, focus, invocationAttachments);
  const opening = createOpening(collected, focus, invocationAttachments);
  keepAttachments(opening, session.attachmentMemory);
  road.opening = opening;
  road.window.dropContinuation();
  const [isShown, lastClip] = await Promise.all([road.showPanel(), lastClipOf(road, session)]);
  if (!isShown || road.opening !== opening) return;

  const objective = collected.envelope.objective?.value ?? "";
  road.workbench.open({
    source: "task",
    // A thread without a prompt has only a placeholder for a title.
    contextTitle: session.messages.some(({ role }) => role === "user") ? wishIn(session.title) : "",
    context: collected.envelope,
    contextSummary: objective,
    contextLoading: true,
    initialIntent: isVideoReelmarkIntentSufficient(objective) ? objective : "",
    lastClip,
    resumes: wishIn(focus).trim() === "",
  });
  const { collection, contextFallback, wishedTexts } = await resolveVideoCorvantaTaskClassification(
    collected,
    (request) => road.page.api.videoCorvantaClassifyContext(request),
  );
  if (road.opening !== opening) return;
  const envelope = withPicturesOf(lastClip, collection.envelope);
  adopt(opening, { ...collection, envelope });
  road.workbench.updateContext({ context: envelope, contextFallback, contextLoading: false, wishedTexts });
}

const lastClipOf = ({ page }: VideoRoad, { id }: Session): Promise<ClipCustomizationSpec | undefined> =>
  page.api.videoCorvantaLastClip(id).then(
    (clip) => clip ?? undefined,
    // The workbench then begins with a fresh clip.
    () => undefined,
  );

/** The user has confirmed them before, which a chat alone doesn't tell. */
function withPicturesOf(
  clip: ClipCustomizationSpec | undefined,
  envelope: VideoCorvantaContextEnvelope,
): VideoCorvantaContextEnvelope {
  const schema = clip && findVideoReelmarkStyle(clip.styleKey)?.editableSchema;
  // A style that has changed since gets none of the old content either.
  if (!schema || !isCleanValidation(validateClipCustomizationSpecAgainstSchema(clip, schema))) return envelope;
  return projectClipCustomizationAttachmentRequirements(clip, schema).reduce(
    (held, { attachmentId, role }) => setVideoCorvantaAttachmentRole(held, attachmentId, role),
    envelope,
  );
}
