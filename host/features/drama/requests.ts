import { dramaAssetMembers, dramaCanvasMembers, dramaProjectMembers } from "../../../bridge/channels/drama.ts";
import type { PromptCorvantaAsset } from "../../../shared/drama/asset-records.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { shownProjects } from "./projects/shown-projects.ts";
import { whenSaved } from "./when-saved.ts";

export function answerDramaRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const saved = <Args extends unknown[], Result>(operation: (...args: Args) => Result | Promise<Result>) =>
    whenSaved(host, operation);
  const newAsset = () => {
    const known = new Set(host.promptCorvantaAssets.map(({ id }) => id));
    return ({ id: made }: PromptCorvantaAsset) => {
      if (known.has(made)) return;
      host.promptCorvantaAssets = host.promptCorvantaAssets.filter(({ id }) => id !== made);
      host.schedulePersist();
    };
  };
  door.answer(dramaProjectMembers, {
    listPromptCorvantaDramaProjects: () => shownProjects(host.listPromptCorvantaDramaProjects()),
    getPromptCorvantaDramaVersion: host.getPromptCorvantaDramaVersion,
    createPromptCorvantaDramaProject: whenSaved(
      host,
      host.createPromptCorvantaDramaProject,
      () =>
        ({ id: projectId }) =>
          host.deletePromptCorvantaDramaProject({ projectId, confirmed: true }),
    ),
    savePromptCorvantaDramaProject: saved(host.savePromptCorvantaDramaProject),
    deletePromptCorvantaDramaProject: saved(host.deletePromptCorvantaDramaProject),
    deletePromptCorvantaDramaEpisode: saved(host.deletePromptCorvantaDramaEpisode),
    savePromptCorvantaDramaStructure: saved(host.savePromptCorvantaDramaStructure),
    savePromptCorvantaDramaSettlement: whenSaved(host, host.savePromptCorvantaDramaSettlement, () => ({ template }) => {
      const { templates } = host.promptCorvantaDramaProjects;
      if (template) templates.splice(templates.indexOf(template), 1);
    }),
  });
  door.answer(dramaAssetMembers, {
    listPromptCorvantaDramaAssets: host.listPromptCorvantaDramaAssets,
    listPromptCorvantaDramaProjectAssets: host.listPromptCorvantaDramaProjectAssets,
    ensurePromptCorvantaDramaDefaultAssets: host.ensurePromptCorvantaDramaDefaultAssets,
    pickPromptCorvantaDramaAssets: host.pickPromptCorvantaDramaAssets,
    createPromptCorvantaDramaAsset: whenSaved(host, host.createPromptCorvantaAsset, newAsset),
    revisePromptCorvantaDramaAsset: whenSaved(host, host.revisePromptCorvantaDramaAsset, newAsset),
    deletePromptCorvantaDramaAsset: saved(host.deletePromptCorvantaDramaAsset),
    getPromptCorvantaDramaAssetUsage: host.getPromptCorvantaDramaAssetUsage,
    attachPromptCorvantaDramaAsset: saved(host.attachPromptCorvantaDramaAsset),
    detachPromptCorvantaDramaAsset: saved(host.detachPromptCorvantaDramaAsset),
    savePromptCorvantaDramaEpisodeAssetNote: saved(host.savePromptCorvantaDramaEpisodeAssetNote),
    previewPromptCorvantaDramaAssetChange: host.previewPromptCorvantaDramaAssetChange,
    applyPromptCorvantaDramaAssetChange: saved(host.applyPromptCorvantaDramaAssetChange),
  });
  door.answer(dramaCanvasMembers, {
    savePromptCorvantaDramaCanvas: saved(host.savePromptCorvantaDramaCanvas),
    generatePromptCorvantaDramaCanvasNode: saved(host.generatePromptCorvantaDramaCanvasNode),
    cancelPromptCorvantaDramaCanvasNode: saved(host.cancelPromptCorvantaDramaCanvasNode),
    importPromptCorvantaDramaCanvasAsset: saved(host.importPromptCorvantaDramaCanvasAsset),
    importPromptCorvantaDramaGeneratedAsset: saved(host.importPromptCorvantaDramaGeneratedAsset),
  });
}
