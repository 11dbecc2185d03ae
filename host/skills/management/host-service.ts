// The management service as the host sets it up: its roots, its registry and the host's record of consent.
import { canonicalSkillFrozenInstall } from "../../../shared/skills/skill-install.ts";
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isApprovedByTask } from "../experts/preparation/install-coverage.ts";
import { holdSkillRegistry, skillsOfSession, workspaceOfSession } from "../registry/held-registry.ts";
import { workspaceSkillRoot } from "../registry/skill-roots.ts";
import { SkillManagementService } from "./management-service.ts";
import { createSkillRuntimeProbe } from "./readiness/runtime-probe.ts";
import { checkSkillRuntimeReadiness } from "./readiness/runtime-readiness.ts";
import { frozenRemoval } from "./skill-sources.ts";

/**
 * Roots, refresh and registry are passed as functions, so each use sees the host's state at that
 * moment, not the state at setup.
 */
export function createSkillManagement(host: CorvantaBackendHost): SkillManagementService {
  return new SkillManagementService({
    roots: () => rootsInScope(host),
    refresh: () => refreshInScope(host),
    registry: () => host.skillRegistry,
    // The given entries follow the ones already held, so a changed skill is in the list twice when
    // holdSkillRegistry gets it. The host is saved only after that.
    async persist({ skills }) {
      holdSkillRegistry(host, { skills: [...host.skillRegistry.skills, ...skills] });
      await host.saved();
    },
    // A confirmation from the window counts only if the text held under its id equals the
    // canonical text of this very preview. An unknown id gives undefined, which matches no text.
    validateAuthority: (authority, preview) =>
      authority.kind === "task-approval"
        ? isApprovedByTask(host, authority)
        : host.skillUiConfirmations.get(authority.confirmationId) === canonicalSkillFrozenInstall(preview),
    validateRemoval: (authority) =>
      host.skillUiConfirmations.get(authority.confirmationId) === frozenRemoval(authority),
    async runtimeReady(requirements) {
      const probe = createSkillRuntimeProbe({ python: host.managedPythonRuntime, platform: hostPlatform() });
      return (await checkSkillRuntimeReadiness(requirements, probe)).ready;
    },
  });
}

/** A turn may work in another folder than the one that the window shows. */
const workspaceInScope = (host: CorvantaBackendHost) => workspaceOfSession(host, host.sessionScopedStateId());

/**
 * The host's registry is refreshed in both cases, but it is returned only if it was composed for
 * the workspace of the current session. Otherwise the session gets its own skills, which keeps a
 * turn in another folder from seeing the window's.
 */
function refreshInScope(host: CorvantaBackendHost): SkillRegistry {
  const held = holdSkillRegistry(host, host.skillRegistry);
  return workspaceInScope(host) === host.skillRegistryWorkspace
    ? held
    : skillsOfSession(host, host.sessionScopedStateId());
}

/**
 * Without a workspace the personal library is the only root, so an install into a workspace root
 * is then refused.
 */
function rootsInScope(host: CorvantaBackendHost): string[] {
  const workspacePath = workspaceInScope(host);
  return workspacePath ? [host.skillLibraryRoot, workspaceSkillRoot(workspacePath)] : [host.skillLibraryRoot];
}
