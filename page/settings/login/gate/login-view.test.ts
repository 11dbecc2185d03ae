/*
 * Checks how a connection's status and error become the view of the login gate: whether it shows,
 * what it says and whether a key can be submitted. The view is a plain object, so no page is
 * needed. The expected texts are the Chinese ones.
 */
import { expect, onTestFinished, test } from "vitest";
import type { AccountErrorCode } from "../../../../shared/account/account-errors.ts";
import { useGatewayOrigin } from "../../../../shared/account/sites.ts";
import { buildVelmoraLoginView } from "./login-view.ts";

/**
 * The message is English on purpose: a test can tell that it wasn't passed on. Without a supportId
 * the property is absent, not undefined.
 */
const error = (code: AccountErrorCode, supportId?: string) => ({
  code,
  message: "Words of the host",
  retryable: true,
  ...(supportId && { supportId }),
});

test("a connected account opens the workbench, unless it has no workspace yet", () => {
  // An error alone doesn't show the gate; with "connected" below, it is the code
  // workspace_setup_required that does.
  expect(buildVelmoraLoginView("offline_cached", error("network_unavailable")).visible).toBe(false);
  expect(buildVelmoraLoginView("connected", error("workspace_setup_required"))).toMatchObject({
    visible: true,
    message: expect.stringContaining("工作区"),
  });
});

test("a failure is told in our words, with the gateway's request number", () => {
  // The title for reconnecting is used only when the gateway has an origin. The setting is shared,
  // so it is taken back when the test ends.
  useGatewayOrigin("https://velmora.test");
  onTestFinished(() => useGatewayOrigin(undefined));
  const { title, message, messageTone } = buildVelmoraLoginView("reauth_required", error("credential_corrupt", "r-7"));
  expect(title).toBe("重新连接 Velmora");
  // Allows no capital letters besides those of "API Key", so the host's "Words" would fail it.
  expect(message).toMatch(/^[^A-Z]*API Key[^A-Z]*。 请求编号：r-7$/);
  expect(messageTone).toBe("error");
});

// The same code under two statuses: only "reauth_required" means that the key had been saved
// before.
test("a saved key that was revoked is told as that, and not as a typing error", () => {
  expect(buildVelmoraLoginView("reauth_required", error("invalid_api_key")).message).toContain("已失效");
  expect(buildVelmoraLoginView("unconfigured", error("invalid_api_key")).message).toContain("请核对");
});

test("no key can be submitted while one is checked, or where none can be kept", () => {
  expect(buildVelmoraLoginView("validating", null)).toMatchObject({ submitDisabled: true, buttonLabel: "正在连接..." });
  expect(buildVelmoraLoginView("secure_storage_unavailable", null).submitDisabled).toBe(true);
  expect(buildVelmoraLoginView("unconfigured", null).submitDisabled).toBe(false);
});
