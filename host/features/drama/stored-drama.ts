/*
 * Reads the dramas, their assets and the canvas imports from the stored records, and prepares the
 * projects for the next save. Reading is lenient by entry: records that don't have the needed form
 * are left out while the others are kept. On saving, the live projects are copied with all
 * unchanged parts shared with the previous copy, so the identity of the copy tells whether
 * anything has changed.
 */
import type { DramaCanvasAssetImport, PromptCorvantaAsset } from "../../../shared/drama/asset-records.ts";
import type {
  DramaProjectDocument,
  DramaProjectTemplate,
  PromptCorvantaDramaProjectState,
} from "../../../shared/drama/project-records.ts";
import { isRecord, isText, isTextList } from "../../../shared/rules.ts";
import { copyWithSharing } from "../../core/storage/shared-copy.ts";
import type { StoredRecords } from "../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { parseRevision } from "./document/asset-revision.ts";
import { repairInterruptedDrama } from "./restart-repairs.ts";

const PROJECTS = "promptCorvantaDramaProjects";

export function restoreDrama(host: CorvantaBackendHost, stored: StoredRecords): void {
  const state = stored.document[PROJECTS] ?? {};
  // Missing fields count as empty, so a store without any dramas is no fault. A state of the wrong
  // type is refused below, and `listOr` puts an empty list in place of what can't be used.
  const { projects = [], templates = [], staleShotIdsByProject = {} } = isRecord(state) ? state : {};
  if (!isRecord(state) || !Array.isArray(projects) || !Array.isArray(templates)) stored.refuse(PROJECTS);
  const kept: DramaProjectDocument[] = stored.validOf(PROJECTS, listOr(projects), isProject);
  const stale = isRecord(staleShotIdsByProject) ? staleShotIdsByProject : {};
  host.promptCorvantaDramaProjects = {
    projects: kept,
    staleShotIdsByProject: Object.fromEntries(kept.map(({ id }) => [id, staleShotsOf(stale, id)])),
    templates: stored.validOf<DramaProjectTemplate>(PROJECTS, listOr(templates), isTemplate),
  };
  host.promptCorvantaAssets = stored.list("promptCorvantaAssets", readAsset);
  host.promptCorvantaDramaCanvasAssets = stored.list("promptCorvantaDramaCanvasAssets", readCanvasImport);
  // Comes last, since it gets nothing but the host and needs the restored state to be in place
  // there.
  repairInterruptedDrama(host);
}

/** The documents change in place, and a save encodes only what has changed since the last. */
export function storedDramaProjects(host: CorvantaBackendHost): PromptCorvantaDramaProjectState {
  const copy = copyWithSharing(host.promptCorvantaDramaProjects, host.savedDramaProjects);
  // An unchanged state gives back the very object of the last save, and the version stays as it
  // is.
  if (copy !== host.savedDramaProjects) host.dramaProjectsVersion++;
  host.savedDramaProjects = copy;
  return copy;
}

/**
 * Enough for every operation to read the project. The full check runs when the project is changed: a project that fails it
 * can still be seen, copied and exported.
 */
function isProject(stored: unknown): boolean {
  return (
    isRecord(stored) &&
    isText(stored.id) &&
    [stored.assetRevisions, stored.episodes, stored.shots, stored.generationAttempts].every(isRecordList) &&
    isRecord(stored.timeline) &&
    isRecord(stored.delivery)
  );
}

const isTemplate = (stored: unknown): boolean => isRecord(stored) && isText(stored.id) && isProject(stored.project);

const isRecordList = (value: unknown) => Array.isArray(value) && value.every(isRecord);

const listOr = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : []);

function staleShotsOf(stale: Record<string, unknown>, projectId: string): string[] {
  // Only own keys count, so an id like "constructor" doesn't find something inherited from the
  // prototype.
  const ids = Object.hasOwn(stale, projectId) ? stale[projectId] : [];
  return isTextList(ids) ? ids : [];
}

function readAsset(stored: unknown): PromptCorvantaAsset | null {
  if (!isRecord(stored)) return null;
  // `libraryDeletedAt` belongs to the library and not to the revision, so it is taken off before
  // the parsing and put back after it. When it is missing, the result doesn't have the key at all.
  const { libraryDeletedAt, ...revision } = stored;
  if (libraryDeletedAt !== undefined && !isText(libraryDeletedAt)) return null;
  try {
    return { ...parseRevision(revision), ...(libraryDeletedAt && { libraryDeletedAt }) };
  } catch {
    // A revision that can't be parsed costs only this one asset, not the whole library.
    return null;
  }
}

function readCanvasImport(stored: unknown): DramaCanvasAssetImport | null {
  if (!isRecord(stored) || !isRecord(stored.asset) || !isRecord(stored.provenance)) return null;
  // Only the fields tested here are certain; the cast vouches for the rest of the record
  // unchecked.
  return isText(stored.sha256) && isText(stored.asset.id) ? (stored as unknown as DramaCanvasAssetImport) : null;
}
