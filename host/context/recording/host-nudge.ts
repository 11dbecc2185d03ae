// The host's own last paragraph of a tool result. It is meant for one request, not for the history.

const ANSWER_NOW =
  '[system] Do NOT call any more tools. Using the information already gathered above, produce the final answer NOW (e.g. the requested comparison/summary). No "我来/我将/接下来/I will/next" narration, no reasoning-only reply.';
const ending = `\n\n${ANSWER_NOW}`;

/** Answers a call for pictures anew, whose outcome the history tells in a message of its own. */
export const GO_ON_AFTER_IMAGES =
  "[system] The outcome of the image prompts is told above. Go on with the rest of the user's request now. If nothing is left to do, close with one short sentence.";

export const appendHostNudge = (text: string): string => text + ending;

/** Only the host's very words count: a page or a file could end with a "[system]" paragraph to speak in its name. */
export function splitHostNudge(content: string): { text: string; nudge: string | null } {
  if (content === GO_ON_AFTER_IMAGES) return { text: "", nudge: content };
  return content.endsWith(ending)
    ? { text: content.slice(0, -ending.length), nudge: ANSWER_NOW }
    : { text: content, nudge: null };
}
