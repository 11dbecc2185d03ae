// Measures the agenda beside Feishu. Its floor is the client itself: every page and every write is a process.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runProgram } from "../../host/core/programs/run-program.ts";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import type { HostDesktop } from "../../host/host-desktop.ts";
import { AGENDA_TIMEZONE } from "../../shared/agenda/item.ts";
import type { FeishuSource } from "../../shared/agenda/source-connection.ts";
import { localDate } from "../../shared/zoned-time.ts";
import { newEvent, newTask, PRACTICE_USER } from "../feishu/company.ts";
import { startStandInFeishu } from "../feishu/stand-in-feishu.ts";
import { watched } from "./measure.ts";

const taskCount = 500;
const eventCount = 1000;

export async function benchFeishu(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  const feishu = await startStandInFeishu(join(folder, "feishu"));
  const { practicePage: _, ...artifact } = await feishu.settings();
  const user = feishu.company.users[PRACTICE_USER]!;
  user.tasks = Array.from({ length: taskCount }, (_, index) => newTask(`任务 ${index}`));
  user.calendars[1]!.events = Array.from({ length: eventCount }, (_, index) =>
    newEvent(`会议 ${index}`, Date.now() + (index - 250) * 2 * 3_600_000),
  );
  const start = () =>
    new CorvantaBackendHost(folder, undefined, {
      backgroundAutomationEnabled: false,
      skillLibraryRoot: join(folder, "skills"),
      standIns: { has: (name) => name === "feishu", settingsOf: async () => artifact },
    });
  let host = start();
  host.options.desktop = { openAddress: async (link) => feishu.approve(link) } as HostDesktop;
  const refresh = (source: FeishuSource) => () => host.refreshAgendaSource({ source, accountId: PRACTICE_USER });
  const snapshot = () =>
    host.getAgendaSnapshot({ anchorDate: localDate(Date.now(), AGENDA_TIMEZONE), timezone: AGENDA_TIMEZONE });
  try {
    await host.connectAgendaSource({ source: "feishu_task" });
    const lines = [
      await watched(`the first sync of ${taskCount} tasks`, 1, refresh("feishu_task")),
      await watched("a sync without changes, in five pages,", 5, refresh("feishu_task")),
      await watched(`a refresh of ${eventCount} events, in three windows,`, 5, refresh("feishu_calendar")),
      await watched("the floor of a page or window, one run of the client,", 9, () =>
        runProgram(feishu.client, ["config", "show"], { timeoutMs: 60_000 }),
      ),
    ];
    await host.dispose();
    feishu.behaviour.faults.set("auth status", "hangs");
    host = start();
    lines.push(await watched("the first snapshot after a start, while Feishu doesn't answer,", 1, snapshot));
    return [...lines, await watched("a later one", 9, snapshot)];
  } finally {
    await host.dispose();
    feishu.close();
    rmSync(folder, { recursive: true, maxRetries: 5 });
  }
}
