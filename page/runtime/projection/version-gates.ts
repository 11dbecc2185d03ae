/** How many finished operations, and how many resolved approvals, are remembered for each session. */
const MAX_REMEMBERED_IDS = 32;

/** What the page took last of a session, and what it knows to be over. */
interface SessionPast {
  queueRevision: number;
  compactionRevision: number;
  execution: { queueRevision: number; updatedAt: string } | null;
  acceptedAt: string;
  /** Oldest first, as are the approvals. */
  terminalOperationIds: string[];
  resolvedApprovalIds: string[];
}

/**
 * Tells newer host information from what arrives late or again. Each gate remembers what it lets through; times are
 * compared as the texts in which the host writes them.
 */
export class VersionGates {
  readonly #sessions = new Map<string, SessionPast>();

  /** Every change of a queue raises its revision, so an equal one brings nothing new. */
  acceptQueue(sessionId: string, revision: number): boolean {
    const past = this.#past(sessionId);
    if (revision <= past.queueRevision) return false;
    past.queueRevision = revision;
    return true;
  }

  /** A compaction goes through several states within one revision of the context. */
  acceptCompaction(sessionId: string, surfaceRevision: number): boolean {
    const past = this.#past(sessionId);
    if (surfaceRevision < past.compactionRevision) return false;
    past.compactionRevision = surfaceRevision;
    return true;
  }

  acceptExecution(sessionId: string, queueRevision: number, updatedAt: string): boolean {
    const past = this.#past(sessionId);
    const { execution } = past;
    if (execution && queueRevision < execution.queueRevision) return false;
    if (execution && queueRevision === execution.queueRevision && updatedAt < execution.updatedAt) return false;
    past.execution = { queueRevision, updatedAt };
    return true;
  }

  acceptAcceptance(sessionId: string, acceptedAt: string): boolean {
    const past = this.#past(sessionId);
    if (acceptedAt < past.acceptedAt) return false;
    past.acceptedAt = acceptedAt;
    return true;
  }

  isTerminalOperation(sessionId: string, operationId: string): boolean {
    return this.#past(sessionId).terminalOperationIds.includes(operationId);
  }

  rememberTerminalOperation(sessionId: string, operationId: string): void {
    remember(this.#past(sessionId).terminalOperationIds, operationId);
  }

  removeTerminalOperation(sessionId: string, operationId: string): void {
    remove(this.#past(sessionId).terminalOperationIds, operationId);
  }

  isResolvedApproval(sessionId: string, approvalId: string): boolean {
    return this.#past(sessionId).resolvedApprovalIds.includes(approvalId);
  }

  rememberResolvedApproval(sessionId: string, approvalId: string): void {
    remember(this.#past(sessionId).resolvedApprovalIds, approvalId);
  }

  removeResolvedApproval(sessionId: string, approvalId: string): void {
    remove(this.#past(sessionId).resolvedApprovalIds, approvalId);
  }

  /** Forgets the session. */
  delete(sessionId: string): void {
    this.#sessions.delete(sessionId);
  }

  #past(sessionId: string): SessionPast {
    const past = this.#sessions.get(sessionId) ?? {
      queueRevision: -1,
      compactionRevision: -1,
      execution: null,
      acceptedAt: "",
      terminalOperationIds: [],
      resolvedApprovalIds: [],
    };
    this.#sessions.set(sessionId, past);
    return past;
  }
}

function remember(ids: string[], id: string): void {
  if (ids.includes(id)) return;
  ids.push(id);
  if (ids.length > MAX_REMEMBERED_IDS) ids.shift();
}

function remove(ids: string[], id: string): void {
  const place = ids.indexOf(id);
  if (place >= 0) ids.splice(place, 1);
}
