/*
 * Answers the page's requests about workspaces: picking a folder, going back to a recent one and
 * showing a path in the file manager. The first two end in `host.selectWorkspace`, unless the
 * picker is cancelled or told not to register its folder.
 */
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { workspaceMembers } from "../../../bridge/channels/workspace.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { desktopOf, type HostDesktop } from "../../host-desktop.ts";

export function answerWorkspaceRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const desktop = desktopOf(host);
  door.answer(workspaceMembers, {
    async openWorkspacePicker({ register = true } = {}) {
      const title = host.preferences.language === "zh-CN" ? "选择工作区" : "Select workspace";
      const path = await desktop.chooseFolder({ title });
      if (!path) return { cancelled: true };
      // Without registering, the host isn't asked to select anything, and the name is the last
      // part of the path: "/work/site" gives "site".
      if (!register) return { cancelled: false, project: { name: basename(path), path } };
      return host.selectWorkspace(path);
    },
    selectRecentProject: (workspacePath) => host.selectWorkspace(workspacePath),
    revealWorkspaceInExplorer: (path) => revealInFileManager(desktop, path),
  });
}

/** Opens a folder and only selects anything else. */
async function revealInFileManager(desktop: HostDesktop, path: string): Promise<boolean> {
  // A failure of any kind, not only a missing path, ends as false.
  const entry = await stat(path).catch(() => undefined);
  if (!entry) return false;
  return entry.isDirectory() ? desktop.openPath(path) : desktop.revealPath(path);
}
