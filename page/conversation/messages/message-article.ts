// One message as an article, and the signature under which that is cached.
import { isThreadNote } from "../../../shared/session/commands/control-commands.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { skillInvocationToken } from "../../../shared/skills/skill-lookup.ts";
import { createAttachmentChip } from "../../composer/attachments/attachment-chip.ts";
import { showAttachmentPreview } from "../../composer/attachments/attachment-preview.ts";
import { conversationSkills } from "../../composer/skills/active-skill.ts";
import { state } from "../../shell/state.ts";
import { feishuResultText } from "../../texts/feishu-texts.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { clockTimeOf } from "../chrome/message-action-bar.ts";
import { classes, element } from "../element.ts";
import { hydrateLocalImageElement } from "../media/local-image.ts";
import { renderPromptCorvantaRevisionAction } from "../media/revision-action.ts";
import { studios } from "../media/studios.ts";
import { renderMarkdownInto } from "../text/markdown/render-markdown.ts";
import { highlightConversationSkills } from "../text/streaming/skill-chips.ts";
import type { Turn } from "../turn/turn.ts";
import { effectiveApprovalDecision, isToldByFeed } from "./approval-decision.ts";
import { isPromptExpanded, renderPrompt } from "./long-prompt.ts";
import { attachmentsForRenderedMessage } from "./message-attachments.ts";
import { renderMessageBlocks } from "./message-blocks.ts";

const t = defineTexts({ attachments: { "zh-CN": "附件", "en-US": "Attachments" } });

/** For a message of any role. Its actions are in the footer of its turn. */
export function renderAssistantMessageArticle(message: SessionMessage, turn?: Turn): HTMLElement {
  const { id, role, title, timestampLabel } = message;
  const attachments = attachmentsForRenderedMessage(message, turn);
  const shelf = attachments.length > 0 && "has-attachments";
  const content = element("div", classes("message-content", shelf));
  // A user's message is drawn from its content alone. Its blocks aren't drawn as such, but may be
  // the source of the attachments on the shelf.
  if (role === "user") {
    if (shelf) content.append(attachmentShelf(attachments));
    if (message.content.trim()) renderPrompt(content, id, message.content);
  } else if (message.blocks?.length) {
    renderMessageBlocks(content, blocksOf(message, turn), id);
  } else {
    content.classList.add("rich");
    // Only system text is put into the page's language. What the assistant wrote is drawn as it
    // stands.
    renderMarkdownInto(content, role === "system" ? translated(feishuResultText(message.content)) : message.content);
  }
  const proposal = legacyProposal(message);
  if (proposal) renderPromptCorvantaRevisionAction(content, proposal);
  // Works on the content that has been drawn, so it has to come after everything that is appended
  // to it.
  highlightConversationSkills(content, conversationSkills(), role === "user");

  // An assistant's message has no head, and `false` takes its place among the children.
  const head =
    role !== "assistant" &&
    element(
      "header",
      "message-head",
      element("strong", {}, translated(title)),
      element("time", { title: timestampLabel }, clockTimeOf(timestampLabel)),
    );
  const gallery = message.blocks?.some(({ kind }) => kind.endsWith("_gallery")) && "has-gallery";
  return element(
    "article",
    { class: classes("message", role, shelf, gallery, isThreadNote(message) && "thread-note"), "data-message-id": id },
    head,
    content,
  );
}

/** Holds everything that changes the look of the message's article. */
export function messageRenderSignature(message: SessionMessage, turn?: Turn): string {
  // Whatever the article reads from outside the message has to be listed here: the language,
  // attachments, view state, skills, a proposal and whether the prompt is expanded. If one is
  // missing, a change in it leaves the cached article on the page. The preview text of attachments
  // is left out on purpose of the comparison, so a change in that alone draws nothing again.
  return JSON.stringify([
    message,
    currentLanguage(),
    attachmentsForRenderedMessage(message, turn).map(({ previewText, ...shown }) => shown),
    blocksOf(message, turn).map(viewOfBlock),
    conversationSkills().map(({ id, name, commandHint = null }) => [name, skillInvocationToken({ id, commandHint })]),
    legacyProposal(message),
    isPromptExpanded(message.id),
  ]);
}

/** What a note advises about a turn that was cut off holds until the turn goes on, or another prompt takes its place. */
function blocksOf({ blocks = [] }: SessionMessage, turn?: Turn): readonly MessageBlock[] {
  // A paused turn keeps its blocks as they are, since its note still offers to resume. After a
  // failed turn the note is no longer resumable, and for any other end it is also marked as having
  // gone on.
  if (!turn || turn.end === "paused") return blocks;
  const isLeft = turn.end === "failed";
  return blocks.map((block) =>
    block.kind === "interruption" && block.isResumable
      ? { ...block, isResumable: false, ...(!isLeft && { hasGoneOn: true as const }) }
      : block,
  );
}

/**
 * Gives the part of a block's look that isn't in the message itself. Null means that the kind adds
 * nothing to the signature here, so a renderer that starts to read other state needs a case of its
 * own.
 */
function viewOfBlock(block: MessageBlock): unknown {
  if (block.kind === "interruption") return [block.isResumable, block.hasGoneOn];
  if (block.kind === "image_gallery") return state.imageGalleryView[block.galleryId]?.startIndex ?? 0;
  if (block.kind !== "approval") return null;
  // While the feed tells of the approval, no block is drawn and the result is `true`, whatever the
  // decision. Otherwise it is the decision, so "pending" turning into "approved" draws the article
  // again.
  return isToldByFeed(block.approvalId) || effectiveApprovalDecision(block.approvalId, block.decision);
}

/**
 * Without a session the result is falsy, and no revision action is added.
 */
const legacyProposal = (message: SessionMessage) =>
  state.session && studios.legacyPromptCorvantaRevisionProposal(state.session, message);

function attachmentShelf(attachments: readonly PromptAttachmentSnapshot[]): HTMLElement {
  const chips = attachments.map((attachment) =>
    createAttachmentChip(attachment, {
      beside: attachments,
      hydrateImage: hydrateLocalImageElement,
      // The same image loader serves the chip and the preview, which opens on demand. The chip is
      // also given the whole list it stands in.
      onPreview: () => showAttachmentPreview(attachment, { hydrateImage: hydrateLocalImageElement }),
    }),
  );
  return element("div", { class: "message-attachments", role: "group", "aria-label": t("attachments") }, ...chips);
}
