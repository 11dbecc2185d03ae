/*
 * Decides which screen fills the studio and moves the user between quick and professional mode.
 * `renderStudio` ends open layers, puts a fresh `main` element in place and lets the screen for
 * the current state fill it. A change of mode settles the selection in `enterMode` first and then
 * draws through `workspace.render`. Everything works on the one `workspace`, whose `screen` holds
 * the name and element now shown.
 */
import { isQuickProject } from "../quick/draft.ts";
import { renderDramaEntry } from "./entry-choice.ts";
import { drawHead } from "./head.ts";
import { endLayers, pauseFilms } from "./layers.ts";
import { saveBeforeLeaving } from "./leave.ts";
import { scheduleRefresh } from "./project-poll.ts";
import { type DramaMode, modeOf, rememberDramaEntryChoice, rememberWorkspace } from "./remembered-place.ts";
import { status } from "./status.ts";
import { current, type DramaScreenName, type DramaWorkspace } from "./workspace.ts";

/** Draws the studio anew for the current state. */
export function renderStudio(workspace: DramaWorkspace): void {
  const { screens, entryRequired } = workspace;
  const project = current(workspace);
  // A project that isn't a quick one forces professional mode. This has to come before
  // `rememberWorkspace` and `modeOf`, which both read the flag.
  if (project && !isQuickProject(project)) workspace.professional = true;
  rememberWorkspace(workspace);
  endLayers(workspace);
  const name = entryRequired ? "entry" : modeOf(workspace);
  const body = showFresh(workspace, name);
  if (name === "entry") renderDramaEntry(body, (mode) => chooseEntry(workspace, mode));
  else if (name === "professional") screens.renderProfessional(workspace, body);
  else screens.renderQuick(workspace, body);
  updateTaskNotice(workspace);
}

export const updateTaskNotice = (workspace: DramaWorkspace): void =>
  drawHead(workspace, (mode) => switchMode(workspace, mode));

export const showScreen = (workspace: DramaWorkspace, name: DramaScreenName): HTMLElement =>
  workspace.screen.name === name ? workspace.screen.body : showFresh(workspace, name);

function showFresh(workspace: DramaWorkspace, name: DramaScreenName): HTMLElement {
  const { body: previous } = workspace.screen;
  // A film that leaves the page would go on playing.
  pauseFilms(previous);
  const body = Object.assign(document.createElement("main"), { className: `drama-${name}-host` });
  previous.replaceWith(body);
  status(workspace, "");
  workspace.shell.dataset.mode = modeOf(workspace);
  workspace.screen = { name, body };
  return body;
}

function chooseEntry(workspace: DramaWorkspace, mode: DramaMode): void {
  // Cleared first: while it is set, `rememberWorkspace` writes nothing and `renderStudio` draws
  // the choice again.
  workspace.entryRequired = false;
  enterMode(workspace, mode);
  workspace.screens.showTutorial(workspace);
}

async function switchMode(workspace: DramaWorkspace, mode: DramaMode): Promise<void> {
  // Saves while the canvas still has its controller, which the next drawing disposes. If this
  // rejects, the mode stays as it was.
  await saveBeforeLeaving(workspace);
  const { professional, currentProjectId: projectId, episodeId } = workspace;
  if (professional && projectId) workspace.professionalContext = { projectId, episodeId };
  enterMode(workspace, mode);
}

function enterMode(workspace: DramaWorkspace, mode: DramaMode): void {
  const { professionalContext: left, projects } = workspace;
  const project = current(workspace);
  workspace.professional = mode === "professional";
  // Quick mode drops a professional project, since `renderStudio` would otherwise switch straight
  // back. A quick project stays selected either way. Entering professional mode with nothing
  // selected returns to the place left there, if its project is still listed.
  if (mode === "quick" && !(project && isQuickProject(project))) {
    workspace.currentProjectId = undefined;
    workspace.episodeId = undefined;
  } else if (mode === "professional" && !project && projects.some(({ id }) => id === left?.projectId)) {
    workspace.currentProjectId = left?.projectId;
    workspace.episodeId = left?.episodeId;
  }
  rememberDramaEntryChoice(mode);
  workspace.render();
  scheduleRefresh(workspace);
}
