import { plannedRequests, type RequestMember, request } from "../members.ts";
import type { PhoneAgentDevicesAnswer } from "../phone-agent-messages.ts";

export const phoneAgentMembers = plannedRequests("phone-agent", [
  "phoneAgentGetDevices",
  "phoneAgentSaveDevices",
  "phoneAgentGetState",
  "phoneAgentSubmitTask",
  "phoneAgentSetPreviewBounds",
  "phoneAgentConnect",
  "phoneAgentDisconnect",
  "phoneAgentOpenPreview",
  "phoneAgentClosePreview",
  "phoneAgentSaveRelay",
]);

/** These answer in an envelope, which the bridge opens for the page. */
export const phoneAgentCloudMembers: Record<
  "phoneAgentRedeemCode" | "phoneAgentRefreshDevices",
  RequestMember<unknown[], PhoneAgentDevicesAnswer>
> = {
  phoneAgentRedeemCode: request("phone-agent:redeem-code"),
  phoneAgentRefreshDevices: request("phone-agent:refresh-devices"),
};
