import { knowledgeReply } from "./knowledge-replies.ts";
import type { GatewayFeature } from "./routes.ts";
import { answerEmbeddings } from "./wires/embeddings.ts";

export const knowledge: GatewayFeature = {
  routes: () => ({
    // Workers AI, for the account "practice".
    "POST /client/v4/accounts/practice/ai/v1/embeddings": ({ body }) =>
      answerEmbeddings(body as Record<string, unknown>),
  }),
  reply: knowledgeReply,
};
