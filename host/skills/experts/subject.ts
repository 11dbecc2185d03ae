/*
 * Joins the expert operations and the state they share into one subject of the host. Of the four
 * state fields, the preparations and the grants are saved and restored, while the dependency facts
 * and the policy context map begin empty with a new state. Stored values are checked against their
 * type on the way in, and the start hook hands over to the recovery of preparations.
 */
import type { ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import { ifValid } from "../../core/storage/stored-records.ts";
import type { Subject } from "../../subject.ts";
import { type ExpertDependency, ensureExpertDependencyFacts, verifyExpertDependencyFacts } from "./dependency-facts.ts";
import { expertDependencyReadPolicy, registerExpertPolicyContext } from "./dependency-read-policy.ts";
import { getExpertCatalog, validateExpertSelection } from "./expert-catalog.ts";
import { continueSkillInstallApproval } from "./install-and-continue.ts";
import { ExpertSkillGrant } from "./preparation/install-coverage.ts";
import { type ExpertPreparation, isExpertPreparation } from "./preparation/preparation-record.ts";
import { cancelExpertPreparation, markExpertPreparationStarted } from "./preparation/preparation-state.ts";
import { prepareExpertSubmission } from "./preparation/prepare-turn.ts";
import { recoverExpertPreparations, reviveExpertPreparation } from "./recovery.ts";
import { expertPreparationRetry, retryExpertPreparation } from "./retry.ts";
import { revokeExpertSkillAuthorizations } from "./revocation.ts";

export interface ExpertState {
  /** The latest of each session. */
  readonly expertPreparations: Map<string, ExpertPreparation>;
  /**
   * The list is replaced as a whole and not changed in place: revocation assigns a filtered copy,
   * and restoring assigns a new one.
   */
  expertSkillAuthorizations: readonly ExpertSkillGrant[];
  readonly expertDependencyFactsBySession: Map<string, ExpertDependency>;
  /**
   * Weak keys let an entry go once its policy context is no longer used, so this map needs no
   * cleanup by session and is not listed in `bySession`.
   */
  readonly expertDependencyTurnByPolicyContext: WeakMap<
    ToolPolicyContext,
    Pick<ExpertDependency, "turnMessageId" | "operationId">
  >;
}

const operations = {
  cancelExpertPreparation,
  continueSkillInstallApproval,
  ensureExpertDependencyFacts,
  expertDependencyReadPolicy,
  expertPreparationRetry,
  getExpertCatalog,
  markExpertPreparationStarted,
  prepareExpertSubmission,
  registerExpertPolicyContext,
  retryExpertPreparation,
  reviveExpertPreparation,
  revokeExpertSkillAuthorizations,
  validateExpertSelection,
  verifyExpertDependencyFacts,
};

export const experts: Subject<ExpertState, typeof operations> = {
  operations,
  // Builds new containers on each call, so two hosts never share a map.
  createState: () => ({
    expertPreparations: new Map(),
    expertSkillAuthorizations: [],
    expertDependencyFactsBySession: new Map(),
    expertDependencyTurnByPolicyContext: new WeakMap(),
  }),
  // Both maps have the session id as their key. A new map keyed that way belongs here too.
  bySession: (host) => [host.expertPreparations, host.expertDependencyFactsBySession],
  saveBySession: { expertPreparations: (host, sessionId) => host.expertPreparations.get(sessionId) },
  save: { expertSkillAuthorizations: (host) => host.expertSkillAuthorizations },
  restore(host, stored) {
    stored.fillBySession(host.expertPreparations, "expertPreparations", ifValid(isExpertPreparation));
    // `safeParse` turns a grant that does not fit the schema into null where `parse` would throw.
    host.expertSkillAuthorizations = stored.list(
      "expertSkillAuthorizations",
      (grant) => ExpertSkillGrant.safeParse(grant).data ?? null,
    );
  },
  start: { others: recoverExpertPreparations },
};
