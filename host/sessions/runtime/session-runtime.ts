import type { ExecutionOutline } from "../../../shared/agent/execution-outline.ts";
import type { ApprovalKind, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import type { PromptPauseReason, RuntimeSnapshot } from "../../../shared/session/queue/execution.ts";
import type { InferenceState } from "../../../shared/session/queue/inference-states.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { nowIso } from "../../core/clock.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import {
  approvalSummary,
  isInferenceState,
  restingSummary,
  runtimeStateFor,
  type ShownState,
  shownWithoutApproval,
} from "./shown-state.ts";

export interface RuntimeOwner {
  workspacePath: string;
  projectPath: string;
  project: ProjectSummary | null;
}

export interface PauseIdentity {
  operationId?: string | null;
  submissionId?: string | null;
  canRestartPrompt?: boolean;
}

export type OperationClaim = { accepted: true } | { accepted: false; conflictOperationId: string };

/** States that a process can't leave behind: after a restart nothing of them goes on. */
const inFlightStates: readonly InferenceState[] = [
  "queued",
  "planning",
  "executing",
  "verifying",
  "awaiting_approval",
  "compacting",
];

/**
 * The owner of a session's work: one operation at a time, and what the session shows of it.
 *
 * Records are copied on their way in and out.
 */
export class SessionExecutionRuntime {
  #owner: RuntimeOwner;
  #state: Omit<RuntimeSnapshot, "workspacePath">;
  /** What the session showed before the pending approval, and shows again after it. */
  #beforeApproval: ShownState | null = null;
  #abortController: AbortController | null = null;
  readonly #inTurn = createSerialQueue();

  constructor(sessionId: string, owner: RuntimeOwner) {
    const updatedAt = nowIso();
    this.#owner = copyPlainData(owner);
    this.#state = {
      sessionId,
      operationId: null,
      state: "paused",
      turnMessageId: null,
      providerId: null,
      model: null,
      contextSurfaceRevision: 0,
      queueRevision: 0,
      activeSlot: false,
      pendingApprovalId: null,
      updatedAt,
      runtimeSummary: restingSummary("draft", updatedAt),
      runtimeSteps: [],
      pendingApproval: null,
      toolGroupId: null,
      workspaceContext: null,
      executionOutline: null,
      taskChain: null,
      pauseReason: null,
      pauseOperationId: null,
      pauseSubmissionId: null,
      pauseCanRestartPrompt: false,
    };
  }

  /** Refused while any operation is active, the same one included. */
  claimOperation(operationId: string): OperationClaim {
    if (!isNonBlank(operationId)) throw new Error("operationId must be a non-empty string");
    if (this.#state.operationId) return { accepted: false, conflictOperationId: this.#state.operationId };
    this.#change({ operationId, activeSlot: true });
    return { accepted: true };
  }

  releaseOperation(operationId: string): void {
    if (operationId === this.#state.operationId) this.#change({ operationId: null, activeSlot: false });
  }

  getOperationId(): string | null {
    return this.#state.operationId;
  }

  /**
   * Does the work when all earlier work of the session has ended, and never before the caller's own step has. Work
   * that waits here for later work of the same session waits for ever.
   */
  runExclusive<Result>(work: (runtime: SessionExecutionRuntime) => Promise<Result>): Promise<Result> {
    return this.#inTurn(() => work(this));
  }

  get workspacePath(): string {
    return this.#owner.workspacePath;
  }

  get projectPath(): string {
    return this.#owner.projectPath;
  }

  get project(): ProjectSummary | null {
    return copyPlainData(this.#owner.project);
  }

  setOwnerContext(owner: RuntimeOwner): void {
    this.#owner = copyPlainData(owner);
  }

  getState(): InferenceState {
    return this.#state.state;
  }

  /** Takes an execution state, or a text that only names the phase. */
  setPhase(phase: string): void {
    const state = isInferenceState(phase) ? phase : this.#state.state;
    const summary = { ...this.#state.runtimeSummary, state: runtimeStateFor[state], currentPhase: phase };
    if (!this.#state.pendingApproval) {
      this.#change({ state, runtimeSummary: summary });
      return;
    }
    if (state !== "awaiting_approval") this.#beforeApproval = { state, summary };
    this.#change({});
  }

  getRuntimeSummary(): RuntimeSummary {
    return copyPlainData(this.#state.runtimeSummary);
  }

  setRuntimeSummary(summary: RuntimeSummary): void {
    if (this.#state.pendingApproval) {
      this.#change({ runtimeSummary: { ...summary, state: "awaiting_approval" } });
      return;
    }
    // Several execution states share a summary state: "queued" stays under a summary that says "planning".
    const agrees = runtimeStateFor[this.#state.state] === summary.state;
    const state = isInferenceState(summary.state) ? summary.state : "paused";
    this.#change({ state: agrees ? this.#state.state : state, runtimeSummary: summary });
  }

  setResolvedRoute({ providerId, model }: { providerId: string | null; model: string | null }): void {
    this.#change({ providerId, model });
  }

  setRevisions({ queueRevision, contextSurfaceRevision }: Revisions): void {
    this.#change({ queueRevision, contextSurfaceRevision });
  }

  getTurnContext(): TurnContext {
    const { turnMessageId, toolGroupId } = this.#state;
    return { turnMessageId, toolGroupId };
  }

  setTurnContext({ turnMessageId, toolGroupId }: TurnContext): void {
    this.#change({ turnMessageId, toolGroupId });
  }

  getRuntimeSteps(): TaskRuntimeStep[] {
    return copyPlainData(this.#state.runtimeSteps);
  }

  setRuntimeSteps(runtimeSteps: readonly TaskRuntimeStep[]): void {
    this.#change({ runtimeSteps: [...runtimeSteps] });
  }

  getWorkspaceContext(): WorkspaceContext | null {
    return copyPlainData(this.#state.workspaceContext);
  }

  setWorkspaceContext(workspaceContext: WorkspaceContext | null): void {
    this.#change({ workspaceContext });
  }

  getExecutionOutline(): ExecutionOutline | null {
    return copyPlainData(this.#state.executionOutline);
  }

  setExecutionOutline(executionOutline: ExecutionOutline | null): void {
    this.#change({ executionOutline });
  }

  setTaskChain(taskChain: TaskChain | null): void {
    this.#change({ taskChain });
  }

  /** Says why the session is paused and what the pause holds; null ends the pause. */
  setPauseReason(pauseReason: PromptPauseReason | null, identity: PauseIdentity = {}): void {
    const held = pauseReason ? identity : {};
    this.#change({
      pauseReason,
      pauseOperationId: held.operationId ?? null,
      pauseSubmissionId: held.submissionId ?? null,
      pauseCanRestartPrompt: held.canRestartPrompt === true,
    });
  }

  getPendingApprovalKind(): ApprovalKind | null {
    return this.#state.pendingApproval?.kind ?? null;
  }

  /** While an approval is pending it is what the session shows; afterwards comes back what stood there before. */
  setPendingApproval(approval: ApprovalRequest | null): void {
    const { state, runtimeSummary, activeSlot } = this.#state;
    if (approval) {
      if (!this.#state.pendingApproval) this.#beforeApproval = { state, summary: runtimeSummary };
      this.#change({
        state: "awaiting_approval",
        runtimeSummary: { ...runtimeSummary, ...approvalSummary(approval) },
        pendingApproval: approval,
        pendingApprovalId: approval.id,
      });
      return;
    }
    const before = this.#beforeApproval ?? shownWithoutApproval(activeSlot, runtimeSummary);
    this.#beforeApproval = null;
    this.#change({
      state: before.state,
      runtimeSummary: before.summary,
      pendingApproval: null,
      pendingApprovalId: null,
    });
  }

  /** The one that ends the current model call. */
  getAbortController(): AbortController | null {
    return this.#abortController;
  }

  setAbortController(controller: AbortController | null): void {
    this.#abortController = controller;
  }

  snapshot(): RuntimeSnapshot {
    return copyPlainData(this.peek());
  }

  /** The snapshot without a copy, for a save: its records are the runtime's own, which it replaces and never changes. */
  peek(): Readonly<RuntimeSnapshot> {
    return { ...this.#state, workspacePath: this.#owner.workspacePath };
  }

  /** Takes over a stored snapshot; what was in flight when it was made comes back as paused. */
  restore(snapshot: RuntimeSnapshot): void {
    const { sessionId } = this.#state;
    if (snapshot.sessionId !== sessionId) throw new Error("Runtime snapshot session does not match its owner.");
    const { workspacePath: _, pendingApproval, ...stored } = copyPlainData(snapshot);
    const { nextStep, blockingReason, updatedAt } = stored.runtimeSummary;
    const wasInFlight = inFlightStates.includes(stored.state);
    this.#beforeApproval = null;
    this.#state = {
      ...stored,
      operationId: null,
      state: wasInFlight ? "paused" : stored.state,
      turnMessageId: null,
      activeSlot: false,
      runtimeSummary: wasInFlight
        ? { ...restingSummary("paused", updatedAt), nextStep, blockingReason }
        : stored.runtimeSummary,
      pendingApproval: null,
      pendingApprovalId: null,
      toolGroupId: null,
      // Absent in snapshots of sessions that were never paused.
      pauseReason: stored.pauseReason ?? null,
      pauseOperationId: stored.pauseOperationId ?? null,
      pauseSubmissionId: stored.pauseSubmissionId ?? null,
      pauseCanRestartPrompt: stored.pauseCanRestartPrompt === true,
    };
    if (pendingApproval) this.setPendingApproval(pendingApproval);
  }

  #change(change: Partial<Omit<RuntimeSnapshot, "workspacePath">>): void {
    const updatedAt = nowIso();
    const state = { ...this.#state, ...copyPlainData(change), updatedAt };
    this.#state = { ...state, runtimeSummary: { ...state.runtimeSummary, updatedAt } };
  }
}

interface TurnContext {
  turnMessageId: string | null;
  toolGroupId: string | null;
}

interface Revisions {
  queueRevision: number;
  contextSurfaceRevision: number;
}
