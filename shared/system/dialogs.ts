export interface FileFilter {
  name: string;
  extensions: readonly string[];
}

export interface OpenDialogOptions {
  title: string;
  buttonLabel?: string;
  select: "files" | "folder";
  several?: boolean;
  filters?: readonly FileFilter[];
  startFolder?: string;
}

export interface SaveDialogOptions {
  title: string;
  buttonLabel?: string;
  startPath?: string;
  filters?: readonly FileFilter[];
  /** The caller saves under a free name beside a file that exists, so there is nothing to ask. */
  neverReplaces?: boolean;
}

export interface QuestionDialogOptions {
  title: string;
  message: string;
  detail?: string;
  buttons: readonly string[];
  defaultButton?: number;
  cancelButton?: number;
  /** Takes the question back, which counts as cancelled. */
  signal?: AbortSignal;
}
