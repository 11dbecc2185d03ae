/*
 * Collects the evidence of one turn: which files exist, what searches and commands gave, and whose
 * content was read. The methods that record something create an observation first and then tie
 * resources or a result set to it. A read is resolved by resolveReadTarget, and its resource is
 * then handed to recordRead; the reads recorded there decide which files a final answer can name.
 * One state, shared with the records object, holds all of this. It goes through copyPlainData on
 * its way in and out, while the records that the methods return are the live entries.
 */
import type {
  EvidenceObservation,
  EvidenceResource,
  EvidenceResultSet,
  EvidenceSnapshot,
} from "../../../shared/agent/evidence-snapshot.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { nowIso } from "../../core/clock.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import { digestOf, EvidenceRecords, filesNamedLike } from "./evidence-records.ts";
import { type GroundedContent, groundFinalContent } from "./grounding.ts";
import { type ReadRefusal, type ReadResolution, type ReadTarget, resolveReadTarget } from "./read-resolution.ts";
import { formatAttachment, formatReadRefusal, formatUnavailableAttachment } from "./replies.ts";
import { type ParsedSearchOutput, parseSearchOutput } from "./search-output.ts";

type SearchTool = EvidenceResultSet["query"]["tool"];

interface ToolAction {
  toolActionId: string;
  round: number;
}

interface Search extends ToolAction {
  toolName: SearchTool;
  pattern: string;
  stdout: string;
}

interface Read extends ToolAction {
  toolName: string;
  resource: EvidenceResource;
  content: string;
}

/** What the host verified, searched and read during one turn. */
export class TurnEvidenceLedger {
  readonly sessionId: string;
  readonly turnMessageId: string;
  readonly #records: EvidenceRecords;

  constructor(sessionId: string, turnMessageId: string, workspacePath: string, snapshot?: EvidenceSnapshot) {
    this.sessionId = sessionId;
    this.turnMessageId = turnMessageId;
    const state = snapshot ? copyPlainData(snapshot) : createEmptySnapshot(sessionId, turnMessageId);
    this.#records = new EvidenceRecords(state, workspacePath);
    // A restored ledger brings its records along, and registering again would add another
    // observation to them.
    if (!snapshot && workspacePath) this.#registerWorkspace();
  }

  /** Continues a turn's ledger; nothing is verified again. */
  static hydrate(snapshot: EvidenceSnapshot, workspacePath: string): TurnEvidenceLedger {
    return new TurnEvidenceLedger(snapshot.sessionId, snapshot.turnMessageId, workspacePath, snapshot);
  }

  snapshot(): EvidenceSnapshot {
    return copyPlainData(this.#records.state);
  }

  /** Returns the lines that give the model a verified reference for each attached file. */
  registerAttachments(attachments: readonly Pick<PromptAttachmentSnapshot, "kind" | "path" | "name">[]): string[] {
    // Directories and blank paths get no line at all, whereas a file that cannot be found gets one
    // that says so.
    const files = attachments.filter(({ kind, path }) => kind !== "directory" && path.trim());
    if (files.length === 0) return [];
    const observation = this.#records.createObservation({
      toolActionId: `attachments-${this.turnMessageId}`,
      toolName: "attachment",
      kind: "metadata_read",
      summary: "Attachment identities registered; contents have not been read.",
    });
    const lines = files.flatMap(({ name, path }) => {
      const resource = this.#records.registerPathResource(path, observation.id, "file", true);
      if (!resource) return formatUnavailableAttachment(name, path);
      // A file that is attached twice leads to the same resource, so its second line is left out.
      if (observation.resourceRefs.includes(resource.id)) return [];
      observation.resourceRefs.push(resource.id);
      return formatAttachment(name, resource);
    });
    // The observation had to exist before the files were looked up, as their resources carry its
    // id. It therefore starts as succeeded and is corrected here if no file was found.
    if (observation.resourceRefs.length === 0) observation.status = "failed";
    return lines;
  }

  recordSearch({ toolActionId, toolName, pattern, stdout, round }: Search): EvidenceResultSet {
    const output = parseSearchOutput(stdout);
    const { paths, error, limit } = output;
    // Only a grep_search that names a path and reports no error becomes a content_match, and with
    // it usable evidence. A glob_search or a run_command that finds the same files stays a
    // discovery.
    const observation = this.#records.createObservation({
      toolActionId,
      toolName,
      kind: toolName === "grep_search" && !error && paths.length > 0 ? "content_match" : "discovery",
      status: error ? "failed" : "succeeded",
      trust: toolName === "run_command" ? "unstructured" : "host_verified",
      round,
      summary: error ? `${toolName} failed: ${error}` : `${toolName} discovered ${paths.length} verified path(s).`,
      contentDigest: digestOf(stdout),
    });
    // A content search names a file once for every line that matches.
    const refs = [...new Set(paths)].flatMap(
      (path) => this.#records.registerPathResource(path, observation.id)?.id ?? [],
    );
    // Different paths can lead to one file, for example through a link, so the ids are made unique
    // again although the paths already were.
    observation.resourceRefs = [...new Set(refs)];
    // The result set gets its own array of references, so a later change to the observation's list
    // does not reach it.
    return this.#records.createResultSet({
      observationId: observation.id,
      query: { tool: toolName, rootResourceRef: this.#records.state.workspaceResourceRef, pattern },
      resourceRefs: [...observation.resourceRefs],
      completeness: completenessOf(toolName, output),
      totalObserved: observation.resourceRefs.length,
      limit,
      createdAtRound: round,
    });
  }

  /**
   * The evidence_ref line appears only for a usable observation. After a glob_search the model
   * thus gets references that it can open, but none that it can cite.
   */
  formatSearchResult({ id, completeness, resourceRefs, observationId }: EvidenceResultSet): string {
    const resources = this.#records.getResources(resourceRefs);
    return [
      `Search result set: ${id}`,
      `Completeness: ${completeness}`,
      "",
      ...resources.map((resource) => `- resource_ref=${resource.id} | ${resource.displayValue}`),
      ...(this.hasUsableEvidence(observationId) ? [`- evidence_ref=${observationId}`] : []),
      ...(resources.length === 0 ? ["(no verified resources)"] : []),
    ].join("\n");
  }

  /** Every resolution leaves records, also the file policy's, so they don't count the model's attempts. */
  resolveReadTarget(target: ReadTarget): ReadResolution {
    return resolveReadTarget(this.#records, target);
  }

  /** The error result that tells the model what to do instead. */
  formatReadRefusal(refusal: ReadRefusal): string {
    return formatReadRefusal(refusal);
  }

  /**
   * Expects a resource that resolveReadTarget has resolved and the content that was read from it;
   * nothing is looked up on disk here.
   */
  recordRead({ toolActionId, toolName, resource, round, content }: Read): EvidenceObservation {
    const contentDigest = digestOf(content);
    const observation = this.#records.createObservation({
      toolActionId,
      toolName,
      kind: "content_read",
      resourceRefs: [resource.id],
      round,
      summary: `Read ${resource.displayValue}.`,
      contentDigest,
    });
    // The ledger's own record comes first, since the caller may hold a copy, and the digest must
    // land in the state that snapshot returns. After several reads of a file, the digest of the
    // last one stays.
    (this.getResource(resource.id) ?? resource).identity.contentDigest = contentDigest;
    this.#records.state.terminalEvidenceRefs.push(observation.id);
    return observation;
  }

  /**
   * A failed command is recorded too, but its status keeps it out of the usable evidence. A
   * successful one counts in spite of its unstructured trust, because the filter looks at status
   * and kind alone. Empty content gets null instead of a digest.
   */
  recordCommandOutput(output: ToolAction & { content: string; succeeded: boolean }): EvidenceObservation {
    const { toolActionId, round, content, succeeded } = output;
    return this.#records.createObservation({
      toolActionId,
      toolName: "run_command",
      kind: "command_output",
      status: succeeded ? "succeeded" : "failed",
      trust: "unstructured",
      round,
      summary: succeeded ? "Command output captured." : "Command failed.",
      contentDigest: content ? digestOf(content) : null,
    });
  }

  getResource(id: string): EvidenceResource | null {
    return this.#records.getResource(id);
  }

  /**
   * Looks through the resources registered in this turn, not through the disk.
   */
  findFilesByBasename(name: string): EvidenceResource[] {
    return filesNamedLike(this.#records.state.resources, name);
  }

  /** In the order in which they were first read. */
  getReadResources(): EvidenceResource[] {
    // A content match can be cited but is not a read of the file, so a final answer does not list
    // that file as read.
    const reads = this.#usableObservations().filter(({ kind }) => kind === "content_read");
    return this.#records.getResources([...new Set(reads.flatMap(({ resourceRefs }) => resourceRefs))]);
  }

  hasUsableEvidence(observationId: string): boolean {
    return this.getUsableEvidenceRefs().includes(observationId);
  }

  /** The observations that a write may cite as the source of its content. */
  getUsableEvidenceRefs(): string[] {
    return this.#usableObservations().map(({ id }) => id);
  }

  /**
   * Once a file has been read, a marker for one that was merely listed is replaced by the same
   * note as an invented id. Before the first read, the content comes back unchanged.
   */
  groundFinalContent(content: string): GroundedContent {
    return groundFinalContent(content, this.getReadResources());
  }

  /**
   * The kinds left out, metadata_read and discovery, show that something exists but not what it
   * contains.
   */
  #usableObservations(): EvidenceObservation[] {
    return this.#records.state.observations.filter(
      ({ status, kind }) =>
        status === "succeeded" && ["content_read", "content_match", "command_output"].includes(kind),
    );
  }

  /**
   * Runs before anything else is recorded and so takes obs_1 and dir_1. If the folder cannot be
   * found, the observation stays without references and the workspace reference remains
   * workspace_unavailable.
   */
  #registerWorkspace(): void {
    const observation = this.#records.createObservation({
      toolActionId: `workspace-${this.turnMessageId}`,
      toolName: "workspace",
      kind: "metadata_read",
      summary: "Workspace scope registered.",
    });
    const folder = this.#records.registerPathResource(this.#records.workspacePath, observation.id, "directory");
    if (!folder) return;
    observation.resourceRefs = [folder.id];
    this.#records.state.workspaceResourceRef = folder.id;
  }
}

function createEmptySnapshot(sessionId: string, turnMessageId: string): EvidenceSnapshot {
  // The clock is read once, so that both times start out equal.
  const now = nowIso();
  return {
    schemaVersion: 1,
    sessionId,
    turnMessageId,
    workspaceResourceRef: "workspace_unavailable",
    resources: [],
    observations: [],
    resultSets: [],
    selections: [],
    terminalEvidenceRefs: [],
    createdAt: now,
    updatedAt: now,
  };
}

/**
 * The order matters: an error outweighs truncation, and truncation is reported for each tool.
 * Without either, a run_command is still unknown, while the two search tools count as complete.
 */
function completenessOf(tool: SearchTool, { error, truncated }: ParsedSearchOutput): EvidenceResultSet["completeness"] {
  if (error) return "unknown";
  if (truncated) return "truncated";
  return tool === "run_command" ? "unknown" : "complete";
}
