import { onTestFinished } from "vitest";
import { PRACTICE_USER } from "../../../dev/feishu/company.ts";
import { startStandInFeishu } from "../../../dev/feishu/stand-in-feishu.ts";
import type { FeishuSource } from "../../../shared/agenda/source-connection.ts";
import { localDate } from "../../../shared/zoned-time.ts";
import { createSecretBox } from "../../core/storage/secret-box.ts";
import { createTestDesktop } from "../../test-desktop.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { mutationOf, openAgenda } from "../agenda/agenda.fixture.ts";

/** A stand-in Feishu that ends with the test, and the options that lead a host to it. */
export async function startTestFeishu() {
  const feishu = await startStandInFeishu(createTestFolder());
  onTestFinished(feishu.close);
  const { practicePage: _, ...artifact } = await feishu.settings();
  const desktop = createTestDesktop();
  /** The user approves every page that opens, unless the test says otherwise. */
  const browser = { opened: [] as string[], approves: true, exists: true };
  desktop.openAddress = async (link) => {
    browser.opened.push(link);
    if (browser.approves) feishu.approve(link);
    return browser.exists;
  };
  const log: string[] = [];
  return {
    feishu,
    browser,
    log,
    artifact,
    user: feishu.company.users[PRACTICE_USER]!,
    callsOf: (command: string) => feishu.calls.filter((call) => call.command === command),
    options: {
      desktop,
      secretBox: createSecretBox(desktop.secureStorage),
      standIns: { has: (name: string) => name === "feishu", settingsOf: async () => artifact },
      writeDebugLog: (line: string) => void log.push(line),
    },
  };
}

/** A real host beside that stand-in. Another `start` is the next start on the same folder. */
export async function openFeishuAgenda() {
  const world = await startTestFeishu();
  const folder = createTestFolder();
  // The day of the stand-in's first meeting, even if midnight comes before the test's end.
  const [meeting] = world.user.calendars.flatMap(({ events }) => events);
  const day = localDate(Number(meeting!.start_time.timestamp) * 1000, "Asia/Shanghai");

  function start() {
    const agenda = openAgenda(folder, world.options);
    const { host } = agenda;
    onTestFinished(() => host.feishuLifetime.abort());
    return {
      ...agenda,
      connect: () => host.connectAgendaSource({ source: "feishu_task" }),
      disconnect: () => host.disconnectAgendaSource({ source: "feishu_task", accountId: PRACTICE_USER }),
      refresh: (source: FeishuSource = "feishu_task", accountId = PRACTICE_USER) =>
        host.refreshAgendaSource({ source, accountId }),
      today: () => agenda.snapshot(day),
      items: () => host.agendaStore.listItems(),
      item: async (title: string) => (await host.agendaStore.listItems()).find((item) => item.title.includes(title))!,
      async addToFeishu(title: string) {
        const syncTarget = { source: "feishu_task", accountId: PRACTICE_USER, containerId: "my-tasks" } as const;
        return (await host.createAgendaItem({ mutation: mutationOf("create", null, { title }), syncTarget })).item;
      },
    };
  }
  return { ...world, ...start(), start };
}
