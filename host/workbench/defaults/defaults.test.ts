/*
 * Checks the builders of a new workbench and the rules that fit older stored data to the present
 * release: automation tasks, thread checkpoints, developer settings, the plugin registry and the
 * two tests for leftovers of early releases. Each test calls the builders itself and then changes
 * the records it got, so no test takes its records from another. Most expected values are written
 * out; the plugin test compares with a fresh default registry instead.
 */
import { expect, test } from "vitest";
import type { AutomationTask, PluginEntry } from "../../../shared/session/workbench-records.ts";
import { normalizeDeveloperSettings } from "../../core/records/developer-settings.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { createStarterSession } from "../../core/records/session-builders.ts";
import { createDefaultProviderSettings } from "../../providers/settings/provider-settings.ts";
import { createAutomationTask } from "../../sessions/automation/automation-task.ts";
import { createSessionCheckpoint } from "../../sessions/threads/session-checkpoint.ts";
import {
  createDefaultPluginRegistry,
  mergeDefaultPluginRegistry,
} from "../../skills/registries/default-plugin-registry.ts";
import { createInitialState } from "./initial-state.ts";
import { isPristineAnthropicDefault, shouldResetLegacySeedState } from "./legacy-seed.ts";

// The first two rows differ only in their status: a provider health task that is done can't be
// retried, a queued one can. A kind that nobody knows still gets one attempt instead of failing.
test.for([
  ["provider-health", "done", { retryable: false, maxAttempts: 1 }],
  ["provider-health", "queued", { retryable: true, maxAttempts: 1 }],
  ["verification", "done", { retryable: true, maxAttempts: 2 }],
  ["recovery", "failed", { retryable: true, maxAttempts: 3 }],
  ["unheard-of", "queued", { retryable: true, maxAttempts: 1 }],
] as const)("a task of kind %s that is %s", ([kind, status, expected]) => {
  const task = createAutomationTask(kind as AutomationTask["kind"], "Title", "Detail", status);
  // The id differs from run to run, so only its shape is checked: 13 digits, then six hexadecimal
  // ones.
  expect(task).toMatchObject({ ...expected, id: expect.stringMatching(/^auto-\d{13}-[0-9a-f]{6}$/), attempts: 0 });
});

test("a checkpoint previews the last three messages by their beginnings", () => {
  const session = createStarterSession();
  session.messages.push({ ...session.messages[0]!, role: "user", content: "x".repeat(200) });
  // Put in front, this message counts as the oldest, while the pushed one stays the last.
  session.messages.unshift({ ...session.messages[0]!, content: "too old" });
  const { executionOutline } = createInitialState().focus;
  const checkpoint = createSessionCheckpoint("Before", session, createRuntimeSummary("completed"), executionOutline);
  expect(checkpoint.diffPreview).toHaveLength(3);
  // Of the 200 characters 96 remain, after the role and a colon.
  expect(checkpoint.diffPreview[2]).toBe(`user: ${"x".repeat(96)}`);
  expect(checkpoint.verificationStatus).toBe("passed");
});

test("developer settings hold the known features and nothing else", () => {
  expect(normalizeDeveloperSettings(undefined)).toEqual({ enabled: false, allowList: { providerSettings: false } });
  // Values of the wrong type are read as true or false, so "yes" and 1 both switch on; the unknown
  // name labs is dropped.
  expect(normalizeDeveloperSettings({ enabled: "yes", allowList: { providerSettings: 1, labs: true } })).toEqual({
    enabled: true,
    allowList: { providerSettings: true },
  });
});

test("a stored plugin keeps what the user set, and the release its own description", () => {
  const [own] = createDefaultPluginRegistry().plugins;
  // Deliberately incomplete, with no capabilities for instance, as an older document may be.
  const entry = (id: string, source = "built-in"): Partial<PluginEntry> => ({
    id,
    source,
    name: "Old",
    status: "disabled",
  });
  const stored = {
    plugins: [
      entry(own!.id),
      entry("plugin-figma"),
      entry("plugin-mine", "local"),
      entry("plugin-foreign"),
      entry("plugin-sprite-animate", "local"),
    ],
    lastUpdatedAt: "2026-01-01T00:00:00.000Z",
  };
  const merged = mergeDefaultPluginRegistry(stored, true);
  expect(merged.lastUpdatedAt).toBe(stored.lastUpdatedAt);
  // The old name gives way to the release's own, while the disabled status survives.
  expect(merged.plugins[0]).toEqual({ ...own, status: "disabled", lastHealthCheckAt: expect.any(String) });
  const byId = new Map(merged.plugins.map((plugin) => [plugin.id, plugin]));
  expect(byId.get("plugin-game-ui-panel")).toMatchObject({ name: "Game-UI-Panel", status: "disabled" });
  expect(byId.get("plugin-mine")).toMatchObject({ name: "Old", capabilities: [] });
  expect(byId.has("plugin-video-corvanta")).toBe(true);
  // The source alone doesn't decide: plugin-sprite-animate is dropped although it is local, like
  // plugin-mine, which stays.
  for (const id of ["plugin-image-to-ui", "plugin-foreign", "plugin-figma", "plugin-sprite-animate"]) {
    expect(byId.has(id)).toBe(false);
  }
  expect(mergeDefaultPluginRegistry({ plugins: [] }).plugins).toHaveLength(
    createDefaultPluginRegistry().plugins.length,
  );
});

test("an Anthropic provider counts as chosen by the release only while nothing else was set up", () => {
  const settings = createDefaultProviderSettings();
  const anthropic = settings.providers.find(({ kind }) => kind === "anthropic")!;
  expect(isPristineAnthropicDefault(settings)).toBe(false);
  Object.assign(anthropic, { enabled: true });
  settings.activeProviderId = anthropic.id;
  expect(isPristineAnthropicDefault(settings)).toBe(true);
  // A key for any provider is enough, not just one for the Anthropic provider.
  settings.providers.find(({ kind }) => kind === "glm")!.apiKey = "key";
  expect(isPristineAnthropicDefault(settings)).toBe(false);
});

test("only a workbench that never left the demonstration folder is a seeded one", () => {
  const seed = { name: "Demo", path: "/demo" };
  const { focus } = createInitialState();
  // The project already in the initial list has an empty path, which counts as nowhere and so
  // doesn't spoil the match.
  const seeded = { ...focus, activeProject: seed, recentProjects: [seed, ...focus.recentProjects] };
  expect(shouldResetLegacySeedState(seeded, "/demo")).toBe(true);
  // Without the second argument the built-in seed path applies, and "/demo" isn't it.
  expect(shouldResetLegacySeedState(seeded)).toBe(false);
  const used = { ...seeded, recentProjects: [seed, { name: "Mine", path: "/mine" }] };
  expect(shouldResetLegacySeedState(used, "/demo")).toBe(false);
});
