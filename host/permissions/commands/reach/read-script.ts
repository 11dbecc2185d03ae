// Reads a script without following it: its texts, variables and folders are taken as they stand. Whatever it names
// counts for every folder that it may enter.
import { words } from "../../../../shared/text/words.ts";
import { startedCommands } from "../syntax/started-commands.ts";
import { enteredFolders } from "./entered-folders.ts";
import { anything, type Place, pathsOfWord, readText, type Search } from "./paths-of-word.ts";

/** One way to read a command, or a whole script, with its values filled in. */
export interface ReadCommand {
  text: string;
  /** All that it starts. */
  started: string[][];
  /** The paths in the texts that it hands to its program. */
  documents: string;
  /** Those that the script may enter. */
  folders: string[];
  /** Those in which this command may run. */
  ownFolders: string[];
  /** The targets of the links that the script makes: a path behind such a link goes on from there. */
  linked: string[];
}

export function readScript(script: string, place: Place, search: Search): ReadCommand[] {
  if (!readText(script, search)) return [];
  const { commands, documents } = withoutDocuments(script);
  const readings = filledIn(withFolders(commands));
  return readings.flatMap((reading) => {
    if (!readText(reading, search)) return [];
    const started = startedCommands(reading, place.platform, false);
    const folders = enteredFolders(started, place, search);
    const links = new Set(started.filter(([program]) => program === "ln").flatMap(([, ...args]) => args));
    const linked = [...links].flatMap((word) => pathsOfWord(word, place, search));
    const whole = { text: reading, started, documents, folders, ownFolders: folders, linked };
    return hasBranches.test(reading) ? whole : oneByOne(whole, place, search);
  });
}

/** Then a command may run in another folder than the one to which the last has changed. */
const hasBranches = /[(){}`]|\|\||(?<![&>])&(?![&>])|(?<!\S)(?:if|case|while|until|eval|pushd|popd|cd -)(?!\S)/;

/** The commands of a list that runs from its first to its last, each in the folder that those before it have entered. */
function oneByOne(whole: ReadCommand, place: Place, search: Search): ReadCommand[] {
  let folder = place.folder;
  return whole.text.split(/&&|[;\n]/).flatMap((text) => {
    if (!readText(text, search)) return [];
    const started = startedCommands(text, place.platform, false);
    const ownFolders = enteredFolders(started, { ...place, folder }, search);
    if (/^\s*(?:do\s+)?cd(?:\s|$)/.test(text)) folder = ownFolders.at(-1)!;
    return { ...whole, text, started, ownFolders };
  });
}

const documentSign = /(?<!<)<<(?!<)-?\s*(["']?)(\w+)\1/;
/** What these are given is only printed, or written to a file. */
const writesDocument = /(?:^|[;&|(]\s*)(?:cat|tee|git|gh)\b[^;&|]*$/;
/** Then whatever the script prints or writes may be commands. */
const runsTexts =
  /(?:^|[\s;&|(])(?:(?:(?:ba|z|da)?sh|source|trap|eval)(?![\w./-])|chmod\s+\S*x)|(?:^|[;&|(]|\b(?:if|then|do))[ \t]*\.\s/m;
/** Written to a file whose name says that it is no script. */
const isOtherFile = />\s*\S*\.(?!sh\b)\w+/;
const pathIn = /(?<![\w.~$/-])(?:~|\$HOME|\.{0,2}\/|(?<=["'`])\.\w)[\w.~$/-]{0,300}/g;

/** The commands, and the paths in the texts that they hand to programs. */
function withoutDocuments(script: string): { commands: string; documents: string } {
  const commands: string[] = [];
  const paths = new Set<string>();
  const isRun = runsTexts.test(script);
  let open: { end: string; isScript: boolean; isRead: boolean; isLiteral: boolean } | undefined;
  for (const line of script.split("\n")) {
    if (open === undefined) {
      const sign = documentSign.exec(line);
      commands.push(sign ? line.replace(sign[0], "") : line);
      if (isRun) commands.push(...[...line.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, one, other]) => one ?? other!));
      if (!sign) continue;
      const [, written = script] = /(?:>|\btee\s)\s*(?:[\w.-]*\/)*([\w.-]+)/.exec(line) ?? [];
      open = {
        end: sign[2]!,
        isScript: isRun && !isOtherFile.test(line),
        // Or whatever opens the written file.
        isRead: !writesDocument.test(line.slice(0, sign.index)) || script.split(written).length > 2,
        isLiteral: sign[1] !== "",
      };
    } else if (line.trim() === open.end) open = undefined;
    else if (open.isScript) commands.push(line);
    else if (open.isRead) for (const path of line.match(pathIn) ?? []) if (/\w/.test(path)) paths.add(path);
    if (open && !open.isLiteral) commands.push(...(line.match(innerScript) ?? []));
  }
  return { commands: commands.join("\n"), documents: [...paths].join("\n") };
}

const innerScript = /(?:\$\(|`)([^()`]*)(?:\)|`)/g;
const deepestNesting = 3;
/** Scripts that print a folder, and how else that is written. */
const printed: [script: RegExp, folder: string][] = [
  [/^(?:pwd|git rev-parse --show-toplevel)$/, "$PWD"],
  [/^printenv HOME$/, "$HOME"],
  [/^dirname "?(\$(?:PWD|HOME)\S*?|[\w.~/-]+)"?$/, "$1/.."],
  [/^(?:realpath|readlink -f|echo|ls -d) (\S+)$/, "$1"],
];

/** The folders that scripts find by themselves, as paths. What else a script inside prints is unknown. */
function withFolders(text: string): string {
  let known = text
    // Sums, and the comments of a program's source, hold slashes that are no paths.
    .replace(/\$\(\([^()]*\)\)/g, "0")
    .replace(/\/\*\* [^/]*\*\//g, "")
    // "${name:-value}", "${folder%/*}", and any other change of a value.
    .replace(/\$\{\w+:?[-=+?]([^{}]*)\}/g, "$1")
    .replace(/\$\{(\w+)%[^{}]*\}/g, "$$$1/..")
    .replace(/\$\{(\w+)[^{}]*\}/g, "$$$1");
  const inner: string[] = [];
  for (let depth = 0; depth < deepestNesting; depth += 1) {
    known = known.replace(innerScript, (_, script: string) => {
      const [pattern, folder] = printed.find(([one]) => one.test(script)) ?? [];
      if (pattern) return script.replace(pattern, folder!);
      inner.push(script);
      return anything;
    });
  }
  // Up from an unknown folder leads most often back to this one.
  return [known.replaceAll(`${anything}/..`, "."), ...inner].join("\n");
}

const given = /(?:^|[\s;&|(])(?:for\s+(\w+)\s+in\s+([^;\n]*)|(\w+)=(?:\(([^()]*)\)|("[^"]*"|'[^']*'|[^\s;&|()"']*)))/g;
const braces = /(?<!\$)\{([^\s{},]*(?:,[^\s{},]*)+)\}/;
const mostBraces = 6;
const mostVariables = 100;
const longestValue = 300;
const mostReadings = 24;
/** In characters, of all readings together. */
const mostFilledIn = 100_000;

/** With each of the values that the script itself gives its variables, and each item of its braces. */
function filledIn(text: string): string[] {
  let readings = [text.replaceAll("{}", anything)];
  const fill = (used: RegExp | string, values: readonly string[]) => {
    const most = Math.min(mostReadings, mostFilledIn / text.length) / readings.length;
    const affordable = values.length <= Math.max(1, most) ? values : [anything];
    const all = readings.flatMap((one) =>
      affordable.map((value) => {
        const filled = one.replaceAll(used, () => value);
        // Variables that hold each other twice would grow without end.
        return filled.length > text.length + mostFilledIn ? one : filled;
      }),
    );
    readings = [...new Set(all)];
  };
  const values = valuesIn(text);
  // Twice, since one can hold another.
  for (const [name, given] of [...values, ...values].slice(0, mostVariables))
    fill(new RegExp(String.raw`\$${name}\b`, "g"), given);
  for (let depth = 0; depth < mostBraces; depth += 1) {
    const [found, items] = readings.map((one) => braces.exec(one)).find((one) => one !== null) ?? [];
    if (found === undefined) break;
    fill(found, items!.split(","));
  }
  return readings;
}

/** What the script gives each variable at first, or lets it run through. */
function valuesIn(text: string): Map<string, string[]> {
  const values = new Map<string, string[]>();
  for (const [, looped, list, name = looped!, items = list, value = ""] of text.matchAll(given)) {
    if (values.has(name)) continue;
    const all = items === undefined ? [value] : words(items);
    values.set(
      name,
      all.map((item) => (item.length > longestValue ? anything : item.replace(/^["']|["']$/g, ""))),
    );
  }
  return values;
}
