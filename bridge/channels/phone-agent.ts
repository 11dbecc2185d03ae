import { plannedRequests, type RequestMember, request } from "../members.ts";
import type { PhoneAgentDevicesAnswer } from "../phone-agent-messages.ts";

export const phoneAgentMembers = plannedRequests("phone-agent", [
  "phoneAgentGetDevices",
  "phoneAgentSaveDevices",
  "phoneAgentGetState",
  "phoneAgentSubmitTask",
  "phoneAgentConnect",
  "phoneAgentDisconnect",
  "phoneAgentOpenPreview",
  "phoneAgentClosePreview",
  "phoneAgentSaveRelay",
]);

export const phonePreviewMembers = {
  /** Tells where the page leaves room for the phone's live picture. */
  phoneAgentSetPreviewBounds: request<[bounds: { x: number; y: number; width: number; height: number }], unknown>(
    "phone-agent:set-preview-bounds",
  ),
};

/** These answer in an envelope, which the bridge opens for the page. */
export const phoneAgentCloudMembers: Record<
  "phoneAgentRedeemCode" | "phoneAgentRefreshDevices",
  RequestMember<unknown[], PhoneAgentDevicesAnswer>
> = {
  phoneAgentRedeemCode: request("phone-agent:redeem-code"),
  phoneAgentRefreshDevices: request("phone-agent:refresh-devices"),
};
