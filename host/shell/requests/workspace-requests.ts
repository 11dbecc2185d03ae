import { realpath, stat } from "node:fs/promises";
import { basename } from "node:path";
import { workspaceMembers } from "../../../bridge/channels/workspace.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { extensionOf } from "../artifacts/inspect-target.ts";
import { BLOCKED_DEFAULT_OPEN_EXTENSIONS } from "../file-types.ts";
import type { MainWindow } from "../window/main-window.ts";

interface WorkspaceRequestServices {
  desktop: DesktopRuntime;
  host: CorvantaBackendHost;
  mainWindow: MainWindow;
}

export function answerWorkspaceRequests(door: RequestDoor, { desktop, host, mainWindow }: WorkspaceRequestServices) {
  door.answer(workspaceMembers, {
    async openWorkspacePicker({ register = true } = {}) {
      const title = host.preferences.language === "zh-CN" ? "选择工作区" : "Select workspace";
      const [path] = await desktop.dialogs.open({ title, select: "folder" }, mainWindow.window);
      if (!path) return { cancelled: true };
      if (!register) return { cancelled: false, project: { name: basename(path), path } };
      return host.selectWorkspace(path);
    },
    selectRecentProject: (workspacePath) => host.selectWorkspace(workspacePath),
    revealWorkspaceInExplorer: (path) => revealInFileManager(desktop.system, path),
  });
}

/** Opens a folder and only selects anything else: to open a file or a bundle would be to run it. */
async function revealInFileManager(system: DesktopRuntime["system"], path: string): Promise<boolean> {
  const entry = await stat(path).catch(() => undefined);
  if (!entry) return false;
  // A link may have any name and still lead to a bundle.
  const extension = extensionOf(await realpath(path), process.platform);
  const isPlainFolder = entry.isDirectory() && !BLOCKED_DEFAULT_OPEN_EXTENSIONS.has(extension);
  return isPlainFolder ? (await system.openPath(path)) === "" : system.revealPath(path);
}
