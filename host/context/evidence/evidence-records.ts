/*
 * Keeps the lists of one turn's evidence and gives each new entry its id. A path becomes a
 * resource only after it was looked up on disk, and two maps over the resource list then find it
 * by id or by canonical key. The state handed to the constructor is changed in place, and callers
 * may fill in an observation after its creation. They create it first, because a new resource
 * stores the id of the observation that discovered it.
 */
import { hash } from "node:crypto";
import { resolve } from "node:path";
import { pathToFileURL } from "node:url";
import type {
  EvidenceObservation,
  EvidenceResource,
  EvidenceResultSet,
  EvidenceSelection,
  EvidenceSnapshot,
} from "../../../shared/agent/evidence-snapshot.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import { nowIso } from "../../core/clock.ts";
import { isInside, pathKey, realPathOf, statsOf } from "../../core/path-identity.ts";

type NewObservation = Pick<EvidenceObservation, "toolActionId" | "toolName" | "kind" | "summary"> &
  Partial<Omit<EvidenceObservation, "id" | "createdAt">>;

export const digestOf = (text: string): string => hash("sha256", text);

/** The records of one turn's ledger. They are only ever added, so a record's id is its place in its list. */
export class EvidenceRecords {
  readonly state: EvidenceSnapshot;
  readonly workspacePath: string;
  readonly #resourcesById = new Map<string, EvidenceResource>();
  readonly #resourcesByKey = new Map<string | null, EvidenceResource>();

  constructor(state: EvidenceSnapshot, workspacePath: string) {
    this.state = state;
    this.workspacePath = workspacePath;
    // A restored state already has resources. Without this, a known file would be registered a
    // second time under a new id.
    for (const resource of state.resources) this.#index(resource);
  }

  getResource(id: string): EvidenceResource | null {
    return this.#resourcesById.get(id) ?? null;
  }

  getResources(ids: readonly string[]): EvidenceResource[] {
    // An unknown id becomes an empty array, which flatMap drops: the result may be shorter than
    // ids but keeps their order.
    return ids.flatMap((id) => this.getResource(id) ?? []);
  }

  /** Returns null unless the path names an existing entry of the expected kind. One file is always one resource. */
  registerPathResource(
    rawPath: string,
    observationId: string,
    kind: "file" | "directory" = "file",
    isAttachment = false,
  ): EvidenceResource | null {
    const realPath = realPathOf(resolve(rawPath));
    const stats = realPath && statsOf(realPath);
    if (!stats || !(kind === "file" ? stats.isFile() : stats.isDirectory())) return null;
    const canonicalKey = pathKey(realPath);
    const known = this.#resourcesByKey.get(canonicalKey);
    // The first registration wins: the record keeps its id, scope, size and discovering
    // observation, also when this call asks for an attachment.
    if (known) return known;

    const { sessionId, turnMessageId, resources } = this.state;
    // An attachment's id depends on session, turn and path key alone, so it does not shift with
    // the order of registration. Other ids are numbered over the whole list: after the workspace
    // folder as dir_1, the first file is file_2.
    const resource: EvidenceResource = {
      id: isAttachment
        ? `attachment_${digestOf(JSON.stringify([sessionId, turnMessageId, canonicalKey])).slice(0, 16)}`
        : nextId(kind === "file" ? "file" : "dir", resources),
      kind,
      canonicalUri: pathToFileURL(realPath).href,
      displayValue: realPath,
      scope: isAttachment ? { kind: "attachment", root: null } : this.#scopeOf(realPath),
      identity: {
        realPath,
        canonicalKey,
        sizeBytes: kind === "file" ? stats.size : null,
        mtimeMs: stats.mtimeMs,
        contentDigest: null,
      },
      trust: "host_verified",
      discoveredByObservationId: observationId,
    };
    this.#index(resource);
    return this.#add(resources, resource);
  }

  /** What is left out describes a check that the host made by itself and that succeeded. */
  createObservation(observation: NewObservation): EvidenceObservation {
    const { observations } = this.state;
    const { toolActionId, toolName, kind, summary } = observation;
    // The default array is made anew on each call, so a caller can push into it without changing
    // another observation.
    const { status = "succeeded", resourceRefs = [], trust = "host_verified", round = 0 } = observation;
    return this.#add(observations, {
      toolActionId,
      toolName,
      kind,
      status,
      resourceRefs,
      trust,
      round,
      summary,
      contentDigest: observation.contentDigest ?? null,
      id: nextId("obs", observations),
      createdAt: nowIso(),
    });
  }

  createResultSet(resultSet: Omit<EvidenceResultSet, "id">): EvidenceResultSet {
    const { resultSets } = this.state;
    return this.#add(resultSets, { id: nextId("search", resultSets), ...resultSet });
  }

  createSelection(selection: Omit<EvidenceSelection, "id">): EvidenceSelection {
    const { selections } = this.state;
    return this.#add(selections, { id: nextId("selection", selections), ...selection });
  }

  touch(): void {
    this.state.updatedAt = nowIso();
  }

  #add<Entry>(list: Entry[], entry: Entry): Entry {
    list.push(entry);
    this.touch();
    return entry;
  }

  #index(resource: EvidenceResource): void {
    this.#resourcesById.set(resource.id, resource);
    this.#resourcesByKey.set(resource.identity.canonicalKey, resource);
  }

  #scopeOf(realPath: string): EvidenceResource["scope"] {
    // The file's path is a real path, so the root must be one too, or files of a workspace that is
    // reached through a link would count as external. Without a workspace path every file is
    // external.
    const root = this.workspacePath && realPathOf(this.workspacePath);
    return root && isInside(realPath, root) ? { kind: "workspace", root } : { kind: "external", root: null };
  }
}

/** The files whose name is the last part of the path, in any letter case. */
export function filesNamedLike(resources: readonly EvidenceResource[], path: string): EvidenceResource[] {
  // For example, wrong/REPORT.md and docs/report.md both come down to report.md.
  const nameOf = (named: string) => displayNameForPath(named).trim().toLowerCase();
  const name = nameOf(path);
  return resources.filter(({ kind, displayValue }) => kind === "file" && nameOf(displayValue) === name);
}

/**
 * Counts the entries of all prefixes together. The entry must be pushed before the next id is
 * made, or two entries would get the same number.
 */
function nextId(prefix: string, list: readonly unknown[]): string {
  return `${prefix}_${list.length + 1}`;
}
