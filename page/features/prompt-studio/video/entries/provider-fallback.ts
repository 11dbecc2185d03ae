import { defineTexts } from "../../../../texts/texts.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";

const t = defineTexts({
  replaced: {
    "zh-CN": "{asked}暂时不可用，已切换为 {chosen}。",
    "en-US": "{asked} isn't available at the moment. {chosen} was chosen instead.",
  },
});

/** Says that the studio's provider isn't the one that was asked for; empty if it is. */
export function providerFallbackMessage(
  studio: VideoStudio,
  asked: Pick<PromptCorvantaVideoState, "providerId" | "model">,
): string {
  if (asked.providerId === studio.state.providerId) return "";
  const chosen = providerProfile(studio).label;
  return t("replaced", { asked: providerProfile(studio, asked).label, chosen });
}
