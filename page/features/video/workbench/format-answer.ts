// Answers a wish that the format can't meet, beside the goal, before anything is ordered.
import { videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import { currentLanguage, defineTexts } from "../../../texts/texts.ts";
import type { PanelState } from "./panel-state.ts";
import type { VideoReelmarkPanelStyle } from "./panel-styles.ts";

const t = defineTexts({
  cannot: {
    "zh-CN": "做不到：{wishes}。视频是 1920 × 1080 横屏，每秒 30 帧，无声，长 {seconds} 秒。",
    "en-US": "Not possible: {wishes}. Videos are 1920 × 1080, 30 fps, silent and {seconds} s long.",
  },
});

/** Everything but the length. */
const UNMET = [
  /竖[屏版向幅]|\b(?:portrait|vertical)(?: (?:mode|format|video|clip|film|screen|version|opener|intro))\b|\bvertical(?=\s*(?:[,.]|\d|$))/gi,
  /(?<!\d)(?:9\s*[:：]\s*16|1\s*[:：]\s*1|4\s*[:：]\s*[35]|[23]\s*[:：]\s*[34]|21\s*[:：]\s*9)(?!\d)|(?:1080|720)\s*[x×*]\s*(?:1920|1280|1080)/gi,
  /正?方形(?:画面|视频|画幅)|\bsquare (?:video|clip|format)\b/gi,
  /\b[48]k\b|\b(?:1440|2160)p\b|(?:50|60|120)\s*(?:fps|帧)/gi,
  /配乐|配音|旁白|音效|背景音乐|[加带配][上点段个]?音乐|\b(?:voice-?over|soundtrack|background music|with (?:music|sound)|sound effects|narrat(?:ion|ed))\b/gi,
];

const LENGTH =
  /(\d+(?:\.\d+)?|[一二两三四五六七八九十半]+|five|six|eight|ten|fifteen|twenty|thirty|sixty|one|two)\s*(?:-| )?\s*(秒钟?|分钟|secs?\b|seconds?\b|s\b|mins?\b|minutes?\b)(以内|之内|以下)?/gi;

const WORDS = { five: 5, six: 6, eight: 8, ten: 10, fifteen: 15, twenty: 20, thirty: 30, sixty: 60, one: 1, two: 2 };

const digits = "零一二三四五六七八九";

/** "十五" is 15, "两" 2 and "半" a half. */
function numberIn(words: string): number {
  if (/^\d/.test(words)) return Number(words);
  const spelled = Object.entries(WORDS).find(([word]) => word === words.toLowerCase());
  if (spelled) return spelled[1];
  const [tens, ones] = words.replace("两", "二").replace("半", "").split("十");
  const whole =
    ones === undefined
      ? digits.indexOf(tens || "零")
      : (tens ? digits.indexOf(tens) : 1) * 10 + digits.indexOf(ones || "零");
  return whole + (words.includes("半") ? 0.5 : 0);
}

const secondsOf = ({ fps, durationInFrames }: VideoReelmarkPanelStyle["editableSchema"]["timing"]) =>
  durationInFrames / fps;

const allLengths = videoReelmarkCatalogData.styles.map(({ editableSchema }) => secondsOf(editableSchema.timing));

/** `style` is the chosen one, whose length is certain. */
export function formatAnswer(
  { source, intent, contextEnvelope }: Pick<PanelState, "source" | "intent" | "contextEnvelope">,
  style?: VideoReelmarkPanelStyle,
): string | undefined {
  // A task keeps its own objective, and the intent is a further direction.
  const wish = source === "task" ? `${contextEnvelope?.objective?.value ?? ""}\n${intent}` : intent;
  const lengths = style ? [secondsOf(style.editableSchema.timing)] : allLengths;
  const [least, most] = [Math.min(...lengths), Math.max(...lengths)];
  const unmet = UNMET.flatMap((pattern) => Array.from(wish.matchAll(pattern), ([words]) => words));
  for (const [words, count = "", unit = "", atMost] of wish.matchAll(LENGTH)) {
    const seconds = numberIn(count) * (/^(?:分|min)/i.test(unit) ? 60 : 1);
    // Nobody counts tenths of a second.
    if (seconds < least - 1 || (!atMost && seconds > most + 1)) unmet.push(words);
  }
  if (unmet.length === 0) return undefined;
  const round = (seconds: number) => Number(seconds.toFixed(1));
  return t("cannot", {
    wishes: [...new Set(unmet.map((words) => words.trim()))].join(currentLanguage() === "en-US" ? ", " : "、"),
    seconds: least === most ? round(least) : `${round(least)}–${round(most)}`,
  });
}
