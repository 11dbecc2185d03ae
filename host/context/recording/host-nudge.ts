// The host's own last paragraph of a tool result. It is meant for one request, not for the history.

const ANSWER_NOW =
  '[system] Do NOT call any more tools. Using the information already gathered above, produce the final answer NOW (e.g. the requested comparison/summary). No "我来/我将/接下来/I will/next" narration, no reasoning-only reply.';
const ending = `\n\n${ANSWER_NOW}`;

export const appendHostNudge = (text: string): string => text + ending;

/** Only the host's very words count: a page or a file could end with a "[system]" paragraph to speak in its name. */
export function splitHostNudge(content: string): { text: string; nudge: string | null } {
  return content.endsWith(ending)
    ? { text: content.slice(0, -ending.length), nudge: ANSWER_NOW }
    : { text: content, nudge: null };
}
