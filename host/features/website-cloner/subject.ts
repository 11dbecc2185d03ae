// The steps are loaded when an approval starts one.
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { GeneratedProjects } from "../../agent/turn/project-approvals.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { buildGameLiveDemoPreapprovalDetail, buildWebsiteClonerEvidenceApprovalDetail } from "./approval-texts.ts";
import { discardStagedEvidence } from "./evidence/staged-evidence.ts";
import { extractWebsiteClonerUrl } from "./evidence/target-address.ts";
import { gameBatchCopy } from "./generation/approval-copies.ts";
import { GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES } from "./generation/game-prompts.ts";
import { EVIDENCE_DOCUMENT_NAMES } from "./pack/evidence-documents.ts";
import { runProjectStep } from "./project-task.ts";
import { isGameLiveDemoPrompt, isWebsiteClonerPrompt, websiteClonerWish } from "./prompt-tests.ts";
import { resumeWrittenClone, type StoppedClone } from "./resume-clone.ts";

const generatedProjects: GeneratedProjects = {
  isGameLiveDemoPrompt,
  isWebsiteClonerPrompt,
  websiteClonerWish,
  extractWebsiteClonerUrl,
  buildGameLiveDemoPreapprovalDetail,
  buildWebsiteClonerEvidenceApprovalDetail,
  gameBatchCopy,
  GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES,
  WEBSITE_CLONER_EVIDENCE_FILES: EVIDENCE_DOCUMENT_NAMES,
};

type Answer = Promise<SessionResponse>;

const operations = {
  continueWebsiteClonerEvidenceApproval: (host: Host, _session: Session, approval: ApprovalRequest): Answer =>
    runProjectStep(host, approval, async (task) =>
      (await import("./evidence/continue-evidence.ts")).collectEvidence(host, task, approval),
    ),
  continueNodeProjectApproval: (host: Host, _session: Session, approval: ApprovalRequest): Answer =>
    runProjectStep(host, approval, async (task) =>
      (await import("./generation/node-project.ts")).generateNodeProject(host, task, approval),
    ),
  continueGameLiveDemoProjectApproval: (host: Host, _session: Session, approval: ApprovalRequest): Answer =>
    runProjectStep(host, approval, async (task) =>
      (await import("./generation/game-live-demo.ts")).generateGame(host, task, approval),
    ),
  /** `write` carries out the approved write of the intent's files. */
  continueProjectWriteApproval: (
    host: Host,
    approval: ApprovalRequest,
    intent: PendingIntent,
    write: () => Answer,
  ): Answer =>
    runProjectStep(host, approval, async (task) =>
      (await import("./generation/after-approved-write.ts")).afterApprovedWrite(
        host,
        task,
        approval,
        intent,
        await write(),
      ),
    ),
  resumeWrittenClone,
  discardStagedEvidence,
};

interface WebsiteClonerState {
  readonly generatedProjects: GeneratedProjects;
  /** By thread, a clone that was stopped while the model wrote it. */
  readonly stoppedClones: Map<string, StoppedClone>;
}

export const websiteCloner: Subject<WebsiteClonerState, typeof operations> = {
  operations,
  createState: () => ({ generatedProjects, stoppedClones: new Map() }),
  bySession: (host) => [host.stoppedClones],
};
