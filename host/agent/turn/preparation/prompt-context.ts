/*
 * Builds two things for a model call that must stay apart: the context that the model reads, and
 * the policy that its tool calls are judged by. The context carries the full prompt, whereas a new
 * policy holds only the user's own words, with what they refer to. Both are linked through the
 * context object, which serves as the key under which the policy and the content review are
 * stored. A turn that goes on brings its policy along; a new turn's is derived from the session.
 */
import type { ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { ownWords } from "../../../../shared/text/quoted-text.ts";
import type { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { resolvePromptContext } from "../../../context/references/resolve-prompt.ts";
import { buildTrustedFilesystemPaths } from "../../../context/references/trusted-paths.ts";
import {
  loadWorkspaceInstructionBundle,
  loadWorkspaceMemoryBundle,
} from "../../../context/workspace/workspace-documents.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { chosenWords, connectorNames } from "../../policy/connector-requests.ts";
import type { ProviderPromptContext } from "../prompt-context-record.ts";
import { recalledForTurn } from "./recall-memory.ts";

/** How far back the user may have named the service or document that this turn is still about. */
const EARLIER_TURNS = 5;

export interface PromptContextRequest {
  prompt: string;
  attachments?: readonly PromptAttachmentSnapshot[];
  /**
   * Counts only for a new policy; one that is passed in keeps its own value.
   */
  suppressNetworkSearch?: boolean;
  /**
   * Used here just for the turn's message id; without a ledger the id comes from the host's
   * running turn.
   */
  ledger?: TurnEvidenceLedger | null;
  /** That of a turn that goes on; a new turn's is made from the prompt. */
  policyContext?: ToolPolicyContext;
}

/** Gathers what the model is told beside the conversation, and registers the policy for its tool calls. */
export async function buildProviderPromptContext(
  host: CorvantaBackendHost,
  sessionId: string,
  request: PromptContextRequest,
): Promise<ProviderPromptContext> {
  const { workspacePath } = availableSession(host, sessionId);
  const turnMessageId = request.ledger?.turnMessageId ?? host.runtimeTurnMessageIdForSession(sessionId);
  // The fourth result is dropped: that call is awaited for its effect, before the expert policy is
  // registered below. If one of the four fails, no context is built.
  const [rules, memory, wecomFacts] = await Promise.all([
    loadWorkspaceInstructionBundle(host, workspacePath),
    loadWorkspaceMemoryBundle(host, workspacePath),
    host.wecomSessionFacts(sessionId, request.prompt),
    host.ensureExpertDependencyFacts(sessionId, turnMessageId),
  ]);
  host.workspaceInstructionSources = rules.sources;
  host.workspaceMemorySources = memory.sources;

  // Read again, since the session may have changed during the wait.
  const session = availableSession(host, sessionId);
  // The copy keeps the changes below out of the caller's policy. Without one, the clone of
  // undefined is undefined and a new policy is made.
  const policy = structuredClone(request.policyContext) ?? newPolicyContext(session, turnMessageId, request);
  // Worked out anew on each build, and removed where there is none, so a policy that goes on can't
  // keep an authority from before.
  const renderAuthority = host.videoRenderAuthorityOfTurn(sessionId, policy.currentPrompt);
  if (renderAuthority) policy.videoCorvantaRenderAuthority = renderAuthority;
  else delete policy.videoCorvantaRenderAuthority;
  const recalled = recalledForTurn(host, sessionId, turnMessageId);
  // The host's list wins over the one in the policy. Both then hold the same array, so a document
  // added through one is seen through the other.
  policy.foundDocuments = host.foundFeishuDocuments.get(sessionId) ?? policy.foundDocuments ?? [];
  host.foundFeishuDocuments.set(sessionId, policy.foundDocuments);
  const { pendingIntent } = session;
  // Facts that were both recalled and loaded appear once, at the place of the recalled one.
  const context: ProviderPromptContext = {
    sessionId,
    workspacePath,
    currentPrompt: request.prompt,
    suppressNetworkSearch: policy.suppressNetworkSearch,
    workspaceInstructions: rules.documents,
    memoryFacts: [...new Set([...recalled.facts, ...memory.facts])],
    memoryArtifacts: [...memory.documents, ...recalled.artifacts],
    pendingIntentFact: pendingIntent ? `${pendingIntent.title}: ${pendingIntent.detail}` : undefined,
    sessionArtifacts: recalled.producedFiles,
    wecomFacts,
    ...host.skillPromptContext(sessionId, turnMessageId),
  };
  // The key is the object itself, so callers must pass this very context on; a copy of it would
  // find no policy.
  host.providerToolPolicyContextByPromptContext.set(context, policy);
  host.registerExpertPolicyContext(policy, sessionId, turnMessageId);
  host.contentReviewByPromptContext.set(context, session.contentReview ?? null);
  return context;
}

/**
 * Attachments of this prompt and those of earlier ones are listed apart, and an empty workspace
 * path becomes null.
 */
function newPolicyContext(
  session: Session,
  turnMessageId: string | null,
  { prompt, attachments = [], suppressNetworkSearch = false }: PromptContextRequest,
): ToolPolicyContext {
  const { workspacePath, executionHistory, attachmentMemory = [] } = session;
  return {
    currentPrompt: usersWords(session, turnMessageId, prompt),
    workspacePath: workspacePath || null,
    attachmentPaths: attachments.map(({ path }) => path),
    earlierAttachmentPaths: attachmentMemory.map(({ path }) => path),
    trustedPaths: buildTrustedFilesystemPaths(executionHistory),
    suppressNetworkSearch,
    namedBefore: namedInThread(session),
  };
}

/** Also what the agent's question named, where the user has chosen it. */
function namedInThread({ messages }: Session): string[] {
  // System messages are dropped first, so that the entry before a prompt is the answer it replies
  // to.
  const spoken = messages.filter(({ role }) => role !== "system");
  // Gives one function per user message instead of its words, so that only the messages kept by
  // the slice below are worked through.
  const words = spoken.flatMap(({ role, content }, index) => {
    const before = spoken[index - 1];
    const answer = before?.role === "assistant" ? before.content : "";
    return role === "user" ? () => [ownWords(content), chosenWords(answer, ownWords(content))] : [];
  });
  // The slice takes six: this turn's prompt and five before it. With eight user messages, the
  // third to the eighth count.
  const latest = words.slice(-EARLIER_TURNS - 1).flatMap((wordsOf) => wordsOf());
  return [...new Set(latest.flatMap(connectorNames))];
}

/**
 * What the user wrote for the turn, and what it refers to. The rest of a prompt is a skill's text or the words of others,
 * which must not open a file or an address by naming it.
 */
function usersWords(session: Session, turnMessageId: string | null, prompt: string): string {
  const message = session.messages.find(({ id }) => id === turnMessageId);
  // Without a message in the thread, the prompt itself is used, less what it quotes.
  if (!message) return ownWords(prompt);
  const { workspacePath } = session;
  const { resolvedPrompt } = resolvePromptContext({ session, workspacePath, prompt: ownWords(message.content) });
  // Finds a command at the very start: "/ppt-corvanta about kites" gives "/ppt-corvanta", while
  // "/src/app.css" gives nothing, as a slash follows the first word.
  const [skillCall = ""] = /^\s*\/[\w-]+(?=\s|$)/.exec(prompt) ?? [];
  // The displayed message may lack the command, which is then put on a line before it. With no
  // command the text stays as it is.
  return resolvedPrompt.startsWith(skillCall) ? resolvedPrompt : `${skillCall}\n${resolvedPrompt}`;
}
