/*
 * Builds the question that must be answered before a generation or a component download goes
 * ahead. `confirmInDialog` picks the texts by the request's `operation`, and both builders return
 * the same `Texts` shape, so a single dialog template serves them. The caller's `signal` and
 * `isUnasked` go to the dialog unchanged.
 */
import { html, nothing } from "lit-html";
import type { ImageToUiGenerationQuestion, ImageToUiRuntimeQuestion } from "../../../../bridge/channels/image-to-ui.ts";
import { type DialogOptions, openDialog } from "../../../controls/floating/dialog.ts";
import { stackLabel } from "../stacks.ts";
import { t } from "../texts.ts";
import { formatDownloadSize } from "./download-size.ts";
import { formatTokenEstimate } from "./token-text.ts";
import "./confirmation.css";

/**
 * The runtime question gets its `operation` here, which is what lets the compiler tell the two
 * kinds apart.
 */
export type ImageToUiConfirmationRequest = { requestId: string } & (
  | ImageToUiGenerationQuestion
  | ({ operation: "prepare-runtime" } & ImageToUiRuntimeQuestion)
);

type Row = readonly [term: string, value: string];

/** Asks before the account is charged or a component is downloaded. Resolves to false for whatever isn't a clear yes. */
export async function confirmInDialog(
  request: ImageToUiConfirmationRequest,
  how: Pick<DialogOptions<string>, "signal" | "isUnasked">,
): Promise<boolean> {
  const { title, text, rows, note, quote, cancel, confirm } =
    request.operation === "prepare-runtime" ? runtimeTexts(request) : generationTexts(request);
  const { answer, form } = openDialog({
    title,
    text,
    className: "image-to-ui-confirmation",
    content: html`<dl class="fact-rows">
        ${rows.map(([term, value]) => html`<div><dt>${term}</dt><dd>${value}</dd></div>`)}
      </dl>
      ${quote ? html`<blockquote>${quote}</blockquote>` : nothing} ${note ? html`<small>${note}</small>` : nothing}`,
    actions: [
      { answer: "cancel", label: cancel },
      { answer: "confirm", label: confirm },
    ],
    isCostly: true,
    ...how,
  });
  // The dialog element encloses the returned form. As an alert dialog it is announced by screen
  // readers as urgent.
  form.closest("dialog")!.role = "alertdialog";
  return (await answer) === "confirm";
}

interface Texts {
  title: string;
  text: string;
  rows: Row[];
  /**
   * `note` and `quote` are left out for a download, and the dialog then draws nothing in their
   * place.
   */
  note?: string;
  quote?: string;
  cancel: string;
  confirm: string;
}

function generationTexts(request: ImageToUiGenerationQuestion): Texts {
  const { operation, stack, assetBudget, prompt, instruction, variant, variantCount } = request;
  // Only a revision quotes what will be sent: the prompt, then the instruction on a new line,
  // skipping whichever is empty.
  const isRevision = operation === "revise-prompt";
  const rows: Row[] = [
    [t("expectedCost"), formatTokenEstimate(request)],
    [t("stack"), stackLabel(stack)],
  ];
  // With a single variant there is nothing to tell apart, so the row appears only when there are
  // two.
  if (variant && variantCount === 2) rows.push([t("variants"), t("variantOf", { variant })]);
  // A budget of zero gets no row, just like a missing one.
  if (assetBudget) rows.push([t("assets"), t("assetsCost", { count: assetBudget })]);
  return {
    title: t(isRevision ? "confirmRevision" : "confirmGeneration"),
    text: t("confirmText"),
    rows,
    note: t("confirmNote"),
    ...(isRevision && { quote: [prompt, instruction].filter(Boolean).join("\n") }),
    cancel: t("cancel"),
    confirm: t("startGenerating"),
  };
}

function runtimeTexts({ target, downloadBytes, background }: ImageToUiRuntimeQuestion): Texts {
  const isCore = target === "core";
  return {
    title: t(isCore ? "prepareCore" : "prepareVideo"),
    text: t(background ? "prepareInBackground" : "prepareText"),
    rows: [
      [t("prepares"), t(isCore ? "coreComponent" : "videoComponent")],
      [t("downloadSize"), formatDownloadSize(downloadBytes)],
    ],
    cancel: t("notNow"),
    confirm: t("startPreparing"),
  };
}
