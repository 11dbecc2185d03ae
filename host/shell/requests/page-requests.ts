import { imageToUiConfirmationMembers, imageToUiRequests } from "../../../bridge/channels/image-to-ui.ts";
import { knowledgeSourceMembers } from "../../../bridge/channels/knowledge.ts";
import { phoneAgentCloudMembers, phoneAgentMembers } from "../../../bridge/channels/phone-agent.ts";
import * as planned from "../../../bridge/channels/planned.ts";
import { vidoraAccountMembers } from "../../../bridge/channels/vidora-account.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { answerAccountRequests } from "../../velmora/account-requests.ts";
import type { ShellDiagnostics } from "../diagnostics/shell-diagnostics.ts";
import { answerPhonePreviewRequests, type PhonePreview } from "../phone-agent.ts";
import type { InputSourceController } from "../window/input-source.ts";
import type { MainWindow } from "../window/main-window.ts";
import { answerDesktopRequests } from "./desktop-requests.ts";
import { createKnowledgeSourcePickers } from "./dialogs.ts";
import type { ImageToUiConfirmations } from "./image-to-ui-confirmations.ts";
import { failWith, type RequestDoor } from "./register.ts";
import { answerSessionRequests } from "./session-requests.ts";
import { answerWorkspaceRequests } from "./workspace-requests.ts";

export interface PageRequestServices {
  desktop: DesktopRuntime;
  host: CorvantaBackendHost;
  mainWindow: MainWindow;
  diagnostics: ShellDiagnostics;
  debugLogEnabled: boolean;
  inputSource: InputSourceController;
  imageToUiConfirmations: ImageToUiConfirmations;
  phonePreview: PhonePreview;
}

/** Gives every member of the page's bridge its handler. */
export function answerPageRequests(door: RequestDoor, services: PageRequestServices): void {
  answerDesktopRequests(door, services);
  answerSessionRequests(door, services);
  answerAccountRequests(door, services);
  answerWorkspaceRequests(door, services);
  answerPhonePreviewRequests(door, services.phonePreview);
  door.answer(knowledgeSourceMembers, createKnowledgeSourcePickers(services.desktop.dialogs, services.mainWindow));
  door.answer(imageToUiConfirmationMembers, services.imageToUiConfirmations);
  declinePlannedRequests(door);
}

function declinePlannedRequests(door: RequestDoor): void {
  const { documentationMembers, skillManagementMembers, ...others } = planned;
  door.decline(documentationMembers, failWith("Untrusted documentation request"));
  door.decline(skillManagementMembers, failWith("SKILL_IPC_SENDER_INVALID"));
  door.decline(imageToUiRequests, () => ({
    ok: false,
    code: "invalid_request",
    message: "当前窗口无法使用 Tessarin。",
  }));
  const tables = [...Object.values(others), vidoraAccountMembers, phoneAgentMembers, phoneAgentCloudMembers];
  for (const table of tables) door.decline(table);
}
