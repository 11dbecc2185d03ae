/*
 * Puts the state of a gallery of images into words, once for the user in their language and once
 * for the model in fixed English. The user's text depends on whether an item is still queued or
 * generating. The model's outcome is also a format that is read back: itemsAsTold cuts each line
 * apart by the same title, prefixes and order that outcomeForModel writes. A change to one side
 * has to be made to the other.
 */
import { basename, dirname, relative } from "node:path";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { textStart } from "../../../core/cut-text.ts";

const chinese = {
  working: (position: number, total: number) =>
    total === 1 ? "正在生成图片…" : `正在生成第 ${position} 张图片，共 ${total} 张…`,
  ended: (made: number, total: number): string => {
    if (made === 0) return "图片没有生成。";
    return made === total ? `已生成 ${made} 张图片。` : `已生成 ${made} 张图片，另有 ${total - made} 张没有生成。`;
  },
  place: (folder: string) => `保存在 \`${folder}\`。`,
  failure: (position: number) => `第 ${position} 张：`,
  stopped: "已停止，这张图片没有提交。",
};

const english: typeof chinese = {
  working: (position, total) => (total === 1 ? "Generating the image…" : `Generating image ${position} of ${total}…`),
  ended: (made, total) => {
    if (made === 0) return "No image was generated.";
    return made === total
      ? `Generated ${made} image${made === 1 ? "" : "s"}.`
      : `Generated ${made} of ${total} images.`;
  },
  place: (folder) => ` Saved in \`${folder}\`.`,
  failure: (position) => `Image ${position}: `,
  stopped: "Stopped before this image was submitted.",
};

export const imageTexts = (language: Language): typeof chinese => (language === "zh-CN" ? chinese : english);

/** The gallery's text. In the end it names the folder and every failure. */
export function progressText(language: Language, items: readonly GalleryItem[], workspace: string): string {
  const texts = imageTexts(language);
  // The first unfinished item gives the position. With one image completed, one generating and one
  // queued, the text speaks of image 2 of 3.
  const open = items.findIndex(({ status }) => status === "generating" || status === "queued");
  if (open >= 0) return texts.working(open + 1, items.length);
  // An empty path drops out here, so the number of paths is the number of pictures made.
  const paths = items.flatMap(({ path }) => path || []);
  // The folder of the first picture stands for the whole gallery, and is given relative to the
  // workspace when there is one.
  const place = paths[0] ? texts.place(workspace ? relative(workspace, dirname(paths[0])) : dirname(paths[0])) : "";
  const failures = items.flatMap(({ error }, index) =>
    error ? `- ${texts.failure(index + 1)}${textStart(oneLine(error), 2000)}` : [],
  );
  // The result of the run stays on the first line, because runImages takes that line alone as the
  // thread's summary.
  return [texts.ended(paths.length, items.length) + place, ...failures].join("\n");
}

const outcomeTitle = "Outcome of the image prompts as the user confirmed them:";
const saved = "saved as ";
const notDelivered = "not delivered: ";

export function outcomeForModel(items: readonly GalleryItem[]): string {
  const lines = items.map(({ prompt, path, error }) => {
    const missing = error
      ? notDelivered + oneLine(error)
      : "still being generated when the user stopped; it will arrive";
    return outcomeStart(prompt) + (path ? saved + path : missing);
  });
  return [outcomeTitle, ...lines].join("\n");
}

/**
 * JSON.stringify escapes line breaks, so a prompt of several lines still fills one line and
 * itemsAsTold can split the outcome at "\n".
 */
const outcomeStart = (prompt: string | undefined) => `- ${JSON.stringify(prompt)}: `;

export const isOutcomeForModel = (text: string): boolean => text.startsWith(outcomeTitle);

/** The items as such an outcome tells of them, or null when it is about others. */
export function itemsAsTold(outcome: string, items: readonly GalleryItem[]): GalleryItem[] | null {
  const [, ...lines] = outcome.split("\n");
  const told = items.map((item, index): GalleryItem => {
    // This cuts by length without comparing the prompt. A wrong cut is found by the comparison at
    // the end.
    const end = lines[index]?.slice(outcomeStart(item.prompt).length) ?? "";
    if (end.startsWith(notDelivered)) return { ...item, status: "failed", error: end.slice(notDelivered.length) };
    const path = end.startsWith(saved) ? end.slice(saved.length) : "";
    return path ? { ...item, path, label: basename(path), status: "completed" } : item;
  });
  // Writing the parsed items again must give the very same string. Another prompt, another number
  // of items or a changed line makes it differ, and the result is null.
  return outcomeForModel(told) === outcome ? told : null;
}
