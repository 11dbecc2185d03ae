// Joins the quick screens to the drama studio.
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { savePromptCorvantaGalleryVideo } from "../../../conversation/media/media-files.ts";
import { openDramaDeleteConfirmation, runningFact } from "../studio/delete-confirmation.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { deleteProject, selectProject } from "../studio/projects.ts";
import { rememberWorkspace } from "../studio/remembered-place.ts";
import type { DramaContinuation, DramaMaterial } from "../studio/screens.ts";
import { current, type DramaWorkspace } from "../studio/workspace.ts";
import { draftOfProject, hasContent, MAX_QUICK_REFERENCES, type QuickDraft, readQuickDraft } from "./draft.ts";
import {
  createFilm,
  joinFilm,
  offerAsset,
  renameFilm,
  saveShotEdits,
  startProduction,
  uploadReference,
  writeShots,
} from "./host-calls.ts";
import { renderPromptCorvantaDramaQuick } from "./quick-screen.ts";
import { t } from "./texts.ts";

type Project = DramaProjectDocument;

/** Draws the quick screens into `container`, as the studio's state has them. */
export function renderQuick(workspace: DramaWorkspace, container: HTMLElement): void {
  const { page, quickDraftState: draft } = workspace;
  // Undefined while the composer is shown; the callbacks below that use it have to allow for that.
  const film = current(workspace);
  renderPromptCorvantaDramaQuick({
    container,
    projects: workspace.projects,
    currentProjectId: workspace.currentProjectId,
    draft,
    drafts: Object.values(workspace.quickDrafts).filter(
      (earlier) => earlier.id !== draft.id && !earlier.projectId && hasContent(earlier),
    ),
    assets: offeredAssets(workspace),
    images: workspace.images,
    billing: workspace.videoBilling,
    whileShown: page.whileShown,
    prepareLocalVideoPreview: page.filmAddress,
    // An empty title also falls back to the general word, so the file name is never just ".mp4".
    saveVideo: (path) => void savePromptCorvantaGalleryVideo(path, `${film?.title || t("film")}.mp4`),
    revealFile: page.reveal,

    // Only stores the draft and doesn't draw.
    onDraftChange: (changed) => rememberQuickDraft(workspace, changed),
    onNewDraft: () => showDraft(workspace, readQuickDraft()),
    onOpenDraft: (opened) => showDraft(workspace, opened),
    // The draft keeps the film's id in `projectId`, so the film's own references stay on offer
    // while its idea is edited.
    onEditIdea: (project) => showDraft(workspace, draftOfProject(project)),
    onOpenProject: (id) => showFilm(workspace, id),
    onOpenProfessional: (intent) => film && continueInProfessional(workspace, film, intent),
    onDeleteProject: (project) => confirmDeletion(workspace, project),
    onCreateMaterial: workspace.onCreateMaterial,
    onUploadAsset: (kind) => uploadReference(workspace, kind),

    onCreateProject: (request) => createFilm(workspace, draft, request),
    onPlan: (project) => writeShots(workspace, project),
    onConfirm: (project, retry) => startProduction(workspace, project, retry),
    onRetryDelivery: (project) => joinFilm(workspace, project),
    onRemakeClip: (shotId) => void workspace.screens.generate(workspace, [shotId], true),
    onSaveShotEdits: (project, edits) => saveShotEdits(workspace, project, edits),
    onRenameProject: (project, title) => renameFilm(workspace, project, title),
  });
}

/** The library's, and those that only the edited film still has. */
function offeredAssets({ quickAssets, projects, quickDraftState }: DramaWorkspace): DramaAssetRevision[] {
  // Compared by revision id: with a@1 in the library and a@1 and b@1 in the film, the result is
  // a@1 from the library, then b@1. Another revision of a known asset is still added.
  const known = new Set(quickAssets.map(({ id }) => id));
  const edited = projects.find(({ id }) => id === quickDraftState.projectId);
  return [...quickAssets, ...(edited?.assetRevisions.filter(({ id }) => !known.has(id)) ?? [])];
}

/** Makes a draft the current one. One that the user has emptied isn't listed any more. */
export function rememberQuickDraft(workspace: DramaWorkspace, draft: QuickDraft): void {
  // The state and the list get separate copies, because the composer changes its draft in place
  // and would otherwise alter the listed one too. An emptied draft stays stored under its id; the
  // filter in renderQuick is what hides it.
  workspace.quickDraftState = structuredClone(draft);
  workspace.quickDrafts = { ...workspace.quickDrafts, [draft.id]: structuredClone(draft) };
  rememberWorkspace(workspace);
}

/**
 * The film has to be deselected before drawing, as a selected film is shown in place of the
 * composer.
 */
function showDraft(workspace: DramaWorkspace, draft: QuickDraft): void {
  selectProject(workspace, undefined);
  rememberQuickDraft(workspace, draft);
  workspace.render();
}

/** The film that is open already is drawn in place, so that nothing on it moves. */
function showFilm(workspace: DramaWorkspace, projectId: string): void {
  // Read before selectProject, because the comparison below needs the film that was open until
  // now.
  const { currentProjectId, projects, screen } = workspace;
  const film = projects.find(({ id }) => id === projectId);
  selectProject(workspace, film);
  // A fresh draft ends the editing of an earlier idea. That idea remains in `quickDrafts` if it
  // was remembered.
  workspace.quickDraftState = readQuickDraft();
  rememberWorkspace(workspace);
  // Both conditions are needed: the same film may be open on another screen, whose body must not
  // be drawn over by the quick one.
  if (currentProjectId === projectId && screen.name === "quick") renderQuick(workspace, screen.body);
  else workspace.render();
  scheduleRefresh(workspace);
}

function continueInProfessional(workspace: DramaWorkspace, film: Project, intent: DramaContinuation): void {
  workspace.professional = true;
  selectProject(workspace, film);
  workspace.render();
  scheduleRefresh(workspace);
  // Comes after the render, which brings up the professional studio. Without a controller the
  // intent is dropped.
  workspace.professionalController?.openContinuation(intent);
}

function confirmDeletion(workspace: DramaWorkspace, film: Project): void {
  const { id, title, episodes, shots } = film;
  // Disposes of an earlier confirmation first, since its handle is overwritten on the next line.
  workspace.deleteDispose?.();
  workspace.deleteDispose = openDramaDeleteConfirmation({
    title: t("delete.title", { title }),
    description: t("delete.text"),
    details: [
      [t("delete.episodes"), String(episodes.length)],
      [t("delete.shots"), String(shots.length)],
      ...runningFact(film),
    ],
    // The panel may have been hidden while the deletion was under way, and then nothing is drawn.
    async onConfirm() {
      await deleteProject(workspace, id);
      if (!workspace.panel.hidden) workspace.render();
    },
  });
}

/** Adds a picture from the image studio to the draft that asked for it, and shows that draft. */
export function applyQuickMaterialAsset(
  workspace: DramaWorkspace,
  { draftId, projectId, asset }: DramaMaterial,
): boolean {
  // Returns true only if the draft now has the picture. False doesn't mean that nothing changed: a
  // full draft refuses it after it was offered to the library.
  const { projects, quickDraftState, quickDrafts } = workspace;
  // A request made without a project skips this check; one whose film has since been deleted ends
  // here.
  if (projectId && !projects.some(({ id }) => id === projectId)) return false;
  const listed = Object.hasOwn(quickDrafts, draftId) ? quickDrafts[draftId] : undefined;
  // The current draft goes before its listed copy, which may lag behind what the composer has
  // changed.
  const target = quickDraftState.id === draftId ? quickDraftState : listed;
  if (!target) return false;
  // The set keeps a repeated picture from counting twice, so even a full draft accepts one that it
  // already has.
  const assetRevisionIds = [...new Set([...target.assetRevisionIds, asset.id])];
  // Also one that doesn't fit in can be chosen later.
  offerAsset(workspace, asset);
  if (assetRevisionIds.length > MAX_QUICK_REFERENCES) return false;
  workspace.professional = false;
  selectProject(workspace, undefined);
  // The target itself is left alone; the extended copy becomes both the current and the listed
  // draft.
  rememberQuickDraft(workspace, { ...target, assetRevisionIds });
  if (!workspace.panel.hidden) workspace.render();
  return true;
}
