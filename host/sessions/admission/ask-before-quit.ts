// The end of the process interrupts the turns and commands of all threads, so the user's quit asks first.
import { textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const texts = {
  title: { "zh-CN": "任务还在运行", "en-US": "A task is still running" },
  message: {
    "zh-CN": "现在退出，正在进行的任务和命令会中断。",
    "en-US": "If you quit now, running tasks and commands are interrupted.",
  },
  quit: { "zh-CN": "仍然退出", "en-US": "Quit anyway" },
  stay: { "zh-CN": "继续运行", "en-US": "Keep running" },
};

/** To be called whenever a turn or command begins or ends. */
export function guardRunningWork(host: CorvantaBackendHost): void {
  const { desktop } = host.options;
  const t = textReader(texts, () => host.preferences.language);
  async function mayQuit(): Promise<boolean> {
    const buttons = [t("quit"), t("stay")];
    const question = { title: t("title"), message: t("message"), buttons, defaultButton: 1, cancelButton: 1 };
    return (await desktop?.ask(question)) === 0;
  }
  const isRunning = host.operationIdBySession.size > 0 || host.activeCommandChildBySession.size > 0;
  desktop?.guardQuit("running-work", isRunning ? mayQuit : null);
}
