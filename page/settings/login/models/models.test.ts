/*
 * Checks what the models of a key lead to: the lines that describe them, the reason why chatting
 * is unavailable, and whether the media studio opens in place of the chat. Capabilities that are
 * undefined, meaning not known yet, are kept apart from lists that are known to be empty. The
 * expected texts are Chinese, so the tests rely on that language being in effect.
 */
import { expect, test, vi } from "vitest";
import type { VelmoraCapabilities } from "../../../../shared/account/account-records.ts";
import type { ProviderSettings } from "../../../../shared/providers/provider-settings.ts";
import { velmoraCapabilityLines } from "./capability-lines.ts";
import { hasCustomRoute, velmoraLlmUnavailableReason } from "./language-model-reason.ts";
import { openVelmoraMediaOnlyWorkspace } from "./media-only-workspace.ts";

/**
 * Every list is empty unless a test fills it, so a test names only the models that matter to it.
 */
const capabilities = (models: Partial<VelmoraCapabilities>): VelmoraCapabilities => ({
  siteId: "production",
  checkedAt: "2026-01-05T09:00:00.000Z",
  llm: [],
  image: [],
  video: [],
  unsupportedMedia: [],
  ...models,
});

test("a key's models are listed by kind, with the names that people know", () => {
  expect(velmoraCapabilityLines(undefined)).toEqual(["可用模型尚未检测，请刷新模型目录。"]);
  const models = capabilities({ video: ["wan3.0-video", "new-video"], llm: ["gpt"] });
  // The lines come in the fixed order image, video, llm, whatever the order of the object. An id
  // without a known label, such as "new-video", is shown as it is.
  expect(velmoraCapabilityLines(models)).toEqual(["图片：暂未授权", "视频：WAN 3.0、new-video", "聊天：gpt"]);
});

test("only a key that is known to have no language model keeps the user from chatting", () => {
  expect(velmoraLlmUnavailableReason(undefined, false)).toBeNull();
  expect(velmoraLlmUnavailableReason(capabilities({ llm: ["gpt"] }), false)).toBeNull();
  // The same capabilities as in the next case; only the custom route makes the difference, because
  // prompts then don't depend on the key.
  expect(velmoraLlmUnavailableReason(capabilities({ image: ["picture"] }), true)).toBeNull();
  expect(velmoraLlmUnavailableReason(capabilities({ image: ["picture"] }), false)).toContain("只有图片和视频模型");
  expect(velmoraLlmUnavailableReason(capabilities({}), false)).toContain("没有语言模型");
});

// A bound provider takes precedence over the active one, which counts only when the binding is
// null. In the last case "off" is bound but disabled, and the result is false even though the
// active provider "own" is enabled: there is no second try.
test.each([
  ["the bound provider", "own", "account-velmora", true],
  ["the active provider without a binding", null, "own", true],
  ["the account", "account-velmora", "own", false],
  ["a disabled provider", "off", "own", false],
])("prompts go to %s", (_, reasoning, activeProviderId, expected) => {
  const providers = [
    { id: "own", enabled: true },
    { id: "off", enabled: false },
    { id: "account-velmora", enabled: true },
  ];
  const modelBindings = { reasoning: { providerId: reasoning, model: "" } };
  // The cast is needed because only the fields that hasCustomRoute reads are filled in.
  expect(hasCustomRoute({ activeProviderId, providers, modelBindings } as ProviderSettings)).toBe(expected);
});

// Pictures win when a key has both kinds. One language model is enough to keep the studio closed,
// and so is a key without any models.
test.each([
  [{ image: ["picture"], video: ["film"] }, "image"],
  [{ video: ["film"] }, "video"],
  [{ image: ["picture"], llm: ["gpt"] }, null],
  [{}, null],
])("a key with %j opens the studio on %s", (models, view) => {
  const open = vi.fn();
  const studio = { open, suspendAccount() {}, resumeAccount() {}, forgetAccount() {} };
  expect(openVelmoraMediaOnlyWorkspace(capabilities(models), studio)).toBe(view !== null);
  expect(open.mock.calls).toEqual(view ? [[view]] : []);
});
