import { appendAll, createBlock } from "../markdown/render-markdown.ts";
import { graphemesOf } from "./graphemes.ts";
import { growCodeBlock } from "./growing-code.ts";
import { reconcileChildren, reconcileContent } from "./reconcile-content.ts";
import { motionReduced } from "./reduced-motion.ts";
import { forgetShownMarkdown, markdownChanges } from "./shown-markdown.ts";
import { highlightConversationSkills, type SkillRecord } from "./skill-chips.ts";
import { textNodesOf } from "./text-nodes.ts";
import { clearConversationTextReveals, isProtected, revealConversationText, type TextAddition } from "./text-reveal.ts";

/**
 * Shows a Markdown text that may still be growing. What the container shows already stays in place, new text fades in;
 * `revised` says that the text has changed other than by growing, which is pointed out instead.
 */
export function renderConversationMarkdownInto(
  container: Element,
  markdown: string,
  skills: readonly SkillRecord[] = [],
  streaming = false,
  revised = false,
): void {
  const reduced = motionReduced();
  if (reduced) clearConversationTextReveals(container);
  const grows = streaming || container.classList.contains("is-streaming-markdown");
  // Nobody watches a hidden page, whose animations would pile up until it is shown, or a conversation under a panel.
  const watched = container.isConnected && !document.hidden && !container.closest("[inert]");
  const animated = grows && !revised && !reduced && watched;

  // A revision is found by comparing the whole texts.
  if (revised) forgetShownMarkdown(container);
  const { kept, blocks, remember } = markdownChanges(container, markdown, skills, streaming);
  if (growCodeBlock(container, kept, blocks, streaming && !revised)) {
    remember();
    return;
  }
  const incoming = document.createElement("div");
  appendAll(incoming, blocks.map(createBlock));
  highlightConversationSkills(incoming, skills);

  const textBefore = animated ? readTexts(container, kept) : undefined;
  container.classList.add("rich");
  container.classList.toggle("is-streaming-markdown", streaming);
  for (const element of [container, incoming]) element.toggleAttribute("data-text-revision", revised);
  if (revised) reconcileContent(container, incoming);
  else reconcileChildren(container, incoming, kept);
  remember();
  if (textBefore) revealConversationText(growthSince(textBefore, container, kept));
}

function readTexts(container: Element, kept: number): Map<Text, string> {
  const blocks = [...container.children].slice(kept);
  for (const block of blocks) block.normalize();
  return new Map(blocks.flatMap(textNodesOf).map((node) => [node, node.data]));
}

/** What text nodes have gained at their end; text that changed otherwise just shows. */
function growthSince(before: ReadonlyMap<Text, string>, container: Element, kept: number): TextAddition[] {
  const nodes = [...container.children].slice(kept).flatMap(textNodesOf);
  return nodes.flatMap((node) => {
    const shown = before.get(node) ?? "";
    const hasGrown = node.length > shown.length && node.data.startsWith(shown) && !isProtected(node);
    return hasGrown ? [{ node, start: shown.length, pieces: [...graphemesOf(node.data.slice(shown.length))] }] : [];
  });
}
