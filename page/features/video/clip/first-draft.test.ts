/*
 * Runs firstDraft on one style that has a title, a subtitle and a logo, with contexts built from a
 * wish, an optional logo file and earlier chat. The first test covers a new clip, whose texts are
 * picked out of those sources. The other two pass in the spec of a finished clip, whose content
 * then comes back with only the changes that are asked for.
 */
import { expect, test } from "vitest";
import { attachment, chatOf } from "../../../../dev/video/selection.fixture.ts";
import { findVideoReelmarkStyle } from "../../../../shared/video/catalog/catalog.ts";
import type { ClipCustomizationField } from "../../../../shared/video/clip-customization/spec.ts";
import { collectTaskVideoCorvantaContext } from "../context/collect-task.ts";
import { firstDraft } from "./first-draft.ts";
import { freezeClipCustomizationSpec } from "./freeze-spec.ts";
import { remainingSamples, withSamplesIn } from "./samples/samples.ts";
import { updateClipCustomizationField } from "./update-field.ts";

const { key, editableSchema } = findVideoReelmarkStyle("logo-shrink-wordmark-lockup")!;
/**
 * The Chinese samples are what the tests expect wherever nothing was found, also for English
 * wishes.
 */
const schema = withSamplesIn("zh-CN", editableSchema);
const envelopeOf = (wish: string, logo?: string, chat: string[] = []) =>
  collectTaskVideoCorvantaContext(chatOf(...chat), `/clip-corvanta ${wish}`, logo ? [attachment(logo)] : []).envelope;
const textsOf = (fields: ClipCustomizationField[]) =>
  fields.flatMap((field) => (field.kind === "text" ? field.value : []));

// Texts are listed in field order, title first. A slogan goes to the subtitle ahead of a second
// name, so "Autumn in a glass" displaces the product. "muhe_logo.png" adds nothing beside 木禾咖啡,
// because a Latin file name is skipped next to a Chinese title. Quoted words and capitals in the
// chat, such as 《劳动合同》 and React Router, aren't taken: only introductions like "my company is
// called Quillby" count there.
test.each<[wish: string, logo: string | undefined, texts: string[], chat?: string[]]>([
  ["为「桂屿茶事」的新品冷泡乌龙做一个片头，口号是“一口入秋”", "guiyu-logo.png", ["桂屿茶事", "一口入秋"]],
  ["给木禾咖啡的新品桂花冷萃做片头", undefined, ["木禾咖啡", "桂花冷萃"]],
  ["做一个片头", "木禾-logo-白.png", ["木禾咖啡"], ["我们是木禾咖啡，下周开业", "好的"]],
  ["木禾咖啡开业宣传片，10 秒", "muhe_logo.png", ["木禾咖啡"]],
  ["标题写“秋天的第一杯”，给木禾做个短片", undefined, ["秋天的第一杯", "木禾"]],
  [
    "Make an opener for Larkfield's new Osmanthus Cold Brew. Tagline: Autumn in a glass.",
    undefined,
    ["Larkfield", "Autumn in a glass"],
  ],
  ["introduce Osmanthus Cold Brew", "larkfield-logo_v2@2x.png", ["Osmanthus Cold Brew", "Larkfield"]],
  ["给 Quillby 的新品Nightlamp做片头", "quillby_logo_horizontal_RGB.png", ["Quillby", "Nightlamp"]],
  [`an opener with @"Brand Files/mark.png" for O'Hara & Sons`, undefined, ["O'Hara & Sons"]],
  ["make an opener", undefined, ["Quillby"], ["my company is called Quillby and we sell lamps", "Noted."]],
  ["【山也户外】品牌片头", undefined, ["山也户外"]],
  ["片头。品牌：山也户外 产品：轻羽冲锋衣", undefined, ["山也户外", "轻羽冲锋衣"]],
  ["做一个片头", undefined, [], ["帮我写一份《劳动合同》", "好的", "Fix the TypeError in React Router", "好的"]],
  ["需要一个片头，来一段欢快的动画", undefined, []],
  ["I need an opener for our launch on Monday, in 4K", "logo-horizontal-cmyk.png", []],
  ["make a short intro for our company", "logo.png", []],
  ["为我们的新品发布会做一段片头", undefined, []],
  ["展示今年的营收增长", undefined, []],
  ["A clip: 12,5 % mehr Umsatz, in Blau", undefined, ["12,5 % mehr Umsatz"]],
])("%s (%s) begins with %j, and the rest is known for a sample", (wish, logo, texts, chat) => {
  const { fields } = firstDraft(key, schema, envelopeOf(wish, logo, chat));
  // Found texts fill from the title on, so one text leaves only the subtitle's sample, and two
  // leave none.
  const samples = ["北风工坊", "让好想法发生"].slice(texts.length);
  expect(textsOf(fields)).toEqual([...texts, ...samples]);
  expect(remainingSamples(fields, schema)).toEqual(samples);
  // Without a logo file the field must hold null.
  expect(fields).toContainEqual(
    expect.objectContaining({ kind: "logo", attachmentId: logo ? attachment(logo).id : null }),
  );
});

test("the last video's content comes back, without a picture that is no longer at hand", () => {
  const envelope = envelopeOf("做一个片头", "logo.png");
  const edited = updateClipCustomizationField(firstDraft(key, schema, envelope), schema, "title", "木禾");
  const last = freezeClipCustomizationSpec(edited, schema);
  // The whole draft is compared, validation included, so the edited title and the logo that is
  // still attached both survive the round trip.
  expect(firstDraft(key, schema, envelope, last)).toEqual(edited);
  const without = firstDraft(key, schema, envelopeOf("做一个片头"), last);
  // The empty objects accept any field, but the list must still have four entries.
  expect(without.fields).toMatchObject([{ value: "木禾" }, {}, { attachmentId: null }, {}]);
});

// A change of looks isn't a new text: "标题改成红色" and "title to a dark blue" leave the title alone. A
// comma between digits doesn't end a text, so "12,5 % mehr Umsatz, please" stops at its second
// comma. Since 副标题 contains 标题, and subtitle contains title, the subtitle's phrase must be cut out
// before the title is looked for.
test.each<[wish: string, title: string, subtitle: string]>([
  ["把标题改成“冬日暖饮”，背景再亮一点", "冬日暖饮", "一口入秋"],
  ["标题改成新年快乐，副标题换成暖到心里", "新年快乐", "暖到心里"],
  ["title to Black Friday", "Black Friday", "一口入秋"],
  ["title to 12,5 % mehr Umsatz, please", "12,5 % mehr Umsatz", "一口入秋"],
  ["Change the title to „Größte Prägung“", "Größte Prägung", "一口入秋"],
  ["change the subtitle to Since 1998 and make it faster", "木禾咖啡", "Since 1998"],
  ["Replace the title “木禾咖啡” with “Winter”, and 副标题从“一口入秋”改成“一口入冬”", "Winter", "一口入冬"],
  ["标题改成更大的字体，subtitle to the bottom left", "木禾咖啡", "一口入秋"],
  ["标题改成红色，title to a dark blue, and the text is too small", "木禾咖啡", "一口入秋"],
  ["make it faster, in a darker blue for our Winter Sale", "木禾咖啡", "一口入秋"],
])("a finished clip takes over %s, and keeps its other texts", (wish, title, subtitle) => {
  const envelope = envelopeOf("为「木禾咖啡」做一个片头，口号是“一口入秋”");
  const last = freezeClipCustomizationSpec(firstDraft(key, schema, envelope), schema);
  // With a last clip of the same style, the envelope only supplies attachments. That is why
  // "Winter Sale" in the wish doesn't become a title, as it could for a new clip.
  expect(textsOf(firstDraft(key, schema, envelopeOf(wish), last, wish).fields)).toEqual([title, subtitle]);
  // Given texts replace the phrase search as a whole: the subtitle stays 一口入秋 even where the wish
  // names a new one.
  const read = firstDraft(key, schema, envelopeOf(wish), last, wish, { title: "Winterfest" });
  expect(textsOf(read.fields)).toEqual(["Winterfest", "一口入秋"]);
});
