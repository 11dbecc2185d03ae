/*
 * Turns a submission into the record that the rest of the turn works from. The order matters: the
 * prompt is shown in the thread, earlier turns are closed in the model's history, the new input is
 * recorded there, memory is recalled, and only then is the prompt context built, which reads that
 * memory. Internal turns pass through the same steps but add no message to the thread and are
 * never taken for a generated project.
 */
import type { TurnFrame } from "../../../../shared/agent/tool-records.ts";
import type { MessageBlock } from "../../../../shared/session/message-block.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { classifyImageAttachmentIntent } from "../../../actions/intents/image-intent.ts";
import { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { mergeAttachmentMemory } from "../../../context/references/attachment-memory.ts";
import { resolvePromptContext } from "../../../context/references/resolve-prompt.ts";
import { providerRouteContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { createMessage, resolveSessionTitle } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { normalizePromptAttachments } from "../../../providers/web/summaries/prompt-attachments.ts";
import type { PromptSubmission } from "../../../sessions/admission/agent-turn.ts";
import { availableSession, changeSession } from "../../../sessions/state/live-session.ts";
import { chosenSkill } from "../../../skills/tasks/turn-skills.ts";
import type { Turn, TurnOwner } from "../turn-record.ts";
import { recallMemory } from "./recall-memory.ts";

/** Makes the prompt part of the thread and of the model's history, and gathers all that its turn works with. */
export async function prepareTurn(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  owner: TurnOwner,
): Promise<Turn> {
  // Taken before any work, so that the time since submission includes the preparation.
  const submitStartedAt = Date.now();
  const { sessionId, turnMessageId } = owner;
  const { prompt, displayPrompt = prompt } = submission;
  const attachments = normalizePromptAttachments(submission.attachments);
  const internalTurn = internalTurnOf(submission);

  // An internal turn works on the session as it stands, without a message of its own.
  const session = internalTurn ? availableSession(host, sessionId) : showPrompt(host, owner, submission, attachments);
  host.setRuntimeSummary("planning", { currentPhase: "Planning", nextStep: "Wait for the model's reply." });

  // Only the inspector shows it, so the first word of the answer doesn't wait for git.
  host.refreshWorkspaceContext().catch((error) => console.warn("[turn] The workspace could not be scanned.", error));

  const { workspacePath } = session;
  const references = resolvePromptContext({ session, workspacePath, prompt, attachments });
  const { resolvedPrompt, suppressNetworkSearch } = references;
  // Without a workspace there is no ledger, and the attachments then yield no facts.
  const evidenceLedger = workspacePath ? new TurnEvidenceLedger(sessionId, turnMessageId, workspacePath) : null;
  const attachmentFacts = evidenceLedger?.registerAttachments(attachments) ?? [];
  // Has to come before the input is recorded, so that results of earlier calls stand ahead of this
  // prompt in the history.
  closeEarlierTurns(host, owner);
  // The history gets the prompt with its references resolved, while the thread shows
  // `displayPrompt`.
  const input = { ...submission, prompt: resolvedPrompt };
  await host.recordSubmissionTurnInput(sessionId, turnMessageId, input, attachments, attachmentFacts);
  // Awaited here because `buildProviderPromptContext` picks up what was recalled for this turn.
  await recallMemory(host, owner, references);

  const request = { prompt: resolvedPrompt, attachments, suppressNetworkSearch, ledger: evidenceLedger };
  const providerPromptContext = await host.buildProviderPromptContext(sessionId, request);
  // Null switches off every project check below, so an internal turn gets both flags as false.
  const project = internalTurn ? null : host.generatedProjects;
  const skillId = chosenSkill(host, sessionId, submission)?.id;
  const isGameLiveDemoTurn = project?.isGameLiveDemoPrompt(displayPrompt, skillId) ?? false;
  // The session already holds this turn's message, which is left out by its id; otherwise a prompt
  // would count as its own predecessor.
  const before = session.messages.findLast(({ id, role }) => role === "user" && id !== turnMessageId);
  // The wish may draw on the previous prompt. Where none is found, the displayed prompt stands in,
  // and the check below runs on that.
  const wish = project?.websiteClonerWish(displayPrompt, before?.content ?? "") ?? displayPrompt;
  const isWebsiteClonerTurn = project?.isWebsiteClonerPrompt(wish, skillId) ?? false;
  // The model's prompt is the wish only if it differs from what was displayed; else it is the
  // resolved prompt. With two attachment facts, `promptWithAttachments` has the prompt followed by
  // two lines. The image intent is judged on the prompt as submitted, not on the resolved one.
  const frame: TurnFrame = {
    displayPrompt,
    promptWithAttachments: [resolvedPrompt, ...attachmentFacts].join("\n"),
    // The stage gate changes within a turn, so each request adds the one that holds.
    providerPromptWithStagePreflight: isWebsiteClonerTurn && wish !== displayPrompt ? wish : resolvedPrompt,
    internalTurn,
    promptAttachments: attachments,
    imageAttachmentIntent: classifyImageAttachmentIntent(prompt, attachments.some(isImage)),
    isGameLiveDemoTurn,
    isWebsiteClonerTurn,
    providerGenerationAgentRole: isGameLiveDemoTurn || isWebsiteClonerTurn ? "coding" : null,
    suppressNetworkSearch,
  };
  // A route fixed with the submission wins over the one of the surrounding async call; null means
  // that none is fixed.
  const frozenRoute = submission.frozenRoute ?? providerRouteContext.getStore() ?? null;
  return {
    ...owner,
    prompt,
    frame,
    submitStartedAt,
    workspacePath,
    frozenRoute,
    evidenceLedger,
    providerPromptContext,
  };
}

/** However the turn before has ended, the history says what came of its calls and holds no prompt that still waits. */
function closeEarlierTurns(host: CorvantaBackendHost, { sessionId, turnMessageId }: TurnOwner): void {
  // A thread that is older than its history must not take this turn's prompt from the transcript.
  host.ensureContextHistory(sessionId, turnMessageId);
  // Follows `ensureContextHistory`, so that there is a history to record into.
  host.recordCheckpointResults(sessionId);
  host.forgetWaitingSteers(sessionId, turnMessageId);
}

/**
 * A blank message id counts as no internal turn: an id of two spaces trims to nothing and gives
 * null, as a missing record does.
 */
export function internalTurnOf({ internalTurn }: PromptSubmission): TurnFrame["internalTurn"] {
  return internalTurn?.turnMessageId.trim() ? internalTurn : null;
}

/**
 * Goes by the kind alone; a picture attached as a file is treated as a file.
 */
export const isImage = ({ kind }: PromptAttachmentSnapshot): boolean => kind === "image";

/** The prompt is in the thread from the turn's start, so that no pause, failure or restart can lose it. */
export function showPrompt(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: Pick<TurnOwner, "sessionId" | "turnMessageId">,
  {
    prompt,
    displayPrompt = prompt,
    expertContext,
  }: Pick<PromptSubmission, "prompt" | "displayPrompt" | "expertContext">,
  attachments: readonly PromptAttachmentSnapshot[] = [],
): Session {
  const session = changeSession(host, sessionId, (before) => {
    const { messages } = before;
    // A turn that is submitted again finds its message here, and the empty change keeps the prompt
    // from appearing twice.
    if (messages.some(({ id }) => id === turnMessageId)) return {};
    const blocks = attachments.map(attachmentBlock);
    // Documents for the knowledge base may come first, and leave a report.
    const said = messages.filter(({ role }) => role !== "system");
    // One opening message from the assistant may precede the first prompt. So an empty thread or a
    // lone greeting gives true, while a single user message gives false, even if it was never
    // answered.
    const isFirstPrompt = said.length <= 1 && said[0]?.role !== "user";
    // A false condition spreads nothing, so the title and the attachment memory stay untouched
    // instead of being set to undefined.
    return {
      ...(isFirstPrompt && { title: resolveSessionTitle(before, displayPrompt) }),
      ...(attachments.length > 0 && { attachmentMemory: mergeAttachmentMemory(before.attachmentMemory, attachments) }),
      messages: [
        ...messages,
        {
          ...createMessage("user", "You", displayPrompt, blocks),
          id: turnMessageId,
          ...(expertContext && { expertContext }),
        },
      ],
    };
  });
  // Also done when the message was there already, so a repeated submission still moves the
  // session's time on.
  host.upsertRecentSession(session, nowIso());
  host.schedulePersist();
  return session;
}

/**
 * The counts of a file block are null rather than 0, since an attachment brings no line changes.
 */
function attachmentBlock(attachment: PromptAttachmentSnapshot): MessageBlock {
  const { path, name: label } = attachment;
  return isImage(attachment)
    ? { kind: "image", path, label }
    : { kind: "file", path, label, added: null, removed: null };
}
