// How the library words what it knows of a case.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { Language } from "../../../../../shared/preferences/desktop-preferences.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import { safePromptSourceUrl } from "../case-addresses.ts";

export const authorLabel = ({ creator }: PromptLibraryCase): string => `@${creator.replace(/^@/, "")}`;

/** Undefined if there is none that may be opened. */
export const sourceAddress = ({ sourceUrl }: PromptLibraryCase): string | undefined =>
  safePromptSourceUrl(sourceUrl) || undefined;

export function openSourcePage(studio: ImageStudio, item: PromptLibraryCase): void {
  const address = sourceAddress(item);
  if (address) void studio.page.api.openExternalUrl(address);
}

/** For example "1.2万", or "12K"; empty if nobody has reacted yet. */
export function interactionCount({ sourceInteractionCount, sourceLikeCount }: PromptLibraryCase): string {
  const count = sourceInteractionCount ?? sourceLikeCount ?? 0;
  if (count === 0) return "";
  return compactNumbers[currentLanguage()].format(count);
}

const compact = (language: Language) =>
  new Intl.NumberFormat(language, { notation: "compact", maximumFractionDigits: 1 });
const compactNumbers: Record<Language, Intl.NumberFormat> = { "zh-CN": compact("zh-CN"), "en-US": compact("en-US") };
