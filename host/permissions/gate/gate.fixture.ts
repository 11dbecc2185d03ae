/*
 * Sets up what the gate's tests work on: a temporary home folder with a workspace, private files
 * and links, and a real host with one session in that workspace. The home variables are pointed at
 * the folder before the host is created and restored when the test finishes. The helpers that come
 * back share this one host, so rules or a mode set through them hold for the later calls of the
 * same test.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { onTestFinished, vi } from "vitest";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { SecurityCenterUpdate } from "../../../shared/approvals/security-center.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";

export type Gate = ReturnType<typeof openGate>;

/** A real host with one thread, whose workspace lies in a home folder with keys and contains links that lead out. */
export function openGate() {
  const home = createTestFolder();
  vi.stubEnv("HOME", home);
  vi.stubEnv("USERPROFILE", home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const workspace = join(home, "project");
  for (const file of ["project/src/a.txt", "project/secret.txt", "private/diary.txt", ".ssh/id_rsa"]) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    // Each file contains its own relative path, so a text that turns up tells where it came from.
    writeFileSync(join(home, file), file);
  }
  mkdirSync(join(workspace, "links"));
  symlinkSync(join(home, ".ssh"), join(workspace, "links/keys"));
  symlinkSync(join(home, "private"), join(workspace, "links/out"));

  // Lies apart from the home folder and is handed out, so that a test can open a second host on
  // the same state.
  const storage = createTestFolder();
  const host = createTestHost(storage);
  const session = addTestSession(host, "thread", workspace);
  return {
    home,
    workspace,
    storage,
    host,
    session,
    context: { currentPrompt: "Help me", workspacePath: workspace, attachmentPaths: [], suppressNetworkSearch: false },
    inSession: <Result>(work: () => Result) => executionContext.run(session.id, work),
    setRules(change: Omit<SecurityCenterUpdate, "expectedRevision">): void {
      // The revision is read at each call, so a test can change the rules repeatedly without
      // keeping count.
      host.updateSecurityCenterSettings({ expectedRevision: host.securityCenterSettings.revision, ...change });
    },
    allowFullAccess(): void {
      const expectedRevision = host.permissionAccess.revision;
      host.updatePermissionAccess({
        action: "set_mode",
        scope: "global",
        mode: "auto",
        confirm: true,
        expectedRevision,
      });
    },
  };
}

export const toolCall = (name: string, input: ToolCallUse["input"], id = "call"): ToolCallUse => ({ id, name, input });
