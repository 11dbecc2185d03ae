// Measures the agenda beside Feishu. Its floor is the client itself: every page and every write is a process.
import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runProgram } from "../../host/core/programs/run-program.ts";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import type { HostDesktop } from "../../host/host-desktop.ts";
import { AGENDA_TIMEZONE } from "../../shared/agenda/item.ts";
import type { FeishuSource } from "../../shared/agenda/source-connection.ts";
import { localDate } from "../../shared/zoned-time.ts";
import { PRACTICE_USER } from "../feishu/company.ts";
import { watched } from "./measure.ts";

/**
 * The labels below speak of five pages of tasks and three windows of events, so a change to either
 * count can make those words untrue.
 */
const taskCount = 500;
const eventCount = 1000;

export async function benchFeishu(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  // In a process of its own, so that its work isn't taken for the host's.
  const counts = [String(taskCount), String(eventCount)];
  // The child gets the place for its own data inside the shared folder, so the one removal at the
  // end covers both, and the counts as strings, because process arguments are text.
  const feishu = fork(join(import.meta.dirname, "feishu-process.ts"), [join(folder, "feishu"), ...counts]);
  // The listener is attached in the same turn as the fork, so the child's message can't arrive
  // before it. `once` resolves to the list of the event's arguments, hence the outer brackets.
  const [{ client, settings }] = await once(feishu, "message");
  // A function, because the host is started twice on the same folder: the second one begins with
  // what the first has stored.
  const start = () =>
    new CorvantaBackendHost(folder, undefined, {
      backgroundAutomationEnabled: false,
      skillLibraryRoot: join(folder, "skills"),
      standIns: { has: (name) => name === "feishu", settingsOf: async () => settings },
    });
  let host = start();
  // Takes the place of a browser: it posts to the page at once, as if the user had agreed there,
  // and tells whether that went well.
  host.options.desktop = { openAddress: async (page) => (await fetch(page, { method: "POST" })).ok } as HostDesktop;
  // Returns the work rather than doing it, since `watched` has to start it itself, up to five
  // times.
  const refresh = (source: FeishuSource) => () => host.refreshAgendaSource({ source, accountId: PRACTICE_USER });
  const snapshot = () =>
    host.getAgendaSnapshot({ anchorDate: localDate(Date.now(), AGENDA_TIMEZONE), timezone: AGENDA_TIMEZONE });
  try {
    // The user has opened the agenda, which loads the time zones; that alone takes Node some 15 ms.
    await snapshot();
    await host.connectAgendaSource({ source: "feishu_task" });
    const lines = [
      await watched(`the first sync of ${taskCount} tasks`, 1, refresh("feishu_task")),
      await watched("a sync without changes, in five pages,", 5, refresh("feishu_task")),
      await watched(`a refresh of ${eventCount} events, in three windows,`, 5, refresh("feishu_calendar")),
      await watched("the floor of a page or window, one run of the client,", 9, () =>
        runProgram(client, ["config", "show"], { timeoutMs: 60_000 }),
      ),
    ];
    // The first host must have let go of the folder before another one opens it.
    await host.dispose();
    // A stopped process keeps its sockets open, so requests to it hang. Had it been killed, they
    // would be refused at once, and the snapshot would not have to cope with silence.
    feishu.kill("SIGSTOP");
    host = start();
    lines.push(await watched("the first snapshot after a start, while Feishu doesn't answer,", 1, snapshot));
    return [...lines, await watched("a later one", 9, snapshot)];
  } finally {
    await host.dispose();
    // A stopped process doesn't act on a plain SIGTERM until it is continued; SIGKILL ends it in
    // either state.
    feishu.kill("SIGKILL");
    // `kill` doesn't wait for the process to end, so the folder may still be in use for a moment;
    // hence the retries.
    rmSync(folder, { recursive: true, maxRetries: 5 });
  }
}
