// The ways from a chat into the studios. Each resolves to false if the studio took nothing over; the caller then stays.
import type { VideoHandoff } from "../../../../shared/media/feed-media.ts";
import { isText } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { PosterDraft } from "../../../composer/neighbours.ts";
import type { MediaType } from "../../../conversation/media/studios.ts";
import { wasChargedWithoutImage } from "../generation/failure-text.ts";
import type { StudioPanel } from "../panel.ts";
import { takeInPictures } from "../references/add-references.ts";
import { openPromptCorvantaContinuation } from "../revision/continue-image.ts";
import { openPromptCorvantaImageRevision } from "../revision/open-revision.ts";
import { openPromptCorvantaDraftPrompt } from "../studio/open-studio.ts";
import { openPromptCorvantaVideoContinuation } from "../video/entries/continue-video.ts";
import { openPromptCorvantaVideoDraftPrompt } from "../video/entries/open-chat-draft.ts";
import { openPromptCorvantaVideoRevision } from "../video/entries/open-revision.ts";
import type { StudioRevision } from "./revision-target.ts";

export async function openContinuation(panel: StudioPanel, mediaType: MediaType, item: GalleryItem): Promise<boolean> {
  // A video goes straight to its continuation. The check for a paid but missing picture below
  // concerns images only.
  if (mediaType === "video") return openPromptCorvantaVideoContinuation((await panel.load("video")).studio, item);
  const image = await panel.load("image");
  const { sessionId, promptCorvanta } = item;
  const batchId = promptCorvanta?.batchId;
  // The way to the existing result needs all three: the charged failure, the owning thread and a
  // batch id. If one is missing, the item is continued like any other.
  if (!wasChargedWithoutImage(item) || !sessionId || !isText(batchId)) {
    return openPromptCorvantaContinuation(image.studio, item);
  }
  // A new draft would pay for it again. Its result offers to fetch it.
  const isOpen = await image.openResult({ kind: "prompt-image-result", sessionId, batchId });
  // The panel is opened only after the result was found. If openResult gives false, the second
  // step is skipped and the caller stays.
  return isOpen && (await panel.open("image")) !== undefined;
}

export async function openRevision(panel: StudioPanel, revision: StudioRevision): Promise<boolean> {
  // Loads just the studio that the revision needs; its kind also narrows the type for the function
  // called.
  return revision.kind === "image"
    ? openPromptCorvantaImageRevision((await panel.load("image")).studio, revision)
    : openPromptCorvantaVideoRevision((await panel.load("video")).studio, revision);
}

export async function openVideoDraft(
  panel: StudioPanel,
  draft: VideoHandoff,
  isCurrent: () => boolean,
): Promise<boolean> {
  // The check is handed on uncalled, because the thread may have changed while the studio was
  // loading.
  return openPromptCorvantaVideoDraftPrompt((await panel.load("video")).studio, draft, isCurrent);
}

export async function openPosterDraft(panel: StudioPanel, draft: PosterDraft): Promise<boolean> {
  const { studio } = await panel.load("image");
  const task = openPromptCorvantaDraftPrompt(studio, draft.prompt, draft.aspectRatio);
  // Not awaited: the caller hears of the new task at once, and the pictures follow.
  if (task) void takeInPictures(studio, task.id, draft.pictures);
  // Null means that no task was made; then no pictures were taken in either.
  return task !== null;
}
