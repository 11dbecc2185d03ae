// Takes a generated result, or a proposed revision of its prompt, back into its studio.
import { openPluginPanel } from "../../shell/chrome/panels/plugin-panels.ts";
import { showToast } from "../../shell/notices.ts";
import { state } from "../../shell/state.ts";
import { handleOpenSession } from "../../shell/threads/open-thread.ts";
import { findGalleryBlock, galleryItems } from "./galleries.ts";
import { type MediaType, type RevisionProposal, STUDIO_PLUGIN_ID, studios } from "./studios.ts";
import { t } from "./texts.ts";

export interface AdjustRequest {
  kind: MediaType;
  galleryId: string;
  resultId: string;
}

/**
 * Resolves the result first, then changes thread if the result belongs to another one, and only
 * then asks the studio to open it. A refusal at any step ends in a toast without the later steps.
 */
export async function adjustPromptCorvantaGalleryResult({ kind, galleryId, resultId }: AdjustRequest): Promise<void> {
  const gallery = findGalleryBlock(kind, galleryId);
  // The open thread is added because the recent ones need not contain it; its id may therefore
  // occur twice.
  const threads = [...(state.bootstrap?.recentSessions ?? []), ...(state.session ? [state.session] : [])];
  const resolved = studios.resolvePromptCorvantaComposerAction({
    galleries: gallery ? [{ id: galleryId, kind, items: galleryItems(gallery) }] : [],
    galleryId,
    resultId,
    availableSessionIds: threads.map(({ id }) => id),
  });
  if (resolved.kind === "error") return showToast(resolved.message);

  const { item, selector } = resolved;
  if (item.sessionId && item.sessionId !== state.session?.id && !(await handleOpenSession(item.sessionId))) {
    return showToast(t("threadGone"));
  }
  const isOpen = await studios.openContinuation(kind, item).catch(() => false);
  if (!isOpen) return showToast(t(kind === "image" ? "imageNotAdjustable" : "filmNotAdjustable"));
  // Only now: opening a thread makes its latest result the target.
  if (item.sessionId) studios.setRevisionTarget(item.sessionId, selector);
  await showStudio();
}

export async function openPromptCorvantaComposerRevision(proposal: RevisionProposal): Promise<void> {
  const { sessionId = "", taskId = null, jobId = null } = proposal;
  try {
    const revision = studios.resolvePromptCorvantaComposerRevision(await corvantaApi.getSession(sessionId), proposal);
    if (revision.kind === "error") return showToast(revision.message);
    // Comes after resolving, so a refused revision leaves the user in the present thread.
    if (!(await handleOpenSession(sessionId))) return showToast(t("revisionThreadGone"));
    // A plain false ends silently, whereas a rejection reaches the catch and its toast.
    if (!(await studios.openRevision(revision))) return;
    // Keeps only the id that fits the medium: an image proposal with task "a" and job "b" yields
    // task "a" and a null job.
    const target = revision.kind === "image" ? { taskId, jobId: null } : { taskId: null, jobId };
    studios.setRevisionTarget(sessionId, { mediaType: revision.kind, ...target });
    await showStudio();
  } catch {
    showToast(t("revisionNotOpened"), "danger");
  }
}

/**
 * Selects the plugin before opening, so code that reads the state meanwhile already finds the
 * studio.
 */
export async function showStudio(): Promise<void> {
  state.selectedPluginId = STUDIO_PLUGIN_ID;
  await openPluginPanel(STUDIO_PLUGIN_ID);
}
