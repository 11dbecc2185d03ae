/*
 * Builds the foot that shows a film's cost and starts its generation. One quote for the chosen
 * model and resolution steers it: an allowed quote gives a cost note and a price, a refused one
 * gives its message and a way to ask again. Whether the draft itself can be sent is checked
 * separately, and the button needs both.
 */
import type { TemplateResult } from "lit-html";
import { costNote } from "../../billing/quote.ts";
import { type GenerateButton, type GenerateFoot, generateFoot } from "../../look/generate-foot.ts";
import { promptCorvantaVideoPromptLimitError } from "../prompt-length.ts";
import { isTakingReferences } from "../references/library-import.ts";
import { refreshCredits } from "../results/credits.ts";
import { runPromptCorvantaVideoGeneration } from "../results/generate.ts";
import type { VideoStudio } from "../studio.ts";
import { t } from "./texts.ts";

/** What the film costs, and the button that orders it. */
export function orderFoot(studio: VideoStudio): TemplateResult {
  const { state, options, elements } = studio;
  const { prompt, providerId, model = "", resolution, isGenerating, credit } = state;
  const quote = options.videoBilling.quote([{ model, resolution }]);
  const isReading = credit.status === "loading";
  // A prompt of nothing but spaces counts as empty, and the length limit depends on the provider.
  const isSendable =
    isTakingReferences(studio) &&
    prompt.trim() !== "" &&
    promptCorvantaVideoPromptLimitError(prompt, providerId) === null;
  // The price needs an allowed quote with a known amount and disappears during generation. When
  // the condition is false, spreading it adds no property.
  return generateFoot({
    status: elements.status,
    ...(quote.allowed ? { costNote: costNote(quote, (amount) => t("cost", { amount })) } : refusal()),
    button: {
      ...(isGenerating ? workLabel(studio) : { label: t("generate"), icon: "player-play" }),
      ...(quote.allowed && quote.amount !== null && !isGenerating && { price: quote.amountLabel }),
      disabled: !isSendable || !quote.allowed,
      run: () => void runPromptCorvantaVideoGeneration(studio),
    },
  });

  // While the credit is loading, the quote's message gives way to a reading text and the retry is
  // disabled, so a second click can't start another read.
  function refusal(): Partial<GenerateFoot> {
    return {
      costNote: isReading ? t("reading") : quote.message,
      noteAction: { label: t("retry"), disabled: isReading, run: () => void readAgain(studio) },
    };
  }
}

function workLabel({ state: { result } }: VideoStudio): Pick<GenerateButton, "label" | "icon" | "busy"> {
  // Only "queued" is told apart. A generation that has no result yet also reads as generating.
  return result?.status === "queued"
    ? { label: t("queued"), icon: "clock" }
    : { label: t("generating"), icon: "player-play", busy: true };
}

async function readAgain(studio: VideoStudio): Promise<void> {
  // Both reads start at once; only the one for billing is awaited.
  const refreshing = studio.options.videoBilling.refresh();
  void refreshCredits(studio);
  // The quote tells of a failure.
  await refreshing.catch(() => {});
}
