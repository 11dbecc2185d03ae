import type { GalleryItem, MessageBlock } from "../../../shared/session/message-block.ts";
import type { UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeState, RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import { MAX_RUNTIME_STEPS } from "../../../shared/session/progress/step-rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { stepTimeLabel } from "../../../shared/text/time-labels.ts";

/** The step by which a route tells that its work started, went on or ended. */
export interface SpecialRouteEvent extends UnstampedRuntimeEvent {
  type: "runtime_step";
  /** Only ties the route's steps together: it holds no slot and no operation of the session. */
  operationId: string;
  runtimeSteps: TaskRuntimeStep[];
}

/** `boundary` names what the route has reached; with the operation id it makes a repeated observation recognisable. */
export function specialRouteLifecycleEvent(
  session: Session,
  operationId: string,
  boundary: string,
  runtimeSummary: RuntimeSummary,
  title: string,
  turnMessageId: string | null = null,
): SpecialRouteEvent {
  const step: TaskRuntimeStep = {
    id: `${operationId}:${boundary}`,
    kind: "runtime",
    title,
    detail: runtimeSummary.blockingReason ?? runtimeSummary.currentPhase,
    status: stepStatus(runtimeSummary.state),
    turnMessageId,
    timestampLabel: stepTimeLabel(),
  };
  return {
    type: "runtime_step",
    sessionId: session.id,
    operationId,
    turnMessageId,
    runtimeSummary,
    step,
    runtimeSteps: [step, ...(session.runtimeSteps ?? [])].slice(0, MAX_RUNTIME_STEPS),
  };
}

/** How a title ends once the work has. */
export function outcomeWord(state: RuntimeState): "completed" | "failed" {
  return state === "completed" ? "completed" : "failed";
}

/** The turn that the session is in: its last user message. */
export function currentTurn(session: Session): string | null {
  return session.messages.findLast((message) => message.role === "user")?.id ?? null;
}

type Gallery = Extract<MessageBlock, { kind: "image_gallery" | "video_gallery" }>;

/** The gallery in the session's last message, unless it has no items. */
export function latestGallery(session: Session, kind: Gallery["kind"]): Gallery | undefined {
  const gallery = session.messages.at(-1)?.blocks?.find((block): block is Gallery => block.kind === kind);
  return gallery?.items.length ? gallery : undefined;
}

export const isSettled = ({ status }: GalleryItem) => status === "completed" || status === "failed";

export const isInWork = (item: GalleryItem) => !isSettled(item);

function stepStatus(state: RuntimeState): TaskRuntimeStep["status"] {
  if (state === "failed") return "failed";
  return state === "completed" ? "done" : "active";
}
