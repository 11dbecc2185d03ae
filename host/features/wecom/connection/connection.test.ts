/*
 * Runs the connection through a whole practice host, from the first login to the client process
 * itself. Each test starts its own host, and most then set faults on the practice company to make
 * single commands hang, fail or answer nonsense. The checks compare what the user sees with what
 * was opened, stored or called. The connection is fetched anew through a function, because a
 * restart replaces it.
 */
import { appendFileSync, globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { isRunning, startConnected, startWithWecom } from "../practice.fixture.ts";
import { createWecomCommandRunner } from "../runtime/runner.ts";

test("a login opens its whole link, outlives a restart, feeds the agenda, and leaves nothing once it is ended", async () => {
  const run = await startConnected();
  expect(run.opened).toEqual([expect.stringMatching(/scode=practice-\d+$/)]);
  await run.restart({ atSamePath: true });
  // The status comes first: a new service shows "disconnected" until an answer has been projected
  // into its snapshot.
  const { fingerprint: accountId } = await run.connection().status();
  expect(run.connection().snapshot()).toMatchObject({ accountLabel: "练习账号", botLabel: "练习机器人" });
  for (const source of ["wecom_calendar", "wecom_todo"] as const) {
    expect((await run.host.refreshAgendaSource({ source, accountId })).health.error).toBeFalsy();
  }

  const parameters = { url: "https://doc.weixin.qq.com/smartpage/a1_handbook" };
  const readPage = () => run.host.wecomWorkspaceConnector.execute({ operation: "smartpage.pages.get", parameters });
  const sources = () => globSync(join(run.host.knowledgeBaseVaultDir, ".sources/wecom/*.md"));
  await readPage();
  const logins = () => globSync(join(run.host.storageRoot, "wecom/**/login.json"));
  // A forced login gets a new fingerprint, and the single login.json proves that the earlier one
  // was not kept beside it.
  expect((await run.connection().connect({ force: true })).fingerprint).not.toBe(accountId);
  expect(logins()).toHaveLength(1);
  await readPage();
  // Reading the same page under the new login must not store it a second time.
  expect(sources()).toHaveLength(1);
  await run.connection().disconnect();
  expect([logins(), (await run.connection().status()).connected]).toEqual([[], false]);
});

test("the agenda never waits for a client that hangs, and hears of a lost login with the next refresh", async () => {
  const run = await startConnected();
  const { company } = run;
  await run.restart({ atSamePath: true });
  company.change({ faults: { "auth.show": "hang" } });
  // Counted before the agenda is asked, so the equal count below proves that no command was
  // started, not even one that hangs.
  const { length: earlier } = company.calls("auth.show");
  const shown = () => run.host.getAgendaConnections();
  const [calendar] = await shown();
  expect(calendar).toMatchObject({ source: "wecom_calendar", state: "connected", accountLabel: "练习账号" });
  expect(company.calls("auth.show")).toHaveLength(earlier);

  // Being offline says nothing of the login, and asks for no other.
  company.change({ faults: { "identity.whoami": "offline" } });
  await expect(run.connection().connect()).rejects.toThrow("WECOM_STATUS_UNAVAILABLE");
  // The one link is that of startConnected; the failed connect added none.
  expect(run.opened).toHaveLength(1);
  // Makes the logins made so far invalid, as if the company had ended them.
  company.change({ faults: {}, loginsValidFrom: Date.now() });
  await expect(run.host.refreshAgendaSource(calendar!)).rejects.toThrow("AGENDA_SOURCE_DISCONNECTED");
  expect((await shown())[0]).toMatchObject({ state: "offline" });
});

test("half a link is never opened, and a login whose identity failed needs no second scan", async () => {
  const { company, connection, opened } = await startWithWecom();
  company.change({ faults: { "auth.init": "half-link" } });
  await expect(connection().connect()).rejects.toThrow("WECOM_AUTH_INIT_QR");
  expect(opened).toEqual([]);
  company.change({ faults: { "identity.whoami": "nonsense" } });
  await expect(connection().connect()).rejects.toThrow("WECOM_AUTH_IDENTITY_SCHEMA");
  await connection().status();
  // The failure must survive the status call just before.
  expect(connection().snapshot().state).toBe("failed");
  company.change({ faults: {} });
  await connection().connect();
  // One link in three attempts: the half link was never opened, the second attempt opened its own,
  // and the third used the scan already made.
  expect([opened.length, connection().snapshot().state]).toEqual([1, "connected"]);
});

test("a changed client is installed again, and one that hangs is ended", async () => {
  const { host, company, connection } = await startConnected();
  const [executablePath = ""] = globSync(join(host.storageRoot, "wecom-cli/*/*/wecom-cli"));
  // Changes the installed file, which the next status must notice and replace.
  appendFileSync(executablePath, "# changed");
  expect((await connection().status()).connected).toBe(true);
  expect(readFileSync(executablePath, "utf8")).not.toContain("changed");

  company.change({ faults: { "todo.list": "hang" } });
  const runner = createWecomCommandRunner({ executablePath, configRoot: host.storageRoot });
  await expect(runner.run(["todo", "list"], { timeoutMs: 500 })).rejects.toThrow("WeCom command timed out");
  // The timeout alone isn't enough: the process must be gone too.
  expect(company.calls("todo.list").filter(isRunning)).toEqual([]);
});
