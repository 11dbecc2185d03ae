// Projects that are generated as a whole ask once, before any model is called.

import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { textStart } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { elapsedTime, updatePanels } from "../settlement/record-answer.ts";
import type { Turn } from "./turn-record.ts";

/** What the turn needs of the generators of whole projects. */
export interface GeneratedProjects {
  /** `skillId` is that of the skill that the turn has chosen. */
  isGameLiveDemoPrompt(prompt: string, skillId?: string): boolean;
  isWebsiteClonerPrompt(prompt: string, skillId?: string): boolean;
  /** The prompt, with the one before if it completes that. */
  websiteClonerWish(prompt: string, promptBefore: string): string;
  extractWebsiteClonerUrl(prompt: string): string | null;
  buildGameLiveDemoPreapprovalDetail(workspacePath: string | null): string;
  buildWebsiteClonerEvidenceApprovalDetail(targetUrl: string | null, evidenceFiles: readonly string[]): string;
  /** Null unless the files are those of a game demo. */
  gameBatchCopy(files: readonly GeneratedFile[]): { title: string; detail: string } | null;
  readonly GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES: readonly string[];
  readonly WEBSITE_CLONER_EVIDENCE_FILES: readonly string[];
}

/**
 * Holds only what differs between the two kinds of project. `stageProjectApproval` adds the id,
 * the session, the turn's message and the time, so `gameCard` and `clonerCard` need no host and
 * change nothing.
 */
interface ProjectCard {
  approval: Omit<ApprovalRequest, "id" | "sessionId">;
  /** Begins the texts that say what is waited for. */
  name: string;
  /**
   * This and `blockingReason` go into the runtime summary, while `stepDetail` is told only with
   * the runtime step.
   */
  nextStep: string;
  blockingReason: string;
  stepDetail: string;
}

/**
 * Returns early in two cases: when the host hands back a response for a written clone, and when
 * the session's full access lets it go on without asking. Otherwise it records that the turn waits
 * and ends with the approval request.
 */
export async function stageProjectApproval(host: CorvantaBackendHost, turn: Turn): Promise<SessionResponse> {
  const { sessionId, turnMessageId, frame } = turn;
  // For a turn that isn't a cloner's the host isn't asked at all. The check stands before the card
  // is built, so a resumed clone stages no approval and starts no chain here.
  const resumed = frame.isWebsiteClonerTurn && (await host.resumeWrittenClone(sessionId, turnMessageId));
  if (resumed) return resumed;

  // The game flag alone decides, here and in `startChain`, so card and chain agree: a turn with
  // both flags gets the game card and no chain.
  const card = (frame.isGameLiveDemoTurn ? gameCard : clonerCard)(host.generatedProjects, turn);
  const { name, nextStep, blockingReason } = card;
  // Made once, so that the automatic way and the card below speak of the same approval id.
  const approval = { ...card.approval, id: timedId("approval"), sessionId, turnMessageId, createdAt: nowIso() };
  const startChain = (phase: string, state: "active" | "awaiting_approval") => {
    if (frame.isGameLiveDemoTurn) return;
    host.taskChains.startChain(sessionId, "website-cloner", turnMessageId, phase, { percent: 5, state });
    host.emitChainEvent(sessionId);
  };

  // The pending intent is cleared before either way is taken, and the automatic one gets the
  // session as it is after that change.
  const session = changeSession(host, sessionId, (live) => ({ pendingIntent: null, ...elapsedTime(live, turn) }));
  // Full access doesn't settle it: if the host gives no response, control falls through to the
  // card. A cloner turn has then started its chain in "capture" and starts it again in
  // "evidence-approval".
  if (host.routineTaskFullAccess(sessionId)) {
    startChain("capture", "active");
    const response = await host.tryAutoContinueRoutineApproval(session, approval);
    if (response) return response;
  }

  startChain("evidence-approval", "awaiting_approval");
  const currentPhase = `Awaiting ${name} approval`;
  host.setRuntimeSummary("planning", { currentPhase, nextStep, blockingReason, verificationStatus: "pending" });
  host.pushRuntimeStep("approval", `${name} approval staged`, card.stepDetail, "pending");
  const summary = `${name} approval requested: ${textStart(frame.displayPrompt, 90)}`;
  updatePanels(host, turn, summary);
  return host.requestApproval(approval, { summary });
}

/**
 * An empty workspace path reaches the detail text as null.
 */
function gameCard(projects: GeneratedProjects, { workspacePath, frame }: Turn): ProjectCard {
  return {
    approval: {
      kind: "game_live_demo",
      title: "生成 Game Live Demo 项目",
      detail: projects.buildGameLiveDemoPreapprovalDetail(workspacePath || null),
      permissionLabel: "本地项目生成授权",
      gameLiveDemo: {
        prompt: frame.providerPromptWithStagePreflight,
        displayPrompt: frame.displayPrompt,
        expectedFileCount: projects.GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES.length,
      },
    },
    name: "Game Live Demo project",
    nextStep: "Approve the project-level generation card to start code generation and local writes.",
    blockingReason: "Waiting for approval to create the Game Live Demo project.",
    stepDetail: "Project-level approval is required before code generation and local writes begin.",
  };
}

function clonerCard(projects: GeneratedProjects, { frame }: Turn): ProjectCard {
  // Without a URL the card is still made: the detail is built with null, and spreading the null
  // `targetUrl` adds no such key to the approval.
  const targetUrl = projects.extractWebsiteClonerUrl(frame.displayPrompt);
  // A copy, because the generators' list is read-only and shared. The detail text and the approval
  // name the same files.
  const expectedEvidenceFiles = [...projects.WEBSITE_CLONER_EVIDENCE_FILES];
  return {
    approval: {
      kind: "website_cloner_evidence",
      title: "授权 Website Cloner 目标站取证",
      detail: projects.buildWebsiteClonerEvidenceApprovalDetail(targetUrl, expectedEvidenceFiles),
      permissionLabel: "目标站公开取证与 Specs 生成授权",
      websiteClonerEvidence: {
        prompt: frame.providerPromptWithStagePreflight,
        displayPrompt: frame.displayPrompt,
        ...(targetUrl && { targetUrl }),
        expectedEvidenceFiles,
      },
    },
    name: "Website Cloner evidence",
    nextStep: "Approve the target-site evidence card to allow public page fetching and Specs generation.",
    blockingReason: "Waiting for approval to collect Website Cloner target evidence.",
    stepDetail:
      "Target-site fetching and component-spec evidence generation require explicit approval before tools run.",
  };
}
