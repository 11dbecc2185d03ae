/*
 * Reads the files and web pages that runs and actions report and merges the repeated ones.
 * Artifacts from a work item and from its result summary go through one merge by path, which the
 * other functions build on. Within a run, equal paths are the same change and are merged; across
 * runs, their line counts are added up. Sources are merged by normalized address in the same
 * first-known-wins way.
 */
import type { ExecutionArtifact, ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../../shared/agent/task-result-summary.ts";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { normalizedWebSourceUrl } from "../../web-address.ts";
import { trimmedText } from "../turn-records.ts";
import type { WebSourceEvidence } from "../types.ts";
import type { OperationCandidate } from "./candidates.ts";

/** What carries artifacts and a result. */
type Work = ExecutionRecord | ToolActionResult;

export function workOf(candidate: OperationCandidate): Work | undefined {
  if (candidate.type === "record") return candidate.record;
  return candidate.type === "action" ? candidate.action : undefined;
}

/**
 * The work's own artifacts come before those of its summary, so they take precedence wherever the
 * first one wins.
 */
export function artifactsOf({ artifacts, resultSummary }: Work): ExecutionArtifact[] {
  return [...artifacts, ...(resultSummary?.artifacts ?? [])];
}

/** What the turn did to each file, with the lines of all its runs. A run and its action tell of the same lines. */
export function turnArtifacts(
  records: readonly ExecutionRecord[],
  actions: readonly ToolActionResult[],
): ExecutionArtifact[] {
  // An action that names its run shares that run's key; one without a run is keyed by its own id.
  // Records are listed first, so a run's facts come ahead of those of its action.
  const runs = Map.groupBy([...records, ...actions], (work) =>
    "actionId" in work ? (work.commandExecutionId ?? work.actionId) : work.executionId,
  );
  // Merging inside each run before summing prevents double counting. If a run and its action both
  // report 2 added lines for a file and another run reports 3, the total is 5, not 7.
  const byRun = [...runs.values()].map((works) => artifactEvidence(works.flatMap(artifactsOf)));
  const sum = (path: string, side: "added" | "removed") => {
    // Unknown counts vanish here, while 0 stays a known count. Comparing paths directly works
    // because artifactEvidence has already trimmed them.
    const counts = byRun.flatMap((artifacts) => artifacts.find((artifact) => artifact.path === path)?.[side] ?? []);
    // The length check also protects reduce, which throws on an empty list when it has no initial
    // value.
    return counts.length > 0 ? counts.reduce((total, count) => total + count) : null;
  };
  return artifactEvidence(byRun.flat()).map((artifact) => ({
    ...artifact,
    added: sum(artifact.path, "added"),
    removed: sum(artifact.path, "removed"),
  }));
}

/** One artifact for each path: the first, with what only later ones know. */
export function artifactEvidence(artifacts: readonly ExecutionArtifact[]): ExecutionArtifact[] {
  const merged = new Map<string, ExecutionArtifact>();
  for (const artifact of artifacts) {
    const path = trimmedText(artifact.path);
    if (!path) continue;
    // For the first artifact of a path, known is the artifact itself, so the merge below only
    // trims its path.
    const known = merged.get(path) ?? artifact;
    // Only null or undefined is filled from a later artifact, so a count of 0 or an exists of
    // false is kept. Setting an existing key doesn't move it, which keeps the paths in the order
    // of their first mention.
    merged.set(path, {
      path,
      kind: known.kind,
      label: known.label ?? artifact.label,
      added: known.added ?? artifact.added,
      removed: known.removed ?? artifact.removed,
      exists: known.exists ?? artifact.exists,
      sizeBytes: known.sizeBytes ?? artifact.sizeBytes,
    });
  }
  return [...merged.values()];
}

export function artifactPathsFor(candidate: OperationCandidate): string[] {
  const work = workOf(candidate);
  return work ? artifactEvidence(artifactsOf(work)).map(({ path }) => path) : [];
}

/** The web pages that summaries name, and those that were read, each once. */
export function sourceEvidence(
  summaries: readonly (TaskResultSummary | null | undefined)[],
  artifacts: readonly ExecutionArtifact[],
): WebSourceEvidence[] {
  // Sources from summaries come first, so their titles win over the labels of pages that were
  // read.
  const named = [
    ...summaries.flatMap((summary) => summary?.sources ?? []),
    ...artifacts.filter(({ kind }) => kind === "read").map(({ path, label }) => ({ url: path, title: label })),
  ];
  const sources = new Map<string, WebSourceEvidence>();
  for (const { url, title } of named) {
    const address = normalizedWebSourceUrl(url)?.href;
    // Entries without a normalized address are left out. Different spellings that normalize to one
    // address share an entry, and a later title is used only where none is known yet.
    if (address) sources.set(address, { url: address, title: sources.get(address)?.title ?? trimmedText(title) });
  }
  return [...sources.values()];
}
