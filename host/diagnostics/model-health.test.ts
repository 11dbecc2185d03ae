/*
 * Takes a scripted model service through a failure and a recovery, and checks that the provider in
 * the diagnostics snapshot follows the last answer.
 */
import { expect, test } from "vitest";
import { startScriptedHost } from "../agent/turn/scripted-host.fixture.ts";
import { refreshProviderStatus } from "../sessions/automation/health.ts";

test("the diagnostics report a failing model until it answers again, whatever the settings say", async () => {
  const thread = await startScriptedHost();
  const { host, gateway } = thread;
  const provider = () => host.getDiagnosticsSnapshot().provider;
  expect(provider().healthy).toBe(true);

  gateway.scriptAnswers("/v1/chat/completions", { status: 404, body: { error: { message: "The model is gone." } } });
  await thread.ask("Hello");
  // Works out the route's status afresh. The failure must still show, because modelHealth lays it
  // over a status that is healthy and `live`.
  refreshProviderStatus(host);
  expect(provider()).toMatchObject({ healthy: false, summary: "The last request to the model service failed." });

  await thread.ask("Hello again", { text: "Back." });
  expect(provider().healthy).toBe(true);
});
