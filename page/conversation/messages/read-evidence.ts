// The files that a turn has verifiably read fold into one line.
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { rememberedDisclosure } from "../chrome/remembered-disclosure.ts";
import { button, element } from "../element.ts";

type FileBlock = Extract<MessageBlock, { kind: "file" }>;

export type BlockGroup = { kind: "read-evidence"; blocks: FileBlock[] } | { kind: "block"; block: MessageBlock };

export function isVerifiedReadFileBlock(block: MessageBlock): boolean {
  return block.kind === "file" && block.label === "Actually read" && block.added === null && block.removed === null;
}

export function groupReadEvidenceBlocks(blocks: readonly MessageBlock[]): BlockGroup[] {
  const groups: BlockGroup[] = [];
  for (const block of blocks) {
    const last = groups.at(-1);
    if (block.kind !== "file" || !isVerifiedReadFileBlock(block)) groups.push({ kind: "block", block });
    else if (last?.kind === "read-evidence") last.blocks.push(block);
    else groups.push({ kind: "read-evidence", blocks: [block] });
  }
  return groups;
}

/**
 * The reads of a message that is a streamed text and its reads, nothing more. Its segment can then stay on screen, with
 * the pace of its text and the user's selection. Empty for any other message.
 */
export function readsAddedTo(streamedText: string, { blocks = [] }: SessionMessage): FileBlock[] {
  const [text, reads, ...others] = groupReadEvidenceBlocks(blocks);
  const isSameText =
    text?.kind === "block" && text.block.kind === "markdown" && text.block.text.trim() === streamedText.trim();
  return isSameText && reads?.kind === "read-evidence" && others.length === 0 ? reads.blocks : [];
}

/** `ownerId` is the message or the turn under which the group stays open. */
export function renderReadEvidenceBlockGroup(container: Element, blocks: readonly FileBlock[], ownerId: string): void {
  const rows = blocks.map(({ path }) =>
    element("li", {}, button({ class: "tool-detail-file", "data-message-path": path }, path)),
  );
  const summary = [`Verified reads (${blocks.length})`];
  container.append(
    rememberedDisclosure(`reads:${ownerId}`, "message-block block-read-evidence", summary, element("ul", {}, ...rows)),
  );
}
