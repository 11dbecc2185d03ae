import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Says that the threads are missing because their file is damaged, and where that file went. */
export async function tellOfUnreadableWorkbench(
  desktop: Pick<DesktopRuntime, "dialogs" | "system" | "application">,
  host: CorvantaBackendHost,
): Promise<void> {
  const file = host.unreadableFile;
  if (!file) return;
  // The user's own choice of language stood in that file.
  const texts = desktop.application.locale.startsWith("en")
    ? {
        title: "Your workbench could not be read",
        message: "Its file is damaged, so Corvanta has started with an empty one. The damaged file is kept:",
        buttons: ["Show in folder", "Continue"],
      }
    : {
        title: "工作台的数据无法读取",
        message: "数据文件已损坏，Corvanta 从空白工作台开始。损坏的文件保留在：",
        buttons: ["在文件夹中显示", "继续"],
      };
  const pressed = await desktop.dialogs.ask({ ...texts, detail: file, defaultButton: 1, cancelButton: 1 });
  if (pressed === 0) await desktop.system.revealPath(file);
}
