/*
 * Carries out the host's commands on drama assets. The host owns both states, the asset records
 * and the projects; a library is built over the current records for a call and hands its changed
 * list back through `persist`. Commands that change something look up and check what they need
 * first, then change the host's state, and then have it saved. Projects come back as the host's
 * own documents and not as copies.
 */
import { dirname, join } from "node:path";
import type {
  DramaAssetBible,
  DramaAssetChangePreview,
  DramaAssetRevision,
  DramaAssetUsage,
  NewDramaAsset,
  PromptCorvantaAsset,
} from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type {
  Confirmed,
  DramaAssetAttachment,
  DramaAssetChange,
  DramaAssetChangeOrder,
  DramaAssetNoteSave,
  DramaProjectList,
  InDramaProject,
  OfDramaAsset,
} from "../../../../shared/drama/requests.ts";
import { isText } from "../../../../shared/rules.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { SHIPPED_LIBRARY_FOLDER } from "../../media/prompt-library/shipped-library.ts";
import { dramaProject } from "../projects/find-project.ts";
import { requireConfirmation } from "../projects/require-confirmation.ts";
import { addRevision } from "./add-revision.ts";
import { applyDramaAssetChange, previewDramaAssetChange } from "./asset-change.ts";
import { type AssetLibrary, createPromptCorvantaAssetLibrary } from "./asset-library.ts";
import { assetStorageRoot } from "./asset-store.ts";
import { ensureDramaDefaultAssets } from "./default-characters.ts";
import { detachRevision } from "./detach.ts";
import { assetUsageIn } from "./usage.ts";

/**
 * Compared with the length before trimming, so 4000 characters and a trailing space are refused.
 * The message spells the number out and has to change along with it.
 */
const MOST_NOTE_CHARACTERS = 4000;

const texts = {
  title: { "zh-CN": "选择素材", "en-US": "Select assets" },
  media: { "zh-CN": "图片和视频", "en-US": "Pictures and videos" },
};

/**
 * By default saving is only scheduled. Callers that need the record on disk before they go on pass
 * their own `save`.
 */
function libraryOf(host: CorvantaBackendHost, save = () => host.schedulePersist()): AssetLibrary {
  return createPromptCorvantaAssetLibrary({
    initial: host.promptCorvantaAssets,
    assetStorageRoot: assetStorageRoot(host),
    // The host takes the new list before `save` runs, so that an immediate save already contains
    // it.
    persist(records) {
      host.promptCorvantaAssets = records;
      save();
    },
  });
}

/** The way into the library for whatever makes or finds a picture or video. The file is copied. */
export function createPromptCorvantaAsset(host: CorvantaBackendHost, asset: NewDramaAsset): PromptCorvantaAsset {
  return libraryOf(host).create(asset);
}

export function listPromptCorvantaDramaAssets(host: CorvantaBackendHost): PromptCorvantaAsset[] {
  return libraryOf(host).list();
}

/**
 * These are the revisions that the project itself holds. Deleting one from the library doesn't
 * remove it here.
 */
export function listPromptCorvantaDramaProjectAssets(
  host: CorvantaBackendHost,
  projectId: string,
): DramaAssetRevision[] {
  return requireProject(host, projectId).assetRevisions;
}

/**
 * Only returns what was chosen; nothing enters the library until `createPromptCorvantaAsset` is
 * called.
 */
export function pickPromptCorvantaDramaAssets(host: CorvantaBackendHost): Promise<string[]> {
  const t = textReader(texts, () => host.preferences.language);
  const extensions = ["png", "jpg", "jpeg", "webp", "mp4", "mov"];
  return desktopOf(host).chooseFiles({
    title: t("title"),
    several: true,
    filters: [{ name: t("media"), extensions }],
  });
}

export function ensurePromptCorvantaDramaDefaultAssets(host: CorvantaBackendHost): { assets: PromptCorvantaAsset[] } {
  return ensureDramaDefaultAssets({
    stateRoot: dirname(host.storageFile),
    resourceRoot: join(SHIPPED_LIBRARY_FOLDER, "characters"),
    // A new library for each call, since one built earlier would have started from the records
    // before `create`.
    list: () => libraryOf(host).list(),
    // A character that the marker names is never offered again, so it has to be on disk first.
    create: (asset) => libraryOf(host, () => host.persist()).create(asset),
  });
}

/**
 * Makes a further revision and leaves the projects alone. They stay with the old one until a
 * change is applied.
 */
export function revisePromptCorvantaDramaAsset(
  host: CorvantaBackendHost,
  { assetRevisionId, bible }: OfDramaAsset & { bible: DramaAssetBible },
): PromptCorvantaAsset {
  return libraryOf(host).revise(assetRevisionId, bible);
}

export function deletePromptCorvantaDramaAsset(host: CorvantaBackendHost, { assetRevisionId }: OfDramaAsset): void {
  // The record is marked and not removed, and its file stays, so projects keep their picture and
  // the number isn't given again. An unknown or already deleted revision throws before anything
  // changes.
  const deleted = { ...requireAsset(host, assetRevisionId), libraryDeletedAt: new Date().toISOString() };
  host.promptCorvantaAssets = host.promptCorvantaAssets.map((record) =>
    record.id === assetRevisionId ? deleted : record,
  );
  host.schedulePersist();
}

export function getPromptCorvantaDramaAssetUsage(
  host: CorvantaBackendHost,
  { assetRevisionId }: OfDramaAsset,
): { projects: DramaAssetUsage[] } {
  const { projects } = host.promptCorvantaDramaProjects;
  // A project without any use yields null, which `?? []` turns into no entry. The revision isn't
  // looked up in the library, so an unknown id gives an empty list and a deleted one still shows
  // its uses.
  return { projects: projects.flatMap((project) => assetUsageIn(project, assetRevisionId) ?? []) };
}

export function previewPromptCorvantaDramaAssetChange(
  host: CorvantaBackendHost,
  change: DramaAssetChange,
): DramaAssetChangePreview {
  // Called only for its checks, so that a preview refuses the same pairs as the change itself.
  replacementOf(host, change);
  return previewDramaAssetChange(host.promptCorvantaDramaProjects.projects, change.fromRevisionId, change.toRevisionId);
}

export function applyPromptCorvantaDramaAssetChange(
  host: CorvantaBackendHost,
  order: DramaAssetChangeOrder,
): DramaProjectList {
  const { projects } = host.promptCorvantaDramaProjects;
  const changed = applyDramaAssetChange(projects, replacementOf(host, order), order);
  // Replaces the contents and keeps the array, so whoever holds it sees the change. `changed`
  // therefore has to contain all projects, not just the altered ones.
  projects.splice(0, projects.length, ...changed);
  host.schedulePersist();
  return host.listPromptCorvantaDramaProjects();
}

export function savePromptCorvantaDramaEpisodeAssetNote(
  host: CorvantaBackendHost,
  { projectId, episodeId, assetRevisionId, note }: DramaAssetNoteSave,
): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  const episode = project?.episodes.find(({ id }) => id === episodeId);
  // A note is accepted only for a revision that the project holds; being in the library isn't
  // enough.
  if (!project || !episode || !project.assetRevisions.some(({ id }) => id === assetRevisionId)) {
    throw new Error("项目、分集或素材不存在");
  }
  if (!isText(note) || note.length > MOST_NOTE_CHARACTERS) throw new Error("本集设定不能超过 4000 字");
  // The spread also covers an episode without notes. A blank note is stored as an empty text and
  // doesn't remove the entry.
  episode.assetNotes = { ...episode.assetNotes, [assetRevisionId]: note.trim() };
  host.schedulePersist();
  return project;
}

export function attachPromptCorvantaDramaAsset(
  host: CorvantaBackendHost,
  { projectId, assetRevisionId, referenceAllShots = true }: DramaAssetAttachment,
): DramaProjectDocument {
  const project = requireProject(host, projectId);
  const asset = requireAsset(host, assetRevisionId);
  // Attaching again changes nothing, not even the shots: after a first call with
  // `referenceAllShots` false, a second with true adds no references.
  if (project.assetRevisions.some(({ id }) => id === assetRevisionId)) return project;
  addRevision(project, asset);
  for (const shot of referenceAllShots ? project.shots : []) {
    // A shot with bindings of its own, even an empty list, isn't extended, because its references
    // were chosen one by one.
    if (!shot.referenceBindings && !shot.assetRevisionIds.includes(assetRevisionId)) {
      shot.assetRevisionIds.push(assetRevisionId);
    }
  }
  host.schedulePersist();
  return project;
}

export function detachPromptCorvantaDramaAsset(
  host: CorvantaBackendHost,
  { projectId, assetRevisionId, confirmed }: InDramaProject & OfDramaAsset & Confirmed,
): DramaProjectDocument {
  // Comes before the lookup and the change, so an unconfirmed request leaves the project as it is.
  requireConfirmation(confirmed);
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  // Doesn't ask whether the project or the library has the revision; one that isn't referred to
  // simply finds nothing to remove.
  detachRevision(project, assetRevisionId);
  host.schedulePersist();
  return project;
}

/**
 * The old revision may be deleted from the library, the new one may not, so projects can still
 * move away from a deleted one. girl@1 to girl@2 passes; girl@1 to itself or to a revision of
 * another asset is refused.
 */
function replacementOf(
  { promptCorvantaAssets }: CorvantaBackendHost,
  { fromRevisionId, toRevisionId }: DramaAssetChange,
): PromptCorvantaAsset {
  const from = promptCorvantaAssets.find(({ id }) => id === fromRevisionId);
  const to = promptCorvantaAssets.find(({ id, libraryDeletedAt }) => id === toRevisionId && !libraryDeletedAt);
  if (!from || !to || from.assetId !== to.assetId || from.id === to.id) {
    throw new Error("请选择同一素材的不同设定版本");
  }
  return to;
}

function requireProject(host: CorvantaBackendHost, projectId: string): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error(`Drama project not found: ${projectId}`);
  return project;
}

/**
 * Revisions deleted from the library count as not found here, so they can't be attached or deleted
 * again.
 */
function requireAsset(host: CorvantaBackendHost, assetRevisionId: string): PromptCorvantaAsset {
  const asset = libraryOf(host).get(assetRevisionId);
  if (!asset) throw new Error(`Drama asset revision not found: ${assetRevisionId}`);
  return asset;
}
