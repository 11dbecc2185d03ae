/** A file or folder that the composer offers after an "@". */
export interface MentionCandidate {
  /** Absolute. */
  path: string;
  label: string;
  /** The folder in which it was found. */
  detail: string;
  kind: "directory" | "file";
}
