/*
 * Joins the views of the AI's work over one shared state, made when the room is opened. Views are
 * passed on as functions, so they read that state and the open episode when they are drawn rather
 * than when they are chosen. Requests, typed wishes and edited candidates live in the state, not
 * in the views. Requests are dropped once a newer project's tasks cover them, and everything tied
 * to a deleted episode or project is cleared by forget.
 */
import { render, type TemplateResult } from "lit-html";
import type { DramaEpisode } from "../../../../../shared/drama/project-records.ts";
import type { AuthoringRoom, ProfessionalCanvas } from "../rooms.ts";
import { continuityView } from "./continuity-view.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { planView } from "./plan-view.ts";
import { refinementView, revisionView } from "./proposals.ts";
import { reviewEpisode } from "./requests.ts";
import { scriptView } from "./script-view.ts";
import { type AuthoringState, createAuthoringState, isPending, pendingProposal, projectTasks } from "./state.ts";
import { taskStrip } from "./task-strip.ts";
import { type AuthoringRequest, isCovered } from "./tasks.ts";
import { t } from "./texts.ts";

/** The AI's work on the open episode: what is asked of it, what it proposes, and how it goes. */
export function openAuthoring(canvas: ProfessionalCanvas): AuthoringRoom {
  const state = createAuthoringState(canvas);

  function show(title: Parameters<typeof t>[0], view: () => TemplateResult): void {
    canvas.showInspector(() => t(title), view);
    // An empty board gives the accent to the open view.
    canvas.rooms.board.update();
  }

  function showScript(): void {
    canvas.guide.dismiss();
    // Looked up anew on each call, as the editor may only exist after show has run. If it is
    // already open it isn't drawn again and just gets the focus.
    const editor = () => canvas.element.querySelector<HTMLElement>("[data-professional-script-editor]");
    if (!editor()) show("scriptTitle", () => scriptView(state));
    editor()?.focus();
  }

  function showPlan(): void {
    if (canvas.episode()?.planningProposal) show("planTitle", () => planView(state));
  }

  function showContinuity(): void {
    if (canvas.episode()?.continuityReport) show("continuity", () => continuityView(state));
  }

  const showRefinement = () => show("polish", () => refinementView(state));

  return {
    update() {
      const strip = taskStrip(state);
      // With no strip to show, the place is hidden as well as emptied.
      canvas.places.tasks.hidden = !strip;
      render(strip, canvas.places.tasks);
    },
    control: (control) => authoringControl(state, control),
    errorLine: (kind, target) => errorLine(state, kind, target),
    revision: (shotId) => revisionView(state, shotId),
    hasRevision: (shotId) => pendingProposal(state, shotId) !== undefined,
    // A running script or plan request occupies the whole episode, so it counts for each shot. A
    // revision counts only for its own shot, and not at all when no shot is given.
    isWorking: (shotId) =>
      isPending(state, "script") ||
      isPending(state, "plan") ||
      (shotId !== undefined && isPending(state, "shot", shotId)),

    showScript,
    showPlan,
    showContinuity,
    showRefinement,
    reviewEpisode: (kind, appendBrief) =>
      reviewEpisode(state, kind, kind === "plan" ? showPlan : showContinuity, appendBrief),

    runningTasks: () => projectTasks(state).filter(({ status }) => status === "running").length,
    // Looks at the requests of any project, not just the open one, unlike the count above, which
    // goes by projectTasks.
    isAsking: (projectId) =>
      state.requests.some((request) => request.projectId === projectId && request.status === "running"),
    takeNewer({ id, authoringTasks }) {
      const isCoveredBy = (request: AuthoringRequest) => request.projectId === id && isCovered(request, authoringTasks);
      state.requests = state.requests.filter((request) => !isCoveredBy(request));
    },
    markPreserved(taskIds) {
      for (const id of taskIds) state.preserved.add(id);
    },
    forget: (projectId, episode) => forget(state, projectId, episode),
  };
}

/**
 * Without an episode the whole project is forgotten; with one, only what belongs to that episode.
 */
function forget(state: AuthoringState, projectId: string, episode: DramaEpisode | undefined): void {
  const { draft } = state.canvas;
  state.requests = state.requests.filter(
    (request) => request.projectId !== projectId || (episode && request.episodeId !== episode.id),
  );
  // Wishes and candidates are keyed by shot and proposal, so the ids must be looked up in the
  // draft. If another project is open, or none, only the requests can be dropped.
  if (draft?.id !== projectId) return;
  const deleted = episode ? [episode] : draft.episodes;
  for (const shotId of deleted.flatMap(({ shotIds }) => shotIds)) state.instructions.delete(shotId);
  for (const { id, episodeId } of draft.authoringProposals ?? []) {
    if (deleted.some((gone) => gone.id === episodeId)) state.candidates.delete(id);
  }
}
