/*
 * Lets a page read, open and end the WeCom connection. Reading, connecting and disconnecting
 * resolve to the same snapshot type that the push delivers, so a page can keep one state and
 * replace it from either source.
 */
import type { WecomConnectionSnapshot } from "../../shared/wecom/connection.ts";
import { push, request } from "../members.ts";

export const wecomMembers = {
  getWecomConnection: request<[], WecomConnectionSnapshot>("wecom:get-wecom-connection"),
  connectWecom: request<[], WecomConnectionSnapshot>("wecom:connect-wecom"),
  /** Also cancels a pending authorization. */
  disconnectWecom: request<[], WecomConnectionSnapshot>("wecom:disconnect-wecom"),
  /** False when there is no live link. */
  openWecomAuthorization: request<[], boolean>("wecom:open-wecom-authorization"),
  onWecomConnectionSnapshot: push<WecomConnectionSnapshot>("wecom:connection-snapshot"),
};
