import { imageToUiMembers } from "../../../bridge/channels/image-to-ui.ts";
import { phoneAgentCloudMembers, phoneAgentMembers } from "../../../bridge/channels/phone-agent.ts";
import * as planned from "../../../bridge/channels/planned.ts";
import { vidoraAccountMembers } from "../../../bridge/channels/vidora-account.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ShellDiagnostics } from "../diagnostics/shell-diagnostics.ts";
import type { MainWindow } from "../window/main-window.ts";
import { answerAccountRequests } from "./account-requests.ts";
import { answerDesktopRequests } from "./desktop-requests.ts";
import type { RequestDoor } from "./register.ts";
import { answerSessionRequests } from "./session-requests.ts";
import { answerWorkspaceRequests } from "./workspace-requests.ts";

export interface PageRequestServices {
  desktop: DesktopRuntime;
  host: CorvantaBackendHost;
  mainWindow: MainWindow;
  diagnostics: ShellDiagnostics;
  debugLogEnabled: boolean;
}

/** Gives every member of the page's bridge its handler. */
export function answerPageRequests(door: RequestDoor, services: PageRequestServices): void {
  answerDesktopRequests(door, services);
  answerSessionRequests(door, services);
  answerAccountRequests(door, services);
  answerWorkspaceRequests(door, services);
  for (const table of Object.values(planned)) door.decline(table);
  for (const table of [vidoraAccountMembers, imageToUiMembers, phoneAgentMembers, phoneAgentCloudMembers]) {
    door.decline(table);
  }
}
