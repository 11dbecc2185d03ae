// Remembers which blocks a container shows, so that a growing text is read and built only where it has changed.
import { type Block, readBlocks } from "../markdown/markdown-blocks.ts";
import type { SkillRecord } from "./skill-chips.ts";
import { type OpenMarkup, streamingLine } from "./streaming-source.ts";

/** A place in the text where a block begins, and whether a table was open there. */
interface Place {
  offset: number;
  table: boolean;
}

interface Reading {
  blocks: readonly (Block & Place)[];
  /** Where the first line begins that shows otherwise than it is written. */
  alteredFrom: number;
}

interface ShownMarkdown extends Reading {
  text: string;
  streaming: boolean;
  skills: readonly SkillRecord[];
  lastElement: Element | null;
}

export interface MarkdownChanges {
  /** How many of the container's blocks stay as they are. */
  kept: number;
  /** The blocks that follow them. */
  blocks: readonly Block[];
  /** To be called when the container shows the blocks. */
  remember(): void;
}

const shownIn = new WeakMap<Element, ShownMarkdown>();
const beginning: Place = { offset: 0, table: false };

export function markdownChanges(
  container: Element,
  markdown: string,
  skills: readonly SkillRecord[],
  streaming: boolean,
): MarkdownChanges {
  const text = markdown.replaceAll("\r\n", "\n");
  const known = shownIn.get(container);
  const isCurrent = known?.lastElement === container.lastElementChild && haveSameItems(known.skills, skills);
  const before = isCurrent ? known : undefined;
  const earlier = before?.blocks ?? [];

  // Text that follows can still change the last block, and by its first line also the one before.
  const unchanged = before ? unchangedLength(before, text, streaming) : 0;
  const first = Math.max(0, earlier.findLastIndex(({ offset }) => offset <= unchanged) - 1);
  const start = first > 0 ? earlier[first]! : beginning;
  const { blocks, alteredFrom } = readFrom(text, start, streaming);
  let same = 0;
  while (same < blocks.length && haveSameItems(blocks[same]!.lines, earlier[first + same]?.lines)) same++;

  return {
    kept: first + same,
    blocks: blocks.slice(same),
    remember() {
      shownIn.set(container, {
        text,
        streaming,
        skills,
        blocks: [...earlier.slice(0, first), ...blocks],
        alteredFrom: before && before.alteredFrom < start.offset ? before.alteredFrom : alteredFrom,
        lastElement: container.lastElementChild,
      });
    },
  };
}

export function forgetShownMarkdown(container: Element): void {
  shownIn.delete(container);
}

/** To be called when the live element has taken over the incoming one's content. */
export function adoptShownMarkdown(live: Element, incoming: Element): void {
  const shown = shownIn.get(incoming);
  if (shown) shownIn.set(live, { ...shown, lastElement: live.lastElementChild });
  else shownIn.delete(live);
}

function unchangedLength(before: ShownMarkdown, text: string, streaming: boolean): number {
  if (!text.startsWith(before.text)) return 0;
  if (streaming === before.streaming) return before.text.length;
  return streaming ? 0 : before.alteredFrom;
}

function readFrom(text: string, start: Place, streaming: boolean): Reading {
  const open: OpenMarkup = { fence: "", table: start.table };
  const places: Place[] = [];
  let { offset } = start;
  let alteredFrom = Number.POSITIVE_INFINITY;
  const written = text.slice(offset).split("\n");
  const lines = written.map((line, at) => {
    places.push({ offset, table: open.table });
    const shown = streaming ? streamingLine(line, written[at + 1], open) : line;
    if (shown !== line) alteredFrom = Math.min(alteredFrom, offset);
    offset += line.length + 1;
    return shown;
  });
  return { blocks: readBlocks(lines).map((block) => ({ ...block, ...places[block.start]! })), alteredFrom };
}

function haveSameItems<Item>(list: readonly Item[], other: readonly Item[] = []): boolean {
  return list === other || (list.length === other.length && list.every((item, index) => item === other[index]));
}
