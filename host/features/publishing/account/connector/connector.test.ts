import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { answerConsentPage } from "../../../../../dev/cloudflare/oauth.ts";
import { practiceAccount, type StandInCloudflare } from "../../../../../dev/cloudflare/stand-in-cloudflare.ts";
import { startPublishingHost } from "../../publishing.fixture.ts";
import { readCloudflareSettings } from "../../settings.ts";
import { createCloudflareConnectorService } from "./connector.ts";

/** Holds the next request whose path ends so. */
function hold({ behaviour }: StandInCloudflare, ending: string) {
  // One promise tells the test that the request has arrived, the other keeps the answer back until
  // the test lets go.
  const [reached, released] = [Promise.withResolvers<void>(), Promise.withResolvers<undefined>()];
  // Takes the place of an earlier hook. Once released, later requests with the same ending pass
  // without a wait, as the promise stays resolved.
  behaviour.before = (path) => {
    if (!path.endsWith(ending)) return undefined;
    reached.resolve();
    return released.promise;
  };
  return { reached: reached.promise, release: () => released.resolve(undefined) };
}

test("one account is connected, probed, sealed on disk, and there after a restart", { tags: "posix" }, async () => {
  const { host, connect, folder, restart } = await startPublishingHost();
  expect(await connect()).toMatchObject({
    phase: "connected",
    account: practiceAccount,
    capabilities: { pages: { state: "available" }, r2: { state: "available" }, workersAi: { state: "available" } },
    page: expect.stringContaining("授权成功"),
  });
  const { apiToken } = await host.requireWorkersAiCredentials("transcription");
  const file = join(folder, "cloudflare-oauth.json");
  expect(readFileSync(file, "utf8")).not.toContain(apiToken);
  // The mask drops the bits for the type of file: 0o100600 becomes 0o600, which is reading and
  // writing for the owner alone.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(await restart().refreshCloudflareConfig()).toMatchObject({
    authStatus: "authorized",
    workersAiOAuthStatus: "available",
  });

  // The envelope's schema takes version 1 only. A file that can't be understood must show as an
  // error, not as if there had never been a connection.
  writeFileSync(file, '{"version":2,"encryptedCredential":""}');
  expect((await restart().cloudflareAction("getSnapshot")).phase).toBe("error");
});

test("the connection can be read while the disk takes nothing", async () => {
  const { connect, restart } = await startPublishingHost();
  await connect();
  const host = restart();
  // `expect.fail` throws, so any write through this writer fails as on a full disk.
  vi.spyOn(host.workbenchStateWriter, "write").mockImplementation(() => expect.fail("ENOSPC"));
  expect(await host.refreshCloudflareConfig()).toMatchObject({ authStatus: "authorized" });
});

test("of many accounts none is used until one is chosen, and a denial keeps the choice", async () => {
  const { host, cloudflare, connect } = await startPublishingHost();
  // 60 accounts are more than the 50 asked for in a page, and the first comes once more at the
  // end. The 61 entries must shrink to 60 in the snapshot.
  const accounts = Array.from({ length: 60 }, (_, at) => ({ id: `account-${at}`, name: `Team ${at}` }));
  cloudflare.behaviour.accounts = [...accounts, accounts[0]!];
  expect(await connect()).toMatchObject({ phase: "select-account", accounts, checkedAt: null });
  // Without a chosen account `resolveCredentials` gives null, though the tokens themselves are
  // good.
  await expect(host.requireWorkersAiCredentials("transcription")).rejects.toThrow("连接已失效");
  expect((await host.cloudflareAction("selectAccount", "foreign")).phase).toBe("select-account");

  // R2 is refused with 403 and the models answer 404, while 0 lets the other requests through. As
  // not every probe is refused, the check doesn't go on to renew the token.
  cloudflare.behaviour.before = (path) => {
    const status = path.endsWith("/buckets") ? 403 : path.endsWith("/search") ? 404 : 0;
    return status ? new Response(null, { status }) : undefined;
  };
  const chosen = await host.cloudflareAction("selectAccount", "account-55");
  expect(Object.values(chosen.capabilities).map(({ state }) => state)).toEqual([
    "available",
    "needs-permission",
    "unavailable",
  ]);
  // The snapshot must equal the earlier one in full, `checkedAt` included, so a denied attempt
  // leaves no trace but its page.
  expect(await connect("deny")).toEqual({ ...chosen, page: expect.stringContaining("已取消授权") });
});

test("a forged callback leaves the attempt alive, and a withheld scope fails it", async () => {
  const { cloudflare, beginConnecting, connect } = await startPublishingHost();
  const { connecting, address } = await beginConnecting();
  const callback = new URL(address).searchParams.get("redirect_uri");
  // Neither a wrong state nor another path may end the attempt: the real consent below still has
  // to reach the same server.
  expect((await fetch(`${callback}?code=x&state=forged`)).status).toBe(400);
  expect((await fetch(`${callback}/other`)).status).toBe(404);
  cloudflare.behaviour.withheldScopes = ["ai:write"];
  expect((await answerConsentPage(address, "allow")).status).toBe(400);
  expect(await connecting).toMatchObject({ phase: "error", message: expect.stringContaining("required permissions") });
  // The error of the failed attempt is gone after a denial, and there is no earlier credential to
  // go back to.
  expect((await connect("deny")).phase).toBe("disconnected");
});

test("a cancel after the code was taken restores the earlier credential, as a renewal has left it meanwhile", async () => {
  const { host, cloudflare, connect, beginConnecting, restart } = await startPublishingHost();
  // 29 seconds lie within the 30 that a renewal is made ahead, so every use of the credential
  // renews it.
  cloudflare.behaviour.tokenLifetimeSeconds = 29;
  await connect();
  const { connecting, address } = await beginConnecting();
  // Renews the earlier credential while the second attempt is open. The refresh token known when
  // that attempt began is now used up.
  await host.requireWorkersAiCredentials("transcription");
  const probe = hold(cloudflare, "/pages/projects");
  // Not awaited yet: the page comes only after the probe, which is held until the cancel has been
  // made.
  const browser = answerConsentPage(address, "allow");
  await probe.reached;
  await host.cloudflareAction("cancel");
  probe.release();
  expect(await (await browser).text()).toContain("已取消授权");
  await connecting;
  // This check renews again, so it succeeds only if the cancel brought back the renewed token. The
  // restart asks the same of the file.
  expect((await host.cloudflareAction("check")).phase).toBe("connected");
  expect((await restart().cloudflareAction("check")).phase).toBe("connected");
});

test("a renewal that a cancel overtakes keeps its new refresh token", async () => {
  const { host, cloudflare, connect } = await startPublishingHost();
  cloudflare.behaviour.tokenLifetimeSeconds = 29;
  await connect();
  const renewal = hold(cloudflare, "/token");
  const checking = host.cloudflareAction("check");
  await renewal.reached;
  // The cancel voids the work in flight while the server's answer is still held back.
  await host.cloudflareAction("cancel");
  renewal.release();
  await checking;
  expect((await host.cloudflareAction("check")).phase).toBe("connected");
});

// A 401 means that the refresh token is dead, so the credential goes from the disk too. A 500 says
// nothing about the token: the error is only in memory, and the file still connects after a
// restart.
test.each([
  [401, "disconnected", "disconnected"],
  [500, "error", "connected"],
])("a renewal answered with %i leaves %s, and after a restart %s", async (status, phase, later) => {
  const { host, cloudflare, connect, restart } = await startPublishingHost();
  cloudflare.behaviour.tokenLifetimeSeconds = 29;
  await connect();
  cloudflare.behaviour.before = () => new Response("no", { status });
  expect((await host.cloudflareAction("check")).phase).toBe(phase);
  // `getSnapshot` only loads the file and sends nothing, so the failing answers play no part here.
  expect((await restart().cloudflareAction("getSnapshot")).phase).toBe(later);
});

test("a disconnect forgets the credential even if Cloudflare can't be told", async () => {
  const { host, cloudflare, connect, restart } = await startPublishingHost();
  await connect();
  // With the server gone the revocation can't be confirmed, but the local credential must go all
  // the same.
  cloudflare.close();
  expect(await host.cloudflareAction("disconnect")).toMatchObject({
    phase: "disconnected",
    message: "Cloudflare remote revoke was not confirmed.",
  });
  expect((await restart().refreshCloudflareConfig()).authStatus).toBe("unauthorized");
});

test("a taken port, a missing browser and a user who never answers each end the attempt", async () => {
  const { cloudflare } = await startPublishingHost();
  const options = {
    settings: await readCloudflareSettings(undefined),
    store: { read: async () => null, write: async () => {}, clear: async () => {} },
    // Opens nothing, so no callback ever arrives and only the timeout can end the last attempt.
    openExternal: async () => {},
    callbackPort: 0,
  };
  const connect = (changes: object) => createCloudflareConnectorService({ ...options, ...changes }).connect();
  expect((await connect({ callbackPort: Number(new URL(cloudflare.origin).port) })).phase).toBe("error");
  expect((await connect({ openExternal: () => Promise.reject(new Error("none")) })).phase).toBe("error");
  expect((await connect({ timeoutMs: 1 })).message).toBe("Cloudflare authorization timed out.");
});
