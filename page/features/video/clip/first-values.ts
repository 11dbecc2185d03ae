// The first texts of a clip: what the chat, the wish and the logo's file name already say.
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import type { WishedTexts } from "../../../../shared/video/context/classification.ts";
import { isBound, itemsOf, type VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import { withoutMentions } from "../hand-off/mentioned-files.ts";
import type { ClipCustomizationDraft } from "./draft.ts";
import { updateClipCustomizationField } from "./update-field.ts";

const QUOTED = `[「『【“„"《](?<name>[^「」『』【】“”„"《》]{1,40})[」』】”“"》]`;
const unquoted = (most: number) =>
  String.raw`(?<name>[^\s，。！？；、,.!?;:：「『【“"《](?:[^，。！？；、,!?;\n「『【“"《]|(?<=\d),(?=\d)){1,${most}}?)(?=[，。！？；、!?;\n]|(?<!\d)[,.]|[,.](?!\d)|$| (?:and (?:we|i|our|make|change|use|keep|add|put|set|let)|who|which|that) |\s\S{1,8}[：:])`;
const LETTERS = String.raw`(?:[\p{Script=Latin}\d&-]|['’](?=\p{Lu}))*`;
/** Words that begin with capitals. Needs a rule that tells them from small letters. */
const CAPITALS = String.raw`(?<name>\p{Lu}${LETTERS}(?:\s+(?:(?:&|and|of)\s+)?\p{Lu}${LETTERS})*)`;
const rule = (...parts: string[]) => new RegExp(parts.join(""), "giu");

const HEADLINE = "(?:标题|片名|大字|headline|title|text|saying|says?|写上?)";
const SLOGAN = "(?:口号|标语|广告语|副标题|slogan|tagline|motto|claim|subtitle)";
const COMPANY =
  "(?:公司|品牌|店铺?|工作室|团队|企业|company|brand|business|agency|shop|store|café|cafe|studio|startup|firm)";
const PRODUCT = "(?:产品|新品|新款|product|app)";
const CLIP = "(?:宣传片|片头|片尾|短片|短视频|广告片?|开场|视频|动画|opener|intro|outro|trailer|teaser|clip|video)";
const IS = "(?:的?名[字称]?)?(?:叫做?|名为|是|为|：|:| is called| called| named| name is|'s name is)";

const slogans = [
  rule(SLOGAN, '[^「『【“"《，。,.]{0,10}', QUOTED),
  rule(SLOGAN, "(?:是|为|：|:| is| [-–—])\\s*", unquoted(30)),
];

/** They find names also in a chat about other things. */
const introductions = [
  rule(COMPANY, '[^「『【“"《，。,.]{0,8}', QUOTED),
  rule(`(?:${COMPANY}|我们|我司)`, IS, "\\s*", unquoted(24)),
  rule("(?:名叫|名为|叫做|取名)\\s*", unquoted(24)),
  rule(PRODUCT, IS, "\\s*", unquoted(24)),
  new RegExp(`(?:${COMPANY}|${PRODUCT}) is ${CAPITALS}`, "gu"),
];

/** The first rule that finds a name wins the title, and the next other name the subtitle. */
const names = [
  rule(HEADLINE, '[^「『【“"《，。,.]{0,6}', QUOTED),
  ...introductions,
  rule(QUOTED),
  // "为木禾咖啡的新品桂花冷萃做片头"
  /(?:为|给|帮|替)\s*(?<name>[^，。；、,;的「『【“"《]{2,24}?)(?:(?:新?发布|新?推出|出品)?的(?:新品|新产品|产品|新款)?(?<other>[^，。；、,;的「『【“"《]{2,24}?))?\s*(?:做|制作|拍|写|设计|生成|剪|来|出)/gu,
  rule('(?:介绍|宣传|推广|展示|关于)\\s*(?<name>[^，。；、,;的「『【“"《]{2,16})'),
  rule(CLIP, "\\s*(?:：|:)\\s*", unquoted(24)),
  rule('(?<![^，。；、,;])(?<name>[^，。；、,;的\\s「『【“"《]{2,12}?)(?:的|新品|开业|周年庆?|品牌|产品|官方)*', CLIP),
  // "An opener for Larkfield's Osmanthus Cold Brew", but not "on Monday" or "in Helvetica and Blue"
  new RegExp(String.raw`(?<![\p{L}\d.-]|\p{L}['’]|\b(?:in|on|at|by|use|using|like|than|and|\d+)\s)${CAPITALS}`, "gu"),
];

/** Words that begin such a match without naming anybody. */
const NO_NAMES =
  /^(?:(?:an?|the|our|my|we|i|it|this|these|in|on|at|for|to|with|by|and|or|please|can|could|hi|hello|let|make|create|build|design|produce|render|generate|animate|introduce|introducing|present|announce|launch|launching|show|use|using|put|add|give|write|say|tell|need|want|do|short|opener|intro|logo|video|clip|film|animation|mp4|png|jpe?g|svg|ai|ceo|ppt|q[1-4]|[48]k|hd|youtube|instagram|tiktok|facebook|linkedin|brand|company|product|team|new(?=$)|dr|mrs?|ms|inc|ltd|slogan|tagline|title|subtitle|english|chinese)(?:\s+|$))+/i;
const GENERIC =
  /^(?:我们?.*|你们?|他们?|[做帮请拍用把给为在].*|来[一个段点].*|[想需]?要.*|制作.*|生成.*|新.{0,3}|大家|客户|老板|公司|团队|品牌|产品|新品|自己|这[个支段家]?.*|一[个支段家款名位].*|发布会?|[今去明本上下最近].{0,2}[年月周天日期近]|上市|上线|推广|宣传|介绍|视频|短片|动画|.*(?:谁|什么|哪|怎么|应该|是不是).*|.*的|\d+[个人位].*)$/;

function foundIn(texts: string[], rules: RegExp[]): string[] {
  const namesIn = ({ groups }: RegExpExecArray) => [groups?.name, groups?.other];
  const found = rules.flatMap((one) => texts.flatMap((text) => Array.from(text.matchAll(one), namesIn).flat()));
  return found.flatMap((name = "") => {
    const plain = name
      .trim()
      .replace(NO_NAMES, "")
      .replace(/[.\s-]+$/, "");
    return plain.length < 2 || GENERIC.test(plain) ? [] : plain;
  });
}

/** "larkfield-logo_v2@2x.png" names Larkfield. */
function nameOfLogo(file: string): string {
  const words = file
    .replace(/\.\w+$/, "")
    .split(/[\s_.@()-]+|(?=logo)|(?<=logo)|(?<=标志|商标)|(?=标志|商标)/i)
    .filter(
      (word) =>
        !/^(?:logo|标志|商标|图标|透明|[白黑]色?|v?\d.*|\d*x|final|new|copy|副本|white|black|dark|light|colou?r|rgb|transparent|icon|mark|brand|company|our|my|the|horizontal|vertical|square|cmyk|横版|竖版|sm|md|lg|small|large)?$/i.test(
          word,
        ),
    );
  return words.map((word) => word.replace(/^[a-z]/, (letter) => letter.toUpperCase())).join(" ");
}

/** Between the name of a text and what it shall say from now on, but not how it shall look. */
const BECOMES =
  "(?:改成|改为|换成|换为|变成|替换为|：|:|→|->| to| into| should (?:say|read))\\s*(?!(?:" +
  "(?:the |a )?(?:(?:dark|light|bright)(?:er)? )?(?:white|black|red|blue|green|yellow|orange|purple|pink|gr[ae]y|gold|silver|bold|uppercase|bigger|larger|smaller|(?:top |bottom )?(?:left|right)|top|bottom|middle|cent(?:er|re))|" +
  "(?:be|more|something) [^,.]*|更[^，。]*|[中英]文|居中|[粗细斜楷宋黑]体|" +
  "[深浅亮暗大]?(?:[红橙黄绿青蓝紫粉白黑灰金银]色?|一[点些])" +
  ")(?:[，。,.!]| and |$))";

/** The quoted words after the name of a text, past those that they shall replace. */
const quotedAfter = (name: string) =>
  rule(
    name,
    '[^「『【“„"《，。,.]{0,12}',
    '(?:[「“„"][^」”“"]*[」”“"]\\s*(?:改成|改为|换成|换为|替换为|to|with|into)\\s*)?',
    QUOTED,
  );

const changes = {
  title: [quotedAfter(HEADLINE), rule("(?:标题|片名|headline|title)", BECOMES, unquoted(40))],
  subtitle: [quotedAfter(SLOGAN), rule(SLOGAN, BECOMES, unquoted(40))],
};

/** The texts that the wish changes in a clip that is there already, as far as these phrases tell. */
export function textsIn(wish: string): WishedTexts {
  const findIn = (text: string, rules: RegExp[]) => rules.flatMap((one) => [...text.matchAll(one)])[0];
  // The subtitle first, whose name also holds that of the title.
  const subtitle = findIn(wish, changes.subtitle);
  const title = findIn(subtitle ? wish.replace(subtitle[0], "") : wish, changes.title);
  return { title: title?.groups?.name?.trim(), subtitle: subtitle?.groups?.name?.trim() };
}

export function withWishedTexts(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  texts: WishedTexts,
): ClipCustomizationDraft {
  return (["title", "subtitle"] as const).reduce((changed, fieldId) => {
    const text = texts[fieldId];
    const hasPlace = schema.fields.some((field) => field.fieldId === fieldId && field.kind === "text");
    return text && hasPlace ? updateClipCustomizationField(changed, schema, fieldId, text) : changed;
  }, draft);
}

const isChinese = (text: string): boolean => /\p{Script=Han}/u.test(text);

/** What the title and the subtitle can say; each the best guess first. */
export function wordsIn(envelope: VideoCorvantaContextEnvelope | undefined): { title: string[]; subtitle: string[] } {
  if (!envelope) return { title: [], subtitle: [] };
  const wish = [withoutMentions(envelope.objective?.value ?? "")];
  const said = itemsOf(envelope)
    .filter(({ status }) => status === "active")
    .map(({ value }) => withoutMentions(value));
  const slogan = foundIn([...wish, ...said], slogans);
  const logos = envelope.attachments.filter((held) => held.role === "logo" && isBound(held));
  const title: string[] = [];
  function add(name: string): void {
    const isPartOf = (other: string) => other.toLowerCase().includes(name.toLowerCase());
    if (name && !slogan.some(isPartOf) && !title.some(isPartOf)) title.push(name);
  }
  for (const name of [...foundIn(wish, names), ...foundIn(said, introductions)]) add(name);
  for (const { displayName } of logos) {
    const name = nameOfLogo(displayName);
    // Beside a Chinese name, the file's is usually the same in Latin letters.
    if (title.length === 0 || isChinese(name) === isChinese(title[0]!)) add(name);
  }
  return { title, subtitle: [...slogan, ...title.slice(1)] };
}

/** Leaves a sample where nothing is known or nothing fits, and figures, which a name can't replace. */
export function withFirstValues(
  draft: ClipCustomizationDraft,
  schema: ClipCustomizationSchema,
  envelope: VideoCorvantaContextEnvelope | undefined,
): ClipCustomizationDraft {
  const words = wordsIn(envelope);
  let filled = draft;
  for (const fieldId of ["title", "subtitle"] as const) {
    const field = schema.fields.find((one) => one.fieldId === fieldId);
    if (field?.kind !== "text" || /\d/.test(field.sampleValue)) continue;
    const taken = filled.fields.flatMap((one) => (one.kind === "text" ? one.value : []));
    for (const value of words[fieldId].filter((word) => !taken.includes(word))) {
      const next = updateClipCustomizationField(filled, schema, fieldId, value);
      if (next.validation.issueCodes.includes("text_too_long")) continue;
      filled = next;
      break;
    }
  }
  return filled;
}
