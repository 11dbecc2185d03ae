import type { CommandSuggestion } from "./command-suggestion.ts";

/** A file whose content the model wrote and the host has yet to store. */
export interface GeneratedFile {
  destinationDirectory: string;
  filename: string;
  content: string;
  contentKind: string;
  /** For content that is not text. */
  encoding?: "base64";
  /**
   * For an edited file, the SHA-256 of the file from which the edit was made. Its content is the user's own text
   * with the edit in it and is written as it stands, and only over that very file.
   */
  editedFrom?: string;
}

/** What a session waits to do after its turn. */
export interface PendingIntent {
  id: string;
  kind: "save_generated_file" | "save_generated_files" | "confirm_command";
  title: string;
  detail: string;
  /** Null until an approval is built. */
  commandSuggestion: CommandSuggestion | null;
  /** The assistant message that the intent came from. */
  sourceMessageId: string | null;
  turnMessageId: string;
  /** These four describe a single file. */
  content: string | null;
  destinationDirectory: string | null;
  filename: string | null;
  contentKind: string | null;
  /** Set when the single file is an edit; see `GeneratedFile`. */
  editedFrom?: string;
  /** The files of a batch. */
  files?: GeneratedFile[];
  /** The kind of project whose files a batch writes. */
  approvalScope?: string;
  /** Takes the place of the usual success text. */
  completionSummary?: string;
  createdAt: string;
}
