// What the model is told about the ledger's resources.
import type { EvidenceResource } from "../../../shared/agent/evidence-snapshot.ts";
import type { NotInSearchResults, ReadRefusal, SelectionRequired } from "./read-resolution.ts";

/**
 * Matched against a resource's display value, ignoring case. SVG is absent, so "logo.svg" gets the
 * read_file hint.
 */
const imageFile = /\.(png|jpe?g|webp|gif|bmp|tiff?|avif)$/i;
const rejected = "Provider tool call rejected:";

/**
 * Two kinds go to builders that answer in JSON with candidates; the other three are single
 * sentences that share one prefix. There is no default branch, so a new kind of refusal needs its
 * own case here.
 */
export function formatReadRefusal(refusal: ReadRefusal): string {
  switch (refusal.kind) {
    case "selection_required":
      return formatSelectionRequired(refusal);
    case "not_in_search_results":
      return formatResourceNotInSearchResults(refusal);
    case "unknown_resource":
      return `${rejected} unknown_resource_ref: resource_ref '${refusal.resourceRef}' is not a verified file resource in this turn.`;
    case "path_mismatch":
      return `${rejected} resource_path_mismatch: path does not identify resource_ref '${refusal.resourceRef}'. Use the verified reference alone or its exact path.`;
    case "not_found":
      return `${rejected} file_not_found: Provide a path or resource_ref for an existing file; relative paths require a selected workspace.`;
  }
}

/**
 * Lists each candidate without a cap, unlike the reply for a path outside the search results.
 */
export function formatSelectionRequired({ selection, requestedPath, candidates }: SelectionRequired): string {
  const reply = {
    error: "resource_selection_required",
    selection_id: selection.id,
    requested_path: requestedPath,
    reason: "There is no file at requested_path. The candidates are other files of that name.",
    candidates: candidates.map(describeCandidate),
    required_next_action: "Call read_file using resource_ref for one or more candidates. Do not invent another path.",
  };
  return JSON.stringify(reply, null, 2);
}

export function formatResourceNotInSearchResults(
  { requestedPath, resultSet, candidates }: NotInSearchResults,
  limit = 20,
): string {
  // With 25 candidates and the default limit the reply lists 20 and reports 5 omitted. With 3
  // candidates the difference is -17, which Math.max turns into 0.
  const reply = {
    error: "resource_not_in_search_results",
    requested_path: requestedPath,
    search_result_set: resultSet.id,
    search_completeness: resultSet.completeness,
    candidates: candidates.slice(0, limit).map(describeCandidate),
    candidates_omitted: Math.max(0, candidates.length - limit),
    required_next_action:
      "Use resource_ref from a verified candidate, or run a narrower glob_search/grep_search. Do not execute or report the invented path.",
  };
  return JSON.stringify(reply, null, 2);
}

export function formatAttachment(name: string, { id, displayValue, identity }: EvidenceResource): string {
  const path = JSON.stringify(displayValue);
  // An image is offered by its path, because view_image takes a path here, while everything else
  // is offered by its resource_ref.
  const hint = imageFile.test(displayValue)
    ? `View with view_image({ path: ${path} })`
    : `Read with read_file({ resource_ref: "${id}" })`;
  // The presence of a content digest is what counts as having been read; size and time alone leave
  // the file at "metadata only".
  const status = identity.contentDigest
    ? "contents previously read in this turn"
    : "metadata only, contents not yet read";
  return `Attachment filename=${JSON.stringify(name)}; resource_ref=${id}; path=${path}. ${hint}; ${status}.`;
}

/**
 * Both values are quoted as JSON, so a quote mark or line break in a filename can't blur where it
 * ends.
 */
export function formatUnavailableAttachment(name: string, path: string): string {
  return `Attachment unavailable: filename=${JSON.stringify(name)}; path=${JSON.stringify(path)}. No verified resource_ref.`;
}

/**
 * Both JSON replies use this, so the model meets candidates in one shape.
 */
function describeCandidate({ id, displayValue, identity }: EvidenceResource) {
  return { resource_ref: id, path: displayValue, size_bytes: identity.sizeBytes, mtime_ms: identity.mtimeMs };
}
