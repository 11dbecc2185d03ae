/*
 * Turns two facts of the finished pack into sentences in the user's language. The result is empty
 * when the page has calls to action and no section's text reached the limit.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { MOST_SECTION_TEXT } from "../capture/capture-records.ts";
import type { TargetEvidencePack } from "./pack-records.ts";

const texts = {
  noButton: {
    "zh-CN": "页面上没有看到按钮，复刻的页面也不会有。",
    "en-US": "No button was seen on the page, so the clone has none.",
  },
  longText: {
    "zh-CN": "有的区块文字很长，只取前 {count} 个字符。",
    "en-US": "Of sections with long texts only the first {count} characters are taken.",
  },
};

/** What a clone of the page will lack. The user hears of it before it is made. */
export function remarksOn(
  { ctaLabels, pageTopology }: Pick<TargetEvidencePack, "ctaLabels" | "pageTopology">,
  language: Language,
): string[] {
  const t = textReader(texts, () => language);
  // The length is the only sign of a cut, so a text that has exactly the limit's length counts as
  // cut too.
  const isCut = pageTopology.some(({ evidence }) => evidence.length >= MOST_SECTION_TEXT);
  // The limit is passed in as the count, so the sentence follows the constant when that changes.
  return [
    ...(ctaLabels.length === 0 ? [t("noButton")] : []),
    ...(isCut ? [t("longText", { count: MOST_SECTION_TEXT })] : []),
  ];
}
