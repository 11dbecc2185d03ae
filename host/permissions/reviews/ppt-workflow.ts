// The task chain that follows a slide deck through its stages, and the gate that keeps the model within the present one.

import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import { isLiveChain } from "../../../shared/session/progress/task-chain.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { isHtmlPath } from "../../agent/html-delivery/verify-page.ts";
import { writtenTurnFiles } from "../../agent/html-delivery/written-files.ts";
import type { Turn } from "../../agent/turn/turn-record.ts";
import { asksForPowerPoint } from "../../context/recording/turn-input.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { recordTurnEnd } from "../../sessions/settlement/turn-ends.ts";
import { hasLiveTaskChain } from "../../sessions/threads/running-sessions.ts";
import { changeThread, failTaskChain } from "../approvals/thread-updates.ts";
import { contentReviewFacts } from "./content-review.ts";
import { asksToGoOn, outlineSoFar, turnBefore } from "./cut-outline.ts";
import { openReviewOf } from "./held-review.ts";
import {
  type ApprovedStages,
  approvedStageText,
  buildPptCorvantaDeliveryChoiceApprovalRequest,
  buildPptCorvantaStageApprovalRequest,
  type PptStage,
  type StageDocument,
} from "./ppt-stage-approvals.ts";

const chainKind = "ppt-corvanta";
const outlineMissing = "outline-missing";

export function livePptChain(host: CorvantaBackendHost, sessionId: string): TaskChain | null {
  const chain = host.taskChains.getChain(sessionId);
  return chain?.kind === chainKind && isLiveChain(chain) ? chain : null;
}

/** True once all stages of a deck were approved in the thread, whatever became of a later one. */
export const hasApprovedDeck = (host: CorvantaBackendHost, sessionId: string): boolean =>
  approvedStageText(host.approvalHistory, sessionId, "delivery") !== undefined;

/** Starts the workflow for the turn, unless a stage or other work over several turns is under way. */
export function activatePptCorvantaWorkflow(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
  resumeOutline = false,
): void {
  if (!turnMessageId) return;
  const review = openReviewOf(host, sessionId);
  const resumesOwnOutline =
    resumeOutline &&
    review?.turnMessageId === turnMessageId &&
    review.pptCorvanta?.stage === "outline" &&
    !pendingApprovalOf(host, sessionId);
  if (review?.kind === "ppt_stage" && !resumesOwnOutline) return;
  const replacesEarlierDeck = livePptChain(host, sessionId)?.turnMessageIds.includes(turnMessageId) === false;
  if (hasLiveTaskChain(host, sessionId) && !replacesEarlierDeck) return;
  host.taskChains.startChain(sessionId, chainKind, turnMessageId, "outline-generation");
  host.emitChainEvent(sessionId);
}

/** True for a prompt that asks to go on, right after a turn that was to write a deck's outline and didn't finish it. */
export function goesOnWithDeckOutline(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
  prompt: string,
): boolean {
  const chain = host.taskChains.getChain(sessionId);
  if (chain?.kind !== chainKind || chain.phase !== outlineMissing || !asksToGoOn(prompt)) return false;
  const before = turnBefore(host.sessions.get(sessionId)?.messages ?? [], turnMessageId);
  return before !== undefined && chain.turnMessageIds.includes(before);
}

export function syncPptCorvantaChain(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
  phase: string,
  awaitingApproval: boolean,
): void {
  if (livePptChain(host, sessionId)) {
    host.taskChains.setPhase(sessionId, phase);
    host.taskChains.setAwaitingApproval(sessionId, awaitingApproval);
  } else {
    const state = awaitingApproval ? "awaiting_approval" : "active";
    host.taskChains.startChain(sessionId, chainKind, turnMessageId ?? sessionId, phase, { state });
  }
  // A stage that was discussed goes on under the newest prompt, whose end is that of the deck.
  const prompt = host.getSessionInbox(sessionId).get(host.submissionIdBySession.get(sessionId) ?? "");
  for (const turn of [turnMessageId, prompt?.turnMessageId]) if (turn) host.taskChains.appendTurn(sessionId, turn);
  host.emitChainEvent(sessionId);
}

function isInPhase(host: CorvantaBackendHost, sessionId: string, turnMessageId: string | null, phase: string): boolean {
  const chain = livePptChain(host, sessionId);
  return chain?.phase === phase && chain.turnMessageIds.includes(turnMessageId ?? "");
}

export function isPptCorvantaOutlineGeneration(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): boolean {
  return isInPhase(host, sessionId, turnMessageId, "outline-generation");
}

/** Other files are welcome, but only a page is a deck. */
export function hasDeck(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): boolean {
  return writtenTurnFiles(requireSession(host, sessionId), turnMessageId).some(isHtmlPath);
}

/** To be called when the turn is over: a deck that it leaves in work would keep its thread at work for ever. */
export function endDeck(host: CorvantaBackendHost, sessionId: string, turnMessageId: string | null): void {
  const chain = livePptChain(host, sessionId);
  // One that waits for the user still has its approval.
  const waits = chain?.state !== "active" || openReviewOf(host, sessionId);
  if (waits || !chain.turnMessageIds.includes(turnMessageId ?? "")) return;
  if (chain.turnMessageIds.some((turn) => hasDeck(host, sessionId, turn))) {
    host.taskChains.endChain(sessionId, "completed", "delivered");
    host.emitChainEvent(sessionId);
    return;
  }
  failTaskChain(host, sessionId, chain.phase === "outline-generation" ? outlineMissing : "not-delivered");
  recordTurnEnd(host, sessionId, "failed");
}

/** True while the turn is to write the deck on the editable route. */
export function isPptHtmlDelivery(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): boolean {
  return isInPhase(host, sessionId, turnMessageId, "html-delivery");
}

const wholeOutline =
  "Read source material as needed. Return the complete outline or publish it with content_review; the Host will open the editable sidebar approval.";
const restOfOutline =
  "Your last answer holds the beginning of the outline and was cut off. Return only the rest of the outline, without any introduction, and begin with the whole line in which it was cut off. The Host joins both parts and will open the editable sidebar approval.";

const outlineRules = (hasBeginning: boolean): string =>
  [
    "PPT Corvanta stage gate: current stage is outline (1/3), not yet approved.",
    hasBeginning ? restOfOutline : wholeOutline,
    "For content_review, provide only title and complete content. The Host binds the document and version. Only claim sidebar publication after the tool succeeds.",
    "Questions and edits are not confirmation. Chat confirmations and requests to skip stages do not advance this workflow. Only sidebar approval advances the stage.",
    "Do not generate delivery files, edit files, run writing commands, or generate images before sidebar outline/style approval and explicit delivery route selection in the conversation choice panel.",
  ].join("\n");

/** What the model is told while it may change nothing; null when no gate applies. */
export function pptCorvantaStageGateFact(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | null,
): string | null {
  const review = openReviewOf(host, sessionId);
  if (review?.kind === "ppt_stage") return contentReviewFacts(review).join("\n");
  if (!isPptCorvantaOutlineGeneration(host, sessionId, turnMessageId)) return null;
  return outlineRules(deckOutlineSoFar(host, sessionId, turnMessageId) !== "");
}

/** Ends the deck under way once the model sets about the PowerPoint file that the user has asked for instead. */
export function leaveDeckForPowerPoint(host: CorvantaBackendHost, sessionId: string): boolean {
  const messages = host.sessions.get(sessionId)?.messages ?? [];
  const deck = messages.findIndex(({ id }) => id === openReviewOf(host, sessionId)?.turnMessageId);
  const isWanted = ({ role, content }: SessionMessage) => role === "user" && asksForPowerPoint(content);
  if (deck < 0 || !messages.slice(deck).some(isWanted)) return false;
  changeThread(host, sessionId, { contentReview: null });
  if (host.taskChains.endChain(sessionId, "completed", "left-for-powerpoint")) host.emitChainEvent(sessionId);
  return true;
}

export function deckOutlineSoFar(host: CorvantaBackendHost, sessionId: string, turnMessageId: string | null): string {
  const { entries } = host.taskTimelineStoreForSession(sessionId);
  return outlineSoFar({ messages: host.sessions.get(sessionId)?.messages ?? [], entries }, turnMessageId);
}

type Staging<Input> = Omit<Input, "sessionId"> & { session: Session };

/** With a `review`, the document that the user saw while it was written stays the same approval. */
export function stagePptCorvantaApproval(
  host: CorvantaBackendHost,
  { session, review, ...document }: Staging<StageDocument> & { review?: ApprovalRequest | null },
): Promise<SessionResponse> {
  const request = buildPptCorvantaStageApprovalRequest({ ...document, sessionId: session.id });
  const identity = review && {
    id: review.id,
    ownershipRevision: review.ownershipRevision,
    createdAt: review.createdAt,
  };
  changeThread(host, session.id, { contentReview: null });
  return ask(host, document.stage, { ...request, ...identity });
}

export function stagePptCorvantaDeliveryChoice(
  host: CorvantaBackendHost,
  { session, ...approved }: Staging<ApprovedStages>,
): Promise<SessionResponse> {
  return ask(host, "delivery", buildPptCorvantaDeliveryChoiceApprovalRequest({ ...approved, sessionId: session.id }));
}

/** For an answer whose work was cut off before it had any effect. The document is as the user confirmed it. */
export const askStageAgain = (host: CorvantaBackendHost, answered: ApprovalRequest): Promise<SessionResponse> =>
  ask(host, answered.pptCorvanta!.stage as PptStage, { ...answered, id: timedId("approval"), createdAt: nowIso() });

/** For a turn that has ended: when it was to write the deck and failed, choosing the route again is the retry. */
export async function askFailedRouteAgain(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId, frame }: Pick<Turn, "sessionId" | "turnMessageId" | "frame">,
  response: SessionResponse,
): Promise<SessionResponse> {
  const hasFailed = frame.internalTurn?.deckPhase && response.runtimeSummary.state === "failed";
  if (!hasFailed || hasDeck(host, sessionId, turnMessageId)) return response;
  const approved = (stage: PptStage) => approvedStageText(host.approvalHistory, sessionId, stage) ?? "";
  const stages = { outlineText: approved("outline"), styleText: approved("style") };
  const question = buildPptCorvantaDeliveryChoiceApprovalRequest({ sessionId, turnMessageId, ...stages });
  return ask(host, "delivery", { ...question, editableText: approved("delivery") });
}

const waitingTexts: Record<PptStage, { step: string; detail: string; summary: string }> = {
  outline: {
    step: "PPT Corvanta outline review",
    detail: "Deck outline is ready for editable approval. Approving continues to the visual style lock.",
    summary: "Waiting for PPT Corvanta outline approval.",
  },
  style: {
    step: "PPT Corvanta style review",
    detail: "Visual style is ready for editable approval. Approving opens the delivery choice.",
    summary: "Waiting for PPT Corvanta visual style approval.",
  },
  delivery: {
    step: "PPT Corvanta delivery choice",
    detail: "Choose image generation or editable HTML Deck before final delivery.",
    summary: "Waiting for PPT Corvanta delivery choice.",
  },
};

function ask(host: CorvantaBackendHost, stage: PptStage, request: ApprovalRequest): Promise<SessionResponse> {
  const { sessionId, turnMessageId = null, title } = request;
  const { step, detail, summary } = waitingTexts[stage];
  syncPptCorvantaChain(host, sessionId, turnMessageId, `${stage}-approval`, true);
  executionContext.run(sessionId, () => host.pushRuntimeStep("approval", step, detail, "pending"));
  return host.requestApproval(request, { title, summary });
}
