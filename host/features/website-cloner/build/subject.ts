/*
 * Registers the build loop with the host: its operations, its state and its cleanup for a session.
 * The loop's steps reach one another partly through these operations; verify-build.ts calls the
 * repair through the host, while repair-turn.ts imports verify-build.ts directly.
 */
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { Subject } from "../../../subject.ts";
import { endCloneTask } from "../end-task.ts";
import { forgetBuildContinuations, type WebsiteClonerBuildContinuation } from "./continuations.ts";
import { continueWebsiteClonerBuild } from "./continue-approval.ts";
import { queueWebsiteClonerBuildRepairAfterFailure } from "./repair-turn.ts";
import { stageWebsiteClonerBuildVerification } from "./stage-verification.ts";

/**
 * runLoop searches the values by session to learn whether a loop still waits.
 */
export interface WebsiteBuildState {
  /** By the id of the approval that each waits for. */
  readonly buildVerificationContinuations: Map<string, WebsiteClonerBuildContinuation>;
}

const operations = {
  stageWebsiteClonerBuildVerification,
  continueWebsiteClonerBuild,
  queueWebsiteClonerBuildRepairAfterFailure,
  endCloneTask,
  /** The page tells by this phase how far a clone has come. */
  websiteClonerBuildVerificationRuntimePhase: (
    _host: CorvantaBackendHost,
    { id, label }: CommandSuggestion,
  ): string | null => (/^website-cloner-(?:install|build)-/.test(id) ? label : null),
};

export const websiteBuild: Subject<WebsiteBuildState, typeof operations> = {
  operations,
  createState: () => ({ buildVerificationContinuations: new Map() }),
  bySession: (host) => [{ delete: (sessionId) => forgetBuildContinuations(host, sessionId) }],
};
