/** The members of the stored document, in their order. One subject writes each, through `save` or `saveBySession`. */
export const storedMembers = {
  workspaceCommandPermissions: "whole",
  securityCenterSettings: "whole",
  permissionAccess: "whole",
  activeProject: "whole",
  defaultWorkspacePath: "whole",
  welcomeStateVersion: "whole",
  activeSessionId: "whole",
  workspaceContext: "whole",
  executionOutline: "whole",
  executionHistory: "whole",
  workspaceMemoryReceipts: "whole",
  providerUsageTokensBySession: "table by thread",
  runtimeSummary: "whole",
  runtimeSteps: "whole",
  pendingApproval: "whole",
  approvalHistory: "whole",
  permissionPolicy: "whole",
  developerSettings: "whole",
  providerSettings: "whole",
  commitHelper: "whole",
  recentProjects: "whole",
  recentSessions: "whole",
  planPhases: "whole",
  signals: "whole",
  activity: "whole",
  automationQueue: "whole",
  mcpRegistry: "whole",
  pluginRegistry: "whole",
  cloudflareDeliveryConfig: "whole",
  fieldSalesConfig: "whole",
  chinaChannelConfig: "whole",
  skillRegistry: "whole",
  expertPreparations: "table by thread",
  expertSkillAuthorizations: "whole",
  providerUsage: "whole",
  routePolicy: "whole",
  accountAuth: "whole",
  preferences: "whole",
  sessions: "list by thread",
  sessionInboxSnapshots: "table by thread",
  sessionInboxMutationResults: "table by thread",
  inferenceAcceptances: "table by thread",
  contextSurfaces: "table by thread",
  compactionSnapshots: "table by thread",
  compactionStates: "table by thread",
  sideEffectActionLedger: "whole",
  sessionEventCursors: "table by thread",
  sessionRuntimeSnapshots: "table by thread",
  subagentExecutionGraph: "whole",
  pendingApprovalsBySession: "table by thread",
  actionsUnderWay: "table by thread",
  promptCorvantaAssets: "whole",
  promptCorvantaDramaProjects: "whole",
  promptCorvantaDramaGenerationQueue: "whole",
  promptCorvantaVideoGenerationQueue: "whole",
  velmoraMediaReceipts: "whole",
  velmoraMediaDraftOwners: "whole",
  velmoraMediaDraftOwnersBlocked: "whole",
  velmoraMediaReceiptsBlocked: "whole",
  promptCorvantaDramaEditorHandoffs: "whole",
  promptCorvantaDramaCanvasAssets: "whole",
  videoCorvantaRenderAuthorities: "whole",
  consumedVideoCorvantaRenderIdentities: "whole",
  videoCorvantaSourceCorrectionUsedIdentities: "whole",
} as const;

/**
 * The table is the single source of the names: a new row widens this type, the type of the whole
 * document and the check below at once. The document is built by walking the rows, so their order
 * is also the order of its members.
 */
export type StoredMember = keyof typeof storedMembers;

/** Has one value for the whole workbench. */
export type WorkbenchMember = {
  /**
   * Each name maps to itself or to never, and the index at the end joins the results, where never
   * vanishes: activeProject stays, sessions drops out. This needs the table's "as const". Were the
   * forms plain strings, none would extend "whole", and every name would count as a thread member.
   */
  [Name in StoredMember]: (typeof storedMembers)[Name] extends "whole" ? Name : never;
}[StoredMember];

/** Has one entry for each thread. */
export type ThreadMember = Exclude<StoredMember, WorkbenchMember>;

/**
 * Asks for own properties only; with the "in" operator, inherited names such as "constructor" or
 * "toString" would pass as members.
 */
export const isStoredMember = (name: string): name is StoredMember => Object.hasOwn(storedMembers, name);
