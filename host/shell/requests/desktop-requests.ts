import { desktopMembers } from "../../../bridge/channels/desktop.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { openExternalUrl } from "../open-external-url.ts";
import { getShellInfo } from "../shell-info.ts";
import { handleRequests, type SenderCheck } from "./register.ts";

export function handleDesktopRequests(desktop: DesktopRuntime, isTrusted: SenderCheck, host: CorvantaBackendHost) {
  handleRequests(desktop, isTrusted, desktopMembers, {
    getShellInfo: () => getShellInfo(desktop.application),
    getDesktopPreferences: () => host.preferences,
    updateDesktopPreferences: (change) => host.updateDesktopPreferences(change),
    openExternalUrl: (address) => openExternalUrl(desktop.system, address),
  });
}
