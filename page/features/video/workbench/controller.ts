// The workbench in which the user chooses a style and fills it with content.

import { html, nothing, render } from "lit-html";
import { documentationForPlugin } from "../../../../shared/window/documentation-pages.ts";
import { icon } from "../../../controls/icon.ts";
import { helpButton } from "../../../controls/panels/panel-head.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { isClipCustomizationDraftModified, resetClipCustomizationDraft } from "../clip/draft.ts";
import type {
  VideoReelmarkContextUpdate,
  VideoReelmarkPanelCallbacks,
  VideoReelmarkPanelOpenOptions,
} from "./callbacks.ts";
import { beginCustomization, editDraft } from "./customization/actions.ts";
import { customizationWorkbench, focusPendingCustomizationField } from "./customization/customization-view.ts";
import { generationBar } from "./customization/generation-bar.ts";
import type { VideoReelmarkPanelElements } from "./elements.ts";
import { checkReconfirmation } from "./envelope-edits.ts";
import { forgetClip, keepClip, withKeptClip } from "./kept-clip.ts";
import { createOwnClip, hasOwnClip } from "./own-clip.ts";
import { PanelState, resumesLastClip, selectedStyle, type Workbench } from "./panel-state.ts";
import { schemaOf, type VideoReelmarkGalleryCard, videoReelmarkPopularStyles } from "./panel-styles.ts";
import { stopPreviews, wireVideoReelmarkPreviewLoading } from "./previews.ts";
import { confirmationBar, confirmSelection } from "./selection/confirmation-bar.ts";
import { loadRecommendations } from "./selection/recommendations.ts";
import { selectionView } from "./selection/selection-view.ts";
import { iconButton, smallButton } from "./small-button.ts";
import { t } from "./texts.ts";
import "./workbench.css";

export { createVideoReelmarkPanelElements } from "./elements.ts";

/**
 * setCatalog takes a catalog only at exactly this length. A list of 151 cards is replaced by an
 * empty one, so a partial gallery is not shown.
 */
const CARD_COUNT = 152;

/**
 * The window's handle on the workbench. Everything behind it lives in one closure, so the state
 * outlasts hide() and is replaced only by opening, leaving or closing.
 */
export interface VideoReelmarkPanelController {
  open(options: VideoReelmarkPanelOpenOptions): void;
  /** Once the clip has been handed over. */
  close(): void;
  setCatalog(cards: VideoReelmarkGalleryCard[]): void;
  updateContext(update: VideoReelmarkContextUpdate): void;
  /** For the window's render: follows the language and the gates, and catches up on what changed out of sight. */
  render(): void;
  /** The window shows something else. The state is kept. */
  hide(): void;
}

/**
 * The views get one shared workbench object and call its draw after they change its state. Each
 * opening puts a new PanelState into that object, so code that awaits something must hold on to
 * the state it began with and compare it afterwards.
 */
export function createVideoReelmarkPanelController(
  elements: VideoReelmarkPanelElements,
  callbacks: VideoReelmarkPanelCallbacks,
): VideoReelmarkPanelController {
  // The elements are made by the caller. Here they are only filled, hidden and shown.
  const { panel, content, recipeDrawer, previewDialog } = elements;
  const workbench: Workbench = {
    elements,
    callbacks,
    cards: [],
    state: new PanelState({ source: "direct" }, []),
    ownClip: createOwnClip(async (attachmentId) => callbacks.getPictureAddress!(attachmentId)),
    draw,
    drawBar,
  };
  // Not `content` itself: lit keeps a rendering on the node before which it is made.
  const endOfHead = panel.insertBefore(new Comment(), content);
  // Belongs to the cards of the latest drawing, and is disconnected before another one is wired or
  // the content is emptied.
  let previewObserver: IntersectionObserver | undefined;
  /** Absent while a drawing is owed. */
  let drawnLanguage: string | undefined;
  // Which of the two views was drawn last. Comparing it with the view now due tells draw whether
  // scroll position and focus have to move.
  let showsCustomization = false;
  // Where the gallery stood when the customization view took its place, so that going back returns
  // to the same cards.
  let galleryScroll = 0;
  // True from open() until leave(). Outside that span drawBar must not keep the clip.
  let isOpen = false;

  // Decides which view is due. The customization view needs all three: preflight, a selected style
  // and a draft. Otherwise this gives undefined and the gallery is drawn. Head, bar and content
  // all ask here, so they agree within one drawing.
  function customization() {
    const { preflight, customizationDraft: draft } = workbench.state;
    const style = preflight && selectedStyle(workbench);
    return style && draft ? { style, draft } : undefined;
  }

  function head(): unknown {
    const clip = customization();
    const isModified = clip && isClipCustomizationDraftModified(clip.draft, schemaOf(clip.style));
    // editDraft enters each field that the reset changes into editedFields, as if the user had
    // typed it. That is why the map is cleared after the edit and not before.
    function reset(): void {
      workbench.state.customizationAssist = undefined;
      editDraft(workbench, resetClipCustomizationDraft);
      workbench.state.editedFields.clear();
    }
    return html`<header class="panel-head">
      ${icon("movie")}
      <h2>Clip Corvanta</h2>
      <p class="aside">${t(clip ? "adjustContent" : "chooseShot")}</p>
      ${clip ? smallButton(t("reset"), reset, !isModified) : nothing}
      ${helpButton(documentationForPlugin("plugin-video-corvanta"))}
      ${iconButton("x", t("backToPlugins"), leave, t("close"))}
    </header>`;
  }

  // Also runs without draw, when the window renders and only the gates may have changed.
  function drawBar(): void {
    // At every drawing, so that no way to change the clip can forget it.
    if (isOpen) keepClip(workbench.state);
    const clip = customization();
    render(
      clip ? generationBar(workbench, clip.style, clip.draft) : confirmationBar(workbench),
      elements.confirmationBar,
    );
  }

  // Does nothing while the panel is out of sight, but leaves drawnLanguage undefined, which makes
  // the next render() from the window draw in full. The steps after that depend on order: the
  // scroll position is read before the content is replaced, and focus is set once the new content
  // is there.
  function draw(): void {
    drawnLanguage = panel.checkVisibility() ? currentLanguage() : undefined;
    if (!drawnLanguage) return;
    const clip = customization();
    const viewChanges = showsCustomization !== Boolean(clip);
    // Read while the gallery is still in the document. After the render below, scrollTop would
    // belong to the other view.
    if (!showsCustomization) galleryScroll = content.scrollTop;
    showsCustomization = Boolean(clip);

    render(head(), panel, { renderBefore: endOfHead });
    render(clip ? customizationWorkbench(workbench, clip.style, clip.draft) : selectionView(workbench), content);
    drawBar();
    if (clip && hasOwnClip(clip.style.key)) void workbench.ownClip.show(clip.style.key, clip.draft.fields);
    // The drawing may have brought in other preview elements, so they are observed afresh.
    previewObserver?.disconnect();
    previewObserver = wireVideoReelmarkPreviewLoading(content, true);
    // Only a change of view moves the user. From a gallery scrolled to 640 the customization view
    // starts at 0, and going back sets 640 again. Focus is set with preventScroll, as it would
    // otherwise undo that position. Drawings within the same view leave both alone.
    if (viewChanges) {
      recipeDrawer.hidden = true;
      content.scrollTop = clip ? 0 : galleryScroll;
      const start = clip ? ".reelmark-editors :is(input, button)" : "[data-selected] .primary";
      content.querySelector<HTMLElement>(start)?.focus({ preventScroll: true });
    }
    focusPendingCustomizationField(workbench);
  }

  function hide(): void {
    workbench.ownClip.stop();
    stopPreviews(panel);
    previewDialog.close();
  }

  // Ends what belongs to the old state before the new one takes its place: the pending search, the
  // observer and the running previews. The content is emptied, and showsCustomization goes back to
  // false to match, so that an opening straight into customization still counts as a change of
  // view.
  function startOver(options: VideoReelmarkPanelOpenOptions): void {
    clearTimeout(workbench.gallerySearchTimer);
    previewObserver?.disconnect();
    hide();
    recipeDrawer.hidden = true;
    workbench.state = new PanelState(options, workbench.cards);
    render(nothing, content);
    showsCustomization = false;
  }

  /** What was filled in comes back with the next opening. */
  function leave(): void {
    // Must be false before the blank state is set. A later render() from the window still reaches
    // drawBar, which would otherwise keep the blank clip in place of the one filled in.
    isOpen = false;
    startOver({ source: "direct" });
    panel.hidden = true;
    callbacks.onClose?.();
  }

  return {
    close() {
      // The one difference from leaving by the button: a clip that was handed over is not kept for
      // the next opening.
      forgetClip();
      leave();
    },
    hide,
    // With the language unchanged, only the bar is redrawn, since it shows the gates. A new
    // language, or a drawing skipped while out of sight, needs the full draw.
    render: () => (drawnLanguage === currentLanguage() ? drawBar() : draw()),

    open(options) {
      startOver(withKeptClip(options));
      isOpen = true;
      // Has to come before any drawing, because draw skips a panel that is not visible.
      panel.hidden = false;
      // beginCustomization draws by itself, so nothing more is needed here. A task that resumes a
      // clip waits for its context and goes on in updateContext.
      if (options.source === "direct" && resumesLastClip(workbench.state)) return beginCustomization(workbench);
      draw();
      content.querySelector<HTMLElement>("[name=objective]")?.focus();
      // While the context is still loading, the request is left to updateContext, which makes it
      // when loading ends.
      if (options.source === "task" && !options.contextLoading) void loadRecommendations(workbench);
    },

    setCatalog(cards) {
      workbench.cards = cards.length === CARD_COUNT ? cards : [];
      const { state } = workbench;
      // Only default recommendations follow the catalog. Those that were loaded for the user's
      // wish stay.
      if (state.recommendationsAreDefault) state.recommendations = videoReelmarkPopularStyles(workbench.cards);
      draw();
    },

    updateContext({ context, contextFallback, contextLoading = false, wishedTexts }) {
      const { state } = workbench;
      // Compared before contextLoading is overwritten below. True only for the update that ends
      // the loading, so the steps at the end do not run again with later updates.
      const hasLoaded = state.contextLoading && !contextLoading;
      const previousObjective = state.contextEnvelope?.objective?.value ?? "";
      // A copy, so that changes made in the workbench do not reach the caller's object. An update
      // without a context clones undefined and keeps the present envelope.
      state.contextEnvelope = structuredClone(context) ?? state.contextEnvelope;
      state.contextFallback = contextFallback ?? state.contextFallback;
      state.contextLoading = contextLoading;
      state.wishedTexts = wishedTexts ?? state.wishedTexts;
      const objective = state.contextEnvelope?.objective;
      // The wish follows the objective until the user rewrites it. With "A" as both the old
      // objective and the wish, a new objective "B" makes the wish "B"; had the user typed "C", it
      // would stay "C". A blank wish is filled in as well.
      if (objective && (!state.intent.trim() || state.intent === previousObjective)) state.intent = objective.value;
      checkReconfirmation(state);
      draw();
      if (!hasLoaded || state.source !== "task") return;
      if (resumesLastClip(state)) void confirmSelection(workbench);
      else if (state.recommendationsAreDefault) void loadRecommendations(workbench);
    },
  };
}
