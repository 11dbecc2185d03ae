/*
 * Runs the whole login on a page with a fake bridge: typing a key, a refusal, a success, a change
 * of site and a website that doesn't open. The shell and the login are started once, and every
 * test begins by resetting the shared state and opening the key screen. What the host answers is
 * decided by the connectAccount mock, which succeeds unless a test overrides it for one call.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { useGatewayOrigin } from "../../../shared/account/sites.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { getComposerCaret, showDraftText } from "../../composer/editing/composer-text.ts";
import { el } from "../../shell/elements.ts";
import { bootstrapData, openPage } from "../../shell/fake-bridge.fixture.ts";
import { startShell } from "../../shell/glue.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { enterWelcomeSurface } from "../../shell/threads/new-thread.ts";
import { account, hostFailure } from "./account/accounts.fixture.ts";
import { startLogin } from "./glue.ts";

const connectAccount = vi.fn();

beforeAll(() => {
  useGatewayOrigin("https://velmora.test");
  // The fixture keeps the connection under "connection", while the host's answer has it under
  // "account".
  const { connection, ...rest } = account();
  connectAccount.mockResolvedValue({ account: connection, ...rest, workspace: null });
  openPage({
    connectAccount,
    getAccountBootstrap: async () => account(),
    getAccountUsage: async () => account().usage,
    refreshAccountModels: async () => account().catalog!,
    // False means that the address didn't open, which the last test relies on.
    openExternalUrl: async () => false,
  });
  startShell();
  startLogin();
});

// The account is null and the screen "methods", so the click below takes the same way in as a
// user.
beforeEach(async () => {
  state.bootstrap = bootstrapData();
  state.account = null;
  state.velmoraLoginScreen = "methods";
  // Emptied by hand, because a render leaves the typed text alone.
  key().value = "";
  render();
  await userEvent.click(find("velmora-login-use-api-key"));
});

const find = <Element extends HTMLElement>(id: string) => document.getElementById(id) as Element;
const key = () => find<HTMLInputElement>("velmora-login-key");
const message = () => find("velmora-login-message").textContent;

test("the keyboard is in the key field, and typing keeps the caret where it is", async () => {
  expect(document.activeElement).toBe(key());
  expect(el.shell.inert).toBe(true);
  // Two steps left from the end of "sk-ey" put the caret before the "e", and the "k" makes it
  // "sk-key".
  await userEvent.keyboard("sk-ey{ArrowLeft}{ArrowLeft}k");
  render();
  // Lands after that "k" only if the render kept the caret; at the end it would give "sk-key1".
  await userEvent.keyboard("1");
  expect(key().value).toBe("sk-k1ey");
});

test("a refused key is told in our words and leaves the page, and the next one opens the workbench", async () => {
  // Held open, so that the page can be looked at while the host hasn't answered.
  const answer = Promise.withResolvers<never>();
  connectAccount.mockReturnValueOnce(answer.promise);
  await userEvent.keyboard("sk-wrong{Enter}");
  expect(connectAccount).toHaveBeenLastCalledWith({ apiKey: "sk-wrong", siteId: "production" });
  // The key has left the field before there is any answer.
  expect(key().value).toBe("");
  expect(el.accountLoadingOverlay.classList).not.toContain("hidden");

  answer.reject(hostFailure("invalid_api_key"));
  // The overlay goes some time after the rejection, so the test has to wait for it.
  await eventually(() => expect(el.accountLoadingOverlay.classList).toContain("hidden"));
  expect(message()).toMatch(/^这个 API Key 无效/);
  // The focus returns only once the gate is no longer inert.
  await eventually(() => expect(document.activeElement).toBe(key()));

  enterWelcomeSurface();
  showDraftText("a kept draft");
  // The override was for one call, so this key gets the default answer. It is typed without a
  // click, which needs the focus checked above.
  await userEvent.keyboard("sk-right{Enter}");
  await eventually(() => expect(document.activeElement).toBe(el.composer));
  // The caret is expected behind the draft's last letter, not at its start.
  expect(getComposerCaret().start).toBe("a kept draft".length);
  expect(el.velmoraLoginGate.classList).toContain("hidden");
  expect(document.body.innerHTML).not.toContain("sk-right");
});

test("another site asks for its own key", async () => {
  await userEvent.keyboard("sk-production");
  await userEvent.click(document.querySelector("[data-velmora-site-help]") as HTMLElement);
  await userEvent.click(document.querySelector("[data-velmora-site=test]") as HTMLElement);
  // The key belonged to the other site and must not be sent to this one.
  expect(key().value).toBe("");
  expect(message()).toBe("请输入测试站点的 API Key。");
  await userEvent.click(key());
  // One letter redraws the gate, and the notice gives way to the view's own message, which is
  // empty here.
  await userEvent.keyboard("s");
  expect(message()).toBe("");
});

test("a website that doesn't open is told beside its link", async () => {
  await userEvent.click(find("velmora-login-register"));
  // Waits, because the message comes only after the bridge has answered.
  await eventually(() => expect(message()).toBe("无法打开 Velmora，请稍后重试。"));
});
