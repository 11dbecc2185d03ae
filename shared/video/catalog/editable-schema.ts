// Derives what the user may edit in a style from the content that its scene shows.
import type { ClipCustomizationSchema, ClipFieldSchema } from "../clip-customization/schema.ts";
import { NARROWEST } from "../clip-customization/text-room.ts";
import type { MotionFamily, SampleContent, StyleEntry } from "./family.ts";
import { accentChoices, paletteOf } from "./palettes.ts";
import { AVATAR_GRID_STYLE_KEY } from "./style.ts";
import { TEXT_ROOMS } from "./text-rooms.ts";

const FPS = 30;
/**
 * At 30 frames a second, 5.6 seconds. This one style does not take its length from its family.
 */
const AVATAR_GRID_FRAMES = 168;

/** Their scenes draw each value in a colour of its own; the other charts draw all in the accent colour. */
const STYLES_WITH_SERIES = ["ring-share", "ring-progress", "unit-dot-swarm-regroup"];

/** A "line" token is plain text that starts a new line. */
const TOKEN_KINDS = ["plain", "line", "keyword", "function", "string"];

/**
 * Walks through the sample's members in a fixed order and makes a field of each one present, so
 * the order of this list is the order of the fields. The accent colour comes last and is there for
 * every style.
 */
export function buildEditableSchema(
  { key, sample, palette }: StyleEntry,
  family: MotionFamily,
): ClipCustomizationSchema {
  const { title, subtitle, items, rows, data, tokens, pictures, screens, logo } = sample;
  const colors = paletteOf(palette);
  // `&&` leaves its left side when a member is missing or empty, hence "", 0 and undefined in the
  // type. The filter at the end keeps only the objects.
  const fields: (ClipFieldSchema | "" | 0 | undefined)[] = [
    title && textField(key, "title", "标题", title, true),
    subtitle && textField(key, "subtitle", "副标题", subtitle, false),
    items && listField(key, items),
    rows && rowsField(key, rows),
    data &&
      dataField(data, STYLES_WITH_SERIES.includes(key) ? [colors.accent, colors.second, colors.ink] : [colors.accent]),
    tokens && tokensField(key, tokens),
    pictures && slotsField(pictures, "图片", "image", "image"),
    screens && slotsField(screens, "截图", "screenshot", "ui_image"),
    logo && { fieldId: "logo", kind: "logo", label: "Logo", required: false, role: "logo" },
    {
      fieldId: "accent",
      kind: "color",
      label: "强调色",
      required: true,
      allowedValues: accentChoices(palette),
      sampleValue: colors.accent,
    },
  ];
  // The first match decides the editor: a style with both data and pictures is "rows", and one
  // with only a title and a logo is "text". The accent field plays no part.
  return {
    schemaVersion: 3,
    timing: {
      fps: FPS,
      durationInFrames: key === AVATAR_GRID_STYLE_KEY ? AVATAR_GRID_FRAMES : family.durationInFrames,
    },
    support: "editable",
    editorFamily: rows || data || tokens ? "rows" : pictures || screens ? "media" : "text",
    fields: fields.filter((field) => typeof field === "object"),
  };
}

/** Beyond this even the widest place shows a paragraph instead of a title. */
const WIDEST_TEXT = 24;

/** The bounds of a field's texts, which follow the room that the style's scene has for them. */
function boundIn(styleKey: string, name: string): { maxCharacters: number; room: number } {
  // A style or name without an entry gets the full 24, an entry of 10 stays 10, and one of 30 is
  // cut to 24.
  const room = Math.min(WIDEST_TEXT, TEXT_ROOMS[styleKey]?.[name] ?? WIDEST_TEXT);
  // The character limit is what fits if every character is of the narrowest width. Wider
  // characters fill the room sooner, so `room` goes along as the stricter bound.
  return { maxCharacters: Math.floor(room / NARROWEST), room };
}

/**
 * `fieldId` is also the name under which the room is looked up, so renaming a field without its
 * entry in `TEXT_ROOMS` silently gives it the widest room.
 */
function textField(
  styleKey: string,
  fieldId: string,
  label: string,
  sampleValue: string,
  required: boolean,
): ClipFieldSchema {
  return { fieldId, kind: "text", label, required, ...boundIn(styleKey, fieldId), sampleValue };
}

/**
 * The sample sets the upper limit: five sample items allow two to five. A sample needs at least
 * two items, or the minimum would exceed the maximum.
 */
function listField(styleKey: string, items: string[]): ClipFieldSchema {
  return {
    fieldId: "items",
    kind: "text_list",
    label: "文案列表",
    required: true,
    minItems: 2,
    maxItems: items.length,
    ...boundIn(styleKey, "items"),
    sampleValue: items,
  };
}

/**
 * Unlike the list, this has no minimum or maximum: the rows are those of the sample. The room is
 * looked up by cell, so all headings share one bound and all details another.
 */
function rowsField(styleKey: string, rows: NonNullable<SampleContent["rows"]>): ClipFieldSchema {
  const cell = (cellId: string, label: string, sampleValue: string) => ({
    cellId,
    label,
    required: true,
    ...boundIn(styleKey, cellId),
    sampleValue,
  });
  return {
    fieldId: "rows",
    kind: "object_rows",
    label: "条目",
    required: true,
    rows: rows.map(([heading, detail], index) => ({
      rowId: `row-${index + 1}`,
      label: `条目 ${index + 1}`,
      cells: [cell("heading", "标题", heading), cell("detail", "说明", detail)],
    })),
  };
}

/**
 * Colours go to values by position, and values beyond the last colour repeat it. With three
 * colours the fourth value gets the third one; with one colour all get the accent. `colors` must
 * not be empty.
 */
function dataField(data: NonNullable<SampleContent["data"]>, colors: string[]): ClipFieldSchema {
  return {
    fieldId: "data",
    kind: "data_rows",
    label: "数据",
    required: true,
    rows: data.map(([sampleLabel, sampleValue], index) => ({
      rowId: `value-${index + 1}`,
      label: `数据 ${index + 1}`,
      minValue: 0,
      maxValue: 99_999,
      color: colors.at(index) ?? colors.at(-1)!,
      sampleLabel,
      sampleValue,
    })),
  };
}

/**
 * Each token may switch to any of the five kinds, whatever its sample kind, and all share the one
 * bound named "tokens".
 */
function tokensField(styleKey: string, tokens: NonNullable<SampleContent["tokens"]>): ClipFieldSchema {
  return {
    fieldId: "tokens",
    kind: "token_rows",
    label: "代码",
    required: true,
    rows: tokens.map(([sampleKind, sampleValue], index) => ({
      rowId: `token-${index + 1}`,
      label: `片段 ${index + 1}`,
      allowedKinds: TOKEN_KINDS,
      ...boundIn(styleKey, "tokens"),
      sampleKind,
      sampleValue,
    })),
  };
}

/**
 * Photographs and screenshots both use the id "pictures", so field ids stay unique only while a
 * sample has one of the two. A count of 2 gives the slots "picture-1" and "picture-2", both of
 * which may stay empty.
 */
function slotsField(
  count: number,
  label: string,
  mediaKind: "image" | "screenshot",
  attachmentRole: "image" | "ui_image",
): ClipFieldSchema {
  return {
    fieldId: "pictures",
    kind: "media_slots",
    label,
    required: false,
    slots: Array.from({ length: count }, (_, index) => ({
      slotId: `picture-${index + 1}`,
      label: `${label} ${index + 1}`,
      mediaKind,
      attachmentRole,
      required: false,
    })),
  };
}
