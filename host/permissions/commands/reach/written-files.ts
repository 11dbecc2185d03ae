// What a script writes into files, which a program that it starts later may read.
import { words } from "../../../../shared/text/words.ts";
import { anything, asksForHome, toldByPipe } from "./paths-of-word.ts";

export interface WrittenFile {
  /** As far as the text names it. */
  names: string[];
  /** The paths in it, which matter to whoever reads it as a program or a list. */
  paths: string[];
}

const target = /(?<!>)>[>&|]*\s*["']?([^\s;&|<>"']+)/g;
const printer = /^(?:echo|printf)\s/;
const writer = /^(?:cat|tee|echo|printf|sed|awk|envsubst|base64|dd)\b/;

/** These show or move a file, and open nothing that it names. */
const onlyShow = new Set(
  words(`
    cat ls head tail wc git gh chmod grep rg diff less more mkdir cp mv rm touch echo printf cd pwd test [ true sed sort
    stat file tee export set exit sleep popd pushd ln du cut uniq tr rmdir [[ : if for case
  `),
);
const checksTypes = /^(?:(?:npx|pnpm|yarn|bunx)\s+)?(?:tsc|prettier)\s/;
/** Written to be read by people, so it counts only for a program that is told of it. */
const isProse = /\.(?:md|mdx|txt|rst|adoc|html|css|csv|svg|log)$|ignore$|^(?:LICENSE|README)/i;

/** Only what can be a path with a name in it: a long program has thousands of other words, and signs of its own. */
const longest = 300;
const path = /^(?:[~/$]|\.\.?[\w/]|file:)[\w./~$:-]*$/;
const quotedName = /["'`]([\w./~$:-]{1,300})["'`]/g;
const between = /[\s"'`;&|<>(),=@+{}[\]]+/;

function pathsIn(text: string): string[] {
  const quoted = [...text.matchAll(quotedName)].map(([, one]) => one!).filter((one) => /[./]/.test(one));
  const found = [...text.split(between).filter((word) => path.test(word)), ...quoted];
  const named = found.filter((word) => word.length < longest && /\w/.test(word));
  return named.length > 0 ? [...new Set([...(asksForHome.exec(text) ?? []), ...named])] : [];
}

/** As in "{ echo a; } > b" and "echo a | tee b", where the command doesn't name the file itself. */
export const writesForOthers = /[|})][^|;\n]{0,100}(?:\btee\b|>\s*[^&\s])/;

export function writtenFile(text: string, documents: readonly string[]): WrittenFile | null {
  if (!writer.test(text)) return null;
  const printed = printer.test(text) ? [text.replace(target, " ")] : [];
  const paths = pathsIn([...documents, ...printed].join("\n"));
  const named = /^tee\s/.test(text) ? text.split(/\s+/).slice(1) : [...text.matchAll(target)].map(([, name]) => name!);
  const names = named.map((name) => name.replace(/["']/g, "").replace(/^.*\//, "")).filter((name) => name !== "");
  return paths.length > 0 ? { names, paths } : null;
}

/** The paths that this command may learn from the files, where it isn't known what it opens from each of them. */
export function learnedPaths(text: string, program: string, files: readonly WrittenFile[]): string {
  // What git is given as a message is often printed by another command.
  const isTold = toldByPipe.test(text) || (text.includes(anything) && !/^(?:git|gh)$/.test(program));
  if (!isTold && (onlyShow.has(program) || checksTypes.test(`${text} `))) return "";
  const isRead = ({ names }: WrittenFile) =>
    isTold || names.length === 0 || names.some((name) => text.includes(name) || !isProse.test(name));
  return files.flatMap((file) => (isRead(file) ? file.paths : [])).join("\n");
}
