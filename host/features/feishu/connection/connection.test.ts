/*
 * Drives the agenda's Feishu connection through a whole host: connecting, refreshing, cancelling,
 * disconnecting and starting again. Each test opens its own agenda from the fixture, bends
 * `feishu.behaviour` or `browser` to set up a situation, and then checks what the host reports,
 * which pages were opened and which client commands ran. `start()` makes a further host over the
 * same stored state, so what it knows before any new connect must come from disk. The steps within
 * a test build on each other and can't be reordered.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { newTask, PRACTICE_USER } from "../../../../dev/feishu/company.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { openFeishuAgenda } from "../feishu.fixture.ts";

// The tests start real child processes, whose pids some of them probe, so Vitest's default of five
// seconds would be too tight.
vi.setConfig({ testTimeout: 120_000 });

const plan = "https://practice.feishu.cn/wiki/wikPracticePlan";
/**
 * Nobody keeps the controller, so this signal never aborts. It serves calls that must be given one
 * but aren't meant to be stopped.
 */
const signal = new AbortController().signal;

test("nothing is installed for a user who never connects; connected and disconnected both outlast a restart", async () => {
  const { host, folder, feishu, browser, today, connect, start } = await openFeishuAgenda();
  expect([await host.getAgendaConnections(), (await today()).sourceHealth]).toEqual([[], []]);
  // The runtime hands the client's installer on as a callback, so looking at the connections and
  // the agenda must not trigger an install.
  expect(existsSync(join(folder, "runtimes"))).toBe(false);

  // Both calls begin before a page waits, so they have to share one authorization. Two separate
  // ones would open four pages instead of two.
  const [connection] = await Promise.all([connect(), connect()]);
  expect(connection).toMatchObject({ state: "connected", accountId: PRACTICE_USER });
  expect(browser.opened.map((link) => new URL(link).pathname)).toEqual(["/page/launcher", "/device"]);

  const second = start();
  // This host never connects. It can refresh only because the account was stored by the first one.
  expect(await second.refresh()).toMatchObject({ changedCount: 2 });
  await second.disconnect();
  // Counted after the disconnect, so that the equal count below proves the third start and its
  // denied refresh ran no client command. With no stored account, `restoreConnection` returns
  // before it asks the client.
  const callCount = feishu.calls.length;
  const third = start();
  expect(await third.host.getAgendaConnections()).toEqual([]);
  await expect(third.refresh()).rejects.toThrow("AGENDA_SOURCE_POLICY_DENIED");
  expect(feishu.calls).toHaveLength(callCount);
});

test("a start shows what it had at once, marks it as old while offline, and recovers", async () => {
  const { feishu, connect, refresh, start } = await openFeishuAgenda();
  await connect();
  await refresh("feishu_calendar");
  const status = Promise.withResolvers<void>();
  // Holds back the answer about the account, so whatever the next host shows before `resolve()`
  // can't have waited for Feishu.
  feishu.behaviour.holds.set("auth status", status.promise);
  feishu.behaviour.isOffline = true;
  const next = start();
  const meeting = async () => (await next.today()).today.scheduled;
  expect(await meeting()).toMatchObject([{ title: "产品周会（练习）", location: "三楼会议室" }]);

  status.resolve();
  await eventually(() => expect(next.events).toContainEqual({ type: "snapshot-invalidated" }));
  expect(await meeting()).toMatchObject([{ cacheState: "stale" }]);
  // Calendar and tasks are two sources of one account, so a single failed check marks both as
  // offline.
  expect((await next.today()).sourceHealth).toMatchObject(Array(2).fill({ connectionState: "offline", stale: true }));

  feishu.behaviour.isOffline = false;
  // Only the calendar is refreshed, yet both connections must recover, since they hang on the same
  // account.
  await next.refresh("feishu_calendar");
  expect(await meeting()).toMatchObject([{ cacheState: "fresh" }]);
  expect(await next.host.getAgendaConnections()).toMatchObject(Array(2).fill({ state: "connected" }));
});

test("every failed connect can be tried again at once", async () => {
  const { feishu, browser, connect } = await openFeishuAgenda();
  const failsWith = (diagnosticsId: unknown) =>
    expect(connect()).rejects.toMatchObject({ envelope: { diagnosticsId } });
  feishu.behaviour.faults.set("config init", "half a link");
  await failsWith("lark-config-init");
  // A link that arrived only in part must not reach the browser.
  expect(browser.opened).toEqual([]);

  Object.assign(browser, { exists: false, approves: false });
  await failsWith("lark-browser");
  // Signal 0 delivers nothing and throws when the process is gone. There is no `eventually` here,
  // so the client must already have ended by the time the connect fails.
  expect(() => process.kill(feishu.calls.at(-1)!.pid, 0)).toThrow();

  Object.assign(browser, { exists: true, approves: true });
  // The mock answers every lookup until it is restored, so each `auth status` dies however often
  // it is tried, and other commands meet no fault.
  vi.spyOn(feishu.behaviour.faults, "get").mockImplementation((command) =>
    command === "auth status" ? "dies" : undefined,
  );
  await failsWith(expect.stringMatching(/^lark-/));
  vi.restoreAllMocks();
  expect(await connect()).toMatchObject({ state: "connected" });
});

test("a user who has closed the page and connects again gets the same page back", async () => {
  const { feishu, browser, callsOf, connect } = await openFeishuAgenda();
  browser.approves = false;
  const first = connect();
  // The second connect must come while a page waits, because `reopenWaitingPage` does nothing
  // before that.
  await eventually(() => expect(browser.opened).toHaveLength(1));
  const second = connect();
  await eventually(() => expect(browser.opened).toHaveLength(2));
  expect(browser.opened[1]).toBe(browser.opened[0]);
  browser.approves = true;
  // The flag above counts for pages opened from now on; the one already open needs its own
  // approval.
  feishu.approve(browser.opened[0]!);
  expect(await Promise.all([first, second])).toMatchObject(Array(2).fill({ state: "connected" }));
  // A second run would mean that the later connect had begun its own setup instead of joining the
  // first.
  expect(callsOf("config init")).toHaveLength(1);
});

test("a company that withholds a permission keeps nobody from connecting, and the permission can be added later", async () => {
  const { host, feishu, browser, connect, refresh, today } = await openFeishuAgenda();
  feishu.behaviour.withheldScopes = ["calendar:calendar.event:read"];
  expect(await connect()).toMatchObject({ state: "connected", error: null });
  const lacking = { error: { messageKey: "agenda.permissionMissing" } };
  expect(await host.getAgendaConnections()).toMatchObject([lacking, { error: null }]);
  expect(await refresh()).toMatchObject({ changedCount: 2 });
  expect((await today()).sourceHealth).toMatchObject([lacking, { syncState: "synced" }]);
  // Asking for one source by name makes its permission a must, so this fails where the general
  // connect above succeeded without the calendar.
  const addCalendar = () => host.connectAgendaSource({ source: "feishu_calendar" });
  await expect(addCalendar()).rejects.toThrow("agenda.permissionMissing");

  feishu.behaviour.withheldScopes = [];
  expect(await addCalendar()).toMatchObject({ error: null });
  expect(await refresh("feishu_calendar")).toMatchObject({ projectionCount: 2 });

  // The client still takes the login for valid, and only another one helps.
  feishu.behaviour.faults.set("task tasks list", "is refused");
  await expect(refresh()).rejects.toThrow("agenda.permissionMissing");
  expect(await host.getAgendaConnections()).toMatchObject([{ error: null }, lacking]);
  // The granted scopes look complete at this point, so the extra page below proves that the
  // refusal by Feishu leads to a new login.
  const pageCount = browser.opened.length;
  expect(await connect()).toMatchObject({ error: null });
  expect(browser.opened).toHaveLength(pageCount + 1);
});

test("a company that allows tasks only to be read keeps edits waiting for the permission, and says so", async () => {
  const { host, feishu, user, connect, refresh, edit, item, today, callsOf } = await openFeishuAgenda();
  feishu.behaviour.withheldScopes = ["task:task:write"];
  const readOnly = { error: { messageKey: "agenda.writePermissionMissing" } };
  expect(await connect()).toMatchObject({ state: "connected", ...readOnly });
  expect(await refresh()).toMatchObject({ changedCount: 2 });
  await edit(await item("纪要"), { title: "新纪要" });
  await refresh();
  expect((await today()).sourceHealth).toMatchObject([{ error: null }, { syncState: "pending_push", ...readOnly }]);
  // The edit is held back before any command is sent, rather than sent and refused.
  expect(callsOf("task tasks patch")).toEqual([]);
  await expect(connect()).rejects.toThrow("agenda.permissionMissing");

  feishu.behaviour.withheldScopes = [];
  expect(await connect()).toMatchObject({ error: null });
  await refresh();
  // The edit made before the permission was granted goes out with the first refresh after it,
  // without being entered again.
  expect(user.tasks[1]!.summary).toBe("新纪要");
  expect(await host.getAgendaConnections()).toMatchObject([{ error: null }, { error: null }]);
});

test("where a company allows neither calendar nor tasks, the login still serves documents", async () => {
  const { host, feishu, connect } = await openFeishuAgenda();
  expect(await host.hasFeishuLogin()).toBe(false);
  feishu.behaviour.withheldScopes = ["calendar:calendar:read", "task:task:read", "task:task:write"];
  await expect(connect()).rejects.toThrow("agenda.permissionMissing");
  // The failed connect leaves no agenda account, but the login itself remains and is enough for
  // the document below.
  expect([await host.getAgendaConnections(), await host.hasFeishuLogin()]).toEqual([[], true]);
  expect((await host.feishuWorkspaceConnector!.fetchDocument(plan, signal)).title).toContain("项目计划");
});

test("a login that has run out keeps the account with what was last synced, and takes no tasks of the application's", async () => {
  const { feishu, connect, refresh, start, today } = await openFeishuAgenda();
  await connect();
  await refresh("feishu_calendar");
  Object.values(feishu.company.logins)[0]!.isStale = true;
  const next = start();
  // A login that merely needs refreshing still counts as signed in, unlike the expired one further
  // down.
  expect(await next.refresh()).toMatchObject({ changedCount: 2 });
  await next.host.dispose();
  feishu.expireLogins();
  await expect(refresh()).rejects.toThrow("agenda.permissionMissing");
  const signedOut = { accountId: PRACTICE_USER, error: { messageKey: "agenda.authorizationFailed" } };
  expect(await today()).toMatchObject({
    today: { scheduled: [{ title: "产品周会（练习）", cacheState: "stale" }] },
    backlog: [{}, {}],
    sourceHealth: [signedOut, signedOut],
  });

  const third = start();
  await expect(third.refresh()).rejects.toThrow("agenda.authorizationFailed");
  expect(await third.host.getAgendaConnections()).toMatchObject(Array(2).fill({ state: "offline", ...signedOut }));
  expect(await third.connect()).toMatchObject({ state: "connected", error: null });
  // No refresh is called after the connect, so connecting must itself have brought the calendar up
  // to date.
  expect((await third.today()).today.scheduled).toMatchObject([{ cacheState: "fresh" }]);
});

test("settings that have lost their secret, as on another computer, are made anew", async () => {
  const { feishu, browser, connect, disconnect } = await openFeishuAgenda();
  await connect();
  await disconnect();
  feishu.company.logins = {};
  expect(await connect()).toMatchObject({ state: "connected" });
  // One launcher page belongs to each connect. Reusing the old settings would leave the count at
  // one.
  expect(browser.opened.filter((link) => link.includes("/page/launcher"))).toHaveLength(2);
});

test("a connect that waits for the browser can be cancelled", async () => {
  const { host, feishu, browser, connect } = await openFeishuAgenda();
  browser.approves = false;
  // The handler is attached at once, so the rejection is caught even though it is awaited only
  // after the cancel.
  const failure = connect().catch((error) => error.envelope.diagnosticsId);
  await eventually(() => expect(browser.opened).toHaveLength(1));
  await host.cancelFeishuAuthorization();
  expect(await failure).toBe("lark-authorization-cancelled");
  const { pid } = feishu.calls.at(-1)!;
  await eventually(() => expect(() => process.kill(pid, 0)).toThrow());
  browser.approves = true;
  expect(await connect()).toMatchObject({ state: "connected" });
});

test("whatever is cancelled while the client is still being installed opens no page later", async () => {
  const { host, folder, feishu, browser, options, connect, start } = await openFeishuAgenda();
  const cancelled = expect(connect()).rejects.toThrow("agenda.authorizationFailed");
  await host.cancelFeishuAuthorization();
  await cancelled;
  expect(browser.opened).toEqual([]);

  feishu.behaviour.withheldScopes = ["calendar:calendar.event:read"];
  await connect();
  const { length: pageCount } = browser.opened;
  // Removing the installed client forces the next host to install it again, which the held
  // `settingsOf` then keeps unfinished.
  rmSync(join(folder, "runtimes"), { recursive: true });
  const { settingsOf } = options.standIns;
  const download = Promise.withResolvers<void>();
  const asked = vi.fn();
  options.standIns.settingsOf = () => {
    asked();
    return download.promise.then(settingsOf);
  };
  const next = start().host;
  const stopped = new AbortController();
  const attempts = [
    next.connectAgendaSource({ source: "feishu_calendar" }),
    next.feishuWorkspaceConnector!.fetchDocument(plan, stopped.signal),
  ].map((attempt) => expect(attempt).rejects.toThrow());
  // Cancelling before the install has begun would test a different moment.
  await eventually(() => expect(asked).toHaveBeenCalled());
  await next.cancelFeishuAuthorization();
  stopped.abort();
  await Promise.all(attempts);
  // Released only after both attempts have failed, so that anything they left running could now go
  // on and open a page.
  download.resolve();
  // The next check of the account comes after whatever the two have left behind.
  expect(await next.refreshAgendaSource({ source: "feishu_task", accountId: PRACTICE_USER })).toMatchObject({
    changedCount: 2,
  });
  expect(browser.opened).toHaveLength(pageCount);
});

test("quitting ends a waiting authorization, whose sealed attempt doesn't block the next start", async () => {
  const { host, folder, feishu, browser, callsOf, connect, start } = await openFeishuAgenda();
  browser.approves = false;
  const failure = connect().catch((error) => error.envelope.diagnosticsId);
  await eventually(() => expect(browser.opened).toHaveLength(1));
  feishu.approve(browser.opened[0]!);
  // The second `auth login` is the one that carries the device code and waits for the user.
  await eventually(() => expect(callsOf("auth login")).toHaveLength(2));
  const { words, pid } = callsOf("auth login")[1]!;
  const attempts = join(folder, "agenda/lark-auth");
  const path = join(attempts, readdirSync(attempts).find((name) => name.endsWith(".json"))!);
  const attempt = readFileSync(path, "utf8");
  // The device code must not stand in the file as plain text.
  expect(attempt).not.toContain(words[words.indexOf("--device-code") + 1]);

  await host.dispose();
  expect(await failure).toBe("lark-authorization-cancelled");
  expect(() => process.kill(pid, 0)).toThrow();

  browser.approves = true;
  // Tries an intact attempt whose process has ended, then a file cut off after its first
  // character. Neither may stop a connect.
  for (const leftBehind of [attempt, "{"]) {
    writeFileSync(path, leftBehind);
    const next = start();
    expect(await next.connect()).toMatchObject({ state: "connected" });
    await next.disconnect();
  }
});

test("when a document's authorization signs in another account, the first one's tasks never reach it", async () => {
  const { host, feishu, connect, refresh, addToFeishu, item } = await openFeishuAgenda();
  await connect();
  await addToFeishu("甲的任务");
  const other = { name: "乙", tasks: [newTask("乙的任务")], calendars: [] };
  feishu.company.users.ou_other = other;
  feishu.behaviour.signedInUser = "ou_other";
  // The document needs an authorization of its own, and that is where the other account signs in.
  await host.feishuWorkspaceConnector!.fetchDocument(plan, signal);

  // This login serves documents alone, so the agenda has no account.
  expect(await host.getAgendaConnections()).toEqual([]);
  await expect(refresh()).rejects.toThrow("AGENDA_SOURCE_POLICY_DENIED");
  await connect();
  await refresh("feishu_task", "ou_other");
  // Still one task: the first account's waiting task was not pushed into this one, and stays
  // pending below.
  expect(other.tasks).toHaveLength(1);
  expect((await item("乙的任务")).sourceRef?.accountId).toBe("ou_other");
  expect((await item("甲的任务")).syncState).toBe("pending_push");
});
