// What the AI writes for short dramas. Each piece of writing is a task that the screens follow in the project.
import { dramaAuthoringMembers, dramaPlanningMembers } from "../../../../bridge/channels/drama.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { ifSavable } from "../../../core/storage/when-saved.ts";
import type { Subject } from "../../../subject.ts";
import { editedWhenSaved } from "../edited-when-saved.ts";
import * as operations from "./operations.ts";

/**
 * A host gets one set of these members from createState. An aborted signal can't be reset, so once
 * dispose has run, new writing needs a new host state.
 */
export interface DramaAuthoringState {
  /** The running tasks, by what they write. */
  readonly dramaAuthoringInFlight: SingleFlight<DramaProjectDocument, string>;
  /** Ends all writing when the host ends. */
  readonly dramaAuthoringController: AbortController;
}

/**
 * At dispose the controller is aborted with an Error, and that Error is the reason which whoever
 * listens to the signal receives, so its text must make sense to a user.
 */
export const dramaAuthoring: Subject<DramaAuthoringState, typeof operations> = {
  operations,
  // The map and the controller are made inside the function: two hosts that shared one controller
  // would end each other's writing.
  createState: () => ({
    dramaAuthoringInFlight: new SingleFlight(),
    dramaAuthoringController: new AbortController(),
  }),
  // Binds the channel's member names to the host methods of the same name.
  answer(door, host) {
    // Resolving a proposal goes through editedWhenSaved, as does applying a plan below. The other
    // members go through ifSavable.
    door.answer(dramaAuthoringMembers, {
      refinePromptCorvantaDramaScript: ifSavable(host, host.refinePromptCorvantaDramaScript),
      revisePromptCorvantaDramaShot: ifSavable(host, host.revisePromptCorvantaDramaShot),
      expandPromptCorvantaDramaSettlement: ifSavable(host, host.expandPromptCorvantaDramaSettlement),
      resolvePromptCorvantaDramaAuthoringProposal: editedWhenSaved(
        host,
        host.resolvePromptCorvantaDramaAuthoringProposal,
      ),
    });
    door.answer(dramaPlanningMembers, {
      planPromptCorvantaDramaEpisode: ifSavable(host, host.planPromptCorvantaDramaEpisode),
      checkPromptCorvantaDramaContinuity: ifSavable(host, host.checkPromptCorvantaDramaContinuity),
      applyPromptCorvantaDramaEpisodePlan: editedWhenSaved(host, host.applyPromptCorvantaDramaEpisodePlan),
    });
  },
  dispose: { dramaWork: (host) => host.dramaAuthoringController.abort(new Error("AI创作已中断，请重试。")) },
};
