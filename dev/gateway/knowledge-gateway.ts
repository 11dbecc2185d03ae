/*
 * Offers `knowledgeReply` to the gateway as a feature without routes.
 */
import { knowledgeReply } from "./knowledge-replies.ts";
import type { GatewayFeature } from "./routes.ts";

export const knowledge: GatewayFeature = {
  reply: knowledgeReply,
};
