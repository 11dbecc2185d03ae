// An Office file is a ZIP archive of XML parts.
import { createReadStream } from "node:fs";
import { buffer } from "node:stream/consumers";
import { promisify } from "node:util";
import { SaxesParser } from "saxes";
import yauzl, { type Entry, type Options, type ZipFile } from "yauzl";
import { decodeText } from "../../../core/decode-text.ts";
import { needsReview, ready, requireReadableSize, type SourceAdapterOutput } from "../conversion/adapter.ts";

/** Elements are named without their namespace prefix. */
export interface XmlVisitor {
  open?(name: string, attributes: Record<string, string>): void;
  /** `text` is what the element holds after its last child. */
  close?(name: string, text: string): void;
}

const openZip = promisify<string, Options, ZipFile>(yauzl.open);
const naturalOrder = new Intl.Collator("en", { numeric: true });
const compoundFileSignature = "d0cf11e0";

/** The parts whose path matches, in natural order, so that slide 2 comes before slide 10. */
export async function listZipXml(filePath: string, pattern: RegExp): Promise<string[]> {
  const zip = await openOfficeFile(filePath);
  try {
    const entries = (await entriesOf(zip)).filter(({ fileName }) => pattern.test(fileName));
    // The reader checks these sizes as it unpacks, so an archive can't understate them.
    requireReadableSize(entries.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0));
    entries.sort((one, other) => naturalOrder.compare(one.fileName, other.fileName));
    const openEntry = promisify<Entry, NodeJS.ReadableStream>(zip.openReadStream.bind(zip));
    const parts: string[] = [];
    for (const entry of entries) parts.push(decodeText(await buffer(await openEntry(entry)))?.text ?? "");
    return parts;
  } finally {
    zip.close();
  }
}

async function openOfficeFile(filePath: string): Promise<ZipFile> {
  const start = await buffer(createReadStream(filePath, { end: 3 }));
  if (start.toString("hex") === compoundFileSignature)
    throw new Error("文件已加密或是旧版 Office 格式，请去掉密码并另存后再导入。");
  return openZip(filePath, { autoClose: false }).catch((error: Error) => {
    throw new Error(`文件已损坏或不是 Office 文件（${error.message}）`);
  });
}

function entriesOf(zip: ZipFile): Promise<Entry[]> {
  const entries: Entry[] = [];
  return new Promise((resolve, reject) => {
    zip.on("entry", (entry: Entry) => entries.push(entry));
    zip.on("end", () => resolve(entries));
    zip.on("error", reject);
  });
}

export function visitXml(xml: string, visitor: XmlVisitor): void {
  const localName = (name: string) => name.slice(name.indexOf(":") + 1);
  const parser = new SaxesParser();
  let text = "";
  const addText = (more: string) => {
    text += more;
  };
  parser.on("text", addText);
  parser.on("cdata", addText);
  parser.on("opentag", ({ name, attributes }) => {
    text = "";
    visitor.open?.(localName(name), attributes);
  });
  parser.on("closetag", ({ name }) => {
    visitor.close?.(localName(name), text);
    text = "";
  });
  parser.write(xml).close();
}

/** `placeholder` is the body of a file without sections. */
export function sourceOutput(kind: string, sections: readonly string[], placeholder: string): SourceAdapterOutput {
  if (sections.length === 0)
    return { markdownBody: placeholder, quality: needsReview(`No readable text was found in this ${kind} file.`) };
  const caveat = `${kind} text extraction is local and may omit images, charts, comments, or complex layout.`;
  return { markdownBody: sections.join("\n\n"), quality: ready(caveat) };
}
