// A workbook stores dates, times and percentages as plain numbers. Only the cell's format tells what they are.
import { visitXml } from "./visit-xml.ts";

/** Writes a cell's stored number as what it means. */
export type CellFormat = (stored: string) => string;

const DAY_SECONDS = 86_400;
/** The day after the year 9999. */
const END_OF_DATES = 2_958_466;

/** Formats that a workbook names by number alone. From 27 on they differ by language, but not in their kind. */
const builtInFormats: [ids: number[], code: string][] = [
  [[9, 10], "0%"],
  [[14, 15, 16, 17, 27, 28, 29, 30, 31, 36, 50, 51, 52, 53, 54, 57, 58], "yyyy-mm-dd"],
  [[18, 19, 20, 21, 32, 33, 34, 35, 45, 47, 55, 56], "hh:mm:ss"],
  [[22], "yyyy-mm-dd hh:mm"],
  [[46], "[h]:mm:ss"],
];

/** By the style number that a cell names. */
export function readCellFormats(stylesXml: string | undefined, workbookXml = ""): CellFormat[] {
  if (!stylesXml) return [];
  const is1904 = /\sdate1904=["'](?:1|true)["']/.test(workbookXml);
  const codes = new Map(builtInFormats.flatMap(([ids, code]) => ids.map((id) => [`${id}`, code])));
  const formats: CellFormat[] = [];
  // Named styles and conditional formats use the same elements in lists of their own.
  let list = "";
  visitXml(stylesXml, {
    open(name, { numFmtId = "", formatCode = "" }) {
      if (name === "numFmts" || name === "cellXfs") list = name;
      if (list === "numFmts" && name === "numFmt") codes.set(numFmtId, formatCode);
      if (list === "cellXfs" && name === "xf") formats.push(cellFormatOf(codes.get(numFmtId) ?? "", is1904));
    },
    close(name) {
      if (name === list) list = "";
    },
  });
  return formats;
}

export function cellFormatOf(code: string, is1904: boolean): CellFormat {
  const write = writerOf(placeholdersOf(code), is1904);
  return (stored) => (stored.trim() && Number.isFinite(Number(stored)) && write?.(Number(stored))) || stored;
}

/** The format of positive numbers, without its literal text, colours and language. */
function placeholdersOf(code: string): string {
  const bare = code.replace(/"[^"]*"|[\\_*].|\[(?!(?:h+|m+|s+)\])[^\]]*\]|am\/pm|general|standard/gi, "");
  return bare.split(";")[0]!.toLowerCase();
}

function writerOf(placeholders: string, is1904: boolean): ((value: number) => string | null) | null {
  if (placeholders.includes("%")) return (value) => `${Number((value * 100).toPrecision(15))}%`;
  if (placeholders.includes("[")) return (days) => (days < 0 ? "-" : "") + clockOf(secondsOf(Math.abs(days)));
  const hasTime = /[hs]/.test(placeholders);
  const hasDate = /[yd]|aaa/.test(placeholders) || (!hasTime && placeholders.includes("m"));
  // Some units are written without quotes, as in "0.0 m".
  if (!(hasDate || hasTime) || /[0#?]/.test(placeholders.replace(/s\.0+/, "s"))) return null;
  return (serial) => {
    if (Math.abs(serial) >= END_OF_DATES) return null;
    const seconds = secondsOf(serial);
    const day = Math.floor(seconds / DAY_SECONDS);
    const parts = [hasDate && dateOf(day, is1904), hasTime && clockOf(seconds - day * DAY_SECONDS)];
    return parts.filter(Boolean).join(" ");
  };
}

const secondsOf = (days: number) => Math.round(days * DAY_SECONDS);

function dateOf(day: number, is1904: boolean): string {
  // The usual count includes a 29 February 1900, which never was.
  const date = is1904 ? Date.UTC(1904, 0, 1 + day) : Date.UTC(1899, 11, (day > 0 && day < 60 ? 31 : 30) + day);
  return new Date(date).toISOString().split("T")[0]!;
}

function clockOf(seconds: number): string {
  const parts = [Math.floor(seconds / 3_600), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts.map((part) => `${part}`.padStart(2, "0")).join(":");
}
