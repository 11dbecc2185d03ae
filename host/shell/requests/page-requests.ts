/*
 * Wires the page's requests to the parts of the shell and the host that answer them. Each area
 * registers its handlers at the same door, with either the whole set of services or the parts it
 * needs, and then the host's subjects add their own. A last pass over the default channels throws
 * if a member that needs a handler has none, so a forgotten one shows here rather than at its
 * first use.
 */
import { DEFAULT_CHANNELS } from "../../../bridge/bridge-api.ts";
import { skillManagementMembers } from "../../../bridge/channels/skills.ts";
import { monsterOverlayMembers } from "../../../bridge/overlay-bridge.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import { failWith, type RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createSkillManagementController } from "../../skills/management/management-controller.ts";
import { answerArtifactRequests } from "../artifacts/requests.ts";
import { answerAttachmentRequests } from "../attachments/requests.ts";
import type { ShellDiagnostics } from "../diagnostics/shell-diagnostics.ts";
import { answerDocumentationRequests } from "../documentation/page-request.ts";
import type { MonsterOverlayManager } from "../overlay-manager.ts";
import { answerPhoneRequests } from "../phone/phone-agent.ts";
import type { PhoneAgentRuntime } from "../phone/phone-runtime.ts";
import { answerUpdateRequests } from "../updates/start-updates.ts";
import type { DesktopUpdateService } from "../updates/update-service.ts";
import type { InputSourceController } from "../window/input-source.ts";
import type { MainWindow } from "../window/main-window.ts";
import type { WindowAppearance } from "../window/window-appearance.ts";
import { answerDesktopRequests } from "./desktop-requests.ts";
import { createSkillDialogs } from "./skill-dialogs.ts";
import { answerWorkspaceRequests } from "./workspace-requests.ts";

/**
 * All of these have to exist before the handlers are registered. The desktop, attachment and
 * artifact handlers are given the whole object, the others single parts of it.
 */
export interface PageRequestServices {
  desktop: DesktopRuntime;
  host: CorvantaBackendHost;
  mainWindow: MainWindow;
  appearance: WindowAppearance;
  diagnostics: ShellDiagnostics;
  debugLogEnabled: boolean;
  inputSource: InputSourceController;
  phone: PhoneAgentRuntime;
  overlay: MonsterOverlayManager;
  updates: DesktopUpdateService;
}

/** Gives every member of the page's bridge its handler. */
export function answerPageRequests(door: RequestDoor, services: PageRequestServices): void {
  answerDesktopRequests(door, services);
  answerWorkspaceRequests(door, services.host);
  // The language is passed as a function, so a change of preference after registration can still
  // be seen.
  answerDocumentationRequests(door, services.desktop, () => services.host.preferences.language);
  answerAttachmentRequests(door, services);
  answerArtifactRequests(door, services);
  answerUpdateRequests(door, services.updates, services.mainWindow.sendToPage);
  answerPhoneRequests(door, services.phone, () => services.host.preferences.language);
  door.answer(monsterOverlayMembers, services.overlay);
  // Skill management has a refusal of its own for senders that aren't trusted, in place of the
  // door's default.
  door.answer(
    skillManagementMembers,
    createSkillManagementController(services.host, createSkillDialogs(services.host)),
    failWith("SKILL_IPC_SENDER_INVALID"),
  );
  for (const subject of services.host.subjects) subject.answer?.(door, services.host);
  // Has to come last: it looks only at what has been opened so far, and would throw for a member
  // answered later.
  for (const table of Object.values(DEFAULT_CHANNELS)) door.expectAnswered(table);
}
