import gateway from "../../resources/gateway.json" with { type: "json" };
import { sha256 } from "../../shared/sha256.ts";
import type { GatewayModel } from "./account-book.ts";
import { connectModelServer, type ModelServer, ModelServerAwayError } from "./model-server.ts";
import { privateKeyOf } from "./own-callers.ts";
import { practiceKey, startStandInGateway } from "./stand-in-gateway.ts";

export interface PracticeGateway {
  /** The same from start to start, since a connected account belongs to the address of its gateway. */
  origin: string;
  /** Why the user's own model server doesn't answer now. The next model call asks it again. */
  absence?: string;
}

/** Runs a practice gateway beside the application of a checkout. */
export async function startPracticeGateway(dataFolder: string): Promise<PracticeGateway> {
  const port = 20_000 + (Number.parseInt(sha256(dataFolder).slice(0, 8), 16) % 10_000);
  const { CORVANTA_MODEL_URL: address, CORVANTA_MODEL_KEY: modelKey } = process.env;
  // Commands that the agent runs inherit the environment, and an address can hold a password.
  delete process.env.CORVANTA_MODEL_KEY;
  delete process.env.CORVANTA_MODEL_URL;
  const { CORVANTA_IMAGE_MODEL: imageModel, CORVANTA_VIDEO_MODEL: videoModel } = process.env;
  if (!address && (imageModel || videoModel)) throw new Error("A model for images or videos needs CORVANTA_MODEL_URL.");
  const modelServer = address ? connectModelServer(address, modelKey, { imageModel, videoModel }) : undefined;
  const pageModel = process.env.CORVANTA_IMAGE_TO_UI_MODEL;
  async function listModels(server: ModelServer): Promise<GatewayModel[]> {
    const models = await server.listModels();
    process.env.CORVANTA_IMAGE_TO_UI_MODEL = pageModelOf(models, pageModel);
    return models;
  }
  let models: GatewayModel[] | undefined;
  let absence: string | undefined;
  try {
    models = modelServer && (await listModels(modelServer));
  } catch (error) {
    if (!(error instanceof ModelServerAwayError)) throw error;
    absence = error.message;
  }
  const key = modelServer ? privateKeyOf(dataFolder) : practiceKey;
  try {
    const own = modelServer && { ...modelServer, listModels: () => listModels(modelServer) };
    await startStandInGateway({ port, key, pauseMs: 25, modelServer: own });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    // Whoever listens there is not our gateway, and must not be sent a key.
    throw new Error(
      `Another program listens on port ${port}, which the practice gateway needs. End it and start again.`,
    );
  }
  const partner = models ? ` in front of your ${models.length} models` : "";
  console.log(`The settings name no gateway, so a practice gateway runs${partner}. Its key: ${key}`);
  if (absence) console.error(absence);
  for (const [kind, model] of [
    ["picture", imageModel],
    ["video", videoModel],
  ]) {
    if (model) console.log(`Every ${kind} is made by your ${model}, and billed by its provider.`);
  }
  return { origin: `http://127.0.0.1:${port}`, absence };
}

/** The image-to-UI generator calls one fixed model, for which the server's first stands in if it has no other. */
export function pageModelOf(models: readonly GatewayModel[], wanted = gateway.imageToUiModel): string {
  const chatting = models.filter(({ supported_endpoint_types: types = [] }) => !types.includes("embeddings"));
  return (chatting.find(({ id }) => id === wanted.toLowerCase()) ?? chatting[0])?.id ?? wanted;
}
