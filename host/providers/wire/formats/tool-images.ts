import { type ProviderItem, type ProviderPart, partsImages } from "../provider-items.ts";

/**
 * For protocols whose tool outputs are text alone: the images of a run of outputs follow it in a message of the user.
 */
export function withToolImagesAfterwards(items: readonly ProviderItem[]): ProviderItem[] {
  const result: ProviderItem[] = [];
  let images: ProviderPart[] = [];
  const showImages = () => {
    if (images.length > 0) result.push({ type: "message", role: "user", content: images });
    images = [];
  };
  for (const item of items) {
    if (item.type !== "function_call_output") showImages();
    else if (partsImages(item.content).length > 0) {
      images.push({ type: "text", text: `Images returned by tool call ${item.callId}:` }, ...partsImages(item.content));
    }
    result.push(item);
  }
  showImages();
  return result;
}
