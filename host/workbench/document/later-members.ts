// Members of the document whose subjects the host doesn't have yet. They are written as they were read, so that nothing
// is lost meanwhile; a subject that arrives takes its own out of this list.

export type LaterMembers = Record<keyof ReturnType<typeof createLaterMembers>, unknown>;

/** Null stands where only the subject itself knows what it starts from. */
export function createLaterMembers() {
  return {
    workspaceCommandPermissions: [],
    securityCenterSettings: null,
    permissionAccess: null,
    cloudflareDeliveryConfig: null,
    fieldSalesConfig: null,
    chinaChannelConfig: null,
    skillRegistry: null,
    expertPreparations: {},
    expertSkillAuthorizations: [],
    promptCorvantaAssets: [],
    promptCorvantaDramaProjects: null,
    promptCorvantaDramaGenerationQueue: null,
    promptCorvantaVideoGenerationQueue: null,
    promptCorvantaDramaEditorHandoffs: {},
    promptCorvantaDramaCanvasAssets: [],
    videoCorvantaRenderAuthorities: [],
    consumedVideoCorvantaRenderIdentities: [],
    videoCorvantaSourceCorrectionUsedIdentities: [],
  };
}

export function readLaterMembers(document: Record<string, unknown>): LaterMembers {
  const members: [string, unknown][] = Object.entries(createLaterMembers());
  return Object.fromEntries(members.map(([name, first]) => [name, document[name] ?? first])) as LaterMembers;
}
