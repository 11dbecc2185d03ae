/*
 * Turns history items into the shape that providers take, one for one and in the same order, so an
 * index into the history also fits the result. Item ids and turn ids are dropped on the way.
 * Images are read from the given source at each call, not kept in the items.
 */
import type { ContextItem, ContextPart } from "../../../shared/context/context-item.ts";
import type { ProviderItem, ProviderPart } from "../../providers/wire/provider-items.ts";
import type { ContextImageStore } from "../images/context-image-store.ts";

type ImageSource = Pick<ContextImageStore, "readDataUrl">;

/** For a request that is only measured: an image's size tells its cost. */
export const withoutImageData: ImageSource = { readDataUrl: () => "" };

/** The items as a request carries them. */
export function materializeContextItems(items: readonly ContextItem[], images: ImageSource): ProviderItem[] {
  const partsOf = (content: readonly ContextPart[]) => content.map((part) => materializePart(part, images));
  return items.map((item) => {
    switch (item.type) {
      case "message": {
        // The kind itself isn't passed on, so this flag is all that still tells context updates
        // and host actions from other messages.
        const isNote = item.kind === "context_update" || item.kind === "host_action";
        return { type: item.type, role: item.role, content: partsOf(item.content), ...(isNote && { isNote }) };
      }
      case "function_call":
        return { type: item.type, callId: item.callId, name: item.name, arguments: item.arguments };
      case "function_call_output":
        return { type: item.type, callId: item.callId, content: partsOf(item.content), isError: item.isError };
      default:
        return { type: item.type, encryptedContent: item.encryptedContent, model: item.model };
    }
  });
}

function materializePart(part: ContextPart, images: ImageSource): ProviderPart {
  if (part.type === "text") return part;
  const { blobId, width, height, label } = part.image;
  const dataUrl = images.readDataUrl(part.image);
  // A lost image becomes text instead of failing the request. An empty label falls back to the
  // blob id.
  if (dataUrl === null) return { type: "text", text: `[image unavailable: ${label || blobId}]` };
  return { type: "image", dataUrl, width, height, ...(label && { label }) };
}
