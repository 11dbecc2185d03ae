import { request } from "../members.ts";

export const feishuMembers = {
  /** False while this installation has no Feishu client to run, so that nothing can be connected. */
  hasFeishuClient: request<[], boolean>("feishu:has-client"),
};
