import { html, nothing } from "lit-html";
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import { factRows } from "../look/rows.ts";
import { cancelPaymentConfirmation, confirmPayment, promptPreviews } from "./confirm-payment.ts";
import { costNote, type MediaBillingQuote } from "./quote.ts";
import { t } from "./texts.ts";

/** What the user is about to pay for. The caller submits exactly this. */
export interface GenerationConfirmationSummary {
  media: MediaKind;
  taskCount: number;
  /** By task; a task without one has an empty text. */
  ratios: readonly string[];
  /** Of a video. */
  durationSeconds?: number;
  referenceCount: number;
  /** Present when the gateway is to make them. */
  billing?: { modelSummary: string; resolutionSummary: string; quote: MediaBillingQuote };
  /** Without `billing`: what the run takes from the credits; `taskCount` by default. */
  creditCount?: number;
  /** By task, as they will be submitted. */
  prompts?: readonly string[];
  /** The user has confirmed this order before, on other terms. */
  isChanged?: boolean;
}

/** "adaptive" is a word of the gateway's. */
const shownRatio = (ratio = ""): string => (ratio === "adaptive" ? t("adaptive") : ratio);

/** Resolves to true if the user confirms. There is one dialog for the page: to a second request the answer is false. */
export function confirmPromptCorvantaGeneration(summary: GenerationConfirmationSummary): Promise<boolean> {
  const { media, prompts = [], ratios, isChanged } = summary;
  const previews = prompts.map((prompt, index) => ({
    heading: t("submittedPrompt", { position: index + 1, ratio: shownRatio(ratios[index]) }),
    prompt,
  }));
  return confirmPayment({
    title: title(media),
    content: html`${isChanged ? html`<p class="generation-changed" role="alert">${t("changed")}</p>` : nothing}
      <p class="generation-cost">${costLine(summary)}</p>
      ${factRows(promptCorvantaGenerationConfirmationDetails(summary))} ${promptPreviews(previews)}`,
    cancelLabel: t("cancel"),
    confirmLabel: title(media),
  });
}

/** Ends an open confirmation as if the user had cancelled it. */
export const cancelPromptCorvantaGenerationConfirmation = cancelPaymentConfirmation;

/** The rows of the dialog: label and value. */
export function promptCorvantaGenerationConfirmationDetails(
  summary: GenerationConfirmationSummary,
): [label: string, value: string][] {
  const { media, taskCount, ratios, durationSeconds, referenceCount, billing } = summary;
  const distinctRatios = [...new Set(ratios.filter(Boolean).map(shownRatio))].join(" / ");
  const rows: [string, string][] = [
    [t("tasks"), t(media === "image" ? "imageTasks" : "videoTasks", { count: taskCount })],
    [t("ratio"), distinctRatios || t("noRatio")],
  ];
  if (media !== "image" && durationSeconds !== undefined)
    rows.push([t("duration"), t("seconds", { count: durationSeconds })]);
  rows.push([t("references"), t("referenceCount", { count: referenceCount })]);
  if (billing) {
    const { modelSummary, resolutionSummary, quote } = billing;
    rows.push([t("model"), modelSummary], [t("resolution"), resolutionSummary]);
    if (!quote.isBilledElsewhere) rows.push([t("estimate"), quote.amountLabel]);
  } else {
    rows.push([t("creditCost"), credits(summary)]);
  }
  return rows;
}

const title = (media: MediaKind): string => t(media === "image" ? "confirmImages" : "confirmVideo");

const credits = ({ media, creditCount, taskCount }: GenerationConfirmationSummary): string =>
  t(media === "image" ? "imageCredits" : "videoCredits", { count: creditCount ?? taskCount });

const costLine = (summary: GenerationConfirmationSummary): string =>
  summary.billing
    ? costNote(summary.billing.quote, (amount) => t("gatewayCost", { amount }))
    : t("creditsCost", { credits: credits(summary) });
