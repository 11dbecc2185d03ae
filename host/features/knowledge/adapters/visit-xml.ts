import { SaxesParser } from "saxes";

/** Elements are named without their namespace prefix. */
export interface XmlVisitor {
  open?(name: string, attributes: Record<string, string>): void;
  /** `text` is what the element holds after its last child. */
  close?(name: string, text: string): void;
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
