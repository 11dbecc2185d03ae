// The records in which a turn hands the model's tool calls and their results from one model call to the next.

import { z } from "zod";
import { FrozenProviderRoute } from "../providers/frozen-provider-route.ts";
import { isRecord } from "../rules.ts";
import { count, nonEmptyText, timestamp } from "../schemas.ts";
import { PromptAttachmentSnapshot } from "../session/queue/submission.ts";
import type { VideoCorvantaRenderAuthority } from "../video/render.ts";
import { EvidenceSnapshot } from "./evidence-snapshot.ts";

/** A record of any members, taken over without a copy. */
const anyRecord = z.custom<Record<string, unknown>>(isRecord, "must be a record");

/** One tool call of the model. */
export const ToolCallUse = z.strictObject({
  id: nonEmptyText,
  name: nonEmptyText,
  input: anyRecord,
  /** Why its arguments could not be read. Such a call has an empty input and never runs. */
  unreadable: z.enum(["invalid_json", "output_limit"]).optional(),
});
export type ToolCallUse = z.infer<typeof ToolCallUse>;

/** An image that goes back to the model with a result; `blobId` names it in the context image store. */
export const ToolCallResultImage = z.strictObject({
  blobId: z.string().regex(/^[0-9a-f]{64}$/),
  mimeType: z.enum(["image/png", "image/jpeg"]),
  width: count,
  height: count,
  label: z.string().optional(),
});
export type ToolCallResultImage = z.infer<typeof ToolCallResultImage>;

/** The answer to one tool call: `content` is what the model reads. */
export const ToolCallResult = z.strictObject({
  tool_use_id: nonEmptyText,
  content: z.string(),
  is_error: z.boolean().optional(),
  image: ToolCallResultImage.optional(),
});
export type ToolCallResult = z.infer<typeof ToolCallResult>;

/** What a follow-up model call carries; results that answer no call travel without previous calls. */
export const ToolContinuation = z
  .strictObject({
    previousAssistantContent: z.string(),
    previousToolCalls: z.array(ToolCallUse),
    toolResults: z.array(ToolCallResult),
  })
  .refine(
    ({ previousToolCalls, toolResults }) => previousToolCalls.length === 0 || arePaired(previousToolCalls, toolResults),
    "each call must have exactly one result",
  );
export type ToolContinuation = z.infer<typeof ToolContinuation>;

/** What the policy needs to know of a turn to judge its tool calls. */
export const ToolPolicyContext = z.object({
  currentPrompt: z.string(),
  workspacePath: z.string().nullable(),
  attachmentPaths: z.array(z.string()),
  /** What the user attached in the thread before: they go on asking about it. */
  earlierAttachmentPaths: z.array(z.string()).optional(),
  trustedPaths: z.array(z.string()).optional(),
  suppressNetworkSearch: z.boolean(),
  /** The outside services and links that the user named in the thread's last turns. */
  namedBefore: z.array(z.string()).optional(),
  /** The links of the Feishu documents that the thread's searches have found. */
  foundDocuments: z.array(z.string()).optional(),
  /** Only in a turn that may render a video. A turn that goes on gets it anew, so a stored one is never trusted. */
  videoCorvantaRenderAuthority: z.custom<VideoCorvantaRenderAuthority>().optional(),
});
export type ToolPolicyContext = z.infer<typeof ToolPolicyContext>;

/** What a turn is, from its first model call to its last. */
export const TurnFrame = z.strictObject({
  displayPrompt: z.string(),
  promptWithAttachments: z.string(),
  providerPromptWithStagePreflight: z.string(),
  /** Set when the host itself continues an existing turn. */
  internalTurn: z
    .object({
      turnMessageId: nonEmptyText,
      allowMultipleWrites: z.boolean().optional(),
      /** Of a turn that makes a slide deck: the phase of its task chain. */
      deckPhase: z.enum(["html-delivery", "image-delivery"]).optional(),
    })
    .nullable(),
  promptAttachments: z.array(PromptAttachmentSnapshot),
  imageAttachmentIntent: z.enum(["none", "metadata", "vision", "edit"]),
  isWebsiteClonerTurn: z.boolean(),
  isGameLiveDemoTurn: z.boolean(),
  suppressNetworkSearch: z.boolean(),
  providerGenerationAgentRole: z.literal("coding").nullable(),
  /** It goes on after an action. */
  hasActed: z.boolean().optional(),
});
export type TurnFrame = z.infer<typeof TurnFrame>;

/** The turn itself, which every approval and checkpoint hands on whole. */
export const TurnRecord = z.object({
  /** As it was submitted. */
  prompt: z.string(),
  frame: TurnFrame,
  /** Milliseconds since the epoch. */
  submitStartedAt: count,
});
export type TurnRecord = z.infer<typeof TurnRecord>;

/** What an approval carries, so that the output of the approved action returns to the same turn. */
export const ProviderContinuation = z
  .object({
    /** Absent in an approval of an earlier version. */
    turn: TurnRecord.optional(),
    prompt: z.string(),
    previousAssistantContent: z.string(),
    previousToolCalls: z.array(ToolCallUse),
    /** The results known before the approval. */
    priorToolResults: z.array(ToolCallResult).optional(),
    /** The calls that the approval covers; all of them when absent. */
    approvedToolCallIds: z.array(z.string()).optional(),
    htmlDelivery: z
      .object({
        /** The written pages to verify. */
        entryPaths: z.array(z.string().max(4096)).max(64),
        /** More pages were written than are listed. */
        overflow: z.boolean().optional(),
        /** How often the model was sent back to complete the pages. */
        repairAttempts: count.max(2),
      })
      .optional(),
    frozenRoute: FrozenProviderRoute.nullish(),
    policyContext: ToolPolicyContext.optional(),
    evidenceSnapshot: EvidenceSnapshot.optional(),
  })
  .refine(({ approvedToolCallIds = [], previousToolCalls }) => {
    const callIds = new Set(previousToolCalls.map((call) => call.id));
    return isDistinct(approvedToolCallIds) && approvedToolCallIds.every((id) => callIds.has(id));
  }, "an approved id must name a call, once");
export type ProviderContinuation = z.infer<typeof ProviderContinuation>;

/** A map as it is stored: its pairs in the order in which they were added. */
const entryList = <Value extends z.ZodType>(value: Value) => z.array(z.tuple([z.string(), value]));

const absolutePath = z.string().regex(/^(?:\/|\\\\|[A-Za-z]:[\\/])/);

/** A file or folder that a call read, as the file policy approved it. */
export const ToolCallFileTarget = z.strictObject({
  path: absolutePath,
  canonicalPath: absolutePath,
  recursive: z.boolean().optional(),
});
export type ToolCallFileTarget = z.infer<typeof ToolCallFileTarget>;

/** The informational tools whose results depend on files. */
const fileReadingTools: readonly string[] = ["read_file", "view_image", "glob_search", "grep_search", "run_command"];

/** Everything from which a resumed turn rebuilds its tool loop, taken at the moment of the next model call. */
export const ToolLoopResumeState = z
  .strictObject({
    frame: TurnFrame,
    pptOutlineGeneration: z.boolean().optional(),
    /** Milliseconds since the epoch. */
    submitStartedAt: count,
    promiseContinuationInjected: z.boolean(),
    toolLoopTerminalFallbackAttempted: z.boolean(),
    noProgressBudgetExhausted: z.boolean(),
    videoCorvantaVerifiedMp4: z.boolean(),
    videoCorvantaRenderMissing: z.boolean(),
    sideEffectCorrectionAttempted: z.boolean(),
    promptCorvantaToolCorrectionAttempted: z.boolean(),
    llmWikiToolCorrectionAttempted: z.boolean(),
    feishuDocToolCorrectionAttempted: z.boolean(),
    consecutiveNoProgressToolRounds: count,
    /** Digests of the last rounds, newest first. */
    recentRounds: z.array(z.string()).max(100).optional(),
    lastEditFileFailureUserMessage: z.string().nullable(),
    /** Failures for each cache key. */
    toolCallFailureMemo: entryList(count),
    searchWebTopicAttempts: entryList(count),
    /** The successful calls and their results, both under the cache key of the call. */
    toolCallSuccessCalls: entryList(ToolCallUse),
    toolCallSuccessCache: entryList(ToolCallResult),
    toolCallFileTargets: entryList(z.array(ToolCallFileTarget).min(1)).optional(),
    wikiSearchEvidence: z
      .array(z.strictObject({ call: ToolCallUse, result: ToolCallResult }))
      .max(100)
      .optional(),
    noProgressExecutedToolCalls: z.array(ToolCallUse),
    noProgressExecutedToolResults: z.array(ToolCallResult),
    lastExecutedToolCalls: z.array(ToolCallUse),
    lastExecutedToolResults: z.array(ToolCallResult),
    /** The runtime step that shows the informational rounds. */
    infoToolLoopStepId: nonEmptyText.nullable(),
    /** Domains that refused a fetch with HTTP 403 in this turn. */
    fetchUrl403Domains: z.array(z.string()),
    evidenceSnapshot: EvidenceSnapshot.nullable(),
    nextRequest: z.strictObject({
      prompt: z.string(),
      position: z.enum(["loop", "final"]),
      continuation: ToolContinuation,
    }),
  })
  .refine(
    (state) =>
      arePaired(state.noProgressExecutedToolCalls, state.noProgressExecutedToolResults) &&
      arePaired(state.lastExecutedToolCalls, state.lastExecutedToolResults),
    "each executed call must have exactly one result",
  )
  .refine(
    ({ wikiSearchEvidence = [] }) =>
      isDistinct(wikiSearchEvidence.map(({ call }) => call.id)) &&
      wikiSearchEvidence.every(({ call, result }) => call.name === "kb_search" && result.tool_use_id === call.id),
    "wiki evidence must pair knowledge base searches with their results",
  )
  .refine(({ toolCallSuccessCalls: calls, toolCallSuccessCache: results, toolCallFileTargets: targets = [] }) => {
    const toolNames = new Map(calls.map(([key, call]) => [key, call.name]));
    return (
      calls.length === results.length &&
      results.every(([key, result], index) => {
        const [callKey, call] = calls[index]!;
        return key === callKey && result.tool_use_id === call.id && result.is_error !== true;
      }) &&
      targets.every(([key]) => fileReadingTools.includes(toolNames.get(key) ?? ""))
    );
  }, "the cached calls and results must belong together");
export type ToolLoopResumeState = z.infer<typeof ToolLoopResumeState>;

/** The durable point from which a turn's tool loop goes on without running its completed tools again. */
export const ToolLoopCheckpoint = z
  .strictObject({
    schemaVersion: z.literal(1),
    sessionId: nonEmptyText,
    submissionId: nonEmptyText,
    operationId: nonEmptyText,
    turnMessageId: nonEmptyText,
    prompt: z.string(),
    workspacePath: z.string(),
    frozenRoute: FrozenProviderRoute.nullable(),
    previousAssistantContent: z.string(),
    previousToolCalls: z.array(ToolCallUse).min(1),
    toolResults: z.array(ToolCallResult),
    completedToolCallIds: z.array(nonEmptyText),
    toolLoopCount: count.min(1),
    createdAt: timestamp,
    status: z.enum(["ready", "consumed"]),
    /** Rises with every checkpoint of the same operation, submission and turn. */
    revision: count.min(1).optional(),
    resumeState: ToolLoopResumeState.optional(),
  })
  .refine(({ previousToolCalls, toolResults, completedToolCallIds }) => {
    const completed = new Set(completedToolCallIds);
    return (
      arePaired(previousToolCalls, toolResults) &&
      completedToolCallIds.length === previousToolCalls.length &&
      previousToolCalls.every((call) => completed.has(call.id))
    );
  }, "each call must be completed with exactly one result")
  .refine(
    ({ resumeState, sessionId, turnMessageId }) => !resumeState || belongsToTurn(resumeState, sessionId, turnMessageId),
    "the resume state belongs to another turn",
  );
export type ToolLoopCheckpoint = z.infer<typeof ToolLoopCheckpoint>;

/** Names the line of checkpoints to which a checkpoint belongs. */
export const toolLoopCheckpointKey = ({ operationId, submissionId, turnMessageId }: ToolLoopCheckpoint): string =>
  JSON.stringify([operationId, submissionId, turnMessageId]);

export const toolLoopCheckpointRevision = ({ revision = 1 }: ToolLoopCheckpoint): number => revision;

export const isToolCallUse = (value: unknown): value is ToolCallUse => ToolCallUse.safeParse(value).success;

export const isToolCallResultImage = (value: unknown): value is ToolCallResultImage =>
  ToolCallResultImage.safeParse(value).success;

export const isToolCallResult = (value: unknown): value is ToolCallResult => ToolCallResult.safeParse(value).success;

export const isStrictContinuation = (value: unknown): value is ToolContinuation =>
  ToolContinuation.safeParse(value).success;

export function isToolLoopResumeState(
  value: unknown,
  sessionId: string,
  turnMessageId: string,
): value is ToolLoopResumeState {
  const { success, data } = ToolLoopResumeState.safeParse(value);
  return success && belongsToTurn(data, sessionId, turnMessageId);
}

export const isToolLoopCheckpoint = (value: unknown): value is ToolLoopCheckpoint =>
  ToolLoopCheckpoint.safeParse(value).success;

/** Valid calls and results, exactly one result for each call in any order. */
export const isPairedToolEvidence = (calls: unknown, results: unknown): boolean =>
  z.array(ToolCallUse).safeParse(calls).success &&
  z.array(ToolCallResult).safeParse(results).success &&
  arePaired(calls as ToolCallUse[], results as ToolCallResult[]);

function arePaired(calls: readonly ToolCallUse[], results: readonly ToolCallResult[]): boolean {
  const callIds = new Set(calls.map((call) => call.id));
  const answeredIds = new Set(results.map((result) => result.tool_use_id));
  return (
    callIds.size === calls.length && results.length === calls.length && calls.every((call) => answeredIds.has(call.id))
  );
}

function belongsToTurn(state: ToolLoopResumeState, sessionId: string, turnMessageId: string): boolean {
  const { frame, evidenceSnapshot } = state;
  return (
    (!frame.internalTurn || frame.internalTurn.turnMessageId === turnMessageId) &&
    (!evidenceSnapshot ||
      (evidenceSnapshot.sessionId === sessionId && evidenceSnapshot.turnMessageId === turnMessageId))
  );
}

const isDistinct = (values: readonly unknown[]): boolean => new Set(values).size === values.length;
