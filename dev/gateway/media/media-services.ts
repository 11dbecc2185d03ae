import { type MediaKind, velmoraMediaModel } from "../../../shared/account/media-models.ts";
import type { AccountBook } from "../account-book.ts";
import { type Answer, refusal } from "../answer.ts";
import type { ModelServer } from "../model-server.ts";
import type { Order } from "./orders.ts";

export type MediaStep = `image ${"ordered" | "fetched"}` | `video ${"ordered" | "polled" | "fetched"}`;

export interface MediaOptions {
  /** Pictures are then answered with an address on this host, even if data was asked for, as some providers do. */
  imageHost?: string;
  observe?(step: MediaStep, prompt: string): void;
}

export interface MediaServices extends MediaOptions {
  book: AccountBook;
  modelServer?: ModelServer;
}

/** The model that the agent's own pictures ask for. It is not listed. */
const AGENT_IMAGE_MODEL = "gpt-image-2";

export function refusalOfOrder({ book }: MediaServices, { model }: Order, kind: MediaKind): Answer | undefined {
  const isOffered = book.model(model) && velmoraMediaModel(model)?.kind === kind;
  if (isOffered || (kind === "image" && model === AGENT_IMAGE_MODEL)) return undefined;
  return refusal(404, "model_not_found", `There is no ${kind} model ${model}.`);
}

/** Not a 400, which would tell the user that nothing was charged. */
export function unreachable(error: Error): Answer {
  console.warn(`Your model server did not answer: ${error.cause ?? error.message}`);
  return refusal(502, "model_server_unreachable", String(error.cause ?? error));
}
