/*
 * Puts threads of 150 finished turns straight into a host's maps, without a prompt being sent or a
 * model asked. A turn appears twice, as question and answer among the session's messages and as a
 * completed submission in the queue, and both are built from the same thread and turn numbers so
 * that their ids meet. `addThread` stores the session first and then opens its runtime, which the
 * later steps look up by id. It doesn't wait for anything to be saved; a caller that needs this
 * does so itself after the last thread.
 */
import { createRuntimeSummary } from "../../host/core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../host/core/records/session-builders.ts";
import type { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { SessionExecutionSnapshot } from "../../shared/session/queue/execution.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../shared/session/queue/submission.ts";
import type { Session, SessionMessage } from "../../shared/session/session.ts";
import type { InferenceAcceptance } from "../../shared/session/session-requests.ts";

export const turnsPerThread = 150;
/**
 * One fixed time for everything, so that the threads are the same in each run.
 */
const at = "2026-01-01T10:00:00.000Z";

/** Adds a thread with a long past, as the host would have stored it. */
export function addThread(host: CorvantaBackendHost, thread: number): void {
  const id = `session-${thread}`;
  // The threads share 20 workspaces: threads 3 and 23 both lie in `/bench/3`.
  const session: Session = {
    ...buildEmptyInitialSession({
      id,
      projectName: "bench",
      workspacePath: `/bench/${thread % 20}`,
      runtimeSummary: createRuntimeSummary("completed"),
    }),
    messages: Array.from({ length: turnsPerThread }, (_, turn) => messagesOfTurn(thread, turn)).flat(),
  };
  host.sessions.set(id, session);
  // The runtime gets the session's own completed state, so that the thread doesn't count as one
  // still at work.
  host.openSessionRuntime(session).setRuntimeSummary(session.runtimeSummary);
  // A queue at rest: nothing is active or waiting, and all its items are done. Its revision is the
  // sum of theirs, 150 turns of 4 changes, which makes 600.
  const queue: SessionQueueSnapshot = {
    sessionId: id,
    revision: turnsPerThread * 4,
    items: Array.from({ length: turnsPerThread }, (_, turn) => submissionOfTurn(id, thread, turn)),
    activeSubmissionId: null,
    queuedCount: 0,
    notice: null,
  };
  host.sessionInboxSnapshots.set(id, queue);
  host.upsertRecentSession(session, at);
  // The operation id may be null by its type, but `submissionOfTurn` always fills it in.
  for (const { operationId } of queue.items) host.registerMainAgentOfTurn(session, operationId!);
  const runtime = host.sessionRuntimeRegistry.require(id).snapshot();
  // Pairs of key and value for the map below. Each acceptance shows the queue as holding just its
  // own submission, so that it doesn't carry all 150.
  const answers = queue.items.map((submission): [string, InferenceAcceptance] => [
    `mutation-${submission.submissionId}`,
    {
      status: "running",
      reason: null,
      submission,
      queue: { ...queue, items: [submission] },
      execution: SessionExecutionSnapshot.parse(runtime),
      acceptedAt: at,
    },
  ]);
  // Keeps the acceptances of the last eight turns, 142 to 149.
  host.inferenceAcceptances.set(id, new Map(answers.slice(-8)));
}

/**
 * The question's id is the one that `submissionOfTurn` gives as `turnMessageId`; change them
 * together, or the submission points to no message.
 */
function messagesOfTurn(thread: number, turn: number): SessionMessage[] {
  const question = `Question ${turn} of thread ${thread}: what does this part of the project do?`;
  // About 400 characters: "Answer 7. " has 10 and is repeated 40 times. The text is stored twice,
  // as `content` and as a Markdown block.
  const answer = `Answer ${turn}. `.repeat(40);
  const common = { timestampLabel: "2026-01-01 10:00:00" };
  return [
    { ...common, id: `message-${thread}-${turn}`, role: "user", title: "You", content: question, blocks: [] },
    {
      ...common,
      id: `answer-${thread}-${turn}`,
      role: "assistant",
      title: "Corvanta",
      content: answer,
      blocks: [{ kind: "markdown", text: answer }],
    } as SessionMessage,
  ];
}

/**
 * The sequence starts at 1, so turn 0 is the first in the queue. The operation id is the one that
 * `addThread` registers with the main agent.
 */
function submissionOfTurn(sessionId: string, thread: number, turn: number): SessionSubmissionSnapshot {
  return {
    submissionId: `submission-${thread}-${turn}`,
    sessionId,
    prompt: `Question ${turn}`,
    displayPrompt: `Question ${turn}`,
    attachments: [],
    deliveryMode: "follow_up",
    status: "completed",
    revision: 4,
    enqueueSequence: turn + 1,
    steerSequence: null,
    parentOperationId: null,
    operationId: `operation-${thread}-${turn}`,
    turnMessageId: `message-${thread}-${turn}`,
    createdAt: at,
    updatedAt: at,
    undoExpiresAt: null,
  };
}
