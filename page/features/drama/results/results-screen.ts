/*
 * Draws the results of one episode: a row for each shot, the film column beside them and a head
 * with the ways out. Edits live in the page's fields until they are saved, and `workspace.dirty`
 * tells that they are ahead of the stored project. Both ways out save first, inside `act`, and
 * only then show something else.
 */
import { html, render } from "lit-html";
import { dramaRatio } from "../../../../shared/drama/reading-rules.ts";
import { proportionOf } from "../../prompt-studio/look/ratio-choice.ts";
import { dramaAction } from "../look/action.ts";
import { dramaHead } from "../look/screen.ts";
import { act } from "../studio/exclusive-action.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { current, type DramaWorkspace, episodeShots } from "../studio/workspace.ts";
import { filmSide } from "./film-side.ts";
import { savePlan } from "./project-editor.ts";
import { shotRow } from "./shot-row.ts";
import { t } from "./texts.ts";

/** Shows the selected episode's shots with their takes, and its export. */
export function showEpisodeResults(workspace: DramaWorkspace): void {
  // As long as a controller is set, `savePlan` saves the canvas's draft and not the fields of this
  // screen, so it has to go before anything is edited here.
  workspace.professionalController?.dispose();
  workspace.professionalController = undefined;
  const project = current(workspace);
  if (!project) return;
  const body = workspace.showScreen("results");
  const shots = episodeShots(workspace);
  const markDirty = () => {
    workspace.dirty = true;
  };
  // What is said of a take depends on the choices around it, on no text.
  const showChoice = ({ target }: Event) => {
    // Marked before the redraw, since a redraw of a clean screen shows the stored values and the
    // choice would be lost. Only a `<select>` leads to a redraw. A text field that is left just
    // stays marked.
    markDirty();
    if (target instanceof HTMLSelectElement) showEpisodeResults(workspace);
  };
  render(
    html`<header class="drama-head">
        ${dramaHead({
          back: { label: t(workspace.professional ? "backToCanvas" : "toDrama"), run: () => void leave(workspace) },
          title: t("title", { project: project.title }),
          detail: project.episodes.length > 1 && project.episodes.find(({ id }) => id === workspace.episodeId)?.title,
          tools: dramaAction({
            label: t("overview"),
            icon: "layout-board",
            kind: "quiet",
            marks: { "data-drama-delivery-board": true },
            run: () => void openOverview(workspace),
          }),
        })}
      </header>
      <div class="drama-results drama-editor drama-episode-results" @input=${markDirty} @change=${showChoice}>
        <div class="drama-body" style="--ratio: ${proportionOf(dramaRatio(project))}">
          ${shots.map((shot, index) => shotRow(workspace, project, shot, index + 1))}
        </div>
        ${filmSide(workspace, project, shots)}
      </div>`,
    body,
  );
  workspace.updateTaskNotice();
}

async function saveEdits(workspace: DramaWorkspace): Promise<void> {
  // Without edits no request is made.
  if (workspace.dirty) await savePlan(workspace);
}

const leave = (workspace: DramaWorkspace): Promise<void> =>
  act(workspace, async () => {
    // If saving fails, the lines below don't run: the screen stays and the fields remain marked as
    // edited.
    await saveEdits(workspace);
    workspace.render();
    scheduleRefresh(workspace);
  });

const openOverview = (workspace: DramaWorkspace): Promise<void> =>
  act(workspace, async () => {
    await saveEdits(workspace);
    // Read after the save, so that the overview opens with what was just stored.
    const project = current(workspace);
    if (project) workspace.screens.openDeliveryBoard(workspace, project);
  });
