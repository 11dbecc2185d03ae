import type { ExecutionArtifact } from "./execution-record.ts";

/** What a finished action gave the user. */
export interface TaskResultSummary {
  schemaVersion: 1;
  /** "generic", "document_download", "presentation" and "web_research" are in use. */
  kind: string;
  status: "succeeded" | "partial" | "failed";
  title: string;
  detail: string;
  /** The main output. */
  primaryArtifactPath: string | null;
  metrics: { key: string; label: string; value: string }[];
  artifacts: ExecutionArtifact[];
  sources: { url: string; title: string | null }[];
  warnings: string[];
}
