// What a command says once its variables, braces and the scripts in it are filled in, as far as the text tells.
import { basename, relative, sep } from "node:path";
import { isInside } from "../../../core/path-identity.ts";
import { repositoryRootOf } from "../../../core/programs/git.ts";
import { anything, ownFolderSign, type Place, readText, type Search } from "./paths-of-word.ts";
import { replaceScripts } from "./quoted-text.ts";

/** All that a variable has been given so far: which it holds may depend on what happens. */
export type Values = Map<string, string[]>;

const mostReadings = 24;
const mostChoices = 6;
const deepestNesting = 4;
/** Further values are taken for anything, so that a text can't grow without end. */
const mostFilledIn = 20_000;

export function readingsOf(text: string, values: Values, place: Place, search: Search): string[] {
  const known = text
    .replace(/\$('(?:[^'\\]|\\.)*')/g, (_, quoted: string) => decoded(quoted))
    // As in "~/.(ssh|x)".
    .replace(/"[^"]*"|'[^']*'|(?<=[\w./~*])\([^()\s]+\)/g, (part) => (part.startsWith("(") ? anything : part))
    .replace(/\$(\w+(?::[hAa])+)\b/g, (_, changed: string) => `\${${changed}}`)
    .replace(/\$\{(HOME|PWD)\}(?!\w)/g, "$$$1")
    // "~-" is the folder before, and a name can be given to any folder.
    .replace(/(?<=\s)~(-|\w+)(?=[/\s]|$)/g, (sign, name) => (name === basename(place.homePath) ? sign : anything));
  let readings = inBraces([known], search);
  for (let depth = 0; depth < deepestNesting && readings.some((one) => one.includes("${")); depth += 1) {
    readings = withAll(readings, search, /\$\{([^{}]*)\}/g, (inside) => expanded(inside, values, place));
  }
  readings = withAll(readings, search, /\$(?!(?:HOME|PWD)\b)(\w+|[@*!])/g, (name) => values.get(name) ?? [anything]);
  const printed = readings.map((one) => withPrinted(one, place));
  // Two of them in the text itself stand for "**".
  return [...new Set(text.includes(allBelow) ? printed : printed.map((one) => one.replace(unknownParts, anything)))];
}

const allBelow = anything + anything;
const unknownParts = new RegExp(`${anything}{2,}`, "g");

const decoded = (text: string): string =>
  text.replace(
    /\\(?:x([\da-f]{1,2})|u([\da-f]{1,4})|([0-7]{1,3}))/gi,
    (_, byte?: string, letter?: string, octal?: string) =>
      String.fromCharCode(octal === undefined ? Number.parseInt(byte ?? letter!, 16) : Number.parseInt(octal, 8)),
  );

/** Each text with each of the alternatives of whatever matches, whose first group is handed over. */
function withAll(
  texts: string[],
  search: Search,
  pattern: RegExp,
  alternativesOf: (inside: string) => string[],
): string[] {
  let filledIn = 0;
  const fill = (value: string) => {
    filledIn += value.length;
    return filledIn > mostFilledIn ? anything : value;
  };
  return texts.flatMap((text) => {
    const choices = new Map<string, string[]>();
    for (const [whole, inside] of text.matchAll(pattern)) {
      const alternatives = choices.size < mostChoices ? alternativesOf(inside!) : [];
      if (alternatives.length > 1) choices.set(whole, alternatives);
    }
    let combined = [new Map<string, string>()];
    for (const [whole, alternatives] of choices) {
      const chosen = combined.length * alternatives.length > mostReadings ? [anything] : alternatives;
      combined = combined.flatMap((one) => chosen.map((value) => new Map([...one, [whole, value]])));
    }
    const affordable = combined.filter(() => readText(text, search));
    return affordable.map((chosen) =>
      text.replace(pattern, (whole, inside: string) => {
        const [only = anything, ...others] = chosen.has(whole) ? [chosen.get(whole)!] : alternativesOf(inside);
        return fill(others.length > 0 ? anything : only);
      }),
    );
  });
}

const leadsElsewhere = new RegExp(`[/~$${anything}]|^\\.\\.?$`);

/** Where a list holds only pieces of names, it stands for any of them. */
function inBraces(texts: string[], search: Search): string[] {
  const alternativesOf = (list: string) => {
    const items = list.split(",");
    if (items.length === 1) return [/^$|\.\./.test(list) ? anything : `{${list}}`];
    return items.some((item) => leadsElsewhere.test(item)) ? items : [anything];
  };
  let read = texts;
  for (let depth = 0; depth < deepestNesting && read.some((one) => /(?<!\$)\{[^\s{}]*\}/.test(one)); depth += 1) {
    read = withAll(read, search, /(?<!\$)\{([^\s{}]*)\}/g, alternativesOf);
  }
  return read;
}

/** The value of "${inside}". */
function expanded(inside: string, values: Values, place: Place): string[] {
  // The value of another variable, which that one names.
  if (/^(?:!|\([^)]*P)/.test(inside)) return [anything];
  const [, name = "", change = ""] = /^(?:\([^)]*\)|[=~^!])?(\w+|[@*])(?:\[[^\]]*\])?(.*)$/s.exec(inside) ?? [];
  const own = name === "HOME" || name === "PWD" ? [`$${name}`] : (values.get(name) ?? []);
  const [, instead] = /^:?[-=+?](.*)$/s.exec(change) ?? [];
  if (instead !== undefined) return [...own, instead];
  if (own.length === 0 || change.startsWith("#")) return [anything];
  const [, cut = ""] = /^%%?(.*)$/s.exec(change) ?? [];
  if (cut.includes("/") && cut !== "/") return own.map((path) => above(path, cut.split("/").length - 1));
  return name === "PWD" && change !== "" && cut !== "/" ? foldersAbove(place) : own;
}

const above = (path: string, levels: number) => path + "/..".repeat(levels);

/** Cutting or replacing a part of the folder's path can lead to all of these, and beside them. */
function foldersAbove({ folder, homePath }: Place): string[] {
  const levels = isInside(folder, homePath) ? relative(homePath, folder).split(sep).length : 1;
  return Array.from({ length: Math.min(levels, mostReadings / 2) }, (_, index) => above("$PWD", index + 1)).flatMap(
    (path) => [path, `${path}/${anything}`],
  );
}

function withPrinted(text: string, place: Place, depth = 0): string {
  if (depth > deepestNesting) return anything;
  return replaceScripts(text, (script) => printedBy(withPrinted(script, place, depth + 1).trim(), place));
}

const knownPath = String.raw`["']?([^\s"';&|<>()]+)["']?`;
const printers: [script: RegExp, printed: (path: string, place: Place) => string][] = [
  [/^pwd(?: -\w)?$/, () => "$PWD"],
  [/^git rev-parse --show-toplevel$/, (_, { folder }) => spelled(repositoryRootOf(folder) ?? folder)],
  // In a new folder nothing is guarded.
  [/^mktemp(?: -\w+)*$/, () => "/tmp/new"],
  [new RegExp(`^dirname (?:-- )?${knownPath}$`), (path) => (path.startsWith(anything) ? anything : above(path, 1))],
  [new RegExp(`^(?:realpath|readlink|cd)(?: -\\w+)* ${knownPath}(?: *(?:&&|;) *pwd(?: -\\w)?)?$`), fromHere],
  [new RegExp(`^(?:echo|ls -\\w*d\\w*) ${knownPath}$`), (path) => path],
  [/^cd *(?:&&|;) *pwd$/, () => "~"],
];

const silenced = /\s*(?:[&\d]?>\s*\/dev\/null|2>&1)/g;

function printedBy(script: string, place: Place): string {
  const plain = script.replace(silenced, "");
  for (const [pattern, printed] of printers) {
    const match = pattern.exec(plain);
    if (match) return printed(match[1] ?? "", place);
  }
  return anything;
}

function fromHere(path: string): string {
  return /^[/~$]/.test(path) || path.startsWith(anything) ? path : `$PWD/${path}`;
}

/** Signs that mean something to the shell are left open. */
const spelled = (path: string): string => path.replace(/[^\p{L}\p{N}/._-]+/gu, anything);

const given = /(?:^|\s)(\w+)\+?=(\([^()]*\)|(?:"(?:\\.|[^"\\])*"|'[^']*'|[^\s;&|()"'])*)/g;
const listed = /^(?:for|select)\s+(\w+)\s+in\s+(.*)$/s;

/** A loop that adds a name to a path in each round would otherwise never come to an end. */
const unknownPath = new RegExp(`${anything}(?:[/:]*${anything}){2,}`, "g");

/** A list that grows, as in 'all="$all $one"'. Each of its items is noted by itself. */
const ownValue = /^((?:(?:export|local|declare)\s+)?(\w+)=["']?)\$(?:\2|\{\2\})(?=\s)/;
export const withoutOwnValue = (text: string): string => text.replace(ownValue, "$1");

/** Of a list such as "a:b:a". */
const withoutRepeated = (list: string): string => [...new Set(list.split(":"))].join(":");

/** Notes what a filled in command gives its variables. */
export function noteValues(text: string, values: Values, folders: readonly string[]): void {
  const note = (name: string, given: string) => {
    const value = given.replace(unknownPath, `${anything}/${anything}`);
    const found = folders.map((folder) => withoutRepeated(value.replace(ownFolderSign, () => spelled(folder))));
    const all = [...new Set([...(values.get(name) ?? []), ...(value.includes("PWD") ? found : [value])])];
    values.set(name, all.length > mostReadings ? [anything] : all);
  };
  const items = (list: string) => list.split(/\s+/).filter((item) => item !== "");
  const [, name, list] = listed.exec(text) ?? [];
  if (name) for (const item of items(list!)) note(name, item.replace(/["']/g, ""));
  for (const [, name, value] of text.matchAll(given)) {
    const isList = value!.startsWith("(");
    for (const one of isList ? items(value!.slice(1, -1)) : [value!]) note(name!, one.replace(/^["']|["']$/g, ""));
  }
}
