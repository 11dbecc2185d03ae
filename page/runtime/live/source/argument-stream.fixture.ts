import type { ToolArgsDelta } from "../../../../shared/session/progress/runtime-event.ts";

/** The arguments of one tool call as the host sends them on, in pieces of a length. */
export function argumentStream(
  toolName: string,
  args: Record<string, unknown> | string,
  { pieceLength = 1_000_000, toolCallIndex = 0, streamId = "stream", turnMessageId = "turn" } = {},
): ToolArgsDelta[] {
  const text = typeof args === "string" ? args : JSON.stringify(args);
  return Array.from({ length: Math.ceil(text.length / pieceLength) }, (_, index) => ({
    streamId,
    turnMessageId,
    toolCallIndex,
    toolName: index === 0 ? toolName : null,
    argsDelta: text.slice(index * pieceLength, (index + 1) * pieceLength),
    totalArgsLength: Math.min(text.length, (index + 1) * pieceLength),
  }));
}
