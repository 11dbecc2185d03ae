import { dramaAssetMembers, dramaCanvasMembers, dramaProjectMembers } from "../../../bridge/channels/drama.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { shownProjects } from "./projects/shown-projects.ts";
import { whenSaved } from "./when-saved.ts";

export function answerDramaRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const saved = <Args extends unknown[], Result>(operation: (...args: Args) => Result | Promise<Result>) =>
    whenSaved(host, operation);
  door.answer(dramaProjectMembers, {
    listPromptCorvantaDramaProjects: () => shownProjects(host.listPromptCorvantaDramaProjects()),
    getPromptCorvantaDramaVersion: host.getPromptCorvantaDramaVersion,
    createPromptCorvantaDramaProject: saved(host.createPromptCorvantaDramaProject),
    savePromptCorvantaDramaProject: saved(host.savePromptCorvantaDramaProject),
    deletePromptCorvantaDramaProject: saved(host.deletePromptCorvantaDramaProject),
    deletePromptCorvantaDramaEpisode: saved(host.deletePromptCorvantaDramaEpisode),
    savePromptCorvantaDramaStructure: saved(host.savePromptCorvantaDramaStructure),
    savePromptCorvantaDramaSettlement: saved(host.savePromptCorvantaDramaSettlement),
  });
  door.answer(dramaAssetMembers, {
    listPromptCorvantaDramaAssets: host.listPromptCorvantaDramaAssets,
    listPromptCorvantaDramaProjectAssets: host.listPromptCorvantaDramaProjectAssets,
    ensurePromptCorvantaDramaDefaultAssets: host.ensurePromptCorvantaDramaDefaultAssets,
    pickPromptCorvantaDramaAssets: host.pickPromptCorvantaDramaAssets,
    createPromptCorvantaDramaAsset: saved(host.createPromptCorvantaAsset),
    revisePromptCorvantaDramaAsset: saved(host.revisePromptCorvantaDramaAsset),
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
