import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { Session } from "../shared/session/session.ts";
import { createRuntimeSummary } from "./core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "./core/records/session-builders.ts";
import { CorvantaBackendHost } from "./corvanta-backend-host.ts";
import type { HostOptions } from "./host-options.ts";
import { createTestFolder } from "./test-folder.fixture.ts";

/** A real host; another one on the same folder stands for the next start. It stops saving when the test ends. */
export function createTestHost(folder = createTestFolder(), options: HostOptions = {}): CorvantaBackendHost {
  const host = new CorvantaBackendHost(folder, undefined, {
    backgroundAutomationEnabled: false,
    skillLibraryRoot: join(folder, "skills"),
    ...options,
  });
  onTestFinished(() => {
    host.disposed = true;
  });
  return host;
}

/** Adds an empty thread with the given id. */
export function addTestSession(host: CorvantaBackendHost, id: string, workspacePath = ""): Session {
  const runtimeSummary = createRuntimeSummary("draft");
  const session = buildEmptyInitialSession({ id, projectName: id, workspacePath, runtimeSummary });
  host.sessions.set(id, session);
  host.openSessionRuntime(session);
  return session;
}
