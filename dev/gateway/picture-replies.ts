// What the practice partner says when it is asked for pictures, or for a revised prompt.
import type { ModelReply } from "./model-call.ts";
import type { GatewayFeature } from "./routes.ts";

const COUNTS: Record<string, number> = { two: 2, three: 3, four: 4, 两: 2, 二: 2, 三: 3, 四: 4, 2: 2, 3: 3, 4: 4 };
const DRAWING =
  /^(?:\/imagegen|(?:please )?draw\b|请?(?:帮我)?画)\s*(?:(two|three|four|[234])\s|([两二三四234])\s*[个张幅只枚])?(.+)/is;
const STYLES = {
  zh: ["扁平风格，明亮的配色", "细线条风格，浅色背景", "柔和的立体风格", "像素风格"],
  en: ["flat style, bright colours", "thin line style, light background", "soft 3D style", "pixel art"],
};

export const pictureWishes: GatewayFeature = {
  reply: (prompt, results) => revisionReply(prompt) ?? (results.length === 0 ? drawingReply(prompt) : null),
};

function drawingReply(prompt: string): ModelReply | null {
  const [, english, chinese, subject] = DRAWING.exec(prompt) ?? [];
  if (!subject) return null;
  const isChinese = /\p{Script=Han}/u.test(prompt);
  const count = COUNTS[(english ?? chinese ?? "").toLowerCase()] ?? 1;
  const toolCalls = STYLES[isChinese ? "zh" : "en"].slice(0, count).map((style) => ({
    name: "image_gen",
    input: { prompt: [subject.trim(), style].join(isChinese ? "，" : ", "), size: "1024x1024" },
  }));
  return { text: isChinese ? "提示词写好了，请先看一看。" : "The prompts are ready for you to check.", toolCalls };
}

/**
 * Adds the instruction to the prompt, or to its selected part. The instructions "ask me", "conflict" and "break" get the
 * answers of a model that has a question, breaks a constraint, or fails.
 */
function revisionReply(prompt: string): ModelReply | null {
  if (!prompt.includes("You revise the prompt of one ")) return null;
  const part = (name: string) => JSON.parse(new RegExp(`^${name}:\\n(.*)`, "m").exec(prompt)![1]!);
  const { instruction, scope } = part("Request");
  const { textBefore = "", selectedText = part("Context").prompt, textAfter = "" } = scope;
  if (/^(?:break|坏掉)$/i.test(instruction)) return { text: "{" };
  if (/^(?:ask me|问我)$/i.test(instruction)) {
    const options = ["柔光 soft", "暖光 warm"];
    return { text: JSON.stringify({ ...part("Clarification"), question: "练习：要哪种光线？ Which light?", options }) };
  }
  const { proposal } = part("Proposal");
  const summary = prompt.includes("concise English") ? "Practice: added your request" : "练习：把调整要求加进了提示词";
  const revised = {
    ...proposal,
    prompt: `${textBefore}${selectedText} (${instruction})${textAfter}`,
    changeSummary: [summary],
    ...(/^(?:conflict|冲突)$/i.test(instruction) && { constraintConflicts: proposal.preservedConstraints }),
  };
  return { text: JSON.stringify({ kind: "proposal", proposal: revised }) };
}
