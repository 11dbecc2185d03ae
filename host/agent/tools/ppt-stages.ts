interface MessageText {
  content: string;
}

const outlineConfirmation = /^(?:确认大纲|确认这个大纲|确认以上大纲|大纲确认|confirm outline|outline confirmed)$/i;
const outlineStage = /\/ppt-corvanta|PPT Corvanta|Three-Stage Confirmation|Stage 2 style-lock|第\s*1\/3\s*阶段/i;

/** True for a prompt that confirms the outline of the deck on which the thread is at work. */
export function isPptCorvantaOutlineConfirmationTurn(prompt: string, messages: readonly MessageText[]): boolean {
  return outlineConfirmation.test(prompt.trim()) && outlineStage.test(latestTexts(messages, 8));
}

const styleConfirmation = /^(?:确认风格|确认这个风格|风格确认|确认视觉风格|confirm style|style confirmed)$/i;
const styleStage = /\/ppt-corvanta|PPT Corvanta|Three-Stage Confirmation|Stage 3|第\s*2\/3\s*阶段|确认风格/i;

/** The same for the deck's visual style. */
export function isPptCorvantaStyleConfirmationTurn(prompt: string, messages: readonly MessageText[]): boolean {
  return styleConfirmation.test(prompt.trim()) && styleStage.test(latestTexts(messages, 10));
}

function latestTexts(messages: readonly MessageText[], most: number): string {
  return messages
    .slice(-most)
    .map((message) => message.content)
    .join("\n");
}
