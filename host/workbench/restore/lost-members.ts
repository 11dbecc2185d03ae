import { isRecord } from "../../../shared/rules.ts";
import type { StoredMember } from "../document/members.ts";
import type { StoredWorkbenchState } from "../document/read-document.ts";

const isList = (stored: unknown): boolean => Array.isArray(stored);

/** What the user has made, bought or set up, in the form in which every save writes it. */
const forms: Partial<Record<StoredMember, (stored: unknown) => boolean>> = {
  sessions: isList,
  recentProjects: isList,
  promptCorvantaDramaProjects: (stored) => isRecord(stored) && isList(stored.projects),
  promptCorvantaAssets: isList,
  promptCorvantaDramaCanvasAssets: isList,
  promptCorvantaDramaGenerationQueue: isRecord,
  promptCorvantaVideoGenerationQueue: isRecord,
  velmoraMediaReceipts: isRecord,
  preferences: isRecord,
  workspaceCommandPermissions: isList,
  securityCenterSettings: isRecord,
  permissionAccess: isRecord,
  mcpRegistry: isRecord,
  pluginRegistry: isRecord,
  skillRegistry: isRecord,
  cloudflareDeliveryConfig: isRecord,
  fieldSalesConfig: isRecord,
};

/** True where the document before still holds something that this one has lost. An older release never wrote some. */
export function hasLostMembers(
  document: StoredWorkbenchState,
  readPrevious: () => StoredWorkbenchState | undefined,
): boolean {
  const lost = Object.entries(forms).filter(([name, isInForm]) => !isInForm(document[name]));
  // The document before may be large.
  const previous = lost.length > 0 ? readPrevious() : undefined;
  return previous !== undefined && lost.some(([name, isInForm]) => isInForm(previous[name]));
}
