// What an approval carries for the one feature that builds and resolves it.

import type { CommandSuggestion } from "../agent/command-suggestion.ts";
import type { SummaryLack } from "../meetings/records.ts";
import type { SkillFrozenInstall } from "../skills/skill-install.ts";

/** The offer to run what an earlier action made. */
export interface ApprovalFollowUp {
  id: string;
  kind: string;
  title: string;
  detail: string;
  commandSuggestion?: CommandSuggestion;
  sourceActionId: string;
  sourceArtifactPath: string;
}

export interface KnowledgeWriteItem {
  proposalId: string;
  articleId: string;
  targetPath: string;
  /** Of the article when the write was proposed. */
  baseDigest?: string;
  /** Of the proposed text. */
  contentDigest?: string;
  /** The sources that this article is promoted from. */
  sourceIds?: string[];
  /** What the user is shown of a promoted source. */
  preview?: PromotedSourcePreview;
}

export interface PromotedSourcePreview {
  sourceName: string;
  isNew: boolean;
  tags: string[];
  /** The start of its text. */
  text: string;
  /** The model has given it no tags and no summary. */
  isUntagged?: true;
  lost?: LostText;
  /** Of a meeting. */
  lack?: SummaryLack | undefined;
}

/** What an article holds now and wouldn't any more: how many lines, and their start. */
export interface LostText {
  lines: number;
  text: string;
}

/** All that is needed to build the same articles again after a restart. */
export interface SourcePromotion {
  sourceIds: string[];
  builtAt: string;
  /** By source id. */
  taggings: Record<string, { tags: string[]; summary: string }>;
  /** Why sources are missing there. */
  taggingFailure?: string;
  /** Of the first source, a meeting: the day that the user typed into the approval. */
  meetingDate?: string;
}

/** What becomes of an article that is there when a text is written under its id. */
export const articlePlacements = ["replace", "append", "separate"] as const;
export type ArticlePlacement = (typeof articlePlacements)[number];

export interface KnowledgeBaseWriteApproval extends KnowledgeWriteItem {
  title: string;
  changeKind: "create" | "update";
  diffText: string;
  lost?: LostText;
  /** As the user chose; "replace" when absent. */
  placement?: ArticlePlacement;
  /** The user has approved it once, but its articles or sources had changed by then. */
  isAskedAgain?: true;
  /** What an append adds, so that it can be added to the article as that is when the user agrees. */
  append?: { content: string; heading?: string | null; title?: string | null; tags?: readonly string[] };
  /** Sources that become articles; such a write is not edited by the user. */
  sourcePromotion?: SourcePromotion;
  /** The articles that one approval writes together. */
  batch?: KnowledgeWriteItem[];
}

export interface ImageGenerationApproval {
  /** Width, "x" and height. */
  size: string;
  /** Empty when none was asked for. */
  filename: string;
  mode: "generate" | "edit";
  sourceImagePath?: string;
  batchId?: string;
  batchItems?: { id: string; prompt: string; filename: string; size: string }[];
}

export interface PresentationStageApproval {
  /** "outline", the stage of the visual style, or "delivery". */
  stage: string;
  outlineText: string;
  styleText?: string;
  deliveryChoice?: "html" | "image";
  deliveryOptions?: { id: "html" | "image"; label: string; description: string }[];
}

export interface SkillInstallApproval {
  preparationId: string;
  /** The frozen install plans that wait for the user. */
  previews: SkillFrozenInstall[];
}

/** One write to WeCom as it was prepared, with the evidence that its execution hands back to the connector. */
export interface WecomOperationApproval {
  request: { operation: string; parameters: Record<string, unknown> };
  bindingFingerprint: string;
  accountFingerprint: string;
  [evidence: string]: unknown;
}

export interface WecomAuthorizationApproval {
  bindingFingerprint: string;
  connectionRequired: boolean;
  /** The write itself was carried out; only its read-back waits. */
  verificationOnly: boolean;
  /** The login has expired. */
  reauthorize: boolean;
  authorizationUrl: string;
  /** The host opens the browser once for each wait. */
  browserOpened?: boolean;
  /** The write that runs again once the authorization is there. */
  approvedOperation?: WecomOperationApproval;
  retryOperationId?: string;
}

export interface FeishuDocumentApproval {
  title: string;
  body: string;
}

export interface GameLiveDemoApproval {
  prompt: string;
  displayPrompt?: string;
  expectedFileCount?: number;
}

export interface WebsiteClonerEvidenceApproval {
  prompt: string;
  displayPrompt?: string;
  targetUrl?: string;
  expectedEvidenceFiles?: string[];
}

export interface NodeProjectApproval {
  prompt: string;
  projectLabel?: string;
  projectDirectory?: string;
  expectedFileCount?: number;
  requiredFiles?: string[];
  sourceSkill?: string;
}
