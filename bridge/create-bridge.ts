import type { PageTransport } from "../shared/window/page-transport.ts";
import { type CorvantaApi, DEFAULT_CHANNELS } from "./bridge-api.ts";
import { desktopMembers } from "./channels/desktop.ts";
import { imageToUiMembers } from "./channels/image-to-ui.ts";
import { phoneAgentCloudMembers } from "./channels/phone-agent.ts";
import type { Member, MemberTable } from "./members.ts";
import { type PhoneAgentDevicesAnswer, unwrapPhoneAgentDevices } from "./phone-agent-messages.ts";

export function createBridge(transport: PageTransport, page: Pick<EventTarget, "addEventListener">): CorvantaApi {
  page.addEventListener("online", () => transport.send(desktopMembers.updateConnectivityRestored.channel));
  const cloud = Object.entries(phoneAgentCloudMembers).map(([name, { channel }]) => [
    name,
    async (...args: unknown[]) =>
      unwrapPhoneAgentDevices((await transport.request(channel, ...args)) as PhoneAgentDevicesAnswer),
  ]);
  return Object.freeze({
    ...Object.assign({}, ...Object.values(DEFAULT_CHANNELS).map((table) => makeMembers(transport, table))),
    ...Object.fromEntries(cloud),
    imageToUi: Object.freeze(makeMembers(transport, imageToUiMembers)),
    getPathForFile: (file: File) => transport.pathForFile(file),
  });
}

function makeMembers(transport: PageTransport, table: MemberTable): Record<string, unknown> {
  return Object.fromEntries(Object.entries(table).map(([name, member]) => [name, makeMember(transport, member)]));
}

function makeMember(transport: PageTransport, { kind, channel }: Member) {
  if (kind === "request") return (...args: unknown[]) => transport.request(channel, ...args);
  if (kind === "signal") return (...args: unknown[]) => transport.send(channel, ...args);
  return (listener: (payload: unknown) => void) => transport.listen(channel, listener);
}
