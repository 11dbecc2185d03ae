/*
 * Exercises the MCP server and plugin lists through a test host. Where a test opens a second host
 * on the same storage root, its assertions see what was saved and loaded again, not merely what
 * the first host held in memory.
 */
import { expect, test } from "vitest";
import { createTestHost } from "../../test-host.fixture.ts";

test("an enabled server without its address or command is in error, and can't be invoked", async () => {
  const host = createTestHost();
  const [figma, stitch, local] = host.mcpRegistry.servers;
  // A URL of one space has to count as missing, or stitch wouldn't end in error.
  await host.updateMcpRegistry({ servers: [figma!, { ...stitch!, enabled: true, url: " " }, local!] });
  for (const id of ["figma", "stitch", "custom-local"]) await host.invokeMcpServer(id);
  expect(createTestHost(host.storageRoot).mcpRegistry.servers).toMatchObject([
    { status: "connected", lastInvocationSummary: "Invocation lifecycle completed for Figma." },
    { status: "error", errorMessage: "Base URL is required before this MCP route can connect." },
    { status: "disabled", errorMessage: null, lastInvocationSummary: "Invocation blocked for Custom local MCP." },
  ]);
});

test("an unknown server is tested all the same, and never invoked", async () => {
  const host = createTestHost();
  const before = host.mcpRegistry;
  // toBe compares identity, so this proves that the registry object wasn't even replaced.
  expect(await host.invokeMcpServer("unknown")).toBe(before);
  await host.testMcpServer("unknown");
  // With no server to name, the task text falls back to "MCP route".
  expect(host.automationQueue.map(({ detail }) => detail)).toContain("Revalidate MCP health after testing MCP route.");
});

test("a plugin that is switched off is offline, also after a restart", async () => {
  const host = createTestHost();
  const [first, ...others] = host.pluginRegistry.plugins;
  await host.updatePluginRegistry({ plugins: [{ ...first!, status: "disabled" }, ...others] });
  expect(createTestHost(host.storageRoot).pluginRegistry.plugins.slice(0, 2)).toMatchObject([
    { status: "disabled", runtimeHealth: "offline" },
    { status: "enabled", runtimeHealth: "healthy" },
  ]);
});
