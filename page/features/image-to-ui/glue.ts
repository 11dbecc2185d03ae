/*
 * Wires the generator into the window once at start: host questions get their dialogs, record
 * cards join the conversation, and viewed results clear through taskAttention.
 */
import { taskAttention } from "../../approvals/attention/glue.ts";
import { joinAttention } from "../../approvals/attention/studios/studios.ts";
import { joinConversation } from "../../conversation/neighbours.ts";
import type { PageServices } from "../panel.ts";
import { answerQuestions } from "./consent/questions.ts";
import { recordActions } from "./records/record-cards.ts";
import { resultViewed } from "./work/result-viewed.ts";

/** Joins the generator to the window: its questions, its notices and the cards of its pages. */
export function startImageToUi(page: PageServices): void {
  answerQuestions(page.api.imageToUi);
  joinConversation(recordActions(page));
  resultViewed.on((target) => void taskAttention?.markMediaResultViewed(target));
  joinAttention({
    imageToUi: {
      // A panel that can't be opened gives undefined, which the comparison turns into false.
      open: async (target) => (await (await page.open("plugin-image-to-ui"))?.openResult(target)) === true,
      isExactOpen({ documentId, revisionId }) {
        // Reads the ids that the panel writes to its root on each render.
        const shown = document.getElementById("image-to-ui-plugin-panel")?.dataset;
        return shown?.documentId === documentId && shown?.revisionId === revisionId;
      },
    },
  });
}
