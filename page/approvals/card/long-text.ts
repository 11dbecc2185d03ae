import { guard } from "lit-html/directives/guard.js";
import { textBlocks } from "../../controls/content/text-blocks.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { visibleText } from "./visible-text.ts";

/** For a `pre`. The text can be a whole file's: the browser lays out the blocks in view, and a redraw leaves them alone. */
export const longText = (text: string) => guard([text, currentLanguage()], () => textBlocks(visibleText(text)));

/** The name of the operation, then its inputs. The two sides of an edit, each with its indented lines, read as a diff. */
export const longOperation = (text: string) =>
  guard([text, currentLanguage()], () => operationBlocks(visibleText(text)));

function operationBlocks(operation: string): (string | HTMLElement)[] {
  const [name = ""] = operation.split("\n", 1);
  const parts = operation.slice(name.length).split(/^((?:old|new)_string:.*(?:\n {2}.*)*)/m);
  return [
    filled("strong", [name]),
    ...parts.flatMap((part, index) => {
      if (index % 2 === 1) return filled(part.startsWith("old") ? "del" : "ins", textBlocks(part));
      // A block begins a line by itself.
      return part.startsWith("\n") ? ["\n", ...textBlocks(part.slice(1))] : textBlocks(part);
    }),
  ];
}

function filled(tag: string, content: readonly (string | HTMLElement)[]): HTMLElement {
  const element = document.createElement(tag);
  element.append(...content);
  return element;
}
