// Run as a process of its own, to be killed: a real host that takes the requests of a page over the process channel.
import { IMAGE_TO_UI_EVENTS } from "../../bridge/channels/image-to-ui.ts";
import { programsOnPath } from "../../host/core/programs/find-program.ts";
import type { RequestDoor } from "../../host/core/request-door.ts";
import type { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../host/sessions/settlement/pending-approval.ts";
import { imageHostAt } from "../gateway/media/media-gateway.ts";
import { openSignedInHost } from "../signed-in-host.ts";

const [folder = "", gatewayOrigin = ""] = process.argv.slice(2);
/**
 * The interval comes after the spread, so 50 ms holds whatever imageHostAt returns.
 */
const mediaGateway = { ...imageHostAt(gatewayOrigin), pollIntervalMs: 50 };
process.env.CORVANTA_IMAGE_TO_UI_PYTHON ??= programsOnPath("python3")[0];
/**
 * The callback below reads host when it is called, so no confirmation may be asked before this
 * await has finished.
 */
const host: CorvantaBackendHost = await openSignedInHost(folder, gatewayOrigin, undefined, {
  mediaGateway,
  enableImageToUiPlugin: true,
  /** Its user agrees to every page. */
  sendToPage(channel, question) {
    if (channel !== IMAGE_TO_UI_EVENTS.confirmationRequest) return false;
    const { requestId } = question as { requestId: string };
    host.imageToUiQuestions.resolveConfirmation({ requestId, confirmed: true });
    return true;
  },
});

const page: Record<string, (...args: unknown[]) => unknown> = {};
/**
 * Gathers the handlers of all subjects in one flat object, where a later handler replaces an
 * earlier one of the same name. The list of members is ignored.
 */
const door: RequestDoor = { answer: (_members, handlers) => void Object.assign(page, handlers), expectAnswered() {} };
for (const subject of host.subjects) subject.answer?.(door, host);

const requests = {
  // The page proxy in the parent sends the member's name and arguments here; a name without a
  // handler throws, and the request is refused.
  page: (member: string, args: unknown[]) => page[member]!(...args),
  quit() {
    host.dispose();
    process.exit();
  },
  listed: () => host.getBootstrapData().recentSessions.map(({ id, title }) => ({ id, title })),
  // Copies single fields into plain objects, since the result has to cross the process channel. An
  // unknown session gives null, which carryOn takes for a lost thread.
  thread(sessionId: string) {
    const stored = host.sessions.get(sessionId);
    if (!stored) return null;
    const { title, messages, runtimeSummary } = host.attachRuntime(stored);
    const approval = pendingApprovalOf(host, sessionId);
    return {
      sessionId,
      title,
      messages: messages.map(({ role, content }) => ({ role, content })),
      prompts: host
        .getSessionInbox(sessionId)
        .snapshot()
        .items.map(({ submissionId, prompt, status, deliveryMode }) => ({
          submissionId,
          prompt,
          status,
          isSteer: deliveryMode === "steer",
        })),
      approval: approval && { id: approval.id, kind: approval.kind },
      state: runtimeSummary.state,
      isStopped: host.userPausedSessions.has(sessionId),
      awaitsCompactionRetry: host.compactionPausedSessions.has(sessionId),
      isWorking: host.operationIdBySession.has(sessionId) || host.interruptibleSessionTasks.has(sessionId),
      openRows: host
        .taskTimelineStoreForSession(sessionId)
        .entries.filter(({ status }) => status === "running" || status === "streaming")
        .map(({ kind, status }) => `${kind} ${status}`),
      takenSlots: host.inferenceScheduler.snapshot().activeSlots,
    };
  },
};
/**
 * Types both ends of the channel: the parent derives the arguments and results of ask from it. It
 * imports the type alone, so this module doesn't run there.
 */
export type HostRequests = typeof requests;

// Requests may overlap and finish in another order than they came, so each reply carries the id of
// its request.
process.on("message", async ({ id, name, args }: { id: number; name: keyof HostRequests; args: unknown[] }) => {
  try {
    process.send!({ id, result: await Reflect.apply(requests[name], undefined, args) });
  } catch (error) {
    // An error object is reduced to its stack, a string, from which the parent makes a
    // RequestRefused.
    process.send!({ id, error: (error as Error).stack });
  }
});
// Without this the host could live on after the process that started it has gone.
process.on("disconnect", () => process.exit());
// Tells the parent that the host is ready, so it comes after the handlers are in place. Real
// requests count from 1, which leaves 0 free for this.
process.send!({ id: 0 });
