import gateway from "../../../../resources/gateway.json" with { type: "json" };
import type { VelmoraCatalogEntry } from "../../../../shared/account/model-catalog.ts";
import type { ImageToUiInputMode } from "../../../../shared/image-to-ui/documents.ts";
import { resolveVelmoraModelRequestProtocol } from "../../../velmora/catalog/model-policy.ts";
import type { ImageToUiRoute, ImageToUiRunRequest } from "../run-request.ts";

/** The one model that the generator offers. A user's own server may have another, and is known only once it answers. */
export const tessarinModel = (): string => process.env.CORVANTA_IMAGE_TO_UI_MODEL || gateway.imageToUiModel;

/** How the gateway serves a model for such a job; null if it can't. */
export function velmoraRoute(
  { id, endpointTypes }: Pick<VelmoraCatalogEntry, "id" | "endpointTypes">,
  inputMode: ImageToUiInputMode = "text",
): ImageToUiRoute | null {
  const types = endpointTypes.map((type) => type.trim().toLowerCase());
  const serves = (...wanted: string[]) => wanted.some((type) => types.includes(type));
  if (types.length === 0 || serves("image-generation") || id.startsWith("gpt-image-")) return null;
  // They are called over chat or their native interface, whatever else the gateway lists.
  if (id === tessarinModel() || id === "gemini-3.7-flash") {
    if (serves("openai", "chat")) return inputMode === "text" ? "openai-chat" : "openai-chat-vision";
    if (inputMode === "video") return null;
    if (serves("gemini")) return "gemini-native";
  }
  if (resolveVelmoraModelRequestProtocol(id, types) !== "openai") return null;
  // Gateways name the endpoint in either way.
  if (serves("responses", "openai-response")) return "openai-responses";
  return serves("chat", "openai") ? "openai-chat" : null;
}

/** Whether a model reads pictures, whichever way a job takes. */
export function readsPictures(model: Parameters<typeof velmoraRoute>[0]): boolean {
  const route = velmoraRoute(model, "image");
  return route !== null && route !== "openai-chat";
}

/** Whether a model that is served on this route can do the job. */
export function supportsRequest(
  route: ImageToUiRoute | null,
  { inputMode, media }: Pick<ImageToUiRunRequest, "inputMode" | "media">,
): route is ImageToUiRoute {
  const isPlainText = inputMode === "text" && media.length === 0;
  switch (route) {
    case "gemini-native":
      return true;
    case "openai-chat-vision":
      return inputMode !== "text";
    case "openai-responses":
      return inputMode === "image" || isPlainText;
    case "openai-chat":
      return isPlainText;
    default:
      return false;
  }
}
