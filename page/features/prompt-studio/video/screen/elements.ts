import { render } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import { PROMPT_CORVANTA_VIDEO_REFERENCE_ACCEPT } from "../references/file-kinds.ts";
import type { VideoStudioElements } from "../studio.ts";

/**
 * The places that other parts of the studio read or fill by themselves. They are made once and handed to every drawing,
 * which therefore leaves them alone: with the prompt stay its caret and a text composition.
 */
export function createVideoStudioElements(view: HTMLElement): VideoStudioElements {
  const create = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className = "") =>
    Object.assign(document.createElement(tag), { className });

  const prompt = create("textarea");
  prompt.spellcheck = false;
  const promptField = create("div", "video-prompt");
  promptField.append(prompt);

  const minimizePrompt = create("button", "icon-button small");
  Object.assign(minimizePrompt, { type: "button", disabled: true });
  render(icon("arrows-minimize"), minimizePrompt);

  const referenceInput = create("input");
  Object.assign(referenceInput, { type: "file", hidden: true, accept: PROMPT_CORVANTA_VIDEO_REFERENCE_ACCEPT });

  return {
    view,
    prompt,
    promptField,
    promptColumn: create("article", "task-card selected"),
    minimizePrompt,
    draftControls: create("div", "video-drafts"),
    materialSlots: create("div", "video-material"),
    referenceInput,
    gallery: create("div", "stage-body"),
    status: create("span"),
  };
}
