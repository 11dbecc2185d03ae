import { vi } from "vitest";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { MediaBillingQuote } from "../../prompt-studio/billing/quote.ts";
import { readQuickDraft } from "./draft.ts";
import { quickFilm } from "./quick-film.fixture.ts";
import { type QuickScreenOptions, renderPromptCorvantaDramaQuick } from "./quick-screen.ts";

/**
 * The order is allowed at once, with a price of $0.30 and no charge to acknowledge.
 */
const free: MediaBillingQuote = {
  ...{ allowed: true, amount: 0.3, amountLabel: "$0.30", message: "", requiresAcknowledgement: false },
};

/** The quick screens as the studio draws them: from its newest state, and from new options each time. */
export function openQuick(changes: Partial<QuickScreenOptions> = {}) {
  const container = document.body.appendChild(document.createElement("main"));
  // Replaces the film of the same id, so a project is never listed twice. It uses the state
  // declared below, which works because it runs only after that exists.
  const accept = (film: DramaProjectDocument) => {
    state.projects = [...state.projects.filter(({ id }) => id !== film.id), film];
    return film;
  };
  const state: QuickScreenOptions = {
    container,
    ...{ projects: [], draft: readQuickDraft(), drafts: [], assets: [] },
    images: { address: async () => "", drop() {} },
    billing: {
      ...{ billingMode: "velmora", load: async () => {}, refresh: vi.fn(async () => {}), renew: async () => {} },
      ...{ balanceLabel: () => "余额 $1", models: () => [], preferredModel: () => null, quote: vi.fn(() => free) },
    },
    prepareLocalVideoPreview: async () => "",
    ...{ saveVideo() {}, revealFile() {} },
    onDraftChange(draft) {
      // A copy, so that later changes to the screen's own draft object don't reach the state
      // unannounced.
      state.draft = structuredClone(draft);
    },
    onOpenProject(id) {
      state.currentProjectId = id;
      draw();
    },
    onCreateProject: vi.fn(async ({ brief }) => {
      state.currentProjectId = "film";
      return accept(quickFilm({ brief }));
    }),
    onPlan: vi.fn(async (film) => accept(film)),
    onConfirm: vi.fn(async (film) => accept(inProduction(film, "generating"))),
    onRetryDelivery: vi.fn(async (film) => film),
    ...changes,
  };
  // Reads the state anew at each call, so whatever a test has assigned since is drawn.
  const draw = () => renderPromptCorvantaDramaQuick({ ...state });
  draw();
  return { container, state, draw };
}

export function inProduction(
  film: DramaProjectDocument,
  status: NonNullable<DramaProjectDocument["quickProduction"]>["status"],
): DramaProjectDocument {
  // Holds the film's shots as they are at this moment. Shots that a test replaces afterwards
  // differ from it.
  const snapshot = { ratio: "9:16" as const, shots: film.shots, assetRevisions: [] };
  const times = { createdAt: "2026-01-01T00:00:00.000Z", updatedAt: "2026-01-01T00:00:00.000Z" };
  const production = { id: "quick", status, episodeId: "episode-1", attemptIds: [], selectedTakeIds: [], snapshot };
  return { ...film, quickProduction: { ...production, ...times } };
}
