// What the conversation and the composer hand to the studios. The decisions are part of every start, since the
// conversation asks for them as it draws; the studios themselves wait in the panel.
import { selectorOf } from "../../../../shared/media/targets/read-targets.ts";
import { joinComposer } from "../../../composer/neighbours.ts";
import { joinStudios } from "../../../conversation/media/studios.ts";
import { state } from "../../../shell/state.ts";
import type { PageServices } from "../../panel.ts";
import { createChatTargets } from "./chat-target.ts";
import { resolvePromptCorvantaComposerAction } from "./gallery-target.ts";
import { isKnownVideoStarterReply, resolvePromptCorvantaMessageVideoDraft } from "./message-to-video.ts";
import {
  legacyPromptCorvantaRevisionProposal,
  resolvePromptCorvantaComposerRevision,
  type StudioRevision,
} from "./revision-target.ts";

/**
 * Registers the handoffs with the conversation and the composer in one call. The resolvers are
 * passed as they are and answer at once, while the functions that open a studio fetch their code
 * and the panel when they are called.
 */
export function startStudioHandoffs(page: PageServices): void {
  const panel = () => page.load("plugin-prompt-corvanta");
  // A dynamic import keeps the opening code out of the start. Repeated calls get the same module.
  const entries = () => import("./open-in-studio.ts");

  // One instance serves both joins: the conversation writes a choice into it and the composer
  // reads it back. With two instances a choice would never reach the prompt.
  const chatTargets = createChatTargets();

  joinStudios({
    resolvePromptCorvantaComposerAction,
    resolvePromptCorvantaComposerRevision,
    resolvePromptCorvantaMessageVideoDraft,
    legacyPromptCorvantaRevisionProposal,
    isKnownVideoStarterReply,
    setRevisionTarget(sessionId, { mediaType, taskId, jobId }) {
      const targetId = taskId ?? jobId;
      // Choosing records the thread's latest gallery too, so it needs the session itself, and only
      // the one in the page state is at hand. A call for another thread changes nothing.
      if (state.session?.id === sessionId && targetId)
        chatTargets.choose(state.session, selectorOf(mediaType, targetId));
    },
    openContinuation: async (mediaType, item) => (await entries()).openContinuation(await panel(), mediaType, item),
    openRevision: async (revision) => (await entries()).openRevision(await panel(), revision as StudioRevision),
    openPromptCorvantaVideoDraftPrompt: async (draft, isCurrent) =>
      (await entries()).openVideoDraft(await panel(), draft, isCurrent),
  });
  joinComposer({
    revisionTarget: chatTargets.targetOf,
    openPromptCorvantaDraftPrompt: async (draft) => (await entries()).openPosterDraft(await panel(), draft),
  });
}
