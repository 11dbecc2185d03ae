// Decides which file a read of the model means, so that for a missing one no other is read unasked.
import { existsSync } from "node:fs";
import { isAbsolute, resolve } from "node:path";
import type {
  EvidenceResource,
  EvidenceResultSet,
  EvidenceSelection,
} from "../../../shared/agent/evidence-snapshot.ts";
import { pathKey, realPathOf } from "../../core/path-identity.ts";
import { type EvidenceRecords, filesNamedLike } from "./evidence-records.ts";

/**
 * A reference outranks the path, which then only serves as a cross-check. Without a reference, the
 * path alone is resolved.
 */
export interface ReadTarget {
  resourceRef?: string | null;
  requestedPath?: string | null;
}

export interface SelectionRequired {
  kind: "selection_required";
  selection: EvidenceSelection;
  candidates: EvidenceResource[];
  requestedPath: string;
}

/**
 * The answer when no existing registered file has the requested name. The candidates are those of
 * the latest search, whatever it looked for.
 */
export interface NotInSearchResults {
  kind: "not_in_search_results";
  requestedPath: string;
  resultSet: EvidenceResultSet;
  candidates: EvidenceResource[];
}

export type ReadRefusal =
  | SelectionRequired
  | NotInSearchResults
  | { kind: "unknown_resource"; resourceRef: string }
  | { kind: "path_mismatch"; resourceRef: string; requestedPath: string }
  | { kind: "not_found"; requestedPath: string };

export type ReadResolution =
  { kind: "resolved"; resource: EvidenceResource; requestedPath: string | null } | ReadRefusal;

export function resolveReadTarget(
  records: EvidenceRecords,
  { resourceRef, requestedPath }: ReadTarget,
): ReadResolution {
  // An empty reference counts as none. A missing path becomes an empty string, which resolvePath
  // answers with not_found.
  return resourceRef
    ? resolveReference(records, resourceRef, requestedPath ?? null)
    : resolvePath(records, requestedPath?.trim() ?? "");
}

function resolveReference(records: EvidenceRecords, resourceRef: string, requestedPath: string | null): ReadResolution {
  const resource = records.getResource(resourceRef);
  if (resource?.kind !== "file" || !resource.identity.realPath) return { kind: "unknown_resource", resourceRef };
  // The file may have been deleted or replaced by a link since it was registered, so its stored
  // path must still lead to the same key.
  if (!leadsTo(resource.identity.realPath, resource))
    return { kind: "not_found", requestedPath: resource.displayValue };
  // If file_4 is b/notes.md, the path a/notes.md is refused and b/notes.md passes. A blank path
  // counts as not given.
  if (requestedPath?.trim() && !leadsTo(absolutePathOf(records, requestedPath.trim()), resource)) {
    return { kind: "path_mismatch", resourceRef, requestedPath };
  }

  // One read can close several selections: each open one that has this file among its candidates.
  for (const selection of records.state.selections) {
    if (selection.status !== "required" || !selection.candidateRefs.includes(resource.id)) continue;
    selection.status = "resolved";
    selection.selectedRefs = [resource.id];
    selection.rationale = "Provider selected a verified resource_ref.";
  }
  // The selections were changed in place, past the methods that renew the timestamp.
  records.touch();
  return { kind: "resolved", resource, requestedPath };
}

function resolvePath(records: EvidenceRecords, requestedPath: string): ReadResolution {
  const path = requestedPath && absolutePathOf(records, requestedPath);
  if (!path) return { kind: "not_found", requestedPath };
  // The check comes first, so a missing path leaves no observation. A folder does leave one, but
  // gives no resource and goes on to the search by name, like a missing file.
  const resource = existsSync(path) ? verifyDirectRead(records, path) : null;
  if (resource) return { kind: "resolved", resource, requestedPath };

  // A registered file may have vanished since, and must then not be offered.
  const candidates = filesNamedLike(records.state.resources, path).filter(({ displayValue }) =>
    existsSync(displayValue),
  );
  if (candidates.length > 0) return chooseAmong(records, candidates, requestedPath);
  const resultSet = records.state.resultSets.at(-1);
  if (!resultSet) return { kind: "not_found", requestedPath };
  const listed = records.getResources(resultSet.resourceRefs);
  return { kind: "not_in_search_results", requestedPath, resultSet, candidates: listed };
}

/**
 * The action id ends in the number that the observation itself gets: after four observations, the
 * new one is obs_5 and its action id ends in 5.
 */
function verifyDirectRead(records: EvidenceRecords, path: string): EvidenceResource | null {
  const { turnMessageId, observations } = records.state;
  const observation = records.createObservation({
    toolActionId: `read-preflight-${turnMessageId}-${observations.length + 1}`,
    toolName: "read_file",
    kind: "metadata_read",
    summary: "Direct read path verified before execution.",
  });
  const resource = records.registerPathResource(path, observation.id);
  if (resource) observation.resourceRefs = [resource.id];
  return resource;
}

/** A file of the same name in another folder is another file: the model learns of it, and asks for it if it means it. */
function chooseAmong(records: EvidenceRecords, candidates: EvidenceResource[], requestedPath: string): ReadResolution {
  const candidateRefs = candidates.map(({ id }) => id);
  // Takes the newest search that listed one of the candidates. Files known only as attachments or
  // from direct reads may be in none, hence the fallback below.
  const resultSet = records.state.resultSets.findLast(({ resourceRefs }) =>
    resourceRefs.some((ref) => candidateRefs.includes(ref)),
  );
  // Stays open until resolveReference is given one of these ids.
  const selection = records.createSelection({
    resultSetId: resultSet?.id ?? "search_unknown",
    candidateRefs,
    selectedRefs: [],
    status: "required",
    rationale: null,
    invalidAttemptCount: 1,
  });
  return { kind: "selection_required", selection, candidates, requestedPath };
}

/**
 * Gives null for a relative path without a workspace, which resolve would otherwise take from the
 * working directory of the process.
 */
function absolutePathOf({ workspacePath }: EvidenceRecords, path: string): string | null {
  if (isAbsolute(path)) return path;
  return workspacePath ? resolve(workspacePath, path) : null;
}

/**
 * Compares the keys of real paths, so a link to the file counts as the file itself. A path that
 * cannot be looked up leads nowhere and gives false.
 */
function leadsTo(path: string | null, resource: EvidenceResource): boolean {
  const realPath = path && realPathOf(path);
  return realPath ? pathKey(realPath) === resource.identity.canonicalKey : false;
}
