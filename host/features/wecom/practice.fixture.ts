/*
 * Starts scripted hosts that use a packed practice client, either unconnected or connected, and
 * builds the tool calls for them. The client is packed into a fresh test folder, and `company` is
 * opened on that same folder, so a test can work with both sides.
 */
import { companyIn } from "../../../dev/wecom/company.ts";
import { packPracticeWecom } from "../../../dev/wecom/practice-client.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestDesktop } from "../../test-desktop.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";

export const reading = (operation: string, parameters = {}) => calling("wecom_read", { operation, parameters });
export const writing = (operation: string, parameters = {}) => calling("wecom_write", { operation, parameters });

/** A scripted host with the stand-in client, not yet connected. */
export async function startWithWecom() {
  const folder = createTestFolder();
  const artifact = await packPracticeWecom(folder);
  const desktop = createTestDesktop();
  const standIns = { has: (name: string) => name === "wecom", settingsOf: async () => artifact };
  const run = await startScriptedHost({ hostOptions: { standIns, desktop } });
  return Object.assign(run, {
    company: companyIn(folder),
    opened: desktop.opened,
    // A function, so that each call reads the host's current connection.
    connection: () => run.host.wecomWorkspaceConnector.connection,
    /** Returns the test of whether the host has asked for the client since. */
    holdInstallation(until: Promise<unknown>): () => boolean {
      let isAsked = false;
      // Replaces the method on the very object that was passed to the host. The artifact stays the
      // same but is held back until `until` settles, and a rejection of `until` reaches the
      // caller.
      standIns.settingsOf = async () => {
        isAsked = true;
        await until;
        return artifact;
      };
      return () => isAsked;
    },
  });
}

export async function startConnected() {
  const run = await startWithWecom();
  await run.connection().connect();
  return run;
}

export function isRunning(processId: number): boolean {
  try {
    // Signal 0 only tests for the process and doesn't disturb it; `kill` throws if there is none.
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}
