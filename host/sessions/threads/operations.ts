export { restoreCheckpoint } from "./checkpoint-restore.ts";
export { deleteSession, deleteSessions } from "./deletion.ts";
export { createSessionDraft, renameSession } from "./drafts.ts";
export { markRecentSessionRunning, projectRecentSessions, upsertRecentSession } from "./recent-sessions.ts";
export { isSessionRunning } from "./running-sessions.ts";
export {
  initializeAccountWorkspace,
  resetToDefaultWorkspaceAfterDeletion,
  selectWorkspace,
} from "./workspace-selection.ts";
