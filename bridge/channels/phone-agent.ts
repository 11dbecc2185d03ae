import type { PhoneAgentState } from "../../shared/phone-agent.ts";
import { type RequestMember, request } from "../members.ts";
import type { PhoneAgentDevicesAnswer } from "../phone-agent-messages.ts";

/** This version doesn't include operating a phone: all but the state is refused with a sentence that says so. */
export const phoneAgentMembers = {
  phoneAgentGetDevices: request<[], unknown>("phone-agent:get-devices"),
  phoneAgentSaveDevices: request<[devices: object], unknown>("phone-agent:save-devices"),
  phoneAgentGetState: request<[], PhoneAgentState>("phone-agent:get-state"),
  phoneAgentSubmitTask: request<[task: { sessionId: string; prompt: string }], unknown>("phone-agent:submit-task"),
  phoneAgentConnect: request<[], unknown>("phone-agent:connect"),
  phoneAgentDisconnect: request<[], unknown>("phone-agent:disconnect"),
  phoneAgentOpenPreview: request<[], unknown>("phone-agent:open-preview"),
  phoneAgentClosePreview: request<[], unknown>("phone-agent:close-preview"),
  phoneAgentSaveRelay: request<[relay: object], unknown>("phone-agent:save-relay"),
  /** Tells where the page leaves room for the phone's live picture. */
  phoneAgentSetPreviewBounds: request<
    [bounds: { x: number; y: number; width: number; height: number }],
    PhoneAgentState
  >("phone-agent:set-preview-bounds"),
};

/** These answer in an envelope, which the bridge opens for the page. */
export const phoneAgentCloudMembers: Record<
  "phoneAgentRedeemCode" | "phoneAgentRefreshDevices",
  RequestMember<unknown[], PhoneAgentDevicesAnswer>
> = {
  phoneAgentRedeemCode: request("phone-agent:redeem-code"),
  phoneAgentRefreshDevices: request("phone-agent:refresh-devices"),
};
