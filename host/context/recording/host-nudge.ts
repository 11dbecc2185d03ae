// A nudge is a paragraph of the host at the end of a tool result. It is meant for one request, not for the history.
const nudgeStart = "\n\n[system]";

export function appendHostNudge(text: string, nudge: string): string {
  return `${text}\n\n${nudge}`;
}

/** Only the last paragraph can be a nudge: the same mark further up belongs to the tool's own output. */
export function splitHostNudge(content: string): { text: string; nudge: string | null } {
  const start = content.lastIndexOf(nudgeStart);
  const nudge = content.slice(start + 2);
  return start < 0 || nudge.includes("\n\n")
    ? { text: content, nudge: null }
    : { text: content.slice(0, start), nudge };
}
