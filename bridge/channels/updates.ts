import { plannedRequests, push } from "../members.ts";

export const updateMembers = {
  ...plannedRequests("update", ["getUpdateState", "checkForUpdates", "retryUpdateDownload", "requestRestartToUpdate"]),
  onUpdateStateChanged: push<unknown>("update:state-changed"),
};
