/*
 * Mounts the image creator into the page and returns the tab through which the page shows, redraws
 * and resets it. A single `studio` object carries the panel state, the elements and the state of
 * each area, and is passed to the functions that work on it. Changes go into that object first;
 * its `render` then draws the credit balance, the creator and the library from it and, if asked
 * to, opens the tab that fits the active view.
 */
import { languageWatch } from "../../../texts/texts.ts";
import { renderPromptCorvantaCreditBalance } from "../billing/balance.ts";
import { createImageCreditState } from "../billing/credit-state.ts";
import { settleShownCharges } from "../history/charges.ts";
import { createImageHistoryState } from "../history/history-state.ts";
import { isExactPromptCorvantaImageResultOpen, openPromptCorvantaImageResult } from "../history/open-result.ts";
import { createPromptLibrary } from "../library/screen/library-state.ts";
import { createLibraryInWorker } from "../library/source/library-in-worker.ts";
import { createImagePicturesState } from "../references/pictures-state.ts";
import { pastePromptCorvantaReferences } from "../references/reference-row.ts";
import { createImageResultsState } from "../results/results-state.ts";
import { keepImageDrafts } from "../revision/kept-image-drafts.ts";
import { createImageRevisionState } from "../revision/revision-state.ts";
import type { ResultTab, StudioPage } from "../studio-page.ts";
import { createImageTasksState } from "../tasks/tasks-state.ts";
import { resetPromptCorvantaAccount } from "./account-reset.ts";
import { bindCreator, renderPromptCorvantaCreator } from "./creator.ts";
import { readPromptCorvantaDramaMaterialOrigin } from "./drama-material.ts";
import type { ImageResultTarget, ImageStudio } from "./image-studio.ts";
import { openPromptCorvantaPanel } from "./open-studio.ts";
import { imageStudioOptions } from "./options.ts";
import { createInitialPromptCorvantaPanelState } from "./panel-state.ts";

/**
 * Five seconds, handed to `page.poll` as the pause for settling the charges on show.
 */
const CHARGE_PAUSE_MS = 5_000;

export interface ImageTab extends ResultTab<ImageResultTarget> {
  studio: ImageStudio;
}

export function mount(root: HTMLElement, page: StudioPage, tools: HTMLElement): ImageTab {
  const place = (className: string) => Object.assign(document.createElement("div"), { className });
  const studio: ImageStudio = {
    page,
    options: imageStudioOptions(page),
    elements: {
      panel: root,
      tools,
      libraryView: place("library-view"),
      creatorView: place("creator-view"),
      references: place("creator-references"),
      taskList: place("task-cards"),
      gallery: place("stage-body"),
    },
    panelState: createInitialPromptCorvantaPanelState(),
    imageAccountGeneration: 0,
    promptLibraryHasOpened: false,
    dramaMaterialOrigin: readPromptCorvantaDramaMaterialOrigin(),
    ...createImageTasksState(),
    ...createImageResultsState(),
    ...createImageRevisionState(),
    ...createImageCreditState(),
    ...createImageHistoryState(),
    ...createImagePicturesState(),
    library: createPromptLibrary(createLibraryInWorker(() => page.api.getPromptLibraryOrigin())),
    // `studio` may be named inside its own initialiser because this body runs only when `render`
    // is called, after the assignment. A call without an argument also opens a tab.
    render: (activateView = true) => renderPromptCorvantaPanel(studio, activateView),
  };

  // What was said in the other language has been read.
  const followLanguage = languageWatch(() => {
    studio.status = { content: "", tone: "neutral" };
  });

  // Of the places made above, only this one is attached here; the others start out detached.
  root.append(studio.elements.creatorView);
  bindCreator(studio);
  root.addEventListener("paste", (event) => pastePromptCorvantaReferences(studio, event));
  return {
    studio,
    show() {
      openPromptCorvantaPanel(studio);
      page.poll(() => settleShownCharges(studio), CHARGE_PAUSE_MS);
    },
    render() {
      // Comes before the render, so that a status it clears is not drawn once more.
      followLanguage();
      // `false`, so that a redraw asked for by the page does not itself open a tab.
      studio.render(false);
    },
    resetAccount: () => resetPromptCorvantaAccount(studio),
    openResult: (target, record) => openPromptCorvantaImageResult(studio, target, record),
    isResultOpen: (target) => isExactPromptCorvantaImageResultOpen(studio, target),
  };
}

function renderPromptCorvantaPanel(studio: ImageStudio, activateView: boolean): void {
  // Runs with each render, so a change to the tasks needs no call of its own to reach it.
  keepImageDrafts(studio);
  renderPromptCorvantaCreditBalance(studio);
  renderPromptCorvantaCreator(studio);
  studio.library.renderScreen();
  // `"library"` opens the library's tab, `"creator"` the image tab. The promise is not awaited, so
  // the render returns before the tab is open.
  if (activateView) void studio.page.studios.open(studio.panelState.activeView === "library" ? "library" : "image");
}
