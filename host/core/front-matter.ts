// The YAML block that opens a Markdown file. These files come from any opened project, so the block is only ever data.
import { parse, stringify } from "yaml";
import { isRecord } from "../../shared/rules.ts";

export interface FrontMatterDocument {
  /** Empty when the text has no front matter, or one that isn't a mapping. */
  data: Record<string, unknown>;
  body: string;
}

const opening = /^---\r?\n/;
const closing = /^---[ \t]*(?:\r?\n|$)/m;
/** A value that YAML takes only in quotes: one with a colon of its own, or with a reserved sign before it. */
const unquoted = /^([\w-]+):[ \t]+([@`%].*|[^\s"'|>[{&*!#].*:(?:[ \t].*)?)$/gm;

/** In UTF-16 units. The parser compares each key with all others, and these files come from anybody. */
const MAX_BLOCK_LENGTH = 16 * 1024;

export const withoutByteOrderMark = (text: string): string => text.replace(/^\uFEFF/, "");

export const opensWithFrontMatter = (text: string): boolean => opening.test(withoutByteOrderMark(text));

/** Throws for invalid YAML, and for a block that is too long to be one. A block that is never closed counts as body. */
export function readFrontMatter(markdown: string): FrontMatterDocument {
  const { block, body } = divide(markdown);
  if (block.length > MAX_BLOCK_LENGTH) {
    throw new Error(`The front matter is longer than ${MAX_BLOCK_LENGTH} characters.`);
  }
  const data = block && parseBlock(block);
  return { data: isRecord(data) ? data : {}, body };
}

export const frontMatterLength = (markdown: string): number => divide(markdown).block.length;

function divide(markdown: string): { block: string; body: string } {
  const text = withoutByteOrderMark(markdown);
  const rest = text.replace(opening, "");
  const end = rest === text ? null : closing.exec(rest);
  if (!end) return { block: "", body: text };
  return { block: rest.slice(0, end.index), body: rest.slice(end.index + end[0].length) };
}

/** People write `title: Notes: March`, and other programs take it. */
function parseBlock(block: string): unknown {
  try {
    return parse(block, { logLevel: "error" });
  } catch (error) {
    const quoted = block.replace(unquoted, (_line, key: string, text: string) => `${key}: ${JSON.stringify(text)}`);
    if (quoted === block) throw error;
    return parse(quoted, { logLevel: "error" });
  }
}

export function writeFrontMatter({ data, body }: FrontMatterDocument): string {
  return `---\n${stringify(data, { lineWidth: 0 })}---\n${body}`;
}
