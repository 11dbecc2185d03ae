import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { failureBlock, type MessageBlock } from "../../../shared/session/message-block.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { deriveActivity } from "../../actions/outline/activity.ts";
import { buildCommitSuggestion } from "../../actions/outline/commit-proposal.ts";
import { derivePlanPhases } from "../../actions/outline/plan-phases.ts";
import { upsertEvidenceSnapshot } from "../../context/evidence/snapshot.ts";
import { nowIso } from "../../core/clock.ts";
import { textStart } from "../../core/cut-text.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import {
  contentReviewDocumentBlock,
  linkContentReviewDocument,
} from "../../permissions/reviews/review-document-block.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { availableSession, changeSession, currentResponse } from "../../sessions/state/live-session.ts";
import { appendWrittenFileBlocks, writtenTurnFiles } from "../html-delivery/written-files.ts";
import { isModelReply } from "../model-call/model-call.ts";
import { modelNotices } from "../texts/model-notices.ts";
import { wikiRetrievalNotices } from "../texts/retrieval-notices.ts";
import type { Turn } from "../turn/turn-record.ts";

export interface Answer {
  reply: ProviderCompletion;
  /** Why the reply is only a part of the answer. */
  failure?: TurnFailure;
  /** What the turn failed to deliver, whatever the reply says. */
  shortfall?: string;
  /** What the host can say itself where the model gave no answer. */
  findings?: string | null;
}

type WikiSearches = readonly { call: ToolCallUse; result: ToolCallResult }[];

/** Writes the answer into the session as it stands now, with all that others have added while the turn ran. */
export function recordAnswer(
  host: CorvantaBackendHost,
  turn: Turn,
  answer: Answer,
  wikiSearches: WikiSearches = [],
): { session: Session; message: SessionMessage | null } {
  const message = answerMessage(host, turn, answer, wikiSearches);
  const session = recordMessage(host, turn, answer.reply, message);
  updatePanels(host, turn, session.summary);
  return { session, message };
}

/** Adds the turn's last message, with its time and its evidence. */
export function recordMessage(
  host: CorvantaBackendHost,
  turn: Turn,
  reply: ProviderCompletion,
  message: SessionMessage | null,
  summary = `Latest task focus: ${textStart(turn.prompt, 90)}`,
): Session {
  const { sessionId, frame, evidenceLedger } = turn;
  const session = changeSession(host, sessionId, (live) => ({
    messages: withReviewDocument(host, live, turn, message ? [...live.messages, message] : live.messages),
    ...(!frame.internalTurn && { summary, ...elapsedTime(live, turn) }),
    ...(evidenceLedger && {
      evidenceSnapshots: upsertEvidenceSnapshot(live.evidenceSnapshots, evidenceLedger.snapshot()),
    }),
  }));
  // The host's own words are no continuation of what the model has streamed.
  if (!isModelReply(reply)) host.lastAssistantStreamBySession.delete(sessionId);
  host.logAssistantMessages(sessionId, message ? [message] : [], {
    providerMode: reply.mode,
    providerLabel: reply.providerLabel,
    turnMessageId: frame.internalTurn && turn.turnMessageId,
  });
  host.setContinuationFocus(sessionId);
  return session;
}

/** The page gets no answer that is not on disk yet. */
export async function endTurn(host: CorvantaBackendHost, sessionId: string): Promise<SessionResponse> {
  host.upsertRecentSession(availableSession(host, sessionId), nowIso());
  host.setRuntimeTurnMessageId(null);
  await host.saved();
  return currentResponse(host, sessionId);
}

export function elapsedTime({ turnElapsedMs }: Session, turn: Turn): Pick<Session, "turnElapsedMs"> {
  return { turnElapsedMs: { ...turnElapsedMs, [turn.turnMessageId]: Date.now() - turn.submitStartedAt } };
}

/** Brings what the workbench shows beside the conversation up to date with the turn. */
export function updatePanels(host: CorvantaBackendHost, { prompt, frame }: Turn, sessionSummary: string): void {
  host.planPhases = derivePlanPhases(frame.promptWithAttachments);
  host.activity = deriveActivity(host.activeProject, prompt);
  host.commitHelper = buildCommitSuggestion(host.activeProject, host.workspaceContext, sessionSummary);
  host.signals = host.buildSignals(prompt);
}

function answerMessage(
  host: CorvantaBackendHost,
  turn: Turn,
  { reply, failure = reply.failure, shortfall, findings }: Answer,
  searches: WikiSearches,
): SessionMessage | null {
  const { messages } = availableSession(host, turn.sessionId);
  const grounded = isModelReply(reply) ? turn.evidenceLedger?.groundFinalContent(reply.content) : undefined;
  const content = findings ?? grounded?.content ?? reply.content;
  if (!content.trim()) return null;

  const notices: MessageBlock[] = [
    ...wikiRetrievalNotices(
      searches.map(({ call }) => call),
      searches.map(({ result }) => result),
    ),
    ...modelNotices(reply, messages, host.preferences.language),
    ...(shortfall ? [{ kind: "callout", tone: "error", title: "交付未完成", detail: shortfall } as const] : []),
    ...(failure ? [failureBlock(failure)] : []),
  ];
  const blocks = appendWrittenFileBlocks(
    grounded?.blocks,
    content,
    writtenTurnFiles(availableSession(host, turn.sessionId), turn.turnMessageId, null),
  );
  const message = createMessage("assistant", "Corvanta", content, blocks);
  if (isModelReply(reply) || !failure || findings) return withBlocks(message, notices);
  // The block of the failure says the same as the text, in the language of whoever reads it.
  return { ...message, blocks: [...notices, ...blocks.filter(({ kind }) => kind !== "markdown")] };
}

/** A message with blocks shows only those, so its text becomes the first. */
function withBlocks(message: SessionMessage, added: readonly MessageBlock[]): SessionMessage {
  if (added.length === 0) return message;
  const own: MessageBlock[] = message.blocks?.length ? message.blocks : [{ kind: "markdown", text: message.content }];
  return { ...message, blocks: [...own, ...added] };
}

/** Shows the document that the turn has published for review under its answer. */
function withReviewDocument(
  host: CorvantaBackendHost,
  { contentReview: review }: Session,
  { sessionId, turnMessageId }: Turn,
  messages: SessionMessage[],
): SessionMessage[] {
  if (review?.turnMessageId !== turnMessageId || host.isPptCorvantaOutlineGeneration(sessionId, turnMessageId))
    return messages;
  const linked = linkContentReviewDocument(messages, review);
  const last = linked.at(-1);
  const showsReview = last?.blocks?.some((block) => block.kind === "approval" && block.approvalId === review.id);
  if (last?.role !== "assistant" || showsReview) return linked;
  return linked.with(-1, withBlocks(last, [contentReviewDocumentBlock(review)]));
}
