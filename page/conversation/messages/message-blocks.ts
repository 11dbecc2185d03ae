// The typed blocks of a message.
import { interruptionWords } from "../../../shared/approvals/interruption.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { type FailureCode, failureSentence } from "../../../shared/session/turn-failure.ts";
import { localizeApprovalDetail, localizeApprovalTitle } from "../../approvals/approval-texts.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { fileCard, lineCounts } from "../artifacts/artifact-cards.ts";
import { imageToUiArtifactTarget } from "../artifacts/image-to-ui-target.ts";
import { shortPath } from "../artifacts/open-artifact.ts";
import { chevron } from "../chrome/process-disclosure.ts";
import { rememberedDisclosure } from "../chrome/remembered-disclosure.ts";
import { button, element, icon } from "../element.ts";
import { renderImageBlock, renderImageGalleryBlock } from "../media/image-gallery.ts";
import { renderPromptCorvantaRevisionAction } from "../media/revision-action.ts";
import { renderVideoGalleryBlock } from "../media/video-gallery.ts";
import { artifactFileVisualForPath } from "../text/markdown/file-visual.ts";
import { createBlock, renderMarkdownInto } from "../text/markdown/render-markdown.ts";
import { openReviewButton } from "../tools/pending-approval.ts";
import { effectiveApprovalDecision, isToldByFeed } from "./approval-decision.ts";
import { describeKnowledgeWrite } from "./knowledge-write-report.ts";
import { groupReadEvidenceBlocks, renderReadEvidenceBlockGroup } from "./read-evidence.ts";

const t = defineTexts({
  running: { "zh-CN": "进行中", "en-US": "Running" },
  failed: { "zh-CN": "失败", "en-US": "Failed" },
  timeout: { "zh-CN": "超时", "en-US": "Timed out" },
  pending: { "zh-CN": "等待确认", "en-US": "Awaiting approval" },
  approved: { "zh-CN": "已批准", "en-US": "Approved" },
  rejected: { "zh-CN": "已拒绝", "en-US": "Rejected" },
  details: { "zh-CN": "查看错误详情", "en-US": "View error details" },
});

/** The reasons of these are the host's answers to the model, in English and in its terms. */
const toldToModel: readonly FailureCode[] = ["calls_rejected", "calls_failed"];

/**
 * Picks the member of the union with this kind, so each renderer below sees only the fields of its
 * own block.
 */
type Block<Kind extends MessageBlock["kind"]> = Extract<MessageBlock, { kind: Kind }>;
type Tone = Block<"callout">["tone"];

const toneIcons: Readonly<Record<Tone, string>> = {
  info: "ri-information-line",
  warning: "ri-alert-line",
  error: "ri-error-warning-line",
  success: "ri-checkbox-circle-line",
};

/**
 * Holds one renderer for every kind, and a new kind doesn't compile until it has one. Each appends
 * to the container and returns nothing, so a renderer may also add nothing at all, as the one for
 * approvals does.
 */
const renderers: { [Kind in MessageBlock["kind"]]: (container: Element, block: Block<Kind>) => void } = {
  markdown: (container, { text }) =>
    renderMarkdownInto(container.appendChild(element("div", "message-block rich")), text),
  code: (container, block) => container.append(codeBlock(block)),
  shell: (container, block) => container.append(shellBlock(block)),
  artifact: (container, block) => container.append(fileBlock(block)),
  file: (container, block) => container.append(fileBlock(block)),
  image: renderImageBlock,
  image_gallery: renderImageGalleryBlock,
  video_gallery: renderVideoGalleryBlock,
  prompt_corvanta_revision: (container, { proposal }) => renderPromptCorvantaRevisionAction(container, proposal),
  knowledge_write(container, { report }) {
    const { tone, title, lines } = describeKnowledgeWrite(report);
    container.append(callout(tone, title, ...lines));
  },
  // The stored block holds only facts about the interruption. Its words are made here in the
  // page's language, which is why the language is part of the article's signature.
  interruption: (container, interruption) =>
    renderMarkdownInto(
      container.appendChild(element("div", "message-block rich")),
      interruptionWords(interruption, currentLanguage()).text,
    ),
  // Skipped while the feed tells of this approval, so that it doesn't appear twice. The signature
  // of the article has to ask the same question, or a cached article would keep a block that
  // should be gone.
  approval(container, block) {
    if (!isToldByFeed(block.approvalId)) container.append(approvalBlock(block));
  },
  callout: (container, { tone, title, detail }) => container.append(callout(tone, title, detail)),
  failure(container, failure) {
    const { code, reason = "" } = failure;
    const isForModel = reason !== "" && toldToModel.includes(code);
    // A reason meant for the model isn't put in the callout as a line. It goes into a closed-off
    // disclosure below the sentence instead, as preformatted text. An absent reason becomes "",
    // and the callout drops an empty line.
    const block = callout("error", failureSentence(failure, currentLanguage()), isForModel ? null : reason);
    block.classList.add("block-failure");
    if (isForModel) {
      const text = element("pre", { class: "tool-detail-output", tabindex: "0" }, reason);
      // The key is made from the reason, so failures with the same reason share one key.
      const details = rememberedDisclosure(`failure:${reason}`, "thread-failure-details", [t("details")], text);
      // The last child of a callout is the element with its title and lines, after the icon.
      // Adding another child to the end of the callout would move the details to the wrong place.
      block.lastElementChild!.append(details);
    }
    container.append(block);
  },
  // The set drops a repeated text: when the blocking reason and the next step are the same, it is
  // shown once. Only a failed status gets the error tone.
  runtime: (container, { status, phase, next, blockingReason }) =>
    container.append(callout(status === "failed" ? "error" : "info", phase, ...new Set([blockingReason, next]))),
};

/**
 * Grouping comes first, so that neighbouring evidence of reading can be drawn as one. All other
 * blocks go to the renderer of their kind, in the order of the groups.
 */
export function renderMessageBlocks(container: Element, blocks: readonly MessageBlock[], messageId: string): void {
  for (const group of groupReadEvidenceBlocks(blocks)) {
    if (group.kind === "read-evidence") renderReadEvidenceBlockGroup(container, group.blocks, messageId);
    else renderBlock(container, group.block.kind, group.block);
  }
}

/**
 * The type parameter ties the kind to the block. Without it, TypeScript couldn't tell that the
 * renderer looked up by kind accepts this block.
 */
function renderBlock<Kind extends MessageBlock["kind"]>(container: Element, kind: Kind, block: Block<Kind>): void {
  renderers[kind](container, block);
}

/**
 * Builds the fenced lines that the markdown renderer expects for code. Language "ts" with the code
 * "a" and "b" on two lines gives four: the opening fence with "ts", "a", "b" and the closing
 * fence. Backticks and line breaks are taken out of the language because they would spoil the
 * opening line.
 */
function codeBlock({ code, language }: Block<"code">): HTMLElement {
  // The card drops a last line that closes its fence, so it gets one that isn't the code's.
  const lines = [`\`\`\`${language?.replace(/[`\n]/g, "") ?? ""}`, ...code.split("\n"), "```"];
  return element("div", "message-block rich", createBlock({ kind: "code", lines, start: 0 }));
}

function shellBlock({ title, command, output, status, exitCode }: Block<"shell">): HTMLElement {
  // The command serves as the label when there is no title. A status is shown for all but a
  // completed command, which needs none.
  const summary = element(
    "summary",
    {},
    chevron(false),
    element("code", "thread-tool-label", title || command),
    status !== "completed" && element("span", "thread-tool-status", t(status)),
  );
  // Puts together the command, its output and the exit code, leaving out what is empty. An exit
  // code of 0 or null adds no line, while 2 adds "exit 2". Only the end of the output is trimmed,
  // so the indentation of its first line survives.
  const text = [`$ ${command}`, output.trimEnd(), exitCode ? `exit ${exitCode}` : ""].filter(Boolean).join("\n");
  const attributes = `message-block block-shell thread-disclosure status-${status}`;
  // No `open` attribute is set, so the output starts folded and the summary is what the user sees
  // first.
  return element("details", attributes, summary, element("pre", { class: "tool-detail-output", tabindex: "0" }, text));
}

function fileBlock(block: Block<"file" | "artifact">): HTMLElement {
  const { kind, path, added, removed } = block;
  // A generated page is the result of its thread, so it gets the card of one.
  if (kind === "file" && imageToUiArtifactTarget(path)) {
    // The whole block is passed on with `compact` turned off, so the card also gets its label and
    // line counts.
    return element("div", "message-block thread-artifact-cards", fileCard({ ...block, compact: false }));
  }
  // Two attributes carry the full path, since the visible text is only the short form. No handler
  // is attached here.
  const attributes = {
    class: `message-block block-${kind} tool-detail-file`,
    "data-artifact-path": path,
    "data-message-path": path,
  };
  return button(
    attributes,
    icon(artifactFileVisualForPath(path).iconClass),
    element("span", {}, shortPath(path)),
    ...lineCounts(added, removed),
  );
}

function approvalBlock({ approvalId, title, detail, decision: stored, contentReview }: Block<"approval">): HTMLElement {
  // The stored decision is only the fallback here. A block stored as "pending" shows "approved" as
  // soon as the page knows of that answer.
  const decision = effectiveApprovalDecision(approvalId, stored);
  // Anything but approved or pending is treated as rejected, so an unexpected value still finds a
  // tone and a text and never looks like consent.
  const known = decision === "approved" || decision === "pending" ? decision : "rejected";
  const tones = { approved: "success", pending: "info", rejected: "warning" } as const;
  const block = callout(tones[known], `${localizeApprovalTitle(title)} · ${t(known)}`, localizeApprovalDetail(detail));
  // The button needs content to review, an id to open it by and a decision that is still open.
  // Once the approval is decided, the block is redrawn without it.
  if (contentReview && approvalId && known === "pending") block.append(openReviewButton(approvalId));
  return block;
}

function callout(tone: Tone, title: string, ...details: (string | null)[]): HTMLElement {
  // Null, absent and blank details give a falsy entry instead of a paragraph, so callers can pass
  // optional lines without filtering them first. The title and the lines both go through the fixed
  // translations.
  const lines = details.map((detail) => detail?.trim() && element("p", {}, translated(detail)));
  const attributes = { class: "message-block block-callout", "data-tone": tone };
  return element(
    "aside",
    attributes,
    icon(toneIcons[tone]),
    element("div", {}, element("strong", {}, translated(title)), ...lines),
  );
}
