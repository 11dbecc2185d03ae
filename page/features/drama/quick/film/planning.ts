import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaHeading, dramaNote } from "../../look/screen.ts";
import { shotCard } from "../../look/shot-frame.ts";
import { QUICK_SHOT_COUNT } from "../draft.ts";
import type { QuickScreen, QuickScreenOptions } from "../quick-screen.ts";
import { filmStyle } from "./film-style.ts";
import { t } from "./texts.ts";

/** A film whose shots the AI writes. */
export interface PlanningRun {
  draftId: string;
  /** Absent until the film exists; a retry plans it again instead of making a second one. */
  project?: DramaProjectDocument;
  error?: string;
}

/** False once the user has gone to another film or draft; the AI goes on writing. */
export const isStillOpen = ({ project, draftId }: PlanningRun, { currentProjectId, draft }: QuickScreenOptions) =>
  project ? project.id === currentProjectId : draftId === draft.id;

/** Makes the film, if there is none yet, and lets the AI write its shots. */
export async function startPlanning(screen: QuickScreen, project?: DramaProjectDocument): Promise<void> {
  if (screen.planning && !screen.planning.error) return;
  const { draft } = screen.options;
  const run: PlanningRun = { draftId: draft.id, ...(project && { project }) };
  const isShown = () => screen.planning === run && screen.options.container.isConnected;
  screen.planning = run;
  screen.draw();
  try {
    if (!run.project) {
      run.project = await screen.options.onCreateProject({
        brief: draft.brief.trim(),
        ratio: draft.ratio,
        durationMs: draft.durationMs / QUICK_SHOT_COUNT,
        assetRevisionIds: offeredReferences(screen.options),
      });
      // The AI may fail before newer options say so.
      if (isShown()) screen.options = { ...screen.options, currentProjectId: run.project.id };
    }
    const planned = await screen.options.onPlan(run.project);
    if (!isShown()) return;
    screen.planning = undefined;
    screen.options.onOpenProject?.(planned.id);
  } catch (error) {
    run.error = dramaAuthoringErrorMessage(error);
    if (isShown()) screen.draw();
  }
}

/** A reference that the library has lost would be refused, and the user couldn't even see it. */
const offeredReferences = ({ draft, assets }: QuickScreenOptions): string[] =>
  draft.assetRevisionIds.filter((id) => assets.some((asset) => asset.id === id));

export function planningScreen(screen: QuickScreen, { project, error }: Partial<PlanningRun>): TemplateResult {
  const { draft, onEditIdea } = screen.options;

  function changeIdea(): void {
    screen.planning = undefined;
    if (project) onEditIdea?.(project);
    else screen.draw();
  }

  return html`<section class="drama-quick-review" data-drama-quick-planning aria-busy=${!error}>
    <header class="drama-heading">
      ${dramaHeading({ title: t(error ? "planning.failed" : "planning.title"), detail: project?.brief ?? draft.brief })}
    </header>
    <div class="drama-shots" style=${filmStyle(project ?? draft)}>
      ${Array.from({ length: QUICK_SHOT_COUNT }, (_, index) => {
        const title = t("shot", { number: index + 1 });
        return html`<article class="drama-shot">
          ${shotCard({ icon: error ? "file-text" : "pencil", busy: !error, title, text: "" })}
        </article>`;
      })}
    </div>
    ${
      error
        ? html`<footer class="drama-next">
            ${dramaNote(error, "danger")}
            ${dramaAction({ label: t("planning.back"), kind: "quiet", large: true, run: changeIdea })}
            ${retryPlanning(screen, project)}
          </footer>`
        : nothing
    }
  </section>`;
}

export const retryPlanning = (screen: QuickScreen, project?: DramaProjectDocument): TemplateResult =>
  dramaAction({
    ...{ label: t("planning.retry"), kind: "primary", large: true, marks: { "data-drama-quick-retry-plan": "" } },
    run: () => void startPlanning(screen, project),
  });
