import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
import type { ToolActionKind } from "../../../shared/agent/tool-action-result.ts";

const summaryKinds: Partial<Record<ToolActionKind, string>> = {
  search: "web_research",
  fetch: "web_research",
  download: "document_download",
};

/** How a run counts in its summary and in its receipt. */
export function resultStatusOf({ status }: Pick<ExecutionRecord, "status">): TaskResultSummary["status"] {
  if (status === "completed") return "succeeded";
  return status === "running" ? "partial" : "failed";
}

export function attachTaskResultSummary(
  record: ExecutionRecord,
  actionKind: ToolActionKind = "shell",
  artifacts: readonly ExecutionArtifact[] = record.artifacts,
): ExecutionRecord {
  return { ...record, resultSummary: buildTaskResultSummaryFromCommand(record, actionKind, artifacts) };
}

export function buildTaskResultSummaryFromCommand(
  record: ExecutionRecord,
  actionKind: ToolActionKind,
  artifacts: readonly ExecutionArtifact[],
): TaskResultSummary {
  const sources = sourcesFromArtifacts(actionKind, artifacts);
  const metric = (key: string, label: string, value: string | number | null) =>
    value ? [{ key, label, value: String(value) }] : [];
  // A search of local files is no research on the web.
  const isLocalSearch = actionKind === "search" && sources.length === 0;
  return {
    schemaVersion: 1,
    kind: (!isLocalSearch && summaryKinds[actionKind]) || "generic",
    status: resultStatusOf(record),
    title: record.label,
    detail: record.summary,
    primaryArtifactPath: artifacts.find(({ kind, path }) => kind !== "read" && !webAddressOf(path))?.path ?? null,
    metrics: [
      ...metric("command_status", "Command status", record.status),
      ...metric("exit_code", "Exit code", record.exitCode),
      ...metric("artifact_count", "Artifacts", artifacts.length),
      ...metric("source_count", "Sources", sources.length),
    ],
    // The record keeps the diffs; a copy here would be stored and sent twice more.
    artifacts: artifacts.map(({ diff, ...artifact }) => artifact),
    sources,
    warnings: [],
  };
}

/** The pages that a search or a fetch read, each once, with the first title that it was given. */
export function sourcesFromArtifacts(
  actionKind: ToolActionKind,
  artifacts: readonly ExecutionArtifact[],
): TaskResultSummary["sources"] {
  if (actionKind !== "search" && actionKind !== "fetch") return [];
  const titles = new Map<string, string | null>();
  for (const { kind, path, label } of artifacts) {
    const url = kind === "read" && webAddressOf(path);
    if (url) titles.set(url, titles.get(url) ?? (label?.trim() || null));
  }
  return [...titles].map(([url, title]) => ({ url, title }));
}

function webAddressOf(path: string): string | null {
  const url = URL.parse(path.trim());
  return url?.protocol === "http:" || url?.protocol === "https:" ? url.href : null;
}
