// Answers a wish that the format can't meet, beside the goal, before anything is ordered.
import { videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import { currentLanguage, defineTexts } from "../../../texts/texts.ts";
import type { PanelState } from "./panel-state.ts";
import type { VideoReelmarkPanelStyle } from "./panel-styles.ts";

const t = defineTexts({
  cannot: {
    "zh-CN": "做不到：{wishes}。视频是 1920 × 1080 横屏 MP4，每秒 30 帧，无声，长 {seconds} 秒。",
    "en-US": "Not possible: {wishes}. Videos are MP4, 1920 × 1080, 30 fps, silent and {seconds} s long.",
  },
});

/** Everything but the length. */
const UNMET = [
  /竖[屏版向幅着]|纵向|\b(?:portrait|vertical)(?: (?:mode|format|video|clip|film|screen|version|opener|intro))\b|\b(?:portrait|vertical)(?=\s*(?:[,.]|\d|$))/gi,
  /(?<!\d)(?:9\s*[:：∶x×/]\s*16|1\s*[:：∶]\s*1|4\s*[:：∶]\s*[35]|[23]\s*[:：∶]\s*[34]|21\s*[:：∶]\s*9)(?!\d)|(?:1080|720)\s*[x×*]\s*(?:1920|1280|1080)/gi,
  /正?方形(?:画面|视频|画幅)|\bsquare (?:video|clip|format)\b/gi,
  /\b[48]k\b|\b(?:1440|2160)p\b|(?:50|60|120)\s*(?:fps|帧|frames per second)/gi,
  /配乐|配音|旁白|音效|背景音?乐|bgm|[加带配有](?:[上点段个]?音乐|声音)|\b(?:voice-?over|soundtrack|background music|(?:with|add) (?:an? )?(?:music|sound|song)|sound effects|narrat(?:ion|ed))\b/gi,
  /动图|\bgifs?\b/gi,
];

/** What stands before words that ask for nothing of the kind: "不要配乐", "no background music", "a score of 2:3". */
const DECLINED =
  /(?:不(?:要|需要|用|必|加|带|想要)|无需?|没有?|(?<!特)别|去掉|\b(?:no|not|without|don't)\b)[^，。；,.;\n]{0,6}$|(?:比分|\bscore(?: of)?)\s*$/i;
/**
 * Excuses a length above the longest video, since a shorter one satisfies "不超过 10 秒"; a length
 * that is too short is still reported. Without a g flag, `test` keeps no position between calls.
 */
const AT_MOST =
  /(?:不(?:要)?超过|不长于|最[多长]|至多|少于|短于|小于|\b(?:under|below|within|at most|up to|(?:less|shorter|no longer|no more|not more) than|max(?:imum)?(?: of)?))\s*$/i;
/** "第 1 秒", "after 1 second" */
const MOMENT = /(?:第|每|\b(?:after|every|at|the first|the last))\s*$/i;

/**
 * Serves both as the alternatives in `LENGTH` and as the lookup in `numberIn`, which lowers the
 * case first, so keys must be lower case.
 */
const WORDS: Record<string, number> = {
  ...{ "half a": 0.5, one: 1, two: 2, three: 3, four: 4, five: 5, six: 6, seven: 7, eight: 8, nine: 9, ten: 10 },
  ...{ twelve: 12, fifteen: 15, twenty: 20, thirty: 30, forty: 40, "forty-five": 45, sixty: 60, ninety: 90 },
};

/**
 * Captures the count, the unit and a closing 以内, 之内 or 以下. A bare 分 is no unit, so "三分" isn't read
 * as a length, while "一分半" is.
 */
const LENGTH = new RegExp(
  String.raw`(\d+(?:\.\d+)?|[一二两三四五六七八九十半]+|\b(?:${Object.keys(WORDS).sort().reverse().join("|")}))[\s-]*(秒钟?|分半钟?|分钟|secs?\b|seconds?\b|s\b|mins?\b|minutes?\b)(以内|之内|以下)?`,
  "gi",
);

/**
 * The place of a character is its value, so 零 must stay first.
 */
const digits = "零一二三四五六七八九";

/** "十五" is 15, "两" 2 and "半" a half. */
function numberIn(words: string): number {
  if (/^\d/.test(words)) return Number(words);
  const spelled = WORDS[words.toLowerCase()];
  // No listed word is worth 0, so a falsy result means that the count is in Chinese characters.
  if (spelled) return spelled;
  // "三十五" splits into 三 and 五 and gives 35, "二十" has empty ones and gives 20, and "十五" has empty
  // tens, which count as one ten. Without 十 there are no ones, and the single digit is the number.
  // A lone 半 leaves nothing, hence 0, and the half is added at the end.
  const [tens, ones] = words.replace("两", "二").replace("半", "").split("十");
  const whole =
    ones === undefined
      ? digits.indexOf(tens || "零")
      : (tens ? digits.indexOf(tens) : 1) * 10 + digits.indexOf(ones || "零");
  return whole + (words.includes("半") ? 0.5 : 0);
}

/** "一分半" is 90 seconds. */
function secondsIn(count: string, unit: string): number {
  if (!/^(?:分|min)/i.test(unit)) return numberIn(count);
  // Only a 半 in the unit adds 30 seconds. In "半分钟" it is the count, and 0.5 × 60 gives 30.
  return numberIn(count) * 60 + (unit.includes("半") ? 30 : 0);
}

const secondsOf = ({ fps, durationInFrames }: VideoReelmarkPanelStyle["editableSchema"]["timing"]) =>
  durationInFrames / fps;

const allLengths = videoReelmarkCatalogData.styles.map(({ editableSchema }) => secondsOf(editableSchema.timing));

/**
 * Up to 20 characters ahead of a match, for the patterns that are anchored at their end.
 * `Math.max` matters because `slice` would count a negative start from the end of the text.
 */
const before = (text: string, place: number) => text.slice(Math.max(0, place - 20), place);

/** `style` is the chosen one, whose length is certain. */
export function formatAnswer(
  { source, intent, contextEnvelope }: Pick<PanelState, "source" | "intent" | "contextEnvelope">,
  style?: VideoReelmarkPanelStyle,
): string | undefined {
  // A task keeps its own objective, and the intent is a further direction.
  const wish = source === "task" ? `${contextEnvelope?.objective?.value ?? ""}\n${intent}` : intent;
  // With a chosen style the shortest and longest are equal, and the answer names one length
  // instead of a range.
  const lengths = style ? [secondsOf(style.editableSchema.timing)] : allLengths;
  const [least, most] = [Math.min(...lengths), Math.max(...lengths)];
  const unmet = UNMET.flatMap((pattern) =>
    Array.from(wish.matchAll(pattern)).flatMap(({ 0: words, index }) =>
      DECLINED.test(before(wish, index)) ? [] : words,
    ),
  );
  for (const { 0: words, 1: count = "", 2: unit = "", 3: within, index } of wish.matchAll(LENGTH)) {
    const lead = before(wish, index);
    const seconds = secondsIn(count, unit);
    // Lengths get a second of leeway on both sides: if the longest video ran 6 seconds, a wish for
    // 7 would pass and one for 8 would be reported.
    const isTooLong = seconds > most + 1 && !within && !AT_MOST.test(lead);
    // Nobody counts tenths of a second.
    if ((seconds < least - 1 || isTooLong) && !MOMENT.test(lead)) unmet.push(words);
  }
  if (unmet.length === 0) return undefined;
  const round = (seconds: number) => Number(seconds.toFixed(1));
  // Repeated wishes are named once, at their first place; trimming comes first so that stray
  // spaces don't make two of one.
  return t("cannot", {
    wishes: [...new Set(unmet.map((words) => words.trim()))].join(currentLanguage() === "en-US" ? ", " : "、"),
    seconds: least === most ? round(least) : `${round(least)}–${round(most)}`,
  });
}
