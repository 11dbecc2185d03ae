// The host holds the registry of the project that the window shows. A turn composes its own workspace's and drops it.
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { composeSkillRegistry, isHistorical } from "./compose-registry.ts";
import { findSkill, packageFolderOf } from "./skill-entries.ts";
import { workspaceSkillRoot } from "./skill-roots.ts";

export const getSkillRegistry = (host: CorvantaBackendHost): SkillRegistry => host.skillRegistry;

/** Composes the registry anew for the project in focus. */
export function refreshSkillRegistry(host: CorvantaBackendHost): void {
  const { path } = host.activeProject;
  if (path && path !== host.skillRegistryWorkspace) void host.skillManagement.recover(workspaceSkillRoot(path));
  host.skillRegistryWorkspace = path;
  holdSkillRegistry(host, host.skillRegistry);
}

export function holdSkillRegistry(host: CorvantaBackendHost, persisted: unknown): SkillRegistry {
  host.skillRegistry = compose(host, host.skillRegistryWorkspace, persisted);
  return host.skillRegistry;
}

export function skillsOfSession(host: CorvantaBackendHost, sessionId: string | null): SkillRegistry {
  return compose(host, workspaceOfSession(host, sessionId), host.skillRegistry);
}

function compose(host: CorvantaBackendHost, path: string, persisted: unknown): SkillRegistry {
  const workspace = path ? { path, read: host.readProjectFileSync.bind(null, path) } : null;
  return composeSkillRegistry({ workspace, skillLibraryRoot: host.skillLibraryRoot, persisted });
}

/** Without a session it is the project that the window shows. */
export function workspaceOfSession(host: CorvantaBackendHost, sessionId: string | null): string {
  return host.sessions.get(sessionId ?? "")?.workspacePath ?? host.skillRegistryWorkspace;
}

/** Takes the user's switches from the page's list; everything else comes from the disk again. */
export async function updateSkillRegistry(
  host: CorvantaBackendHost,
  settings: Pick<SkillRegistry, "skills">,
): Promise<SkillRegistry> {
  const revocations = settings.skills.flatMap(({ id, status }) => {
    const held = findSkill(host.skillRegistry, id);
    const folder = status === "disabled" && held?.status === "enabled" && packageFolderOf(held);
    return folder ? host.revokeExpertSkillAuthorizations(folder) : [];
  });
  const registry = holdSkillRegistry(host, settings);
  await Promise.all([...revocations, saveWithSignals(host)]);
  return registry;
}

export function saveWithSignals(host: CorvantaBackendHost): Promise<void> {
  host.signals = host.buildSignals(host.getLatestPromptSummary());
  return host.saved();
}

/** Documents that every start reads from their files are left out, or each save would write them all again. */
export function storedSkillRegistry({ skillRegistry }: CorvantaBackendHost): SkillRegistry {
  const skills = skillRegistry.skills.map((skill) => (isHistorical(skill) ? skill : { ...skill, skillMarkdown: null }));
  return { ...skillRegistry, skills };
}
