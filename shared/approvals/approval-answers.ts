// What the page sends about a waiting approval.
import { z } from "zod";
import { count, nonEmptyText } from "../schemas.ts";
import type { PromptAttachmentSnapshot } from "../session/queue/submission.ts";
import { articlePlacements } from "./approval-payloads.ts";
import { PermissionScope } from "./permission-access.ts";

/** The longest document that a review holds. */
export const MAX_REVIEW_LENGTH = 200_000;

/** The approval as the page saw it last; a member that is given must still be the approval's. */
const ApprovalIdentity = z.strictObject({
  sessionId: nonEmptyText,
  approvalId: nonEmptyText,
  operationId: z.string().nullish(),
  submissionId: z.string().nullish(),
  ownershipRevision: count.nullish(),
});
export type ApprovalIdentity = z.infer<typeof ApprovalIdentity>;

export const ApprovalResolutionRequest = ApprovalIdentity.extend({
  decision: z.enum(["approve", "reject"]),
  /** "session" allows the same command for the rest of the session. */
  scope: z.enum(["once", "session"]).optional(),
  /** One of the options of the approval's `permissionApproval`. */
  permissionChoice: z.strictObject({ optionId: nonEmptyText, scope: PermissionScope }).optional(),
  /** A reviewed document as the user confirms it. A deck's route is its first line: "Route: html" or "Route: image". */
  editedText: z.string().max(MAX_REVIEW_LENGTH).optional(),
  /** Of a reviewed text that would replace an article. */
  placement: z.enum(articlePlacements).optional(),
  /** A commit is made, but starts none of the programs that the project adds to it. */
  withoutPrograms: z.boolean().optional(),
  /** The day of a meeting whose summary is promoted, as the user corrected it. */
  meetingDate: z.string().max(16).optional(),
});
export type ApprovalResolutionRequest = z.infer<typeof ApprovalResolutionRequest>;

/** The page names a command and nothing else: it can't declare one approved. */
export const SuggestedCommandRequest = z.strictObject({ sessionId: z.string(), commandId: z.string() });
export type SuggestedCommandRequest = z.infer<typeof SuggestedCommandRequest>;

/** A message about a document under review. */
export interface ApprovalRevisionRequest extends ApprovalIdentity {
  /** The draft as the user has it now. */
  editedText: string;
  instruction: string;
  attachments?: readonly PromptAttachmentSnapshot[];
  /** Becomes the id of the user's message. */
  messageId?: string;
}

export interface ApprovalRevisionResult {
  approvalId: string;
  sessionId: string;
  editedText: string;
  reply: string;
}
