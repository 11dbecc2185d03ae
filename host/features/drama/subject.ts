// The user's short dramas, the library of their assets, and the image canvas. Making films and writing with the AI are
// subjects of their own, in the rooms beside this file; they find a project with `dramaProject` and ask for a save after
// each change.
import type { DramaCanvasAssetImport, PromptCorvantaAsset } from "../../../shared/drama/asset-records.ts";
import type { PromptCorvantaDramaProjectState } from "../../../shared/drama/project-records.ts";
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";
import { answerDramaRequests } from "./requests.ts";
import { isDramaInterruptible } from "./restart-repairs.ts";
import { restoreDrama, storedDramaProjects } from "./stored-drama.ts";

export interface DramaState {
  /** Its documents change in place. */
  promptCorvantaDramaProjects: PromptCorvantaDramaProjectState;
  /** As the last save took it. It never changes. */
  savedDramaProjects: PromptCorvantaDramaProjectState | undefined;
  /** Rises when any of them has changed. */
  dramaProjectsVersion: number;
  /** Its records are only ever replaced. */
  promptCorvantaAssets: PromptCorvantaAsset[];
  promptCorvantaDramaCanvasAssets: DramaCanvasAssetImport[];
  /** The jobs of the image canvas that are being drawn. */
  readonly dramaCanvasRuns: Set<string>;
}

export const drama: Subject<DramaState, typeof operations> = {
  operations,
  createState: () => ({
    promptCorvantaDramaProjects: { projects: [], staleShotIdsByProject: {}, templates: [] },
    savedDramaProjects: undefined,
    dramaProjectsVersion: 0,
    promptCorvantaAssets: [],
    promptCorvantaDramaCanvasAssets: [],
    dramaCanvasRuns: new Set(),
  }),
  save: {
    promptCorvantaDramaProjects: storedDramaProjects,
    promptCorvantaAssets: (host) => host.promptCorvantaAssets,
    promptCorvantaDramaCanvasAssets: (host) => host.promptCorvantaDramaCanvasAssets,
  },
  restore: restoreDrama,
  answer: answerDramaRequests,
  busy: (host) =>
    isDramaInterruptible(host) && { "zh-CN": "短剧正在制作", "en-US": "A short drama is being worked on" },
};
