// Joins the professional canvas, which knows no host, to the studio.
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { openDirector } from "../director/open-director.ts";
import { ownVideoModel } from "../own-model.ts";
import { shotUpdate } from "../shot-update.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { authoring, deleteProject } from "../studio/projects.ts";
import { rememberWorkspace } from "../studio/remembered-place.ts";
import { showFailure, status } from "../studio/status.ts";
import { accept, current, type DramaWorkspace } from "../studio/workspace.ts";
import { openDramaProfessionalCanvas } from "./canvas.ts";
import { importReferences } from "./import-references.ts";
import type { DramaProfessionalOptions } from "./options.ts";
import { withNextEpisode } from "./projects.ts";

type Project = DramaProjectDocument;

/** Opens the canvas in `host`. The workspace keeps its controller until something else is drawn. */
export function renderProfessional(workspace: DramaWorkspace, host: HTMLElement): void {
  host.dataset.dramaProfessional = "";
  // `onSave` reads `controller` only after an await. By then this call has returned and the
  // constant is set, even if a save began while the canvas was being built.
  const controller = openDramaProfessionalCanvas({
    container: host,
    projects: workspace.projects,
    project: current(workspace),
    episodeId: workspace.episodeId,
    images: workspace.images,
    // A function rather than a value, so each call reads `workspace.videoBilling` as it is then.
    // Without a model of the user's own it gives undefined.
    ownVideoModel: () => ownVideoModel(workspace.videoBilling)?.label,
    resolveVideoUrl: workspace.page.filmAddress,
    // Strings go to the status line, the empty one too, since that ends the last message. Whatever
    // isn't a string is shown as a failure.
    onStatus: (message) => (typeof message === "string" ? status(workspace, message) : showFailure(workspace, message)),
    ...projectCalls(workspace),
    ...authoringCalls(workspace),
    ...otherScreens(workspace),
    async onSave(draft) {
      const saved = await saveProfessional(workspace, draft);
      // The last words of a canvas that was closed reach the one in its place.
      const { professionalController: shown } = workspace;
      // The canvas that asked gets `saved` from its own promise, so only a different one has to be
      // told. If no canvas is shown any more, nothing happens here.
      if (shown !== controller) shown?.updateProject(saved);
      return saved;
    },
  });
  workspace.professionalController = controller;
}

/** Saves all that the user can change on the canvas. */
export async function saveProfessional(workspace: DramaWorkspace, draft: Project): Promise<Project> {
  // Only these fields reach the request. What else the draft holds, such as `generationAttempts`,
  // stays out, and `timeline` is read just to find takes.
  const { id, title, brief, ratio, episodes, shots, timeline } = draft;
  // The clips as the workspace last knew them. Undefined if the project isn't in its list, and
  // then each clip of the draft counts as returned below.
  const stored = workspace.projects.find((project) => project.id === id)?.timeline.clips;
  // Keeps the draft's clips whose shot has no clip in the stored timeline. With clips for shots A
  // and B in the draft and only A stored, this leaves B: B is sent with its take, A with `takeId`
  // undefined.
  const returned = timeline.clips?.filter(({ shotId }) => !stored?.some((clip) => clip.shotId === shotId));
  const takeOf = ({ id: shot }: DramaShot) => returned?.find(({ shotId }) => shotId === shot)?.takeId;
  const saved = await workspace.api.savePromptCorvantaDramaProject({
    projectId: id,
    title,
    brief,
    ...(ratio && { ratio }),
    episodes,
    // A removed shot that comes back has the take that was chosen for it.
    shots: shots.map((shot) => ({ ...shotUpdate(shot), takeId: takeOf(shot) })),
  });
  // Comes before the return, so the workspace has the new document when the caller goes on. If the
  // request is rejected, this is skipped and the caller gets the rejection.
  accept(workspace, saved);
  return saved;
}

/**
 * Keeps the workspace's idea of the open place in step with the canvas. The canvas reports an
 * empty project id when none is left, which is stored as undefined. Both fields are set before the
 * place is remembered.
 */
function select(workspace: DramaWorkspace, projectId: string, episodeId: string | undefined): void {
  workspace.currentProjectId = projectId || undefined;
  workspace.episodeId = episodeId;
  rememberWorkspace(workspace);
}

/**
 * `satisfies` checks these handlers against the options and gives their parameters types, while
 * the result keeps just the keys that are here.
 */
const projectCalls = (workspace: DramaWorkspace) =>
  ({
    async onCreateProject(brief) {
      const project = await workspace.api.createPromptCorvantaDramaProject({ brief, mode: "professional" });
      accept(workspace, project);
      // A project without episodes leaves the open episode undefined.
      select(workspace, project.id, project.episodes[0]?.id);
      return project;
    },
    onOpenProject(projectId, episodeId) {
      select(workspace, projectId, episodeId);
      scheduleRefresh(workspace);
    },
    onDeleteProject: (projectId) => deleteProject(workspace, projectId),
    async onDeleteEpisode(projectId, episodeId) {
      const project = await workspace.api.deletePromptCorvantaDramaEpisode({ projectId, episodeId, confirmed: true });
      workspace.projectMutationVersion++;
      accept(workspace, project);
      // Checked after the await, because the user may have gone elsewhere meanwhile. Deleting the
      // second episode while the first is open leaves the place alone; deleting the open one moves
      // to the first that remains.
      if (workspace.currentProjectId === projectId && workspace.episodeId === episodeId) {
        select(workspace, projectId, project.episodes[0]?.id);
      }
      workspace.updateTaskNotice();
      return project;
    },
    async onNewEpisode(project, title) {
      const saved = await saveProfessional(workspace, withNextEpisode(project, title));
      // `withNextEpisode` appends, so the new episode is taken to be the last one of the saved
      // document. This relies on saving to keep the order.
      select(workspace, saved.id, saved.episodes.at(-1)?.id);
      return saved;
    },
    onImportReferences: (project, role) => importReferences(workspace, project, role),
  }) satisfies Partial<DramaProfessionalOptions>;

/**
 * These requests carry ids and instructions but not the project's contents, so edits have to be
 * saved before one is made. Each request is wrapped in a function, and it starts only when
 * `authoring` calls that.
 */
function authoringCalls(workspace: DramaWorkspace) {
  const { api } = workspace;
  return {
    onRefine: ({ id: projectId }, episodeId) =>
      authoring(workspace, () => api.refinePromptCorvantaDramaScript({ projectId, episodeId, preview: true })),
    // Without `options` the spread adds nothing. With them, `appendBrief` goes along and the
    // episode is continued instead of planned anew.
    onPlan: ({ id: projectId }, episodeId, options) =>
      authoring(workspace, () => api.planPromptCorvantaDramaEpisode({ projectId, episodeId, ...options })),
    onApplyPlan: ({ id: projectId }, episodeId, proposalId) =>
      authoring(workspace, () => api.applyPromptCorvantaDramaEpisodePlan({ projectId, episodeId, proposalId })),
    onCheckContinuity: ({ id: projectId }, episodeId) =>
      authoring(workspace, () => api.checkPromptCorvantaDramaContinuity({ projectId, episodeId })),
    onReviseShot: ({ id: projectId }, episodeId, shotId, instruction) =>
      authoring(workspace, () =>
        api.revisePromptCorvantaDramaShot({ projectId, episodeId, shotId, instruction, preview: true }),
      ),
    // `shots` is left out when undefined, but an empty list is still sent.
    onResolveAuthoringProposal: ({ id: projectId }, proposalId, action, shots) =>
      authoring(workspace, () =>
        api.resolvePromptCorvantaDramaAuthoringProposal({ projectId, proposalId, action, ...(shots && { shots }) }),
      ),
  } satisfies Partial<DramaProfessionalOptions>;
}

/**
 * Handlers that get a project select it before they open a screen. Some screens, such as the
 * episode's results, are given only the workspace and no ids, so the place must be right by then.
 */
function otherScreens(workspace: DramaWorkspace) {
  const { screens } = workspace;
  return {
    onChooseInspiration: workspace.onChooseInspiration,
    onGenerateScene(project, episodeId, shotIds) {
      select(workspace, project.id, episodeId);
      return screens.generate(workspace, shotIds);
    },
    onOpenImageCanvas(project, episodeId, shotId) {
      select(workspace, project.id, episodeId);
      // A shot is named only together with its episode. If either is missing, the image canvas
      // opens for the project without a target.
      screens.openCanvas(workspace, project, episodeId && shotId ? { episodeId, shotId } : undefined);
    },
    onOpenAssets(project, episodeId) {
      // Without a project the remembered place stays as it was, and the assets open with an
      // undefined id.
      if (project) select(workspace, project.id, episodeId);
      workspace.onOpenAssets(project?.id);
    },
    onResults(project, episodeId) {
      select(workspace, project.id, episodeId);
      screens.showEpisodeResults(workspace);
      scheduleRefresh(workspace);
    },
    onSummary(project, episodeId) {
      select(workspace, project.id, episodeId);
      screens.openDeliveryBoard(workspace, project);
    },
    ...(workspace.directorAvailable && {
      directorAvailable: true,
      // Added together with `directorAvailable` or not at all, as decided when the canvas is
      // opened. An absent function makes the canvas hide or disable its control.
      onDirector: (project: Project, shotId: string, episodeId: string) =>
        openDirector(workspace, project, shotId, episodeId),
    }),
    onTasks: () => screens.showTasks(workspace),
    onOpenAuthoringLog: (projectId, taskId) => screens.openAuthoringLog(workspace, projectId, taskId),
  } satisfies Partial<DramaProfessionalOptions>;
}
