// What the practice partner says to the video workbench's questions, and to the prompt of a confirmed video.
import type { ModelReply, ModelRequest } from "./model-call.ts";
import type { GatewayFeature } from "./routes.ts";

/**
 * `render` looks for exactly this name among the offered tools and reports a failure if it isn't
 * there.
 */
const TOOL = "video_corvanta_render";

const texts = {
  chinese: {
    done: "视频已经渲染好了，可以在下面播放；工程和预览页保存在工作区里。练习伙伴原样使用了样式自带的场景，没有按对话内容改动它。",
    interrupted: "渲染被中断了。如果视频当时已经完成，它会显示在下面；否则请重新调用 /clip-corvanta。",
    failed: "这次没有得到可用的视频。请重新调用 /clip-corvanta，再确认一次样式。",
  },
  english: {
    done: "The video is rendered and plays below; its project and preview are in the workspace. The practice partner used the style's own scene as it is, without adapting it to the chat.",
    interrupted:
      "The render was interrupted. If it had finished, the video is shown below; otherwise call /clip-corvanta again.",
    failed: "This render gave no usable video. Call /clip-corvanta again and confirm the style once more.",
  },
};

/**
 * Gives the rest of the first line that starts with `lead`, or an empty text if there is none.
 * Callers that parse the rest as JSON need the line to be present, since an empty text doesn't
 * parse.
 */
const lineAfter = (lead: string, prompt: string): string =>
  prompt
    .split("\n")
    .find((line) => line.startsWith(lead))
    ?.slice(lead.length) ?? "";

const document = (value: object): ModelReply => ({ text: JSON.stringify(value) });

/**
 * Works in two rounds: without a result it calls the tool, and with one it only reports on the
 * latest. A result containing `"verified":true` means done, and this is tested first because such
 * a text may also begin with `{"status"`. Without that mark, `{"status":"x"}` counts as failed,
 * and any other text, even an empty one, as interrupted.
 */
function render(prompt: string, results: readonly string[], { tools }: ModelRequest): ModelReply {
  // A single Chinese character in the instruction line decides the language. The rest of the
  // prompt has no say.
  const words = /\p{Script=Han}/u.test(lineAfter("User-visible instruction", prompt)) ? texts.chinese : texts.english;
  const result = results.at(-1);
  if (result?.includes('"verified":true')) return { text: words.done };
  if (result !== undefined)
    return {
      text: /^(?:\{"status"|video_corvanta_render|Provider tool)/.test(result) ? words.failed : words.interrupted,
    };
  if (!tools.some(({ name }) => name === TOOL)) return { text: words.failed };
  // The `m` flag ties the fences to whole lines, `s` lets the source span several lines, and the
  // lazy match stops at the first closing fence.
  const compositionSource = /^```tsx\n(.*?)\n```$/ms.exec(prompt)?.[1] ?? "built-in";
  const request = JSON.parse(lineAfter("Confirmed request: ", prompt));
  return { toolCalls: [{ name: TOOL, input: { ...request, compositionSource } }] };
}

/** Keeps the order in which the styles were recalled. */
function rerank(prompt: string): ModelReply {
  // From "a | Calm | facts: slow pans; x; Source material: y" this takes the key "a" and the
  // explanation "slow pans". A line without that tail keeps its facts to the end.
  const candidates = Array.from(prompt.matchAll(/^(\S+) \|.*\| facts: (.*?)(?:; .*; Source material: .*)?$/gm));
  return document({
    orderedKeys: candidates.map(([, key]) => key),
    recommendations: candidates.slice(0, 3).map(([, key, explanation]) => ({ key, explanation })),
  });
}

function shorten(prompt: string): ModelReply {
  // A limit that the prompt doesn't name becomes `Infinity`, with which `slice` keeps everything.
  // At most 2 items and 5 characters turn ["apples", "kiwi", "fig"] into ["apple", "kiwi"].
  const bound = (unit: string) => Number(new RegExp(`at most (\\d+) ${unit}`).exec(prompt)?.[1] ?? Infinity);
  const values: string[] = JSON.parse(lineAfter("Current values: ", prompt));
  return document({ values: values.slice(0, bound("items")).map((value) => value.slice(0, bound("characters"))) });
}

export const video: GatewayFeature = {
  reply(prompt, results, request) {
    if (prompt.startsWith("/clip-corvanta\nrender ")) return render(prompt, results, request);
    if (prompt.includes("Classify only supplied records: ")) return document({ candidates: [] });
    if (prompt.includes("Rerank only the recalled Video Reelmark candidates")) return rerank(prompt);
    return prompt.includes("Reduce one Clip Corvanta text list") ? shorten(prompt) : null;
  },
};
