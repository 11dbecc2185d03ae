/*
 * Decides which state changes a thread's prompts may go through: queued or steering, then claimed,
 * running, and settled or paused. Except for reordering and the two take-backs, a change is a
 * check run by the ledger's `changeOnce`; the check returns a refusal reason or a function that
 * builds the changed item, and the ledger stamps, stores and remembers the outcome under the
 * mutation id. A repeated id therefore gets its first answer without a second check, until
 * `withdraw` or `undoResume` deletes that answer. Claiming and resuming are refused while a prompt
 * is claimed or running.
 */
import { randomUUID } from "node:crypto";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import type {
  SessionQueueSnapshot,
  SessionSubmissionSnapshot,
  SteeringMessageAnchor,
} from "../../../shared/session/queue/submission.ts";
import {
  activeStatuses,
  compareSubmissionPriority,
  isSubmissionMutable,
} from "../../../shared/session/queue/submission-rules.ts";
import type { InboxMutationResult, StoredMutationResult } from "./mutation-results.ts";
import { isQueueSubmissionInput, type QueueSubmissionInput } from "./submission-input.ts";
import {
  type Checked,
  isoTime,
  isUndoableCancellation,
  type LedgerOptions,
  SubmissionLedger,
} from "./submission-ledger.ts";

/**
 * The end is exclusive: a prompt cancelled at 10:00:00.000 can be restored at 10:00:04.999 but not
 * at 10:00:05.000, when snapshots begin to show it as hidden.
 */
const undoWindowMs = 5_000;

const settleStatuses = ["completed", "failed", "cancelled", "paused"] as const;
export type SettleStatus = (typeof settleStatuses)[number];

/** An operation, and the route on which it works if that is no longer the prompt's own. */
interface OperationInput {
  mutationId: string;
  operationId: string;
  /**
   * Null and absent mean the same here: the prompt keeps the route it was queued with.
   */
  frozenRoute?: FrozenProviderRoute | null;
}

export interface ClaimNextInput extends OperationInput {
  turnMessageId: string;
}

export interface ResumePausedInput extends OperationInput {
  expectedOperationId: string;
}

export interface SessionInboxOptions extends LedgerOptions {
  createId?: () => string;
  maxActiveSubmissions?: number;
}

/** What may happen to the prompts of one thread, and when: from the moment they are queued until they are settled. */
export class DurableSessionInbox {
  readonly #sessionId: string;
  readonly #createId: () => string;
  readonly #maxActiveSubmissions: number;
  readonly #ledger: SubmissionLedger;
  #lastEnqueueSequence = 0;
  #lastSteerSequence = 0;

  constructor(options: SessionInboxOptions) {
    this.#sessionId = options.sessionId;
    this.#createId = options.createId ?? randomUUID;
    this.#maxActiveSubmissions = options.maxActiveSubmissions ?? 1000;
    this.#ledger = new SubmissionLedger(options);
    // Numbering goes on after the stored prompts, so a restart gives no number twice: with stored
    // sequences 3 and 7 the next prompt gets 8. In an empty inbox the first gets 1.
    for (const { enqueueSequence, steerSequence } of this.#ledger.items()) {
      this.#lastEnqueueSequence = Math.max(this.#lastEnqueueSequence, enqueueSequence);
      this.#lastSteerSequence = Math.max(this.#lastSteerSequence, steerSequence ?? 0);
    }
  }

  enqueue(input: QueueSubmissionInput): InboxMutationResult {
    return this.#ledger.changeOnce(input.mutationId, () => {
      if (!isQueueSubmissionInput(input)) return "empty";
      if (input.reviewContinuation && input.reviewContinuation.sessionId !== this.#sessionId) return "empty";
      // Ended prompts take up no room. The refusal is remembered like any other, so a repeat with
      // the same mutation id still gets `queue_full` after room has been made; a new attempt needs
      // a new id.
      if (this.#ledger.withStatus(activeStatuses).length >= this.#maxActiveSubmissions) return "queue_full";
      // The ledger calls this only after the checks have passed and the clock gave a time, so a
      // refused prompt uses up no sequence number. Storing raises the revision, so the item starts
      // out at 1.
      return (at) => ({
        submissionId: this.#createId(),
        sessionId: this.#sessionId,
        prompt: input.prompt,
        displayPrompt: input.displayPrompt ?? input.prompt,
        attachments: input.attachments,
        skillId: input.skillId ?? undefined,
        reviewContinuation: input.reviewContinuation,
        expertContext: input.expertContext,
        promptCorvantaRevisionTarget: input.promptCorvantaRevisionTarget,
        frozenRoute: input.frozenRoute,
        deliveryMode: "follow_up",
        status: "queued",
        revision: 0,
        enqueueSequence: ++this.#lastEnqueueSequence,
        steerSequence: null,
        parentOperationId: null,
        operationId: null,
        turnMessageId: null,
        createdAt: at,
        updatedAt: at,
        undoExpiresAt: null,
      });
    });
  }

  /** Lets the prompt join the running turn instead of waiting for its end. */
  steer(submissionId: string, mutationId: string, anchor?: SteeringMessageAnchor): InboxMutationResult {
    return this.#change(submissionId, mutationId, (item) => {
      if (!isSubmissionMutable(item) || item.deliveryMode === "steer") return "not_mutable";
      // A prompt that continues a review of the very turn it steers is tied to that turn at once.
      // Without an anchor, or with another turn's, `turnMessageId` becomes null.
      const answersRunningTurn = anchor && item.reviewContinuation?.turnMessageId === anchor.turnMessageId;
      return () => ({
        ...item,
        deliveryMode: "steer",
        status: "steering",
        steerSequence: ++this.#lastSteerSequence,
        steeringMessage: anchor,
        turnMessageId: answersRunningTurn ? anchor.turnMessageId : null,
      });
    });
  }

  unsteer(submissionId: string, mutationId: string): InboxMutationResult {
    return this.#change(submissionId, mutationId, (item) => {
      if (!isSubmissionMutable(item) || item.deliveryMode !== "steer") return "not_mutable";
      const followUp = { deliveryMode: "follow_up", status: "queued", steerSequence: null } as const;
      // The ledger drops undefined members when it copies the item, so the anchor is gone from the
      // stored prompt. `enqueueSequence` stays as it was.
      return () => ({ ...item, ...followUp, steeringMessage: undefined });
    });
  }

  /** Replaces text and attachments; everything else of the prompt stays. */
  edit(submissionId: string, input: QueueSubmissionInput): InboxMutationResult {
    if (!isQueueSubmissionInput(input)) return this.#refuse(input);
    return this.#change(submissionId, input.mutationId, (item) => {
      // An edit without a display text shows the new prompt; the former display text is not kept.
      const { prompt, displayPrompt = prompt, attachments } = input;
      return isSubmissionMutable(item) ? () => ({ ...item, prompt, displayPrompt, attachments }) : "not_mutable";
    });
  }

  /** Takes the prompt out of the queue; for a few seconds `restore` brings it back. */
  cancel(submissionId: string, mutationId: string): InboxMutationResult {
    return this.#change(submissionId, mutationId, (item) => {
      if (!isSubmissionMutable(item)) return "not_mutable";
      return (at) => {
        // Going through `isoTime` turns a time beyond the range of dates into null, and so into a
        // refusal instead of an exception.
        const undoExpiresAt = isoTime(() => Date.parse(at) + undoWindowMs);
        // `deliveryMode` stays, since `restore` reads from it which status to give back. The
        // anchor does not, so a restored steering prompt returns without one.
        return undoExpiresAt ? { ...item, status: "cancelled", undoExpiresAt, steeringMessage: undefined } : "empty";
      };
    });
  }

  restore(submissionId: string, mutationId: string): InboxMutationResult {
    // The check needs the time of the change, so it runs in the inner function. It also covers the
    // status: a prompt that was never cancelled gets `undo_expired` too.
    return this.#change(submissionId, mutationId, (item) => (at) => {
      if (!isUndoableCancellation(item, at)) return "undo_expired";
      const status = item.deliveryMode === "steer" ? "steering" : "queued";
      return { ...item, status, operationId: null, turnMessageId: null, undoExpiresAt: null };
    });
  }

  /** Gives the waiting prompts the order of the list, which has to name each of them once. */
  reorder(submissionIds: readonly string[]): SessionQueueSnapshot {
    // Blank ids go first, so that several of them are reported as empty and not as duplicates: for
    // "a", "", "" one id remains, it is unique, and the length check then fails with 1 against 3.
    const ids = submissionIds.filter(isNonBlank);
    if (new Set(ids).size !== ids.length) throw new Error("Queued submission order contains duplicate ids.");
    if (ids.length !== submissionIds.length) throw new Error("Queued submission order contains empty ids.");
    const waiting = this.#ledger.items().filter(isSubmissionMutable);
    // With duplicates ruled out, equal lengths and every waiting prompt found mean that both sets
    // are the same. If a and b wait, the list a, c has the right length but lacks b.
    if (ids.length !== waiting.length || !waiting.every(({ submissionId }) => ids.includes(submissionId))) {
      throw new Error("Queued submission order is stale; refresh the queue and try again.");
    }
    // One call for all prompts raises the queue's revision once, and no snapshot shows a
    // half-changed order. For the list b, a the prompt b gets 0 and a gets 1.
    const queue = this.#ledger.changeAll(
      waiting.map((item) => ({ ...item, queueOrder: ids.indexOf(item.submissionId) })),
    );
    if (!queue) throw new Error("Unable to timestamp queued submission reorder.");
    return queue;
  }

  /** Gives the operation the prompt that is next in the queue. */
  claimNext(input: ClaimNextInput): InboxMutationResult {
    // This choice is made before the mutation id is looked up. On a repeat it is ignored, and the
    // answer names the prompt claimed the first time. An empty queue gives `not_found`.
    const [next] = this.#ledger.withStatus(["queued", "steering"]).sort(compareSubmissionPriority);
    return this.#claim(next, input);
  }

  /** Gives the operation this very prompt: the scheduler's order can differ from the queue's. */
  claim(submissionId: string, input: ClaimNextInput): InboxMutationResult {
    return this.#claim(this.#ledger.get(submissionId), input);
  }

  /** Settles a steering prompt that the running turn has taken in. */
  consumeSteer(submissionId: string, input: ClaimNextInput): InboxMutationResult {
    return this.#ledger.changeOnce(input.mutationId, () => {
      const { operationId, turnMessageId } = input;
      if (!isNonBlank(operationId) || !isNonBlank(turnMessageId)) return "empty";
      const item = this.#ledger.get(submissionId);
      // The prompt goes straight to completed without being claimed, so a busy inbox is no
      // obstacle here. An unknown id gets `not_mutable`, not `not_found`.
      if (item?.status !== "steering" || item.deliveryMode !== "steer") return "not_mutable";
      return () => ({ ...item, status: "completed", parentOperationId: operationId, operationId, turnMessageId });
    });
  }

  /** Reopens a prompt whose turn failed before the model was asked. */
  retryFailedPreparation(
    submissionId: string,
    { mutationId, expectedOperationId }: { mutationId: string; expectedOperationId: string },
  ): InboxMutationResult {
    return this.#change(submissionId, mutationId, (item) => {
      const isOwned = item.operationId === expectedOperationId && item.turnMessageId;
      if (item.status !== "failed" || !isOwned || this.#isBusy()) return "not_mutable";
      // The operation and turn ids stay on the prompt, because `resumePaused` compares the one and
      // requires the other.
      return () => ({ ...item, status: "paused" });
    });
  }

  /** Hands a paused prompt to a new operation, which goes on in the prompt's turn. */
  resumePaused(submissionId: string, input: ResumePausedInput): InboxMutationResult {
    const { mutationId, expectedOperationId, operationId, frozenRoute } = input;
    if (!isNonBlank(expectedOperationId) || !isNonBlank(operationId)) return this.#refuse(input);
    return this.#change(submissionId, mutationId, (item) => {
      const isOwned = item.operationId === expectedOperationId && isNonBlank(item.turnMessageId);
      // The new operation must have an id of its own, as the old one becomes its parent: resuming
      // op-1 as op-2 stores op-2 with parent op-1.
      if (item.status !== "paused" || !isOwned || operationId === expectedOperationId) return "not_mutable";
      if (this.#isBusy()) return "not_mutable";
      // The route is spread in only when there is one; a plain null member would overwrite the
      // prompt's own route.
      const operation = { parentOperationId: expectedOperationId, operationId, ...(frozenRoute && { frozenRoute }) };
      return () => ({ ...item, status: "claimed", ...operation });
    });
  }

  /** Takes back a resume that could not be recorded. */
  undoResume(paused: SessionSubmissionSnapshot, mutationId: string): void {
    // Expects the snapshot taken before the resume, because it replaces the stored item whole. The
    // remembered answer goes too, so the same mutation id can resume again.
    this.#ledger.undo(mutationId, paused);
  }

  markRunning(submissionId: string, mutationId: string): InboxMutationResult {
    return this.#change(submissionId, mutationId, (item) =>
      item.status === "claimed" ? () => ({ ...item, status: "running" }) : "not_mutable",
    );
  }

  /** Ends or pauses the work on a claimed or running prompt. */
  settle(
    submissionId: string,
    status: SettleStatus,
    mutationId: string,
    expectedOperationId?: string,
  ): InboxMutationResult {
    if (!settleStatuses.includes(status)) return this.#refuse({ mutationId });
    return this.#change(submissionId, mutationId, (item) => {
      // Without an expected operation id, whoever calls may settle the prompt; with one, a late
      // call from an earlier operation is refused after a resume.
      if (expectedOperationId !== undefined && item.operationId !== expectedOperationId) return "not_mutable";
      // A turn that never ran can't have completed anything.
      const canSettle = item.status === "running" || (item.status === "claimed" && status !== "completed");
      return canSettle ? () => ({ ...item, status }) : "not_mutable";
    });
  }

  /** Ends a paused prompt that is not to be resumed. */
  settlePaused(
    submissionId: string,
    status: Exclude<SettleStatus, "paused">,
    mutationId: string,
    expectedOperationId: string,
  ): InboxMutationResult {
    return this.#ledger.changeOnce(mutationId, () => {
      const item = this.#ledger.get(submissionId);
      // `settle` refuses paused prompts, so this is their way to an end without being claimed
      // again.
      if (item?.status !== "paused" || item.operationId !== expectedOperationId) return "not_mutable";
      return () => ({ ...item, status });
    });
  }

  /** Takes back a prompt whose admission failed, so that a repeat of its request queues it anew. */
  withdraw(submissionId: string): void {
    // The sequence number is not given back, so the prompt queued anew gets a higher one, as well
    // as a new id.
    this.#ledger.remove(submissionId);
  }

  get(submissionId: string): SessionSubmissionSnapshot | null {
    return this.#ledger.get(submissionId) ?? null;
  }

  snapshot(): SessionQueueSnapshot {
    return this.#ledger.snapshot();
  }

  /** The answers given so far by mutation id, as they are stored. */
  mutationResultsSnapshot(): Record<string, StoredMutationResult> {
    return this.#ledger.results();
  }

  #claim(item: SessionSubmissionSnapshot | undefined, input: ClaimNextInput): InboxMutationResult {
    return this.#ledger.changeOnce(input.mutationId, () => {
      const { operationId, turnMessageId, frozenRoute } = input;
      if (!isNonBlank(operationId) || !isNonBlank(turnMessageId)) return "empty";
      // Comes before the look at the prompt, so a busy inbox answers `not_mutable` even for an
      // unknown id.
      if (this.#isBusy()) return "not_mutable";
      if (!item) return "not_found";
      // `claim` passes whatever prompt has the id, also an ended one, so the status is checked
      // here again.
      if (item.status !== "queued" && item.status !== "steering") return "not_mutable";
      const operation = { operationId, turnMessageId, ...(frozenRoute && { frozenRoute }) };
      return () => ({ ...item, status: "claimed", ...operation });
    });
  }

  #change(submissionId: string, mutationId: string, check: (item: SessionSubmissionSnapshot) => Checked) {
    return this.#ledger.changeOnce(mutationId, () => {
      const item = this.#ledger.get(submissionId);
      return item ? check(item) : "not_found";
    });
  }

  /**
   * Recorded through the ledger so that a repeat gets the same refusal; under a blank mutation id
   * nothing is remembered.
   */
  #refuse({ mutationId }: { mutationId: string }): InboxMutationResult {
    return this.#ledger.changeOnce(mutationId, () => "empty");
  }

  #isBusy(): boolean {
    // A paused prompt does not count, so others can be claimed while it waits to be resumed.
    return this.#ledger.withStatus(["claimed", "running"]).length > 0;
  }
}
