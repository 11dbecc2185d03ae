/*
 * Creates, lists, saves and deletes drama projects in the state that the host holds. Most changes
 * go to a store built on that state, which asks the host to persist after them; the rest is
 * written straight into the stored document. Deletions need a confirmation and cancel the matching
 * jobs before the store removes anything, but they spare jobs that have a media receipt.
 */
import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type {
  Confirmed,
  DramaProjectList,
  DramaProjectSave,
  DramaSettlementSave,
  DramaStructureSave,
  InDramaEpisode,
  InDramaProject,
  NewDramaProject,
  SavedDramaSettlement,
} from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { fingerprintOfOwnerId } from "../../media/gateway/execution-context.ts";
import { parsePromptCorvantaDramaStructure } from "../document/structure.ts";
import { storedDramaProjects } from "../stored-drama.ts";
import { compilePromptCorvantaDramaStructure } from "./compile-structure.ts";
import { dramaProject } from "./find-project.ts";
import { createPromptCorvantaDramaProjectStore } from "./project-store.ts";
import { requireConfirmation } from "./require-confirmation.ts";

/**
 * A store keeps references to the lists it finds when it is made, so a new one for each call works
 * on the lists the host holds at that moment.
 */
const storeOf = (host: CorvantaBackendHost) =>
  createPromptCorvantaDramaProjectStore(host.promptCorvantaDramaProjects, () => host.schedulePersist());

export function createPromptCorvantaDramaProject(
  host: CorvantaBackendHost,
  { assetRevisionIds = [], ...idea }: NewDramaProject,
): DramaProjectDocument {
  // Ids that are unknown or belong to assets deleted from the library drop out without an error.
  // The order is that of the host's assets, not of the request.
  const references = host.promptCorvantaAssets.filter(
    ({ id, libraryDeletedAt }) => !libraryDeletedAt && assetRevisionIds.includes(id),
  );
  const project = storeOf(host).createProject({ ...idea, references });
  if (!idea.templateId && idea.mode !== "professional") {
    const { id, title, brief } = project;
    // createProject returns the very object that it put into the list, so this assignment reaches
    // the stored document.
    project.structure = compilePromptCorvantaDramaStructure({ projectId: id, title, logline: brief });
  }
  return project;
}

export function listPromptCorvantaDramaProjects(host: CorvantaBackendHost): DramaProjectList {
  const { projects, templates } = host.promptCorvantaDramaProjects;
  // These are the host's own lists, not copies, so a caller that changes them changes the stored
  // state.
  return { projects, templates };
}

/** So that nobody reads documents of several megabytes again and again: it stays the same while they do. */
export function getPromptCorvantaDramaVersion(host: CorvantaBackendHost): number {
  storedDramaProjects(host);
  return host.dramaProjectsVersion;
}

export function savePromptCorvantaDramaProject(
  host: CorvantaBackendHost,
  save: DramaProjectSave,
): DramaProjectDocument {
  return storeOf(host).updateProject(save);
}

export function savePromptCorvantaDramaSettlement(
  host: CorvantaBackendHost,
  save: DramaSettlementSave,
): SavedDramaSettlement {
  return storeOf(host).saveSettlement(save);
}

export function savePromptCorvantaDramaStructure(
  host: CorvantaBackendHost,
  { projectId, episodeId, structure }: DramaStructureSave,
): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error(`Drama project not found: ${projectId}`);
  const target = episodeId ? project.episodes.find(({ id }) => id === episodeId) : project;
  if (!target) throw new Error("Drama episode not found");
  // The parser runs before the assignment: if it throws, the old structure is still in place and
  // nothing is scheduled for saving.
  target.structure = parsePromptCorvantaDramaStructure(structure);
  host.schedulePersist();
  return project;
}

/** Such a video is still fetched for the video studio's history, though its shot is gone. */
function isPaid(host: CorvantaBackendHost, { ownerId = "", jobId }: DramaGenerationJob): boolean {
  return host.velmoraMediaReceiptStore.get(fingerprintOfOwnerId(ownerId) ?? "", jobId) !== null;
}

export function deletePromptCorvantaDramaProject(
  host: CorvantaBackendHost,
  { projectId, confirmed }: InDramaProject & Confirmed,
): void {
  requireConfirmation(confirmed);
  if (!dramaProject(host, projectId)) throw new Error("短剧项目不存在");
  // The jobs are cancelled while the project is still in the list. Those with a receipt keep
  // running after it is gone.
  host.cancelDramaJobs((job) => job.projectId === projectId && !isPaid(host, job));
  storeOf(host).deleteProject(projectId);
}

export function deletePromptCorvantaDramaEpisode(
  host: CorvantaBackendHost,
  { projectId, episodeId, confirmed }: InDramaEpisode & Confirmed,
): DramaProjectDocument {
  requireConfirmation(confirmed);
  const project = dramaProject(host, projectId);
  const episode = project?.episodes.find(({ id }) => id === episodeId);
  if (!project || !episode) throw new Error("短剧项目或分集不存在");
  // A job belongs to the episode by its own episodeId or by its shot, so one that carries just the
  // shot is found as well.
  const isOfEpisode = (job: DramaGenerationJob) => job.episodeId === episodeId || episode.shotIds.includes(job.shotId);
  host.cancelDramaJobs((job) => job.projectId === projectId && isOfEpisode(job) && !isPaid(host, job));

  // Looked up again after the cancelling, because an operation may have put another document in
  // the place of the one found above. A mark written into the old object would then be lost.
  const production = dramaProject(host, projectId)?.quickProduction;
  if (production?.episodeId === episodeId) {
    const updatedAt = new Date().toISOString();
    // This has to come before deleteEpisode, which starts from a copy of the stored document and
    // so takes the mark along.
    Object.assign(production, { status: "cancelled", errorMessage: "提交的分集已删除", updatedAt });
  }
  return storeOf(host).deleteEpisode(projectId, episodeId);
}
