/*
 * Sets up the video studio inside one tab and returns the handle through which the page renders,
 * shows, hides and resets it or opens a result. The studio calls back into this code to draw its
 * panel and its gallery, and after either drawing, as when the tab is shown, it is checked whether
 * a result has come into sight that must be reported. What needs the library or its reference
 * picker is run on the image studio, which is loaded first.
 */
import { defineTexts, languageWatch } from "../../../texts/texts.ts";
import { openPromptCorvantaLibraryAtCase } from "../library/screen/library-state.ts";
import { openPromptCorvantaReferenceLibrary } from "../references/picker/open-reference-library.ts";
import type { ResultTab, StudioPage } from "../studio-page.ts";
import { resetPromptCorvantaVideoAccount } from "./controls/account-reset.ts";
import { bindPromptCorvantaVideoPanel } from "./controls/bind-panel.ts";
import { openPromptCorvantaVideoPanel } from "./entries/open-panel.ts";
import { openPromptCorvantaVideoResult } from "./entries/open-result.ts";
import { videoStudioOptions } from "./entries/studio-options.ts";
import { isPending } from "./results/result-state.ts";
import { settleShownCharge } from "./results/settle-charge.ts";
import { videoDraftNavigationBlocked } from "./saved-drafts/draft-navigation.ts";
import { createVideoStudioElements } from "./screen/elements.ts";
import { renderPromptCorvantaVideoPanel, type VideoPlaces } from "./screen/render-panel.ts";
import { renderPromptCorvantaVideoGallery } from "./screen/stage.ts";
import { createVideoStudio, type VideoResultTarget, type VideoStudio, type VideoStudioOptions } from "./studio.ts";

const t = defineTexts({
  notOpened: {
    "zh-CN": "该任务暂时无法打开，请刷新历史后重试。",
    "en-US": "This task can't be opened right now. Read the history again, then try once more.",
  },
});

const CHARGE_PAUSE_MS = 5_000;

export interface VideoTab extends ResultTab<VideoResultTarget> {
  /** For the entries from the other tabs and the window. */
  studio: VideoStudio;
}

export function mount(root: HTMLElement, page: StudioPage, tools: HTMLElement): VideoTab {
  const places: VideoPlaces = { tools, fieldEditor: undefined };
  // Later entries win: a way to another tab, or openHistoryEntry, replaces an option of the same
  // name from videoStudioOptions.
  const options: VideoStudioOptions = { ...videoStudioOptions(page), ...waysToOtherTabs(page), openHistoryEntry };
  // The result object last reported. Renders are frequent, and comparing by identity keeps the
  // same result from being reported on each of them.
  let viewed: VideoStudio["state"]["result"] = null;
  const studio = createVideoStudio(createVideoStudioElements(root), options, {
    render() {
      renderPromptCorvantaVideoPanel(studio, places);
      reportShownResult();
    },
    renderGallery() {
      renderPromptCorvantaVideoGallery(studio);
      reportShownResult();
    },
    showView: () => void page.studios.open("video"),
  });
  // What was said in the other language has been read.
  const followLanguage = languageWatch(() => {
    studio.state = { ...studio.state, statusText: "" };
    studio.videoDraftSaveStatus = "";
  });
  // The callbacks above use `studio`, which can't be read until createVideoStudio has returned, so
  // the first render is asked for here. It runs while places.fieldEditor is still undefined; the
  // binding then fills it in for later renders.
  studio.render();
  places.fieldEditor = bindPromptCorvantaVideoPanel(studio);

  /** A film or a refusal that is in sight is no news. */
  function reportShownResult(): void {
    const { currentPromptVideoJob: jobId, currentPromptVideoSession: sessionId } = studio.elements.gallery.dataset;
    const { result } = studio.state;
    // The gallery's data attributes name the job that is drawn, so this has to run after a render.
    // While the tab is hidden it returns before `viewed` is set, and show() can still report the
    // result later.
    if (!result || result === viewed || isPending(result) || !jobId || !sessionId || page.whileShown().aborted) return;
    viewed = result;
    page.studios.onResultViewed({ kind: "prompt-video-result", sessionId, jobId });
  }

  async function openHistoryEntry({
    sessionId,
    item,
  }: Parameters<NonNullable<VideoStudioOptions["openHistoryEntry"]>>[0]) {
    if (videoDraftNavigationBlocked(studio)) return;
    const jobId = item.promptCorvanta?.jobId;
    // An item without a job id counts as not opened, without asking the studio, and ends in the
    // same notice as a failed opening.
    const isOpen = jobId !== undefined && (await openPromptCorvantaVideoResult(studio, { jobId, sessionId }));
    if (!isOpen) options.notify(t("notOpened"));
  }

  return {
    studio,
    render() {
      // Comes before the render, so that messages left from the previous language are already
      // emptied when the panel is drawn.
      followLanguage();
      studio.render();
    },
    show() {
      openPromptCorvantaVideoPanel(studio);
      reportShownResult();
      page.poll(() => settleShownCharge(studio), CHARGE_PAUSE_MS);
    },
    hide() {
      // A video that is merely out of sight would play on with its sound; pausing keeps its
      // position.
      for (const film of root.querySelectorAll("video")) film.pause();
    },
    resetAccount: () => resetPromptCorvantaVideoAccount(studio),
    openResult: (target, record) => openPromptCorvantaVideoResult(studio, target, record),
    // Compares with what the gallery has drawn, not with the studio's state; both ids must match.
    isResultOpen({ jobId, sessionId }) {
      const { currentPromptVideoJob, currentPromptVideoSession } = studio.elements.gallery.dataset;
      return currentPromptVideoJob === jobId && currentPromptVideoSession === sessionId;
    },
  };
}

function waysToOtherTabs({ studios }: StudioPage): Partial<VideoStudioOptions> {
  return {
    onBackToLibrary: () => void studios.open("library"),
    onReturnToCase: (slug) =>
      void studios.load("image").then(({ studio }) => openPromptCorvantaLibraryAtCase(studio, slug)),
    // isCurrent is handed on as a function, because loading the image studio takes time and the
    // answer may have changed by then.
    pickLibraryReference(tab, isCurrent) {
      void studios.load("image").then(({ studio }) => {
        openPromptCorvantaReferenceLibrary(studio, "video", tab, isCurrent);
      });
    },
  };
}
