import { cloudflareAccountMembers } from "../../../bridge/channels/publishing.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export function answerPublishingRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(cloudflareAccountMembers, {
    cfGetConfig: () => host.refreshCloudflareConfig(),
    cfSaveConfig: (request) => host.saveCloudflareConfig(request),
    cfTestWorkersAi: () => host.testCloudflareWorkersAi(),
    cfConnectorGetState: () => host.cloudflareAction("getSnapshot"),
    cfConnectorConnect: () => host.cloudflareAction("connect"),
    cfConnectorCheck: () => host.cloudflareAction("check"),
    cfConnectorCancel: () => host.cloudflareAction("cancel"),
    cfConnectorDisconnect: () => host.cloudflareAction("disconnect"),
    cfConnectorSelectAccount: (accountId) => host.cloudflareAction("selectAccount", accountId),
  });
}
