/*
 * Has the relay make an image and returns it only once type and data are there. The request is
 * checked locally, its model renamed for the relay, and wallet headers added if a credit pays;
 * then `postJson` sends it and turns failed answers into errors.
 */
import { isPromptCorvantaImage25Model } from "../../../shared/media/image-models.ts";
import { isText } from "../../../shared/rules.ts";
import { type ProviderRequestRecord, parseProviderRequests } from "../../velmora/media/provider-diagnostics.ts";
import {
  promptCorvantaImageRequestError,
  promptCorvantaSubmittedImageModel,
  type RelayImageRequest,
} from "./image-request.ts";
import { RelayUnavailableError } from "./relay-errors.ts";
import {
  buildPromptWalletHeaders,
  postJson,
  type Relay,
  type RelayOptions,
  type ReservedCredit,
  unavailable,
} from "./relay-request.ts";

/** Image models can take minutes. */
const RELAY_IMAGE_GENERATE_TIMEOUT_MS = 300_000;

export interface RelayImage {
  mimeType: string;
  /** Base64. */
  data: string;
  /** The model that made it, when the relay names one that we know. */
  model?: string;
  providerRequests: ProviderRequestRecord[];
}

/** `credit` pays for the image with a reserved credit of a wallet. */
export async function relayGenerateImage(
  relay: Relay,
  request: RelayImageRequest,
  { credit, timeoutMs = RELAY_IMAGE_GENERATE_TIMEOUT_MS, fetchImpl }: RelayOptions & { credit?: ReservedCredit } = {},
): Promise<RelayImage> {
  // Checked before anything is sent, and thrown without the label because the text is meant for
  // the user as it stands.
  const refusal = promptCorvantaImageRequestError(request);
  if (refusal) throw new RelayUnavailableError(refusal);
  const label = "Relay image generation unavailable";
  const { model } = request;
  // The later spread overrides the model: "gemini-3.1-flash-image" leaves as
  // "gemini-nano-banana-2.1".
  const body = { ...request, ...(model && { model: promptCorvantaSubmittedImageModel(model) }) };
  const headers = credit && buildPromptWalletHeaders(credit.wallet, credit);
  const answer = await postJson(relay, "/image/generate", body, { label, headers, timeoutMs, fetchImpl });
  const { mimeType, data, providerRequests } = answer;
  // A successful status doesn't prove that an image came. Empty strings count as missing, and the
  // error keeps the provider records.
  if (!isText(mimeType) || !isText(data) || !mimeType || !data) {
    throw unavailable(label, "missing image bytes", { providerRequests });
  }
  return {
    mimeType,
    data,
    ...(isDeliveredModel(answer.model) && { model: answer.model }),
    providerRequests: parseProviderRequests(providerRequests),
  };
}

/**
 * An unfamiliar name is dropped rather than failing the image.
 */
function isDeliveredModel(model: unknown): model is string {
  return (
    isText(model) &&
    (["gpt-image-2", "gemini-nano-banana-2.1", "gemini-3.1-flash-image"].includes(model) ||
      isPromptCorvantaImage25Model(model))
  );
}
