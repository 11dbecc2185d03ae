import { join } from "node:path";
import { onTestFinished } from "vitest";
import { startStandInReleases } from "../../../dev/releases/stand-in-releases.ts";
import { createAppStorageLayout } from "../../core/storage/app-storage-layout.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createReleaseContext } from "./start-updates.ts";

/** A packaged application's folders and its release directory on loopback. */
export async function openReleases({ platform = "darwin", pauseMs = 0 } = {}) {
  const server = await startStandInReleases({ pauseMs });
  onTestFinished(() => server.close());
  const folder = createTestFolder();
  const layout = createAppStorageLayout({ localRoot: join(folder, "data"), workspaceRoot: folder });
  const folders = { application: folder, resources: folder, documents: folder, downloads: folder, temporary: folder };
  // Shared by the contexts that `start` builds, so after a second start the lines of the first are
  // still in it.
  const log: string[] = [];
  /** Each call stands for a start of the application. */
  const start = (version = "1.4.0") =>
    createReleaseContext({
      application: { version, packaged: true, folders },
      layout,
      platform,
      arch: "x64",
      env: server.env,
      writeDebugLog: (line) => log.push(line),
    });
  return { server, folder, layout, log, start };
}
