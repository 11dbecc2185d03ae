import { LIBRARY_MEDIA_PREFIX } from "../../../../shared/media/library.ts";
import { normalizedWebSourceUrl } from "../../../runtime/web-address.ts";

/** The page that a case was found on. Empty for the cases that ship, which have none; undefined if it may not be opened. */
export const safePromptSourceUrl = (address: string): string | undefined =>
  address.trim() === "" ? "" : normalizedWebSourceUrl(address)?.href;

/** The picture of a case; undefined if the page may not load it. */
export const safeCasePreview = (address: string | null): string | undefined =>
  address?.startsWith(LIBRARY_MEDIA_PREFIX) ? address : normalizedWebSourceUrl(address ?? "")?.href;
