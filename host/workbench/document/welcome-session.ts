import { displayNameForPath } from "../../../shared/paths.ts";
import type { Session } from "../../../shared/session/session.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../core/records/session-builders.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const accountFolderName = "corvanta_workspace";

/** Stands for a session where there is none to look at; it is never one of the sessions. */
export function buildWelcomeSession(host: CorvantaBackendHost): Session {
  const workspacePath = accountWorkspacePath(host);
  return buildEmptyInitialSession({
    id: "welcome-session",
    projectName: displayNameForPath(workspacePath) || "current workspace",
    workspacePath,
    runtimeSummary: createRuntimeSummary("draft", {
      currentPhase: "Ready",
      nextStep: workspacePath ? "Describe the first task." : "Select a project or describe the first task.",
      blockingReason: null,
      verificationStatus: "idle",
    }),
  });
}

/** The folder in which the account works when no other was chosen; empty while it has none. */
function accountWorkspacePath(host: CorvantaBackendHost): string {
  const { path } = host.activeProject;
  return host.defaultAccountWorkspacePath || (displayNameForPath(path) === accountFolderName ? path : "");
}
