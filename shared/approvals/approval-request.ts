import { z } from "zod";
import { CommandSuggestion } from "../agent/command-suggestion.ts";
import { ProviderContinuation } from "../agent/tool-records.ts";
import { isRecord } from "../rules.ts";
import { count, nonEmptyText, timestamp } from "../schemas.ts";
import type * as payloads from "./approval-payloads.ts";
import { CommitContents } from "./commit-contents.ts";
import { PermissionApproval } from "./permission-access.ts";

export const ApprovalKind = z.enum([
  "command",
  "commit",
  "kb_write",
  "image_gen",
  "ppt_stage",
  "skill_install",
  "wecom_authorization",
  "wecom_read_grant",
  "wecom_operation",
  "file_access",
  "feishu_doc_create",
  "content_review",
  "game_live_demo",
  "website_cloner_evidence",
  "node_project",
]);
export type ApprovalKind = z.infer<typeof ApprovalKind>;

/** The decision about a command when its approval was staged; it is acted on only while it still holds. */
export const ApprovedCommandPermission = z.object({
  workspacePath: z.string(),
  policyRevision: count,
  workspaceRevision: count.optional(),
  globalSecurityRevision: count.optional(),
  commandFingerprint: z.string(),
  command: z.string(),
  /** The user may allow the command for the whole session. */
  allowSession: z.boolean(),
  reason: z.string().optional(),
  matchedRule: z.string().nullish(),
});
export type ApprovedCommandPermission = z.infer<typeof ApprovedCommandPermission>;

const pathBinding = { path: z.string(), canonicalPath: z.string() };

/** One file operation of one tool call, the unit that a file approval allows. */
export const FileAccessOperation = z.object({
  toolCallId: z.string(),
  operation: z.string(),
  inputFingerprint: z.string(),
  targets: z.array(z.object({ ...pathBinding, recursive: z.boolean().optional() })),
});
export type FileAccessOperation = z.infer<typeof FileAccessOperation>;

export const FilePermission = z.object({
  globalSecurityRevision: count,
  operations: z.array(FileAccessOperation),
  /** The paths as the model wrote them, bound to what they stood for when the approval was staged. */
  pathBindings: z.array(z.object(pathBinding)).optional(),
});
export type FilePermission = z.infer<typeof FilePermission>;

/** An existing file that a write would replace. Without a diff if it is binary, large, secret, guarded or would stay the same. */
export const Overwrite = z.object({
  path: z.string(),
  diff: z.string().optional(),
  /** Differs once the file has been written to. */
  stamp: z.string().optional(),
  /** The file changed or appeared while an earlier form of the approval waited. */
  changedMeanwhile: z.literal(true).optional(),
});
export type Overwrite = z.infer<typeof Overwrite>;

/** What the edits of a file change in it. */
export const FileEdit = z.object({
  lines: count,
  /** Whole, with the lines around; absent if it is long, or if those lines may be secret. */
  diff: z.string().optional(),
});
export type FileEdit = z.infer<typeof FileEdit>;

/** The feature that resolves the approval knows the inner form. */
const payload = <Payload>() => z.custom<Payload>(isRecord, "must be a record").optional();

/** The one action of a session that waits for the user. */
export const ApprovalRequest = z.object({
  sessionId: z.string(),
  id: nonEmptyText,
  kind: ApprovalKind,
  title: z.string(),
  detail: z.string(),
  permissionLabel: z.string(),
  operationId: z.string().nullish(),
  submissionId: z.string().nullish(),
  turnMessageId: z.string().nullish(),
  ownershipRevision: count.nullish(),
  createdAt: timestamp.optional(),
  /** A text that the user reviews, and for a content review also edits. */
  editableText: z.string().optional(),
  editLabel: z.string().optional(),
  /** The suggestion of the session's outline that a "command" approval runs. */
  commandId: z.string().min(1).optional(),
  commitMessage: z.string().optional(),
  commit: CommitContents.optional(),
  directSuggestion: CommandSuggestion.optional(),
  retrySuggestion: CommandSuggestion.optional(),
  commandPermission: ApprovedCommandPermission.optional(),
  filePermission: FilePermission.optional(),
  /** As the files were when the approval was staged. */
  overwrites: z.array(Overwrite).optional(),
  /** By the path of the file. */
  edits: z.record(z.string(), FileEdit).optional(),
  /** The rules or targets had changed when the user agreed, so nothing was done. */
  askedAgain: z.literal(true).optional(),
  permissionApproval: PermissionApproval.optional(),
  /** Brings the approved action's output back to the model turn that asked for it. */
  providerContinuation: ProviderContinuation.optional(),
  followUp: payload<payloads.ApprovalFollowUp>(),
  knowledgeBase: payload<payloads.KnowledgeBaseWriteApproval>(),
  imageGen: payload<payloads.ImageGenerationApproval>(),
  pptCorvanta: payload<payloads.PresentationStageApproval>(),
  skillInstall: payload<payloads.SkillInstallApproval>(),
  wecomAuthorization: payload<payloads.WecomAuthorizationApproval>(),
  wecomOperation: payload<payloads.WecomOperationApproval>(),
  feishuDocumentCreate: payload<payloads.FeishuDocumentApproval>(),
  /** The account that was signed in when the approval was staged; the document is created in no other's library. */
  feishuAccountId: z.string().optional(),
  /** The same write may have arrived before, although its answer was lost. */
  mayBeDouble: z.boolean().optional(),
  gameLiveDemo: payload<payloads.GameLiveDemoApproval>(),
  websiteClonerEvidence: payload<payloads.WebsiteClonerEvidenceApproval>(),
  nodeProject: payload<payloads.NodeProjectApproval>(),
});
export type ApprovalRequest = z.infer<typeof ApprovalRequest>;

export type ApprovalDecision = "pending" | "approved" | "rejected";

export interface DecidedApproval {
  approval: ApprovalRequest;
  decision: "approve" | "reject";
}

/** What became of an approval; the history keeps one entry for each, newest first. */
export interface ApprovalHistoryEntry {
  id: string;
  sessionId: string;
  kind: ApprovalKind;
  title: string;
  detail: string;
  permissionLabel: string;
  decision: ApprovalDecision;
  createdAt: string;
  resolvedAt: string | null;
  /** How far the user allowed the command. */
  commandApprovalScope?: "session" | "once";
  /** The text as the user confirmed it. */
  reviewedText?: string;
  /** Such as "update-restart", where nobody decided. */
  resolutionReason?: string;
}
