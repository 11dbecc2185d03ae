import type { WorkspaceTreeEntry } from "../../../shared/workspace/workspace-tree.ts";

/** A commit message that the user has written over the suggestion. */
export interface CommitDraft {
  text: string;
  /** When it was sent to the host; null while it is being written. */
  sentAt: string | null;
}

/** The file tree and the repository view. */
export const inspectorState = () => ({
  workspaceTree: [] as WorkspaceTreeEntry[],
  /** The folder that `workspaceTree` lists; null before the first load. */
  workspaceTreeRoot: null as string | null,
  /** A folder without an entry was never toggled. */
  expandedWorkspaceTreePaths: {} as Readonly<Record<string, boolean>>,
  selectedAuditKey: null as string | null,
  /** By session. */
  commitDrafts: {} as Record<string, CommitDraft>,
  commitRequestPending: false,
  /** By id. The host restores one only after the thread's other work. */
  restoringCheckpoints: [] as readonly string[],
  /** `query` is null while its field is closed. */
  repositoryFiles: { query: null as string | null, sorted: false },
});
