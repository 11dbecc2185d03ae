// The page's one smooth text stream, and the elements in which its texts appear.

import { conversationSkills } from "../../composer/skills/active-skill.ts";
import { el } from "../../shell/elements.ts";
import { renderPlace } from "../../shell/render.ts";
import { findByAttribute, setAttribute } from "../element.ts";
import { renderConversationMarkdownInto } from "../text/streaming/conversation-markdown.ts";
import { createSmoothTextStream } from "../text/streaming/smooth-text.ts";

export const smoothConversationText = createSmoothTextStream((key, visible, complete) => {
  const content = findInLatestTurn("data-smooth-text-key", key);
  if (content) renderConversationMarkdownInto(content, visible, conversationSkills(), !complete);
  // The turn's actions and its settled state wait for the last character.
  if (complete) renderPlace("conversation");
});

/** Shows as much of a text as its pace allows; the rest follows by itself. */
export function showPacedText(content: Element, key: string, text: string, done: boolean): void {
  setAttribute(content, "data-smooth-text-key", key);
  const visible = smoothConversationText.text(key, text, done);
  const growing = !done || smoothConversationText.pending(key);
  renderConversationMarkdownInto(content, visible, conversationSkills(), growing, smoothConversationText.revised(key));
}

/** Looks first where things grow, so that a patch costs the same however long the thread is. */
export function findInLatestTurn(attribute: string, value: string): HTMLElement | null {
  const root = el.messageStream;
  return findByAttribute(root.lastElementChild ?? root, attribute, value) ?? findByAttribute(root, attribute, value);
}
