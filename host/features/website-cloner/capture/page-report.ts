// The scripts that run inside a site, and what they report. The site can forge a report, so each is checked and cut.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { isText } from "../../../../shared/rules.ts";
import { textStart } from "../../../core/cut-text.ts";
import { MOST_SECTION_TEXT } from "./capture-records.ts";

const SCRIPT_FOLDER = join(import.meta.dirname, "../../../../resources/website-cloner");

/** An expression that calls one exported function of a script. */
export async function pageCall(script: "prepare-page" | "read-page", name: string): Promise<string> {
  const source = await readFile(join(SCRIPT_FOLDER, `${script}.js`), "utf8");
  return `(() => {\n${source.replace(/^export /gm, "")}\nreturn ${name}();\n})()`;
}

const text = (most: number) => z.string().transform((value) => textStart(value, most));
const list = <Item extends z.ZodType>(item: Item, most: number) =>
  z.preprocess((value) => (Array.isArray(value) ? value.slice(0, most) : value), z.array(item));
const pixels = z.number().transform(Math.round);

const ReportedSection = z.object({
  landmark: z.enum(["header", "footer"]).nullable(),
  /** What might name it, the most telling first. */
  labels: list(text(80), 12),
  tagName: text(40),
  text: text(MOST_SECTION_TEXT),
  selector: text(200),
  top: pixels,
  height: pixels,
  containsPrimaryHeading: z.boolean(),
  background: text(300),
  textColor: text(60),
  fields: list(text(400), 40),
  icons: list(
    z.object({ source: text(300).optional(), glyph: text(100).optional(), beside: text(60), size: pixels }),
    40,
  ),
});
export type ReportedSection = z.infer<typeof ReportedSection>;

/** Only the address is known of a font that no readable style sheet declares. */
const ReportedFont = z.object({
  source: text(2_000),
  family: text(100).optional(),
  weight: text(40).optional(),
  style: text(40).optional(),
  unicodeRange: text(4_000).optional(),
});

/** A site's icon or a font has only its address. */
const ReportedAsset = z.object({
  source: text(2_000),
  /** The index of its section, or -1. */
  block: z.number().optional(),
  rendered: z.object({ left: pixels, top: pixels, width: pixels, height: pixels }).optional(),
  visible: z.boolean().optional(),
  isBackground: z.boolean().optional(),
  /** The markup of a drawing that is part of the page and has no file. */
  svg: text(1_000_000).optional(),
});
export type ReportedAsset = z.infer<typeof ReportedAsset>;

export const PageReport = z.object({
  title: text(300),
  status: z.number(),
  text: text(200_000),
  /** A text, an element as [name, class, role], or null for the end of one. So many hold the host if a schema checks each. */
  markup: list(z.unknown(), 32_000),
  asksForPassword: z.boolean(),
  hasBotCheck: z.boolean(),
  sections: list(ReportedSection, 24),
  assets: list(ReportedAsset, 320),
  fonts: list(ReportedFont, 16),
  styles: list(text(500), 60),
  links: list(text(2_000), 200),
  requests: list(text(2_000), 12),
});
export type PageReport = z.infer<typeof PageReport>;

export const OverlayReport = list(
  z.object({ kind: z.enum(["chat widget", "cookie notice", "dialog"]), percent: pixels }),
  6,
);

const MOST_MARKUP = 1_000_000;
const escaped = (value: string) => value.replace(/[&<>"]/g, (mark) => `&#${mark.charCodeAt(0)};`);

/** Written here, so that every element is closed: searching a stranger's unclosed markup could take minutes. */
export function renderedMarkup({ title, markup }: PageReport): string {
  let html = `<title>${escaped(title)}</title>`;
  const open: string[] = [];
  for (const token of markup) {
    if (html.length > MOST_MARKUP) break;
    if (typeof token === "string") html += escaped(textStart(token, 300));
    else if (token === null) html += open.pop() ?? "";
    else if (Array.isArray(token) && token.length === 3 && token.every(isText)) {
      const [name = "", className = "", role = ""] = token.map((value) => textStart(value, 120));
      const tag = /^[a-z][a-z\d]*$/.test(name) ? name : "div";
      html += `<${tag}${className && ` class="${escaped(className)}"`}${role && ` role="${escaped(role)}"`}>`;
      open.push(`</${tag}>`);
    }
  }
  return html + open.reverse().join("");
}
