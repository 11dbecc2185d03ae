// What the AI writes for short dramas. Each piece of writing is a task that the screens follow in the project.
import { dramaAuthoringMembers, dramaPlanningMembers } from "../../../../bridge/channels/drama.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import type { Subject } from "../../../subject.ts";
import { whenSaved } from "../when-saved.ts";
import * as operations from "./operations.ts";

export interface DramaAuthoringState {
  /** The running tasks, by what they write. */
  readonly dramaAuthoringInFlight: SingleFlight<DramaProjectDocument, string>;
  /** Ends all writing when the host ends. */
  readonly dramaAuthoringController: AbortController;
}

export const dramaAuthoring: Subject<DramaAuthoringState, typeof operations> = {
  operations,
  createState: () => ({
    dramaAuthoringInFlight: new SingleFlight(),
    dramaAuthoringController: new AbortController(),
  }),
  answer(door, host) {
    door.answer(dramaAuthoringMembers, {
      refinePromptCorvantaDramaScript: whenSaved(host, host.refinePromptCorvantaDramaScript),
      revisePromptCorvantaDramaShot: whenSaved(host, host.revisePromptCorvantaDramaShot),
      expandPromptCorvantaDramaSettlement: whenSaved(host, host.expandPromptCorvantaDramaSettlement),
      resolvePromptCorvantaDramaAuthoringProposal: whenSaved(host, host.resolvePromptCorvantaDramaAuthoringProposal),
    });
    door.answer(dramaPlanningMembers, {
      planPromptCorvantaDramaEpisode: whenSaved(host, host.planPromptCorvantaDramaEpisode),
      checkPromptCorvantaDramaContinuity: whenSaved(host, host.checkPromptCorvantaDramaContinuity),
      applyPromptCorvantaDramaEpisodePlan: whenSaved(host, host.applyPromptCorvantaDramaEpisodePlan),
    });
  },
  dispose: { dramaWork: (host) => host.dramaAuthoringController.abort(new Error("AI创作已中断，请重试。")) },
};
