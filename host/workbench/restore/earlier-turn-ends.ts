// Earlier releases didn't write down how a turn had ended. Their threads get it once, from the traces that are left.

import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SubmissionStatus } from "../../../shared/session/queue/submission-rules.ts";
import type { Session, TurnEnd } from "../../../shared/session/session.ts";
import { isStoppedNote } from "../../../shared/session/stopped-note.ts";

const endOfStatus: Partial<Record<SubmissionStatus, TurnEnd>> = {
  claimed: "paused",
  running: "paused",
  paused: "paused",
  completed: "completed",
  failed: "failed",
  cancelled: "cancelled",
};

export function earlierTurnEnds(session: Session, queue?: SessionQueueSnapshot): Session["turnEnds"] {
  const { messages } = session;
  const starts = [...messages.keys()].filter((index) => messages[index]!.role === "user");
  return Object.fromEntries(
    starts.map((start, turn) => {
      const { id } = messages[start]!;
      const replies = messages.slice(start + 1, starts[turn + 1]);
      // A prompt that steered the turn was completed as soon as the model had read it.
      const prompt = queue?.items.findLast((item) => item.turnMessageId === id && !item.steeringMessage);
      const end = (prompt && endOfStatus[prompt.status]) ?? endOfReplies(replies);
      return [id, replies.some(isStoppedNote) ? "stopped" : wasDeclined(session, id) ? "cancelled" : end];
    }),
  );
}

/** A turn that was cut off and resumed has told of a failure too, but its last word is the answer. */
function endOfReplies(replies: Session["messages"]): TurnEnd {
  const last = replies.findLast(({ role, blocks }) => role === "assistant" || blocks?.some(isFailure));
  return last && !last.blocks?.some(isFailure) ? "completed" : "failed";
}

const isFailure = ({ kind }: { kind: string }) => kind === "failure";

function wasDeclined({ taskTimeline }: Session, turnMessageId: string): boolean {
  const entries = Array.isArray(taskTimeline) ? taskTimeline : [];
  return entries.findLast((entry) => entry?.turnMessageId === turnMessageId)?.status === "rejected";
}
