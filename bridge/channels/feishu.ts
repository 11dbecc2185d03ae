import { push, request } from "../members.ts";

export const feishuMembers = {
  /** False while this installation has no Feishu client to run, so that nothing can be connected. */
  hasFeishuClient: request<[], boolean>("feishu:has-client"),
  /** True while an account is signed in, even if its company allows neither the calendar nor the tasks. */
  hasFeishuLogin: request<[], boolean>("feishu:has-login"),
  /** Ends an authorization that waits for the user in the browser. Whoever has asked for it fails. */
  cancelFeishuAuthorization: request<[], void>("feishu:cancel-authorization"),
  /** True from when a page in the browser asks the user for access until the user has answered. */
  onFeishuConsentPending: push<boolean>("feishu:consent-pending"),
};
