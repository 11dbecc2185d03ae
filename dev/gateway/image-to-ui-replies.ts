// What the practice partner answers the engine of the image-to-UI generator.
import { IMAGE_TO_UI_STACKS, type ImageToUiStack } from "../../shared/image-to-ui/stacks.ts";
import { practiceEdit, practicePage } from "../image-to-ui/practice-page.ts";
import type { ModelReply } from "./model-call.ts";
import type { GatewayFeature } from "./routes.ts";

/**
 * `page` searches this table backwards, from the title in the prompt to the key. A title has to
 * match the prompt's stack line exactly, or the page is built as `html_css`.
 */
const stackTitles: Record<ImageToUiStack, string> = {
  html_css: "HTML and CSS",
  html_tailwind: "HTML with Tailwind",
  react_tailwind: "React with Tailwind",
  vue_tailwind: "Vue with Tailwind",
  bootstrap: "Bootstrap",
  ionic_tailwind: "Ionic with Tailwind",
};

/** The text below a heading, up to the next one. */
const sectionOf = (prompt: string, title: string): string =>
  new RegExp(`^# ${title}\\n(.*?)(?=\\n\\n# |$(?![^]))`, "ms").exec(prompt)?.[1]?.trim() ?? "";

/**
 * The heading with which a prompt begins tells the engine's steps apart. Any other prompt yields
 * null.
 */
export const imageToUi: GatewayFeature = {
  reply(prompt) {
    if (prompt.startsWith("# Requirements\n")) return proposal(prompt);
    if (prompt.startsWith("# Pictures for this page\n")) return plan(prompt);
    if (prompt.startsWith("# Stack: ")) return page(prompt);
    // The partner has no eyes, so it finds nothing to mend.
    return prompt.startsWith("# The page\n") && prompt.includes("\n# What it was made for\n") ? { text: "OK" } : null;
  },
};

function page(prompt: string): ModelReply {
  // An edit carries the existing page between these two headings. The greedy match runs to the
  // last “# The change”, so the same heading inside the page does not cut it short. An empty page
  // counts as none, and a new one is made.
  const earlier = /^# The page as it is\n(.*)\n\n# The change\n/ms.exec(prompt)?.[1];
  if (earlier) return { text: inLongPieces(practiceEdit(earlier, sectionOf(prompt, "The change"))) };
  const title = /^# Stack: (.*)/.exec(prompt)?.[1];
  const stack = (Object.keys(IMAGE_TO_UI_STACKS) as ImageToUiStack[]).find((name) => stackTitles[name] === title);
  // The heading has to fill its line, so “# The page as it is” is not taken for this section.
  const wish = sectionOf(prompt, "The page");
  // The standard sentence about screenshots is no wish of the user's and becomes an empty prompt.
  // Colours come from the rest of the first “Measured colours” line alone, and only in lower-case
  // six-digit form.
  const html = practicePage({
    stack: stack ?? "html_css",
    prompt: wish.startsWith("Build it as the screenshots") ? "" : wish,
    colours: Array.from(/Measured colours.*/.exec(prompt)?.[0].matchAll(/#[0-9a-f]{6}/g) ?? [], ([colour]) => colour),
    pictures: Array.from(prompt.matchAll(/^- `(assets\/[^`]+)`/gm), ([, path]) => path!),
  });
  // The pieces joined together give the page again, line breaks included.
  return { text: inLongPieces(html) };
}

function plan(prompt: string): ModelReply {
  if (prompt.includes("\nThe page exists already")) {
    return { text: JSON.stringify({ assets: [], reason: "The change needs no new picture." }) };
  }
  // Only the first line of the section counts, cut to 200 characters, and it goes into the
  // description of the picture.
  const subject = sectionOf(prompt, "Pictures for this page").split("\n")[0]!.slice(0, 200);
  const picture = { role: "photo", description: `A calm scene for: ${subject}`, placement: "Below the heading" };
  const crop = { source: 1, box_2d: [60, 60, 420, 940], text_bearing: false };
  // The crop refers to source 1, so it is added only when the prompt lists a first screenshot.
  // Otherwise the asset has no source.
  const assets = [prompt.includes("\nScreenshot 1: ") ? { ...crop, ...picture } : picture];
  return { text: JSON.stringify({ assets }) };
}

function proposal(prompt: string): ModelReply {
  // The placeholder for missing requirements has to go, or it would be kept as a requirement
  // itself.
  const requirements = sectionOf(prompt, "Requirements").replace("(none yet)", "");
  const instruction = sectionOf(prompt, "Instruction");
  // Blank lines fall away: the requirements “A”, blank, “B” and the instruction “C” become the
  // three lines A, B and C.
  const lines = requirements.split("\n").filter(Boolean);
  const revised = {
    summary: `练习：把“${instruction.slice(0, 60)}”写进了需求`,
    proposedPrompt: [...lines, instruction].join("\n"),
    preserved: lines.slice(0, 12).map((line) => line.slice(0, 80)),
    conflicts: [],
  };
  return { text: JSON.stringify(revised) };
}

/** A page in the usual small pieces would take a minute. */
const inLongPieces = (text: string) => text.match(/.{1,160}/gsu) ?? [];
