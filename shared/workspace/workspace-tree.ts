/** A folder's entries beyond these are not listed. */
export const ENTRIES_PER_FOLDER = 160;

export interface WorkspaceTreeEntry {
  name: string;
  path: string;
  /** Links and special files count as "file". */
  kind: "directory" | "file";
  /** Absent for files, and for folders at the depth limit. */
  children?: WorkspaceTreeEntry[];
}
