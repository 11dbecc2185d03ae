// The last stage of making a presentation: how the deck is to be produced.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { editIdIn } from "../../controls/kept-edits.ts";
import {
  contentReviewExecutionActive,
  contentReviewIdentity,
  currentContentReview,
  handleConfirmContentReview,
} from "../../shell/chrome/rail/content-review.ts";
import { render } from "../../shell/render.ts";
import { isViewedSession } from "../../shell/selectors.ts";
import { state } from "../../shell/state.ts";
import { refreshAfterChange } from "../../shell/threads/bootstrap-refresh.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { isPptDeliveryChoiceApproval } from "../approval-identity.ts";
import { askQuestion, questionOption } from "./question.ts";

const t = defineTexts({
  question: {
    "zh-CN": "大纲和视觉风格已确认，接下来希望如何生成？",
    "en-US": "The outline and visual style are confirmed. How would you like to generate the deck?",
  },
  html: { "zh-CN": "HTML Deck（可编辑）", "en-US": "HTML Deck (editable)" },
  "html.description": {
    "zh-CN": "直接生成，后续可以继续修改。",
    "en-US": "Generate an editable deck that can be refined later.",
  },
  image: { "zh-CN": "生图（不可编辑）", "en-US": "Slide images (not directly editable)" },
  "image.description": {
    "zh-CN": "先生成每页视觉图，再组装演示文稿。",
    "en-US": "Generate slide visuals, then assemble the deck.",
  },
  exit: { "zh-CN": "退出制作", "en-US": "Exit creation" },
  placeholder: { "zh-CN": "或输入其他要求，继续讨论…", "en-US": "Or enter another instruction to discuss…" },
});

/**
 * The order here is the order of the page's own options, and the list also filters what the host
 * offers. A new route needs its label and its `.description` among the texts.
 */
const routeIds = ["html", "image"] as const;
type Route = (typeof routeIds)[number];

/** Each resolves to true if the answer was taken. */
export interface DeckDeliveryActions {
  choose(route: Route): Promise<boolean>;
  respond(text: string): Promise<boolean>;
  cancel(): Promise<boolean>;
}

/**
 * Called at each render of the modal, so what it passes has to be stable as long as the question
 * stays the same.
 */
export function appendPptDeliveryChoiceQuestion(
  container: HTMLElement,
  approval: ApprovalRequest,
  { choose, respond, cancel }: DeckDeliveryActions,
): void {
  // Options with an id that the page doesn't know are dropped; without any list this is empty.
  const offered = approval.pptCorvanta?.deliveryOptions?.filter(({ id }) => routeIds.includes(id)) ?? [];
  const own = routeIds.map((id) => ({ id, label: t(id), description: t(`${id}.description`) }));
  // The host words its options in Chinese.
  const worded = currentLanguage() === "zh-CN" ? offered : own.filter(({ id }) => offered.some((one) => one.id === id));
  // If the host offers only "html", English shows the page's own wording for "html" alone. If
  // nothing usable is offered, both of the page's own routes are shown, in either language.
  const routes = worded.length > 0 ? worded : own;
  const identity = editIdIn(approval.sessionId, approval.id);
  // The key changes with the language, the revision or the routes. The identity doesn't, so a
  // half-typed reply survives such a change.
  askQuestion(container, {
    key: JSON.stringify([identity, approval.ownershipRevision, currentLanguage(), routes]),
    identity,
    text: t("question"),
    // With two routes they are numbered 1 and 2, and the exit is 3.
    options: (submit) => [
      ...routes.map(({ id, label, description }, index) =>
        questionOption(index + 1, label, () => submit(() => choose(id)), description),
      ),
      questionOption(routes.length + 1, t("exit"), () => submit(cancel)),
    ],
    placeholder: t("placeholder"),
    respond,
  });
}

export async function handleChoosePptDelivery(approval: ApprovalRequest, route: Route): Promise<boolean> {
  if (!isPptDeliveryChoiceApproval(approval)) return false;
  // Cuts the first line only if it states the default choice. From "Default choice: image\nPlain"
  // stays "Plain"; if that line is all there is, the notes are empty.
  const notes = (approval.editableText ?? "").replace(/^(?:默认选择：|Default choice:).*(?:\r?\n)?/, "").trim();
  await handleConfirmContentReview(approval, `Route: ${route}\n${notes}`);
  // Looked up after the wait: false means that the same approval is still pending in the viewed
  // thread, so the question has to stay.
  return !isViewedSession(approval.sessionId) || state.pendingApproval?.id !== approval.id;
}

export async function handlePptDeliveryReply(approval: ApprovalRequest, text: string): Promise<boolean> {
  // The reply goes with the review as it is now. The approval that was drawn serves only to check
  // that both are the same.
  const review = currentContentReview();
  const prompt = text.trim();
  if (!review || !isPptDeliveryChoiceApproval(review) || prompt === "") return false;
  // A reply to a review that was replaced meanwhile, or is already being carried out, isn't taken.
  if (contentReviewIdentity(review) !== contentReviewIdentity(approval) || contentReviewExecutionActive(review)) {
    return false;
  }
  const { id: approvalId, sessionId, ownershipRevision, editableText = "" } = review;
  const { status } = await corvantaApi.enqueuePrompt({
    sessionId,
    prompt,
    displayPrompt: prompt,
    contentReview: { approvalId, revision: ownershipRevision ?? 0, text: editableText },
    attachments: [],
    mutationId: crypto.randomUUID(),
  });
  // False tells the question that the reply wasn't taken.
  if (status === "rejected") return false;
  // The user may have gone to another thread during the wait; then the prompt is queued all the
  // same, but the view is left alone.
  if (isViewedSession(sessionId)) {
    // Another approval may have come up by now, and its card must not be closed.
    if (state.pendingApproval?.id === approvalId) state.approvalModalOpen = false;
    await refreshAfterChange();
    render();
  }
  return true;
}
