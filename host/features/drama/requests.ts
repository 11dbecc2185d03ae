/*
 * Ties the drama requests that come through the door to methods of the host, in three groups:
 * projects, assets and canvas. What a request does is left to the host's method; what is decided
 * here is how its answer relates to saving. Some methods are handed over bare, edits go through
 * `edited`, and others, among them those that start or stop work, through `ifSavable` or
 * `whenSaved`. The groups are independent of each other, so their order doesn't matter.
 */
import { dramaAssetMembers, dramaCanvasMembers, dramaProjectMembers } from "../../../bridge/channels/drama.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import { ifSavable, whenSaved } from "../../core/storage/when-saved.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { editedWhenSaved } from "./edited-when-saved.ts";
import { shownProjects } from "./projects/shown-projects.ts";

export function answerDramaRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  // Binds the host once. `Args` and `Result` are inferred at each use, so every wrapped method
  // keeps its own parameter and result types, and the tables below are still checked by the
  // compiler.
  const edited = <Args extends unknown[], Result>(edit: (...args: Args) => Result) => editedWhenSaved(host, edit);
  door.answer(dramaProjectMembers, {
    // The list is wrapped because it passes through `shownProjects` on its way out. The other
    // methods are handed over as plain values, detached from the host, so they can't count on
    // `this` being the host.
    listPromptCorvantaDramaProjects: () => shownProjects(host.listPromptCorvantaDramaProjects()),
    getPromptCorvantaDramaVersion: host.getPromptCorvantaDramaVersion,
    createPromptCorvantaDramaProject: edited(host.createPromptCorvantaDramaProject),
    savePromptCorvantaDramaProject: edited(host.savePromptCorvantaDramaProject),
    // Both stop the work that is under way for it.
    deletePromptCorvantaDramaProject: ifSavable(host, host.deletePromptCorvantaDramaProject),
    deletePromptCorvantaDramaEpisode: ifSavable(host, host.deletePromptCorvantaDramaEpisode),
    savePromptCorvantaDramaStructure: edited(host.savePromptCorvantaDramaStructure),
    savePromptCorvantaDramaSettlement: edited(host.savePromptCorvantaDramaSettlement),
  });
  // The names match on both sides but for one: `createPromptCorvantaDramaAsset` is answered by
  // `createPromptCorvantaAsset`, which the queue also calls to turn a canvas video into an asset.
  // A change to that method touches both.
  door.answer(dramaAssetMembers, {
    listPromptCorvantaDramaAssets: host.listPromptCorvantaDramaAssets,
    listPromptCorvantaDramaProjectAssets: host.listPromptCorvantaDramaProjectAssets,
    ensurePromptCorvantaDramaDefaultAssets: host.ensurePromptCorvantaDramaDefaultAssets,
    pickPromptCorvantaDramaAssets: host.pickPromptCorvantaDramaAssets,
    createPromptCorvantaDramaAsset: edited(host.createPromptCorvantaAsset),
    revisePromptCorvantaDramaAsset: edited(host.revisePromptCorvantaDramaAsset),
    deletePromptCorvantaDramaAsset: edited(host.deletePromptCorvantaDramaAsset),
    getPromptCorvantaDramaAssetUsage: host.getPromptCorvantaDramaAssetUsage,
    attachPromptCorvantaDramaAsset: edited(host.attachPromptCorvantaDramaAsset),
    detachPromptCorvantaDramaAsset: edited(host.detachPromptCorvantaDramaAsset),
    savePromptCorvantaDramaEpisodeAssetNote: edited(host.savePromptCorvantaDramaEpisodeAssetNote),
    previewPromptCorvantaDramaAssetChange: host.previewPromptCorvantaDramaAssetChange,
    applyPromptCorvantaDramaAssetChange: edited(host.applyPromptCorvantaDramaAssetChange),
  });
  // The wrappers aren't interchangeable, and the two imports differ in theirs, so a new member
  // needs its own choice.
  door.answer(dramaCanvasMembers, {
    savePromptCorvantaDramaCanvas: edited(host.savePromptCorvantaDramaCanvas),
    generatePromptCorvantaDramaCanvasNode: ifSavable(host, host.generatePromptCorvantaDramaCanvasNode),
    cancelPromptCorvantaDramaCanvasNode: whenSaved(host, host.cancelPromptCorvantaDramaCanvasNode),
    importPromptCorvantaDramaCanvasAsset: ifSavable(host, host.importPromptCorvantaDramaCanvasAsset),
    importPromptCorvantaDramaGeneratedAsset: edited(host.importPromptCorvantaDramaGeneratedAsset),
  });
}
