/*
 * Clears the folder of a scripted host, saves and restarts it, then expects the workspace to be
 * set as the folder again.
 */
import { expect, test } from "vitest";
import { startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";

test("an account that a kill has left without its folder gets it at the next start", async () => {
  const thread = await startScriptedHost();
  thread.host.defaultAccountWorkspacePath = null;
  await thread.host.saved();
  await thread.restart();
  expect(thread.host.defaultAccountWorkspacePath).toBe(thread.workspace);
});
