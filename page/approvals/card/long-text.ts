import { guard } from "lit-html/directives/guard.js";
import { diffLines } from "../../controls/content/diff.ts";
import { textBlocks } from "../../controls/content/text-blocks.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { visibleDiff, visibleText } from "./visible-text.ts";

/** For a `pre`. The text can be a whole file's: the browser lays out the blocks in view, and a redraw leaves them alone. */
export const longText = (text: string) => guard([text, currentLanguage()], () => textBlocks(visibleText(text)));

/** The name of the operation, then its inputs. */
export const longOperation = (text: string) =>
  guard([text, currentLanguage()], () => operationBlocks(visibleText(text)));

function operationBlocks(operation: string): (string | HTMLElement)[] {
  const [name = ""] = operation.split("\n", 1);
  const strong = Object.assign(document.createElement("strong"), { textContent: name });
  // A block begins a line by itself.
  return name === operation ? [strong] : [strong, "\n", ...textBlocks(operation.slice(name.length + 1))];
}

export const longDiff = (diff: string) => guard([diff, currentLanguage()], () => diffLines(visibleDiff(diff)));
