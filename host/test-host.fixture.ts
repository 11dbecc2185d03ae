import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { onTestFinished } from "vitest";
import type { Session } from "../shared/session/session.ts";
import { createRuntimeSummary } from "./core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "./core/records/session-builders.ts";
import { CorvantaBackendHost } from "./corvanta-backend-host.ts";
import type { HostOptions } from "./host-options.ts";

/** A folder that is removed when the test ends. */
export function createTestFolder(): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-test-")));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

/** Writes the files, by their relative paths, into a test folder and returns it. */
export function folderWith(files: Record<string, string | Uint8Array>, folder = createTestFolder()): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  return folder;
}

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
