// People name Windows folders in words, such as "D盘的报告文件夹", where they would never type the path.
import { win32 } from "node:path";
import { isNameEverywhere } from "../../../shared/paths.ts";

export type WindowsDriveGrant = "named_directory" | "drive_root";

// A pasted table can hold hundreds of blanks in a row, so none of these patterns takes any number of them.
const drive = (letter: string) => String.raw`(?:^|[^A-Za-z0-9])${letter}\s{0,8}盘(?:\s{0,8}根目录)?\s{0,8}`;
const drivePhrase = (letter: string) =>
  String.raw`${drive(letter)}(?:[下里内]\s{0,8})?(?:的\s{0,8})?(?:(?:新建|创建|建立|建)\s{0,8}(?:一个|个)?\s{0,8})?`;
const openingQuote = `[“"'「『]`;
const closingQuote = `[”"'」』]`;
const folderEnding = String.raw`\s{0,8}(?<ending>文件夹|目录)[里内下]?(?=$|[\s，,。.；;：:、!?！？]|然后|并|再|移动|复制|拷贝|放|挪|移|到)`;

/** What the prompt grants for a drive root or a folder directly under one; null for every deeper path. */
export function windowsDriveNaturalGrant(prompt: string, path: string): WindowsDriveGrant | null {
  const [, letter, child] = /^([A-Za-z]):\\([^\\]*)\\*$/.exec(win32.normalize(path)) ?? [];
  if (!letter || (child && !isNameEverywhere(child))) return null;
  if (child && namesFolder(prompt, letter, child)) return "named_directory";
  if (namesSomeFolder(prompt, letter)) return null;
  return new RegExp(String.raw`${drive(letter)}[下里内]?(?![\p{L}\p{N}])`, "iu").test(prompt) ? "drive_root" : null;
}

export function isWindowsDriveRoot(path: string): boolean {
  return /^[A-Za-z]:\\$/.test(win32.normalize(path));
}

function namesFolder(prompt: string, letter: string, name: string): boolean {
  const quotedName = String.raw`(?:${openingQuote}\s{0,8})?${RegExp.escape(name)}(?:\s{0,8}${closingQuote})?`;
  return new RegExp(drivePhrase(letter) + quotedName + folderEnding, "i").test(prompt);
}

function namesSomeFolder(prompt: string, letter: string): boolean {
  const anyName = String.raw`(?<quote>${openingQuote})?\s{0,8}(?<name>[^\\/:*?"<>|，,。.；;\r\n]{1,255}?)\s{0,8}${closingQuote}?`;
  const { quote, name, ending } =
    new RegExp(drivePhrase(letter) + anyName + folderEnding, "i").exec(prompt)?.groups ?? {};
  // "根目录" is the root itself, not a folder named "根".
  return name !== undefined && (quote !== undefined || name !== "根" || ending !== "目录");
}
