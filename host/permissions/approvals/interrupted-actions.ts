// An action may have ended, or not begun, when the last run was killed. The thread says so, and what to do.
import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { z } from "zod";
import { ApprovalKind, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { type Interruption, interruptionWords, isToldWhenInterrupted } from "../../../shared/approvals/interruption.ts";
import { nowIso } from "../../core/clock.ts";
import { shorten } from "../../core/cut-text.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { askStageAgain } from "../reviews/ppt-workflow.ts";
import { noteAction, removeNote, takeNotes } from "./action-notes.ts";
import { removeLeftGitLocks, runsGit } from "./left-git-lock.ts";
import { changeThread } from "./thread-updates.ts";

const ArticleUnderWay = z.object({
  articleId: z.string(),
  /** Of the article as it was before. */
  baseDigest: z.string().optional(),
  sourceIds: z.array(z.string()).optional(),
  isUntagged: z.literal(true).optional(),
});

/** What is stored of an action until its outcome is. */
export const ActionUnderWay = z.object({
  approvalId: z.string(),
  kind: ApprovalKind,
  /** What it acts on, such as the command, the files or the address. */
  action: z.string(),
  submissionId: z.string().nullable(),
  startedAt: z.string().optional(),
  /** Of a write to the knowledge base. */
  articles: z.array(ArticleUnderWay),
  /** A stage of a slide deck, which changes nothing by itself and can be asked again. */
  stage: ApprovalRequest.optional(),
});
export type ActionUnderWay = z.infer<typeof ActionUnderWay>;

const Note = z.tuple([z.string(), ActionUnderWay]);

const objectOf: { [Kind in ApprovalKind]?: (approval: ApprovalRequest) => string | undefined } = {
  command: ({ commandPermission, directSuggestion, title }) =>
    commandPermission?.command || directSuggestion?.command || title,
  commit: ({ commitMessage }) => commitMessage,
  kb_write: ({ knowledgeBase: write }) => (write?.batch ? "" : write?.articleId),
  image_gen: ({ editableText }) => editableText,
  wecom_operation: ({ title }) => title,
  feishu_doc_create: ({ feishuDocumentCreate }) => feishuDocumentCreate?.title,
  website_cloner_evidence: ({ websiteClonerEvidence }) => websiteClonerEvidence?.targetUrl,
  node_project: ({ nodeProject }) => nodeProject?.projectLabel,
};

const SHOWN_LENGTH = 300;

export function actionUnderWay(approval: ApprovalRequest): ActionUnderWay {
  const { id: approvalId, submissionId = null, knowledgeBase: write, filePermission } = approval;
  const files = filePermission?.operations.flatMap(({ targets }) => targets.map(({ path }) => path));
  const articles = write?.batch?.length ? write.batch : write ? [write] : [];
  return {
    approvalId,
    // Writes are approved as commands of the host's own.
    kind: files ? "file_access" : approval.kind,
    action: files?.join(", ") ?? objectOf[approval.kind]?.(approval) ?? "",
    submissionId,
    startedAt: nowIso(),
    ...(approval.kind === "ppt_stage" && { stage: approval }),
    articles: articles.map(({ articleId, baseDigest, sourceIds, preview }) => ({
      articleId,
      baseDigest,
      sourceIds,
      isUntagged: preview?.isUntagged,
    })),
  };
}

/** Names an action that nobody had to approve, as under full access, for as long as it runs. */
export async function whileUnderWay<Result>(
  host: CorvantaBackendHost,
  sessionId: string,
  action: Pick<ActionUnderWay, "kind" | "action"> & Partial<ActionUnderWay>,
  run: () => Promise<Result>,
): Promise<Result> {
  if (host.actionsUnderWay.has(sessionId)) return run();
  const submissionId = host.submissionIdBySession.get(sessionId) ?? null;
  note(host, sessionId, { approvalId: "", submissionId, startedAt: nowIso(), articles: [], ...action });
  try {
    return await run();
  } finally {
    // An end of the application leaves it for the next start to tell.
    if (!host.disposed) forgetAction(host, sessionId);
  }
}

function note(host: CorvantaBackendHost, sessionId: string, underWay: ActionUnderWay): void {
  host.actionsUnderWay.set(sessionId, underWay);
  noteAction(host, sessionId, underWay);
  host.schedulePersist();
}

/** For an action that learns only on its way what it acts on, such as the folder of a new project. */
export function nameObject(host: CorvantaBackendHost, sessionId: string, action: string): void {
  const underWay = host.actionsUnderWay.get(sessionId);
  if (underWay) note(host, sessionId, { ...underWay, action });
}

export function forgetAction(host: CorvantaBackendHost, sessionId: string): void {
  if (!host.actionsUnderWay.delete(sessionId)) return;
  removeNote(host, sessionId);
  host.schedulePersist();
}

/** What the user confirmed can't be rendered twice, so its turn has nothing to resume. */
export const tellInterruptedRender = (host: CorvantaBackendHost, sessionId: string): void =>
  tell(host, sessionId, { action: "video_render", object: "", isResumable: false, written: 0, total: 0 });

function tell(host: CorvantaBackendHost, sessionId: string, interruption: Interruption): void {
  const { title, text } = interruptionWords(interruption, host.preferences.language);
  const message = createMessage("system", title, text, [{ kind: "interruption", ...interruption }]);
  changeThread(host, sessionId, { summary: title }, message);
}

function hasChanged(host: CorvantaBackendHost, { articleId, baseDigest }: z.infer<typeof ArticleUnderWay>): boolean {
  try {
    return hash("sha256", readFileSync(host.knowledgeBase.pathForArticle(articleId))) !== baseDigest;
  } catch {
    // It is missing, or another program holds it. Neither may keep the host from starting.
    return false;
  }
}

/** Each tells what became of it. They are missing where the workbench's document was damaged too. */
function hasPicturesOfTurn(host: CorvantaBackendHost, sessionId: string): boolean {
  const messages = host.sessions.get(sessionId)?.messages ?? [];
  const turn = messages.slice(messages.findLastIndex(({ role }) => role === "user") + 1);
  return turn.some(({ blocks }) => blocks?.some(({ kind }) => kind === "image_gallery"));
}

function removeLeftLocks(
  host: CorvantaBackendHost,
  sessionId: string,
  { kind, action, startedAt }: ActionUnderWay,
): void {
  const folder = host.sessions.get(sessionId)?.workspacePath;
  if (!folder || !startedAt || !(kind === "commit" || (kind === "command" && runsGit(action)))) return;
  // A commit is named by its message.
  removeLeftGitLocks(kind === "commit" ? "" : action, folder, startedAt).catch((error) =>
    console.warn("The lock of a killed git stays:", error),
  );
}

/** They are newer than the workbench's document. */
function readNotes(host: CorvantaBackendHost): void {
  for (const taken of takeNotes(host)) {
    const [sessionId, underWay] = Note.safeParse(taken).data ?? [];
    if (sessionId && underWay && host.sessions.has(sessionId)) host.actionsUnderWay.set(sessionId, underWay);
  }
}

/** Once, at a start. */
export function tellInterruptedActions(host: CorvantaBackendHost): void {
  readNotes(host);
  for (const [sessionId, underWay] of host.actionsUnderWay) {
    const { kind, submissionId, articles } = underWay;
    const isTold = isToldWhenInterrupted(kind) && !(kind === "image_gen" && hasPicturesOfTurn(host, sessionId));
    const item = submissionId ? host.getSessionInbox(sessionId).get(submissionId) : undefined;
    const isResumable = item?.status === "paused";
    const isWaiting = pendingApprovalOf(host, sessionId) !== null;
    // The checkpoint of a deck that is being made continues it.
    if (underWay.stage && isResumable && !isWaiting && !host.toolLoopCheckpoints.has(sessionId)) {
      askStageAgain(host, underWay.stage).catch((error) => console.warn("A deck's stage can't be asked again:", error));
      // From here on its card holds the prompts behind it.
      host.pausedPromptSessions.delete(sessionId);
    }
    // A turn that has ended, or has come to its next question, knew the outcome.
    if (!isTold || (item && !isResumable) || isWaiting) continue;
    removeLeftLocks(host, sessionId, underWay);
    const written = articles.filter((article) => hasChanged(host, article));
    tell(host, sessionId, {
      action: kind,
      object: shorten(underWay.action, SHOWN_LENGTH),
      isResumable,
      written: written.length,
      total: articles.length,
    });
    host
      .takeInterruptedWrite(written)
      .catch((error) => console.warn("[knowledge] The articles of an interrupted write were not taken over:", error));
  }
  if (host.actionsUnderWay.size === 0) return;
  host.actionsUnderWay.clear();
  host.schedulePersist();
}
