// The controls of the feed carry their arguments in attributes; this is what each of them does.
import { cloudflarePublishSourceForArtifact } from "../../../shared/publishing/publish-source.ts";
import { normalizedWebSourceUrl } from "../../runtime/web-address.ts";
import { el } from "../../shell/elements.ts";
import { showToast } from "../../shell/notices.ts";
import { state } from "../../shell/state.ts";
import { copyWithNotice } from "../../shell/system.ts";
import { defineTexts } from "../../texts/texts.ts";
import { imageToUiArtifactTarget } from "../artifacts/image-to-ui-target.ts";
import { latestVersionOf, shownVersionOf } from "../artifacts/latest-version.ts";
import { inViewedWorkspace, openThreadArtifact } from "../artifacts/open-artifact.ts";
import { findByAttribute } from "../element.ts";
import { pageImageGallery } from "../media/image-gallery.ts";
import {
  openPromptCorvantaImagePreview,
  showImageLightbox,
  stepImageLightbox,
  zoomImageLightbox,
} from "../media/lightbox.ts";
import {
  downloadLocalImage,
  revealArtifactFolderWithSpectacle,
  savePromptCorvantaGalleryVideo,
  savePromptCorvantaLightboxImage,
} from "../media/media-files.ts";
import { adjustPromptCorvantaGalleryResult } from "../media/studio-actions.ts";
import { openPromptCorvantaMessageVideoDraft } from "../media/video-handoff.ts";
import { isPromptExpanded, togglePrompt } from "../messages/long-prompt.ts";
import { neighbours } from "../neighbours.ts";
import { toggleThreadDisclosure } from "../tools/disclosure-toggle.ts";
import { openApprovalDetails, openContentReview } from "../tools/pending-approval.ts";
import { turnProcessDisclosure } from "../turn/turn-container.ts";
import { redrawTurnOf } from "./drawn-turns.ts";
import { conversationScrollFollower } from "./scrolling.ts";

const t = defineTexts({ pageNotOpened: { "zh-CN": "无法打开此网页。", "en-US": "Unable to open this page." } });

/** Gets the value of its attribute, and the control. */
type Action = (value: string, control: HTMLElement) => unknown;

/**
 * The order matters when a control carries several of these attributes: the first one listed here
 * decides. A control with both data-image-gallery-nav and data-image-gallery-adjust would page the
 * gallery. The keys also make up the selector below, so a new entry needs no other registration.
 */
const actions: Readonly<Record<string, Action>> = {
  "data-thread-source-url": openWebPage,
  "data-task-timeline-toggle": (id) => toggleThreadDisclosure(state.expandedThreadEvidenceIds, id),
  "data-turn-process-toggle": toggleProcess,
  "data-prompt-toggle": toggleWholePrompt,
  "data-thread-approval-action": (_, control) => openApprovalDetails(control),
  "data-content-review-open": openContentReview,
  "data-copy-block": (_, control) =>
    copyWithNotice(control.closest(".copyable-block")?.querySelector("code")?.textContent ?? ""),

  "data-message-path": (path) => openFile(path),
  "data-artifact-open": (path, control) =>
    imageToUiArtifactTarget(path)
      ? neighbours.previewImageToUiRecordFromArtifact(path)
      : openFile(path, !control.dataset.artifactPath),
  "data-artifact-folder": revealArtifactFolderWithSpectacle,
  "data-artifact-project-folder": revealArtifactFolderWithSpectacle,
  "data-artifact-overflow-folder": revealArtifactFolderWithSpectacle,
  "data-artifact-edit": (path) =>
    imageToUiArtifactTarget(path)
      ? neighbours.openImageToUiRecordFromArtifact(path)
      : neighbours.editHtmlArtifact(inViewedWorkspace(path)),
  "data-artifact-cloudflare": publish,

  "data-message-image": (path) => openPromptCorvantaImagePreview([{ id: path, path, status: "completed" }]),
  "data-image-gallery-open": (galleryId, { dataset }) =>
    showImageLightbox({ galleryId, index: Number(dataset.imageGalleryIndex), zoom: "fit" }),
  "data-image-gallery-nav": pageGallery,
  "data-image-gallery-adjust": (resultId, { dataset }) =>
    adjustPromptCorvantaGalleryResult({ kind: "image", galleryId: dataset.imageGalleryId ?? "", resultId }),
  "data-video-gallery-adjust": (resultId, { dataset }) =>
    adjustPromptCorvantaGalleryResult({ kind: "video", galleryId: dataset.videoGalleryId ?? "", resultId }),
  "data-video-gallery-save": (path, { dataset }) =>
    savePromptCorvantaGalleryVideo(path, dataset.videoGallerySuggestedName ?? ""),
  "data-video-gallery-reveal": revealArtifactFolderWithSpectacle,
  "data-message-video-draft": (_, control) => openPromptCorvantaMessageVideoDraft(control),

  "data-image-lightbox-close": () => showImageLightbox(null),
  "data-image-lightbox-step": (direction) => stepImageLightbox(Number(direction)),
  "data-image-lightbox-zoom": (direction) => zoomImageLightbox(Number(direction)),
  "data-image-lightbox-download": downloadLocalImage,
  "data-image-lightbox-save": (path, { dataset }) =>
    savePromptCorvantaLightboxImage(path, dataset.imageLightboxSuggestedName ?? ""),
};

/**
 * Without an argument, join puts commas between the parts, which gives a selector list that
 * matches an element with at least one of the attributes.
 */
const controls = Object.keys(actions)
  .map((attribute) => `[${attribute}]`)
  .join();

/** Runs the innermost control around a pressed element. Returns false when there is none. */
export function handleFeedInteraction(target: Element): boolean {
  // The search starts at the pressed element itself and goes outwards. A copy button inside a
  // larger control therefore runs its own action, and the outer one doesn't run.
  const control = target.closest<HTMLElement>(controls);
  const attribute = Object.keys(actions).find((name) => control?.hasAttribute(name));
  if (!control || !attribute) return false;
  // Actions may be asynchronous and aren't awaited. The true below says that a control was found,
  // not that its action has finished or succeeded.
  actions[attribute]!(control.getAttribute(attribute)!, control);
  return true;
}

async function openWebPage(address: string): Promise<void> {
  const page = normalizedWebSourceUrl(address);
  // An address that can't be normalized skips the call, and a rejected call becomes false. Both
  // end in the same notice as a plain false from the host.
  const isOpen = page && (await corvantaApi.openExternalUrl(page.href).catch(() => false));
  if (!isOpen) showToast(t("pageNotOpened"), "danger");
}

/**
 * The order of steps counts. keepReadingPlace compares ariaExpanded on the live toggle with the
 * newly built one; as the live one is flipped before the redraw, the two agree and the answer
 * isn't held in place.
 */
function toggleProcess(turnMessageId: string, control: HTMLElement): void {
  turnProcessDisclosure.toggle(state.session?.id ?? "", turnMessageId);
  conversationScrollFollower.hold();
  // Done already: the clock under the pointer keeps its place, not the answer.
  control.ariaExpanded = String(control.ariaExpanded !== "true");
  // A finished turn's records don't show that it was folded, so it has to be forgotten before the
  // render, or it would count as unchanged.
  redrawTurnOf(control);
}

function toggleWholePrompt(messageId: string, control: HTMLElement): void {
  // Taken before the redraw, since the control may be replaced by it. Turns are matched by key in
  // keyed-reconcile.ts, so their element can stay while its content changes.
  const turn = control.closest("[data-conversation-turn]") ?? control;
  // Looks the message up at each call, because the redraw may put a new element in its place.
  const top = () => turn.querySelector(".message.user")?.getBoundingClientRect().top ?? 0;
  // The difference to the later value is added to the scroll position. If the prompt was at 120
  // and is at 80 after the redraw, scrollTop changes by -40, which brings the prompt back to 120.
  const before = top();
  togglePrompt(messageId);
  conversationScrollFollower.hold();
  // The steps below search and measure the new content, so they depend on the drawing being done
  // when this returns.
  redrawTurnOf(turn);
  const toggle = findByAttribute(turn, "data-prompt-toggle", messageId);
  // Focus must not scroll by itself here, or the measured correction that follows would start from
  // a shifted view.
  toggle?.focus({ preventScroll: true });
  // The browser would keep the answer in its place, and push what is being read out of sight.
  el.conversationBody.scrollTop += top() - before;
  // Folded, the prompt may lie far above the place where its end was.
  if (!isPromptExpanded(messageId)) toggle?.scrollIntoView({ block: "nearest" });
}

function pageGallery(galleryId: string, control: HTMLElement): void {
  const turn = control.closest("[data-conversation-turn]") ?? control;
  pageImageGallery(galleryId, Number(control.dataset.imageGalleryDirection));
  conversationScrollFollower.hold();
  redrawTurnOf(turn);
  // The message is a new element now, so the keyboard needs its place back.
  const pagers = [...turn.querySelectorAll<HTMLElement>(`[data-image-gallery-nav="${CSS.escape(galleryId)}"]:enabled`)];
  // The old control can still be compared after it has left the page, as isEqualNode looks at
  // attributes and content, not identity. If the pressed pager is now disabled, it isn't in the
  // list, and the first one that is still enabled gets the focus.
  (pagers.find((pager) => pager.isEqualNode(control)) ?? pagers[0])?.focus({ preventScroll: true });
}

/** HTML Studio serves the site to which a built page belongs. */
async function openFile(path: string, isPreview = false): Promise<void> {
  // The version shown may have a different path from the one pressed, so everything after this
  // uses version.path. isPreview has no effect on a page that needs its site.
  const version = await shownVersionOf(inViewedWorkspace(path));
  if (version.needsSite) neighbours.editHtmlArtifact(version.path);
  else await openThreadArtifact(version.path, isPreview);
}

async function publish(path: string): Promise<void> {
  // The check takes the path as the control carries it; only the other branch resolves it within
  // the viewed workspace.
  if (imageToUiArtifactTarget(path)) return neighbours.publishImageToUiRecordFromArtifact(path);
  // Publishing takes the latest version, whereas opening a file takes the shown one. Without a
  // source for that version, nothing is published.
  const source = cloudflarePublishSourceForArtifact(await latestVersionOf(inViewedWorkspace(path)));
  if (source) neighbours.publishArtifact(source);
}
