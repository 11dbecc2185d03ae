/*
 * Builds the canvas's head: the way back, the state of the draft, and the tools to add a node, go
 * to the overview and save.
 */
import { html, type TemplateResult } from "lit-html";
import { dramaAction } from "../look/action.ts";
import { dramaHead } from "../look/screen.ts";
import type { ImageCanvas } from "./image-canvas.ts";
import { newImageNode } from "./new-node.ts";
import { t } from "./texts.ts";

export function canvasHead(canvas: ImageCanvas): TemplateResult {
  const { options, draft, message, isBusy } = canvas;
  // A message comes before the working state, and that before unsaved or saved.
  const state = message || t(isBusy ? "working" : draft.isDirty ? "unsaved" : "saved");

  function addNode(): void {
    // The count serves as the index of the next place: with three nodes it is 3, the title gets
    // number 4, and the node starts the second row. After a removal, the count can repeat an
    // earlier index.
    const index = draft.nodes.length;
    const node = newImageNode(
      { index, role: "subject", title: t("newNode", { number: index + 1 }), prompt: "" },
      { ratio: draft.project.ratio, preferredModel: options.billing.preferredModel() },
    );
    draft.add(node);
    canvas.changed();
    canvas.describe(node.id);
  }

  return dramaHead({
    back: { label: options.returnLabel, run: () => void canvas.close() },
    title: t("title"),
    detail: html`<span role="status">${state}</span>`,
    tools: html`${dramaAction({ label: t("add"), icon: "photo-plus", kind: "quiet", marks: { "data-once": "" }, run: addNode })}
    ${dramaAction({ label: t("overview"), icon: "layout-board", kind: "quiet", run: () => void canvas.goToOverview() })}
    ${dramaAction({
      label: t("save"),
      icon: "device-floppy",
      disabled: !draft.isDirty,
      run: () => void canvas.act(() => canvas.save()),
    })}`,
  });
}
