import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { resolveVideoCorvantaTaskClassification } from "../context/apply-classification.ts";
import { collectDirectVideoCorvantaContext } from "../context/collect-direct.ts";
import { collectTaskVideoCorvantaContext } from "../context/collect-task.ts";
import { adopt, createOpening, keepAttachments, type Opening, type VideoRoad } from "./road.ts";
import { wishIn } from "./visible-prompt.ts";

/** "B" or "好的" says nothing about a video. */
const isVideoReelmarkIntentSufficient = (objective: string): boolean => objective.length >= 4;

export const prepareVideoReelmarkDirectEntry = (): Opening =>
  createOpening(collectDirectVideoCorvantaContext({ intent: "" }));

/** Opens the workbench without a thread, as the hub does. */
export function openVideoReelmarkDirect(road: VideoRoad): void {
  road.window.dropContinuation();
  road.opening = prepareVideoReelmarkDirectEntry();
  road.workbench.open({ source: "direct", context: road.opening.videoCorvantaEnvelope });
}

/** Opens the workbench at once with the rules' reading of the chat, and adds the model's when it comes. */
export async function openVideoReelmarkForTask(
  road: VideoRoad,
  session: Session,
  focus: string,
  invocationAttachments: readonly PromptAttachmentSnapshot[],
): Promise<void> {
  const collected = collectTaskVideoCorvantaContext(session, focus, invocationAttachments);
  const opening = createOpening(collected, focus, invocationAttachments);
  keepAttachments(opening, session.attachmentMemory);
  road.opening = opening;
  road.window.dropContinuation();
  if (!(await road.showPanel()) || road.opening !== opening) return;

  const objective = collected.envelope.objective?.value ?? "";
  road.workbench.open({
    source: "task",
    // A thread without a prompt has only a placeholder for a title.
    contextTitle: session.messages.some(({ role }) => role === "user") ? wishIn(session.title) : "",
    context: collected.envelope,
    contextSummary: objective,
    contextLoading: true,
    initialIntent: isVideoReelmarkIntentSufficient(objective) ? objective : "",
  });
  const { collection, contextFallback } = await resolveVideoCorvantaTaskClassification(collected, (request) =>
    road.page.api.videoCorvantaClassifyContext(request),
  );
  if (road.opening !== opening) return;
  adopt(opening, collection);
  road.workbench.updateContext({ context: collection.envelope, contextFallback, contextLoading: false });
}
