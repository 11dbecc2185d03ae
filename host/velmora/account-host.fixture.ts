import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { Session } from "../../shared/session/session.ts";
import { createRuntimeSummary } from "../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../core/records/session-builders.ts";
import { createSecretBox } from "../core/storage/secret-box.ts";
import { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { createVelmoraCredentialStore } from "./stores/credential-store.ts";
import { createTestStorage } from "./test-storage.fixture.ts";

/** A host over the files of a folder, whose turns never end: a second one is the next start. */
export function startAccountHost(folder: string): CorvantaBackendHost {
  const secureStorage = createTestStorage();
  const host = new CorvantaBackendHost(folder, undefined, {
    secretBox: createSecretBox(secureStorage),
    velmoraCredentials: createVelmoraCredentialStore(join(folder, "velmora-credential.json"), { secureStorage }),
    defaultAccountWorkspace: async () => folder,
    backgroundAutomationEnabled: false,
  });
  host.runTurn = () => new Promise(() => {});
  onTestFinished(() => host.dispose());
  return host;
}

export function addSession(host: CorvantaBackendHost, id: string): Session {
  const session = buildEmptyInitialSession({
    id,
    projectName: "test",
    workspacePath: "",
    runtimeSummary: createRuntimeSummary("draft"),
  });
  host.sessions.set(id, session);
  host.openSessionRuntime(session);
  return session;
}
