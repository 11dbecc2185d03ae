// The files that a turn has verifiably read fold into one line.
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { defineTexts } from "../../texts/texts.ts";
import { shortPath } from "../artifacts/open-artifact.ts";
import { rememberedDisclosure } from "../chrome/remembered-disclosure.ts";
import { button, element } from "../element.ts";

const t = defineTexts({
  verifiedReads: { "zh-CN": "读过的文件（{count}）", "en-US": "Verified reads ({count})" },
});

type FileBlock = Extract<MessageBlock, { kind: "file" }>;

export type BlockGroup = { kind: "read-evidence"; blocks: FileBlock[] } | { kind: "block"; block: MessageBlock };

/**
 * The label alone isn't enough: a file block that carries a count of added or removed lines counts
 * as a change and stays a block of its own.
 */
export function isVerifiedReadFileBlock(block: MessageBlock): boolean {
  return block.kind === "file" && block.label === "Actually read" && block.added === null && block.removed === null;
}

/**
 * Keeps the order of the blocks, because a read can join the last group and no earlier one. An
 * empty list gives no groups.
 */
export function groupReadEvidenceBlocks(blocks: readonly MessageBlock[]): BlockGroup[] {
  const groups: BlockGroup[] = [];
  for (const block of blocks) {
    const last = groups.at(-1);
    // The kind is tested here as well because the helper returns a plain boolean, which doesn't
    // narrow the type for the pushes below.
    if (block.kind !== "file" || !isVerifiedReadFileBlock(block)) groups.push({ kind: "block", block });
    else if (last?.kind === "read-evidence") last.blocks.push(block);
    else groups.push({ kind: "read-evidence", blocks: [block] });
  }
  return groups;
}

/**
 * A file that was read twice is listed twice and counted twice, since nothing here merges equal
 * paths.
 */
export function renderReadEvidenceBlockGroup(
  container: Element,
  blocks: readonly FileBlock[],
  messageId: string,
): void {
  // The attributes hold the full path; just the visible label is shortened.
  const rows = blocks.map(({ path }) =>
    element(
      "li",
      {},
      button({ class: "tool-detail-file", "data-message-path": path, "data-artifact-path": path }, shortPath(path)),
    ),
  );
  const summary = [t("verifiedReads", { count: blocks.length })];
  container.append(
    rememberedDisclosure(
      `reads:${messageId}`,
      "message-block block-read-evidence",
      summary,
      element("ul", {}, ...rows),
    ),
  );
}
