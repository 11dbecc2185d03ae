// What the quick screens ask of the host. Every project that comes back is taken into the studio first.
import type { PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { DEFAULT_DRAMA_CHANNEL } from "../../../../shared/drama/reading-rules.ts";
import type { DramaProjectSave, DramaShotUpdate } from "../../../../shared/drama/requests.ts";
import { shotBindings } from "../../../../shared/drama/shot-bindings.ts";
import { shotsToGenerate } from "../../../../shared/drama/shots-to-generate.ts";
import { titleFromBrief } from "../../../../shared/drama/title-from-brief.ts";
import { shotUpdate } from "../shot-update.ts";
import { authoring, selectProject } from "../studio/projects.ts";
import { rememberWorkspace } from "../studio/remembered-place.ts";
import { accept, type DramaWorkspace } from "../studio/workspace.ts";
import type { QuickDraft } from "./draft.ts";
import type { MaterialKind, NewQuickFilm, ShotEdit } from "./quick-screen.ts";
import { t } from "./texts.ts";

type Project = DramaProjectDocument;

/** Makes the film of a draft, or changes the film whose idea the draft is, and selects it. */
export async function createFilm(workspace: DramaWorkspace, draft: QuickDraft, film: NewQuickFilm): Promise<Project> {
  const edited = workspace.projects.find(({ id }) => id === draft.projectId);
  const project = edited
    ? await changeIdea(workspace, edited, film)
    : await workspace.api.createPromptCorvantaDramaProject({ ...film, mode: "quick" });
  accept(workspace, project);
  // Unless the user has opened something else meanwhile.
  if (!workspace.professional && workspace.quickDraftState.id === draft.id) selectProject(workspace, project);
  // The film has its idea from now on.
  delete workspace.quickDrafts[draft.id];
  rememberWorkspace(workspace);
  return project;
}

async function changeIdea(workspace: DramaWorkspace, project: Project, film: NewQuickFilm): Promise<Project> {
  const { api } = workspace;
  const { brief, ratio, durationMs, assetRevisionIds } = film;
  let revisions = project.assetRevisions;
  for (const assetRevisionId of assetRevisionIds) {
    if (revisions.some(({ id }) => id === assetRevisionId)) continue;
    const attachment = { projectId: project.id, assetRevisionId, referenceAllShots: false };
    const attached = await api.attachPromptCorvantaDramaAsset(attachment);
    accept(workspace, attached);
    revisions = attached.assetRevisions;
  }
  const shots = project.shots.map((shot): DramaShotUpdate => {
    const { id: shotId, prompt, subtitle } = shot;
    const plain = { ...shot, assetRevisionIds, referenceBindings: undefined };
    return {
      ...{ shotId, prompt, subtitle, durationMs, assetRevisionIds, mode: "H3", channel: DEFAULT_DRAMA_CHANNEL },
      // The canvas may have given the old references their uses, which would no longer match.
      ...(shot.referenceBindings && { referenceMode: "reference", referenceBindings: shotBindings(plain, revisions) }),
    };
  });
  // A film that the user has named keeps its name.
  const isNamedByBrief = project.title === titleFromBrief(project.brief);
  const title = isNamedByBrief ? titleFromBrief(brief) : project.title;
  return api.savePromptCorvantaDramaProject({ projectId: project.id, title, brief, ratio, shots });
}

/** Resolves when the AI has written the shots. */
export const writeShots = (workspace: DramaWorkspace, { id: projectId }: Project): Promise<Project> =>
  authoring(workspace, () => workspace.api.refinePromptCorvantaDramaScript({ projectId }));

/** Orders the videos of a film, as it was when their price was confirmed. A repeated start has the same request id, so that it can be told. */
export async function startProduction(workspace: DramaWorkspace, film: Project, retryFailed = false): Promise<Project> {
  const { api, quickRequestIds } = workspace;
  const key = `${film.id}:${retryFailed ? "retry" : "initial"}`;
  const requestId = quickRequestIds.get(key) ?? crypto.randomUUID();
  quickRequestIds.set(key, requestId);
  const { project } = await api.startPromptCorvantaDramaQuickProduction({
    ...{ projectId: film.id, episodeId: film.episodes[0]!.id, requestId, confirmed: true },
    shotIds: shotsToGenerate(film, retryFailed).map(({ id }) => id),
    ...(retryFailed && { retryFailed }),
  });
  accept(workspace, project);
  return project;
}

/** Resolves when the clips are joined, or have failed to be once more. */
export async function joinFilm(workspace: DramaWorkspace, film: Project): Promise<Project> {
  const production = film.quickProduction;
  if (!production) throw new Error(t("notJoinable"));
  const request = { projectId: film.id, productionId: production.id };
  return authoring(workspace, async () => {
    const { project } = await workspace.api.retryPromptCorvantaDramaQuickDelivery(request);
    return project;
  });
}

export const renameFilm = (workspace: DramaWorkspace, film: Project, title: string): Promise<Project> =>
  saveFilm(workspace, { projectId: film.id, title, shots: film.shots.map(shotUpdate) });

export function saveShotEdits(workspace: DramaWorkspace, film: Project, edits: readonly ShotEdit[]): Promise<Project> {
  const shots = edits.flatMap((edit) => {
    const shot = film.shots.find(({ id }) => id === edit.shotId);
    // The uses of a shot's references must name exactly the references.
    const isKept = ({ assetRevisionId }: { assetRevisionId: string }) =>
      edit.assetRevisionIds.includes(assetRevisionId);
    return shot ? { ...shotUpdate(shot), ...edit, referenceBindings: shot.referenceBindings?.filter(isKept) } : [];
  });
  return saveFilm(workspace, { projectId: film.id, shots });
}

async function saveFilm(workspace: DramaWorkspace, save: DramaProjectSave): Promise<Project> {
  const project = await workspace.api.savePromptCorvantaDramaProject(save);
  accept(workspace, project);
  return project;
}

const PICTURE_TYPES: Readonly<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  webp: "image/webp",
};

/** Copies a picture of the user's choice into the library. */
export async function uploadReference(
  workspace: DramaWorkspace,
  kind: MaterialKind,
): Promise<PromptCorvantaAsset | undefined> {
  const [path] = await workspace.api.pickPromptCorvantaDramaAssets();
  if (path === undefined) return undefined;
  const name = path.split(/[/\\]/).at(-1)!;
  const extension = name.split(".").at(-1)!.toLowerCase();
  const mimeType = Object.hasOwn(PICTURE_TYPES, extension) ? PICTURE_TYPES[extension] : undefined;
  if (!mimeType) throw new Error(t("pictureType"));
  const assetId = `quick-reference-${crypto.randomUUID()}`;
  const asset = await workspace.api.createPromptCorvantaDramaAsset({ assetId, name, kind, uri: path, mimeType });
  offerAsset(workspace, asset);
  return asset;
}

export function offerAsset(workspace: DramaWorkspace, asset: PromptCorvantaAsset): void {
  workspace.quickAssets = [...workspace.quickAssets.filter(({ id }) => id !== asset.id), asset];
}
