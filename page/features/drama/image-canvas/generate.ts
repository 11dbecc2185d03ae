/*
 * Takes a node's picture from quote to order, and also cancels an order or starts it over. Each
 * order needs a saved draft, an allowed quote and the user's yes to the price, in this sequence.
 * What the host answers goes back through canvas.take().
 */
import { html } from "lit-html";
import type { DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { confirmPayment, promptPreviews } from "../../prompt-studio/billing/confirm-payment.ts";
import { dramaBillingQuoteLabel } from "../../prompt-studio/billing/drama-quote-label.ts";
import type { ImageCanvas } from "./image-canvas.ts";
import { imageSettings } from "./image-settings.ts";
import { t } from "./texts.ts";

/** Quotes, confirms and orders a node's picture. The host draws the node as it was saved. */
export function generateNode(canvas: ImageCanvas, nodeId: string): Promise<void> {
  expectDialog();
  return canvas.act(async () => {
    const { options, draft } = canvas;
    const { billing, api } = options;
    // The order names the node by its id alone, so an unsaved prompt would not reach the host.
    await canvas.saveIfDirty();
    await billing.refresh();
    // Looked up after the waits, during which the node may have been edited or removed.
    const node = draft.node(nodeId);
    if (!node) return;
    const { model, aspectRatio, resolution } = imageSettings(node, draft.project);
    const quote = billing.quote([{ model, resolution }]);
    // Thrown before the dialog opens, so a refused quote never asks for a confirmation.
    if (!quote.allowed) throw new Error(quote.message);
    const name = billing.models().find(({ id }) => id === model)?.label ?? model;
    const price = dramaBillingQuoteLabel(billing, quote);
    const isConfirmed = await confirmPayment({
      title: t("confirmTitle"),
      content: html`<p>${t("confirmOrder", { model: name, ratio: aspectRatio, resolution, price })}</p>
        ${promptPreviews([{ heading: node.title, prompt: node.prompt }])}`,
      cancelLabel: t("change"),
      confirmLabel: t("confirm"),
      mark: "canvasConfirm",
    });
    // The canvas may have been closed while the dialog was open; then nothing is ordered, even
    // after a yes.
    if (!isConfirmed || canvas.isClosed) return;
    const order = { projectId: draft.project.id, nodeId, confirmed: true };
    canvas.take(await api.generatePromptCorvantaDramaCanvasNode(order));
  });
}

/** For an order whose end can't be found out: the user decides whether to pay again. */
export async function startOver(canvas: ImageCanvas, nodeId: string): Promise<void> {
  const answer = await askInDialog({
    title: t("startOverTitle"),
    text: t("startOverText"),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "again", label: t("generateAgain") },
    ],
  });
  if (answer !== "again" || canvas.isClosed || !canvas.draft.node(nodeId)) return;
  // The renewed node has a new id and no job. This happens before generateNode asks about the
  // price, so a "no" there still leaves the node as a fresh draft.
  const renewedId = canvas.draft.renew(nodeId);
  canvas.changed();
  await generateNode(canvas, renewedId);
}

/** A picture that has been paid for still reaches the node when it is generated again. */
export const cancelNode = (canvas: ImageCanvas, nodeId: string): Promise<void> =>
  canvas.act(async () => {
    const { api } = canvas.options;
    canvas.take(await api.cancelPromptCorvantaDramaCanvasNode({ projectId: canvas.draft.project.id, nodeId }));
  });

/** " · $0.20", as long as a price is published. */
export function priceOf({ options, draft }: ImageCanvas, node: DramaCanvasNode): string {
  // Quotes the node as it is in the draft, saved or not. An amount of null gives an empty string.
  const { model, resolution } = imageSettings(node, draft.project);
  const { amount, amountLabel } = options.billing.quote([{ model, resolution }]);
  return amount === null ? "" : ` · ${amountLabel}`;
}
