/*
 * Drives `submitLogin` with a stubbed host, loading overlay and refreshes, and checks the state
 * after success, failure and a connection that changed meanwhile. Each test settles `connect`
 * itself, and so decides whether the host answers before the login starts or while it waits.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { AccountConnectionResult } from "../../../../bridge/channels/account.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { accountState } from "../../../shell/state/account.ts";
import { account, catalog, connection, hostFailure } from "./accounts.fixture.ts";
import { changeSite } from "./change-site.ts";
import { type LoginPage, submitLogin } from "./submit-login.ts";

const answer: AccountConnectionResult = {
  account: connection(),
  catalog: catalog("one"),
  defaults: null,
  selectedModelIds: ["one"],
  workspace: null,
};

let page: LoginPage;
let connect: PromiseWithResolvers<AccountConnectionResult>;
beforeEach(() => {
  // A new promise for each test, since one that is settled can't be settled again. The stub hands
  // it out as it is, so a test may resolve or reject it before it calls `submit`.
  connect = Promise.withResolvers();
  Object.assign(globalThis, { corvantaApi: { connectAccount: () => connect.promise } });
  page = {
    state: { ...accountState(), velmoraLoginScreen: "api-key", settingsSaveStatus: "" },
    loading: {
      beginAccountLoading: vi.fn(),
      startAccountOpeningVideo: vi.fn(),
      finishAccountLoading: vi.fn(async () => {}),
    },
    render: vi.fn(),
    refreshWorkbench: vi.fn(async () => {}),
    refreshUsage: vi.fn(async () => {}),
    refreshModels: vi.fn(),
  };
});

/**
 * The site is "test", while the account of the fixtures belongs to "production"; this shows which
 * of the two ends up in the state.
 */
const submit = () => submitLogin(page, { siteId: "test", takeKey: () => "sk-key" });

test("the overlay stays until the workbench is there and the opening is over", async () => {
  const login = submit();
  expect(page.state.accountConnectPending).toBe(true);
  const opening = Promise.withResolvers<void>();
  // Has to be set before the host answers, because the login calls this only after that. While
  // `opening` is unsettled, the login can't end.
  vi.mocked(page.loading.finishAccountLoading).mockReturnValue(opening.promise);
  connect.resolve(answer);
  await eventually(() => expect(page.loading.finishAccountLoading).toHaveBeenCalledWith(true));
  expect(page.refreshWorkbench).toHaveBeenCalled();
  // The workbench has been refreshed by now, but the login still counts as pending until the
  // opening is over.
  expect(page.state.accountConnectPending).toBe(true);
  opening.resolve();
  await login;
  expect(page.state).toMatchObject({
    accountConnectPending: false,
    account: { connection: answer.account, selectedModelIds: ["one"] },
    settingsSaveStatus: "Velmora connected.",
  });
});

// The host accepts the key but reports an error within the connection. That isn't a failed login:
// the error stays in the state, and the models aren't refreshed.
test("an account without its workspace stays as it is told", async () => {
  const error = { code: "workspace_setup_required", message: "", retryable: true } as const;
  connect.resolve({ ...answer, account: connection({ error }) });
  await submit();
  expect(page.state.account?.connection.error).toBe(error);
  expect(page.state.settingsSaveStatus).toBe("Velmora connected; workspace setup is still required.");
  expect(page.refreshModels).not.toHaveBeenCalled();
});

// The code decides the status. An invalid key leads back to "unconfigured", whereas a corrupt
// credential asks for a new login.
test.each([
  ["invalid_api_key", "unconfigured"],
  ["credential_corrupt", "reauth_required"],
  ["secure_storage_unavailable", "secure_storage_unavailable"],
])("%s leaves the account %s and what was known of it in place", async (code, status) => {
  page.state.account = account();
  connect.reject(hostFailure(code));
  await submit();
  expect(page.loading.finishAccountLoading).toHaveBeenCalledWith(false);
  expect(page.state.accountConnectPending).toBe(false);
  // The hint and the selected models come from the account that was there before, the site from
  // the failed attempt.
  expect(page.state.account).toMatchObject({
    connection: { status, siteId: "test", keyHint: "-key", error: { code } },
    selectedModelIds: ["one", "two"],
  });
});

test.each([
  ["an answer", () => connect.resolve(answer)],
  ["a failure", () => connect.reject(hostFailure("invalid_api_key"))],
])("%s that comes after the connection has changed otherwise changes nothing", async (_, settle) => {
  const login = submit();
  // Raises the connection generation, so the login that still waits no longer owns the state.
  changeSite(page.state, "production");
  // Another login runs by now.
  page.state.accountConnectPending = true;
  // A deep copy, because the state is changed in place and a mere reference would equal itself
  // whatever happened.
  const before = structuredClone(page.state);
  // Forgets the drawings made so far, so that the check below counts only those after the late
  // answer.
  vi.mocked(page.render).mockClear();
  settle();
  await login;
  expect(page.state).toEqual(before);
  expect(page.render).not.toHaveBeenCalled();
  expect(page.loading.finishAccountLoading).not.toHaveBeenCalled();
});
