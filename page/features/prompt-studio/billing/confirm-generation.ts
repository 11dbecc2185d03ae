import { html, nothing, render, type TemplateResult } from "lit-html";
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { factRows } from "../look/rows.ts";
import { t } from "./texts.ts";
import "./confirm-generation.css";

/** What the user is about to pay for. The caller submits exactly this. */
export interface GenerationConfirmationSummary {
  media: MediaKind;
  taskCount: number;
  /** By task; a task without one has an empty text. */
  ratios: readonly string[];
  /** Of a video. */
  durationSeconds?: number;
  referenceCount: number;
  /** Present when the gateway account pays. `amount` is the quote's `amountLabel`. */
  billing?: { modelSummary: string; resolutionSummary: string; amount: string };
  /** Without `billing`: what the run takes from the credits; `taskCount` by default. */
  creditCount?: number;
  /** By task, as they will be submitted. */
  prompts?: readonly string[];
  /** The user has confirmed this order before, on other terms. */
  isChanged?: boolean;
}

let finishOpen: ((confirmed: boolean) => void) | null = null;

/** Resolves to true if the user confirms. There is one dialog for the page: to a second request the answer is false. */
export function confirmPromptCorvantaGeneration(summary: GenerationConfirmationSummary): Promise<boolean> {
  if (finishOpen) return Promise.resolve(false);
  const answer = Promise.withResolvers<boolean>();
  const dialog = createModal("dialog generation-confirmation", dismiss);
  dialog.role = "alertdialog";
  dialog.ariaLabel = title(summary.media);

  function finish(confirmed: boolean): void {
    if (finishOpen !== finish) return;
    finishOpen = null;
    removeEventListener("keydown", filterKey, { capture: true });
    dialog.close();
    answer.resolve(confirmed);
  }

  function dismiss({ type }: Event): void {
    // A press beside the dialog dismisses with its click, which can be told from the second half of a double click.
    if (type !== "pointerdown") finish(false);
  }

  /** The click, or held key, that opened the dialog must neither pay nor cancel. */
  const isNewClick = (event: MouseEvent) => event.detail < 2;

  function filterKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.key === "Escape") {
      event.preventDefault();
      event.stopImmediatePropagation();
      finish(false);
    } else if (event.repeat && (event.key === "Enter" || event.key === " ")) {
      event.preventDefault();
    }
  }

  dialog.addEventListener("mousedown", (event) => {
    // Beside the dialog it would select the title and take the focus from the buttons.
    if (event.target === dialog) event.preventDefault();
  });
  dialog.addEventListener("click", (event) => {
    if (event.target === dialog && isNewClick(event) && !isInside(dialog, event)) finish(false);
  });
  render(
    html`<h2>${title(summary.media)}</h2>
      ${summary.isChanged ? html`<p class="generation-changed" role="alert">${t("changed")}</p>` : nothing}
      <p class="generation-cost">${costLine(summary)}</p>
      ${factRows(promptCorvantaGenerationConfirmationDetails(summary))}
      ${summary.prompts?.length ? promptPreviews(summary.prompts, summary.ratios) : nothing}
      <div class="actions">
        <button type="button" class="button" @click=${() => finish(false)}>${t("cancel")}</button>
        <button
          type="button"
          class="button primary"
          autofocus
          @click=${(event: MouseEvent) => isNewClick(event) && finish(true)}
        >
          ${title(summary.media)}
        </button>
      </div>`,
    dialog,
  );
  finishOpen = finish;
  addEventListener("keydown", filterKey, { capture: true });
  showModalOnce(dialog);
  return answer.promise;
}

/** Ends an open confirmation as if the user had cancelled it. */
export function cancelPromptCorvantaGenerationConfirmation(): void {
  finishOpen?.(false);
}

/** The rows of the dialog: label and value. */
export function promptCorvantaGenerationConfirmationDetails(
  summary: GenerationConfirmationSummary,
): [label: string, value: string][] {
  const { media, taskCount, ratios, durationSeconds, referenceCount, billing } = summary;
  const distinctRatios = [...new Set(ratios.filter(Boolean))].join(" / ");
  const rows: [string, string][] = [
    [t("tasks"), t(media === "image" ? "imageTasks" : "videoTasks", { count: taskCount })],
    [t("ratio"), distinctRatios || t("noRatio")],
  ];
  if (media !== "image" && durationSeconds !== undefined)
    rows.push([t("duration"), t("seconds", { count: durationSeconds })]);
  rows.push([t("references"), t("referenceCount", { count: referenceCount })]);
  if (billing) {
    rows.push(
      [t("model"), billing.modelSummary],
      [t("resolution"), billing.resolutionSummary],
      [t("estimate"), billing.amount],
    );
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
    ? t("gatewayCost", { amount: summary.billing.amount })
    : t("creditsCost", { credits: credits(summary) });

function promptPreviews(prompts: readonly string[], ratios: readonly string[]): TemplateResult {
  return html`<div class="generation-prompts">
    ${prompts.map((prompt, index) => {
      const heading = t("submittedPrompt", { position: index + 1, ratio: ratios[index] ?? "" });
      return html`<section>
        <h3>${heading}</h3>
        <pre tabindex="0" role="group" aria-label=${heading}>${prompt}</pre>
      </section>`;
    })}
  </div>`;
}

function isInside(dialog: HTMLElement, { clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = dialog.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}
