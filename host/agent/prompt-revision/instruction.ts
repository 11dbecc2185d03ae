// The command "/prompt-corvanta" asks for a revised prompt of a generated picture or video.

const typedCommand = /^\/prompt-corvanta(?:\s+(.*))?$/is;
const expandedSkill = /^Use \/prompt-corvanta(?:[\s(]|$)/i;

export function isExplicitPromptCorvantaSkillPrompt(prompt: string): boolean {
  return typedCommand.test(prompt.trim()) || expandedSkill.test(prompt.trim());
}

/** What is to be changed; null when the prompt says nothing of it. */
export function extractPromptCorvantaSkillInstruction(prompt: string): string | null {
  const text = prompt.trim();
  const instruction = expandedSkill.test(text) ? /^Task:(.*)/ms.exec(text) : typedCommand.exec(text);
  return instruction?.[1]?.trim() || null;
}
