// A document of the agent that the user edits in place and then confirms. Drafts outlast redraws, thread switches and the
// page.

import { render as draw, html, nothing } from "lit-html";
import type { ApprovalRevisionRequest, ApprovalRevisionResult } from "../../../shared/approvals/approval-answers.ts";
import type { ArticlePlacement } from "../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { batchPromptsIn } from "../../../shared/media/batch-prompts.ts";
import { holdEarlyPresses } from "../../controls/floating/early-press.ts";
import { editIdIn, forgetEdit, keepEdit, withKeptEdit } from "../../controls/kept-edits.ts";
import { mountMarkdownReviewEditor } from "../../conversation/text/review/review-editor.ts";
import { errorReason } from "../../shell/notices.ts";
import { defineTexts } from "../../texts/texts.ts";
import { approvalAddress } from "../approval-identity.ts";
import { localizeApprovalTitle } from "../approval-texts.ts";
import { articlePlacement } from "./article-placement.ts";

const t = defineTexts({
  card: { "zh-CN": "内容审阅", "en-US": "Content review" },
  outline: { "zh-CN": "确认大纲", "en-US": "Confirm outline" },
  document: { "zh-CN": "审阅文档，可直接编辑", "en-US": "Review document, editable" },
  cancelWrite: { "zh-CN": "取消写入", "en-US": "Cancel write" },
  exitCreation: { "zh-CN": "退出制作", "en-US": "Exit creation" },
  decline: { "zh-CN": "不生成", "en-US": "Don't generate" },
  generate: { "zh-CN": "生成", "en-US": "Generate" },
  sections: {
    "zh-CN": "这一批有 {count} 张图片，请保留 {count} 段提示词和它们之间的分隔线。要增减张数，请在对话里说明。",
    "en-US":
      "This batch has {count} images, so keep {count} prompts and the lines between them. To change the number, say so in the chat.",
  },
  working: { "zh-CN": "处理中…", "en-US": "Working…" },
  confirmWrite: { "zh-CN": "确认写入", "en-US": "Confirm write" },
  agree: { "zh-CN": "同意", "en-US": "Agree" },
  replying: { "zh-CN": "正在回复，请稍候。", "en-US": "A reply is in progress." },
  mismatch: { "zh-CN": "改稿未匹配当前审批，草稿已保留。", "en-US": "The revision did not match this review." },
});

type TextKey = Parameters<typeof t>[0];

/**
 * A kind without an entry gets the "agree" button and no exit button; `ppt_stage` names only an
 * exit, so its confirm button also falls back to "agree".
 */
const buttonsByKind: Partial<Record<ApprovalRequest["kind"], { confirm?: TextKey; exit: TextKey }>> = {
  kb_write: { confirm: "confirmWrite", exit: "cancelWrite" },
  ppt_stage: { exit: "exitCreation" },
  image_gen: { confirm: "generate", exit: "decline" },
};

/** Each rejects with the line that the card shows. */
export interface ContentReviewActions {
  confirm(approval: ApprovalRequest, text: string, placement?: ArticlePlacement): Promise<void>;
  exit(approval: ApprovalRequest, text: string): Promise<void>;
  revise(request: ApprovalRevisionRequest): Promise<ApprovalRevisionResult>;
}

export interface ContentReviewCard {
  render(approval: ApprovalRequest, executing?: boolean): void;
  hide(): void;
  text(approval: ApprovalRequest): string;
  /** The host will echo this text, which is then no new version. */
  acknowledge(approval: ApprovalRequest, text: string): void;
  busy(approval: ApprovalRequest): boolean;
  revise(approval: ApprovalRequest, instruction: string, message?: Partial<ApprovalRevisionRequest>): Promise<void>;
  forget(approval: ApprovalRequest): void;
}

interface ContentReviewDraft {
  text: string;
  /** The host's text from which `text` started. */
  source: string;
  /** Of a text for the knowledge base. */
  placement: ArticlePlacement;
  /** What the card waits for. */
  underWay: keyof ContentReviewActions | null;
  error: string;
  /** Mounted when it is first shown, and anew after the text was replaced. */
  editor: HTMLElement | null;
}

/**
 * The same key names the draft in memory and the edit kept outside it, so the two must change
 * together. It joins session and approval id.
 */
const reviewKey = ({ sessionId, id }: ApprovalRequest): string => editIdIn(sessionId, id);

/**
 * Matches only at the very start of the text and ends at the first closing `---` line, or at the
 * end of the text. For "---\ntitle: A\n---\n# Hi" the match is the first 17 characters, including
 * the line break before the heading.
 */
const frontMatterPattern = /^---\r?\n(?:[\s\S]*?\n)?---(?:\r?\n|$)/;

export function createApprovalContentReview(root: HTMLElement, actions: ContentReviewActions): ContentReviewCard {
  // Entries leave only through `forget`. Hiding the card or answering a review keeps its draft
  // here, with its editor element.
  const drafts = new Map<string, ContentReviewDraft>();
  // Null while the card is hidden. `update` then draws nothing, so work that ends in the meantime
  // changes only its draft.
  let shown: { approval: ApprovalRequest; executing: boolean } | null = null;
  const showsNow = holdEarlyPresses(root);

  // Gets the draft or creates it, so even asking for `text` or `busy` starts one. A kept edit goes
  // into `text` while `source` remains the host's version; the difference between them is what
  // marks the draft as edited.
  function draftOf(approval: ApprovalRequest): ContentReviewDraft {
    const { editableText: source = "" } = approval;
    const key = reviewKey(approval);
    const known = drafts.get(key);
    if (known) return known;
    const draft: ContentReviewDraft = {
      text: withKeptEdit(key, source),
      source,
      placement: "replace",
      underWay: null,
      error: "",
      editor: null,
    };
    drafts.set(key, draft);
    return draft;
  }

  const keep = (approval: ApprovalRequest, { source: stored, text: edited }: ContentReviewDraft) =>
    keepEdit({ id: reviewKey(approval), stored, edited });

  // A review is busy through its own draft or through the host's work, but `executing` is known
  // only for the review on show. Another review therefore counts as busy only while its draft has
  // an action under way.
  function busy(approval: ApprovalRequest): boolean {
    return (
      draftOf(approval).underWay !== null ||
      (shown?.executing === true && reviewKey(shown.approval) === reviewKey(approval))
    );
  }

  // For a knowledge base text, the front matter is cut off before the editor sees it and put back
  // in front at every change, so editing cannot reformat it. It is captured once, at mounting;
  // whoever replaces `draft.text` must also set `editor` to null, or the next keystroke would
  // bring back the old text.
  function mountEditor(approval: ApprovalRequest, draft: ContentReviewDraft): HTMLElement {
    const frontMatter = (approval.kind === "kb_write" && frontMatterPattern.exec(draft.text)?.[0]) || "";
    const editor = document.createElement("div");
    editor.className = "review-document rich";
    mountMarkdownReviewEditor(editor, draft.text.slice(frontMatter.length), (markdown) => {
      draft.text = frontMatter + markdown;
      keep(approval, draft);
      // The redraw checks the new text again, which may enable or disable the confirm button.
      update();
    });
    return editor;
  }

  function update(): void {
    if (!shown) return;
    const { approval } = shown;
    const draft = draftOf(approval);
    const isBusy = busy(approval);
    // The same element goes into every draw, so the caret and the editor's content survive a
    // redraw.
    draft.editor ??= mountEditor(approval, draft);
    // Locked while busy, so that the user can't type into a text that has already been sent.
    Object.assign(draft.editor, {
      contentEditable: String(!isBusy),
      ariaBusy: String(isBusy),
      ariaLabel: t("document"),
    });
    const { confirm = "agree", exit } = buttonsByKind[approval.kind] ?? {};
    const objection = isBusy ? "" : objectionTo(approval, draft.text);
    // On an order of pictures it would say that they are being made.
    const isWorking = approval.kind === "image_gen" ? draft.underWay === "confirm" : isBusy;
    const exitButton =
      exit &&
      html`<button type="button" class="button" ?disabled=${isBusy} @click=${() => answer("exit", approval)}>
      ${t(exit)}
    </button>`;
    // The placement lives only in the draft: `keep` stores just the source and the text, so a
    // newly created draft starts at "replace" again.
    const choose = (placement: ArticlePlacement) => {
      draft.placement = placement;
      update();
    };
    root.ariaLabel = t("card");
    draw(
      html`<h2>${headingOf(approval)}</h2>
        ${approval.kind === "image_gen" ? html`<p class="order">${approval.detail}</p>` : nothing}
        ${approval.knowledgeBase ? articlePlacement(approval.knowledgeBase, draft.placement, isBusy, choose) : nothing}
        ${draft.editor}
        <footer>
          <p role="status">${objection || draft.error}</p>
          ${exitButton ?? nothing}
          <button
            type="button"
            class="button primary"
            ?disabled=${isBusy || objection !== "" || draft.text.trim() === ""}
            @click=${() => answer("confirm", approval)}
          >
            ${t(isWorking ? "working" : confirm)}
          </button>
        </footer>`,
      root,
    );
    // A new text has a new editor.
    showsNow(draft.editor);
  }

  // Marks the draft busy, clears its last error and draws before the work starts. A failure is
  // stored for the status line and thrown on, so the caller must handle it too. The last step
  // frees the draft and redraws after success and failure alike.
  async function whileUnderWay(
    underWay: keyof ContentReviewActions,
    draft: ContentReviewDraft,
    work: () => Promise<void>,
  ): Promise<void> {
    Object.assign(draft, { underWay, error: "" });
    update();
    try {
      await work();
    } catch (error) {
      draft.error = errorReason(error);
      throw error;
    } finally {
      draft.underWay = null;
      update();
    }
  }

  // The kept edit is dropped only after the host took the answer; after a failure it stays for
  // another try. `exit` receives the placement too and ignores it, which allows one call for both
  // actions.
  function answer(action: "confirm" | "exit", approval: ApprovalRequest): void {
    const draft = draftOf(approval);
    if (busy(approval)) return;
    const answered = whileUnderWay(action, draft, () => actions[action](approval, draft.text, draft.placement));
    // The card's own line tells a failure.
    answered.then(() => forgetEdit(reviewKey(approval))).catch(() => {});
  }

  return {
    render(approval, executing = false) {
      const draft = draftOf(approval);
      const { editableText: source = "" } = approval;
      // A busy draft waits for its next idle render; the user's own edits are never overwritten.
      if (!draft.underWay && source !== draft.source) {
        // Untouched text follows the host: with source and text "A", a new "B" replaces both and
        // drops the editor. If the user had made it "A2", that text stays and only `source`
        // becomes "B", so the same version isn't handled again at the next render.
        if (draft.text === draft.source) Object.assign(draft, { text: source, editor: null });
        draft.source = source;
        keep(approval, draft);
      }
      shown = { approval, executing };
      update();
    },
    // Drafts stay in the map, so the same review comes back with its text and editor.
    hide() {
      shown = null;
      showsNow(null);
    },
    text: (approval) => draftOf(approval).text,
    acknowledge(approval, text) {
      const draft = draftOf(approval);
      // Takes the text that was sent, not the draft's present one. If the user has typed on since,
      // `text` still differs from `source` and a later host version won't replace it.
      draft.source = text;
      keep(approval, draft);
    },
    busy,
    async revise(approval, instruction, message) {
      const draft = draftOf(approval);
      if (draft.underWay) throw new Error(t("replying"));
      await whileUnderWay("revise", draft, async () => {
        // `message` is spread last, so its fields win over the address, the text and the
        // instruction given here.
        const request = { ...approvalAddress(approval), editedText: draft.text, instruction, ...message };
        const { approvalId, sessionId, editedText } = await actions.revise(request);
        // The review was forgotten while the reply was on its way, so the result is dropped
        // without an error.
        if (drafts.get(reviewKey(approval)) !== draft) return;
        const matches = approvalId === approval.id && sessionId === approval.sessionId && editedText.trim() !== "";
        if (!matches) throw new Error(t("mismatch"));
        // Text and source are set together, so the reply counts as the host's version and not as
        // an edit by the user. The missing editor is mounted anew by the redraw that ends
        // `whileUnderWay`.
        Object.assign(draft, { text: editedText, source: editedText, editor: null });
        keep(approval, draft);
      });
    },
    // Drops only the draft in memory. The kept edit is left alone, and a revision still running
    // finds its draft gone and discards its result.
    forget: (approval) => void drafts.delete(reviewKey(approval)),
  };
}

/** With another number of prompts the host would generate the original ones, and charge for those that were deleted. */
function objectionTo({ imageGen, editableText }: ApprovalRequest, text: string): string {
  const count = imageGen?.batchItems?.length ?? 0;
  // Unchanged text passes without being counted, and so do orders of fewer than two pictures. With
  // four batch items, a text edited down to three prompts is objected to, which disables the
  // confirm button.
  return count > 1 && text !== editableText && batchPromptsIn(text).length !== count ? t("sections", { count }) : "";
}

/**
 * The stage decides first; otherwise the title must consist of nothing but the outline phrase,
 * such as "确认大纲" or "确认 Deck 大纲". A title with further words goes to `localizeApprovalTitle`.
 */
function headingOf({ title, pptCorvanta }: ApprovalRequest): string {
  return pptCorvanta?.stage === "outline" || /^确认\s*(?:Deck)?\s*大纲$/i.test(title)
    ? t("outline")
    : localizeApprovalTitle(title);
}
