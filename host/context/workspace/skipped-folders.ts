/** Large folders that tools or the system fill; nobody looks for their own files there. */
export const skippedFolders: ReadonlySet<string> = new Set([
  ".git",
  ".hg",
  ".svn",
  ".cache",
  ".next",
  ".npm",
  ".Trash",
  ".venv",
  "__pycache__",
  "AppData",
  "Library",
  "build",
  "coverage",
  "dist",
  "node_modules",
  "venv",
]);
