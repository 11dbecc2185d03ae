/*
 * Builds the frozen object through which a page reaches the host. Table entries become functions
 * by their kind: requests return the host's promise, signals are only sent, and pushes take a
 * listener. Cloud phone requests also have their answers unwrapped, so that a refusal rejects.
 */
import type { PageTransport } from "../shared/window/page-transport.ts";
import { type CorvantaApi, DEFAULT_CHANNELS } from "./bridge-api.ts";
import { desktopMembers } from "./channels/desktop.ts";
import { imageToUiMembers } from "./channels/image-to-ui.ts";
import { phoneAgentCloudMembers } from "./channels/phone-agent.ts";
import type { Member, MemberTable, ProgressReport } from "./members.ts";
import { type PhoneAgentDevicesAnswer, unwrapPhoneAgentDevices } from "./phone-agent-messages.ts";

export function createBridge(transport: PageTransport, page: Pick<EventTarget, "addEventListener">): CorvantaApi {
  page.addEventListener("online", () => transport.send(desktopMembers.updateConnectivityRestored.channel));
  const cloud = Object.entries(phoneAgentCloudMembers).map(([name, { channel }]) => [
    name,
    async (...args: unknown[]) =>
      unwrapPhoneAgentDevices((await transport.request(channel, ...args)) as PhoneAgentDevicesAnswer),
  ]);
  // Later entries win, so an unwrapping cloud function replaces a plain member of the same name.
  // Freezing is shallow, which is why `imageToUi` is frozen by itself.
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

function makeMember(transport: PageTransport, member: Member) {
  const { kind, channel } = member;
  // Has to come before the test of `kind`: a progress member is a "request" too, and its listener
  // would be sent to the host as an argument.
  if ("progressChannel" in member) return makeProgressMember(transport, channel, String(member.progressChannel));
  if (kind === "request") return (...args: unknown[]) => transport.request(channel, ...args);
  if (kind === "signal") return (...args: unknown[]) => transport.send(channel, ...args);
  return (listener: (payload: unknown) => void) => transport.listen(channel, listener);
}

function makeProgressMember(transport: PageTransport, channel: string, progressChannel: string) {
  return async (request: unknown, onProgress?: (progress: unknown) => void) => {
    if (!onProgress) return transport.request(channel, request);
    // Not a counter: the calls of a page that was reloaded still report.
    const callId = crypto.randomUUID();
    // Listens before the request goes out, so that an early report isn't lost.
    const stopListening = transport.listen(progressChannel, (payload) => {
      const report = payload as ProgressReport<unknown>;
      // All running calls of a member share the channel. With two at once, each listener hears
      // both and keeps the reports of its own id.
      if (report.callId === callId) onProgress(report.progress);
    });
    // Stops listening after success and failure alike, and passes the result or the error on.
    return transport.request(channel, request, callId).finally(stopListening);
  };
}
