// Lets a final answer name the files that its turn really read.
import type { EvidenceResource } from "../../../shared/agent/evidence-snapshot.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";

export interface GroundedContent {
  content: string;
  blocks: MessageBlock[];
}

const resourceMarker = /\[resource:([a-z]\w+)\]/gi;

/** Paths stay as written: one that is missing or a link may be just the one that is meant. */
export function groundFinalContent(content: string, read: readonly EvidenceResource[]): GroundedContent {
  if (read.length === 0) return { content, blocks: [] };
  const text = content.replace(
    resourceMarker,
    (_, id: string) =>
      read.find((resource) => resource.id === id.toLowerCase())?.displayValue ?? "[unverified resource removed]",
  );
  const files = read.map(
    ({ displayValue }): MessageBlock => ({
      kind: "file",
      path: displayValue,
      label: "Actually read",
      added: null,
      removed: null,
    }),
  );
  return { content: text, blocks: [{ kind: "markdown", text }, ...files] };
}
