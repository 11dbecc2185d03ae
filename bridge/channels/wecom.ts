import { plannedRequests, push } from "../members.ts";

export const wecomMembers = {
  ...plannedRequests("wecom", ["getWecomConnection", "connectWecom", "disconnectWecom", "openWecomAuthorization"]),
  onWecomConnectionSnapshot: push<unknown>("wecom:connection-snapshot"),
};
