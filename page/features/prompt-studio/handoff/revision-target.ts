// Takes a revision that was proposed in a chat back to the task or job whose prompt it revises.

import type {
  ImageRevisionContext,
  PromptCorvantaRevisionProposal,
} from "../../../../shared/media/revision/records.ts";
import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import { storedTarget } from "../../../../shared/media/targets/read-targets.ts";
import type { PromptCorvantaRevisionTarget } from "../../../../shared/media/targets/records.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import type { MediaType, Refusal, RevisionProposal } from "../../../conversation/media/studios.ts";
import type { ImageResultItem, ReferenceImage } from "../tasks/image-task.ts";
import type { VideoRevision } from "../video/entries/open-revision.ts";
import { t } from "./texts.ts";

/**
 * Joins what is stored with what was proposed: the context comes from the thread's own record, the
 * proposal from the caller.
 */
export interface ImageRevision {
  kind: "image";
  context: ImageRevisionContext;
  proposal: PromptCorvantaRevisionProposal;
  /** The picture whose prompt it revises. */
  sourceResult: ImageResultItem | null;
  referenceImages: ReferenceImage[];
}

export type StudioRevision = ImageRevision | VideoRevision;

/**
 * Checks from the outside in: thread, task, prompt version, files. The first failure decides the
 * message, so a changed order would change what the user reads.
 */
export function resolvePromptCorvantaComposerRevision(
  session: Session | null | undefined,
  proposed: RevisionProposal,
): Refusal | StudioRevision {
  const refuse = (message: string): Refusal => ({ kind: "error", message });
  const proposal = proposed as PromptCorvantaRevisionProposal;
  const { mediaType, taskId, jobId, contextVersion } = proposal;
  if (!session || session.id !== proposal.sessionId) return refuse(t("revisionThreadGone"));
  const target = storedTarget(revisionsOf(session), mediaType, mediaType === "image" ? taskId : jobId);
  // Covers two cases: no stored target, where the left side is undefined, and a target whose
  // context names another thread.
  if (target?.context.sessionId !== session.id) return refuse(t("taskGone"));
  const { context } = target;
  // Either sign is enough. A proposal made for version 2 is refused once the context is at 3, even
  // if its status was never set to stale.
  if (context.contextVersion !== contextVersion || target.proposal?.status === "stale")
    return refuse(t("promptChanged"));

  const files = new Map(session.attachmentMemory?.map((file) => [file.id, file.path]));
  // An unknown file gives an empty path, which the next check treats like a blank one.
  const pathOf = ({ id }: { id: string }) => files.get(id) ?? "";
  const isMissing = (reference: { id: string }) => !pathOf(reference).trim();
  // One missing reference refuses the whole revision, so the paths read below are all filled.
  if (target.unavailableReferenceIds?.length || context.references.some(isMissing)) return refuse(t("referencesGone"));

  // Compares the id in the record as well, not just the key it was found under, and narrows the
  // context to the image type.
  if (context.mediaType === "image" && context.taskId === taskId) {
    const referenceImages = context.references.map((reference) => {
      const { id, name, role } = reference;
      return { id, path: pathOf(reference), name, role, dataUrl: null };
    });
    return { kind: "image", context, proposal, sourceResult: latestResult(session, "image", taskId), referenceImages };
  }
  if (context.mediaType === "video" && context.jobId === jobId) {
    // A video revision takes the first reference only; without one it is null.
    const [first] = context.references;
    const reference = first ? { id: first.id, path: pathOf(first), name: first.name, kind: first.kind } : null;
    return { kind: "video", context, proposal, sourceResult: latestResult(session, "video", jobId), reference };
  }
  return refuse(t("mismatch"));
}

/**
 * Takes the first match within each gallery and then the last gallery that has one. For galleries
 * with [cat a], [dog] and [cat b, cat c], the finds are a, undefined and b, so b is the result.
 */
function latestResult({ messages }: Session, mediaType: MediaType, targetId: string): GalleryItem | null {
  const idOf = ({ promptCorvanta }: GalleryItem) => promptCorvanta?.[mediaType === "image" ? "taskId" : "jobId"];
  const results = messages
    .flatMap(({ blocks = [] }) => blocks)
    .flatMap((block) => (block.kind === `${mediaType}_gallery` && "items" in block ? [block.items] : []))
    .map((items) => items.find((item) => idOf(item) === targetId));
  // Skips the galleries without a match. Null isn't a refusal: the revision opens without a source
  // picture or video.
  return results.findLast(Boolean) ?? null;
}

/**
 * Has to stay as it is, since it is compared with the titles saved in older threads.
 */
const LEGACY_TITLE = "Prompt Corvanta";

/** In older threads a revision is a plain reply. Returns the one current proposal whose prompt the latest of them quotes. */
export function legacyPromptCorvantaRevisionProposal(
  session: Session | null | undefined,
  message: SessionMessage,
): PromptCorvantaRevisionProposal | null {
  const isLegacy = ({ role, title }: SessionMessage) => role === "assistant" && title === LEGACY_TITLE;
  if (!session || !isLegacy(message)) return null;
  // A reply with a revision block of its own isn't an older one, so its text isn't searched.
  if (message.blocks?.some(({ kind }) => kind === "prompt_corvanta_revision")) return null;
  // Later replies with another title don't count; only a newer one with this title takes the place
  // of the message.
  if (session.messages.findLast(isLegacy)?.id !== message.id) return null;

  const { imageTasks, videoJobs } = revisionsOf(session);
  // Images and videos are searched together, so an image and a video proposal that are both quoted
  // make the answer ambiguous, hence null.
  const quoted = [...Object.values(imageTasks), ...Object.values(videoJobs)]
    .map(currentProposal)
    .filter((proposal) => proposal !== null)
    .filter(({ prompt }) => message.content.includes(prompt));
  return quoted.length === 1 ? quoted[0]! : null;
}

/**
 * The status alone isn't enough: the proposal must also have been made for the version that the
 * context has now.
 */
function currentProposal({ proposal, context }: PromptCorvantaRevisionTarget): PromptCorvantaRevisionProposal | null {
  const isCurrent = proposal?.status === "current" && proposal.proposal.contextVersion === context.contextVersion;
  return isCurrent ? proposal.proposal : null;
}
