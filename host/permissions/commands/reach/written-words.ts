// The words of a command that can be paths, read in every way that a shell or a program may read them.
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Platform } from "../../../core/platform.ts";
import { isDirectory } from "../../security/is-directory.ts";
import { parseShell } from "../syntax/parse-shell.ts";
import { asksForHome, isUnknown, type Place } from "./paths-of-word.ts";
import type { ReadCommand } from "./read-script.ts";

export interface Written {
  word: string;
  /** From where it is read. */
  folders: readonly string[];
  /** It leads there only for a program that looks for the home folder by itself. */
  isOfHome?: boolean;
}

const deepestLink = 5;

export function writtenWords(command: ReadCommand, place: Place): Written[] {
  const { documents, folders, linked } = command;
  const text = documents === "" ? command.text : `${command.text}\n${documents}`;
  const words = looseWords(withoutMessages(text), place.platform).filter((word) => !isUnknown(word));
  const rests = words.filter((word) => isRestOfHome(word, folders, place));
  const atHome = (word: string) => `~/${word.replace(/^\//, "")}`;
  return [
    ...words.map((word) => ({ word, folders })),
    ...rests.map((word) => ({ word: atHome(word), folders, isOfHome: true })),
    ...(asksForHome.test(text) ? words.map((word) => ({ word: atHome(word), folders })) : []),
    ...(linked.length > 0 ? words.flatMap(behindLink).map((word) => ({ word, folders: linked })) : []),
  ];
}

/** Behind a link that the script has made, a path goes on from the link's target. */
export function behindLink(word: string): string[] {
  const names = word.split("/");
  return names.slice(0, deepestLink).map((_, index) => `./${names.slice(index + 1).join("/")}`);
}

/** What is said in a commit or on a page of the project's host is no path. */
export const withoutMessages = (text: string): string =>
  /^(?:git|gh|glab)\s/.test(text)
    ? text.replace(/(\s(?:-[a-zA-Z]*[mbt]|--(?:message|body|title|notes))[\s=]*)(?:"(?:\\.|[^"\\])*"|'[^']*')/g, "$1")
    : text;

/** A program that finds the home folder by itself is told only the rest of a path, such as "/.ssh/id_rsa". */
function isRestOfHome(word: string, folders: readonly string[], { homePath }: Place): boolean {
  const [, first] = /^\/?(\.\w[^/]*)/.exec(word) ?? [];
  return (
    first !== undefined &&
    isDirectory(join(homePath, first)) &&
    !folders.some((folder) => existsSync(join(folder, first)))
  );
}

/** Quotes and operators are read in several ways, so that no reading of the shell's is missed. */
function looseWords(command: string, platform: Platform): string[] {
  const quoted = [...command.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single!);
  const between = /[\s;&|<>()`=,@]+/;
  const bare = [
    ...command.replace(/["']/g, "").split(between),
    ...command.split(/["'+]/).flatMap((one) => one.split(between)),
  ];
  // Only the shell's own reading joins "my\ notes" or ".s\sh".
  const parsed = parseShell(command, platform === "win32" ? "powershell" : "posix").commands.flat();
  // A lone "/" divides, unless the shell itself takes it for a word.
  const named = [...bare, ...quoted].filter((word) => word !== "/");
  return [...new Set([...named, ...parsed])].filter((word) => word !== "");
}

/** The word, and the paths that it can carry: "file:///x", "-C/x", "r/x", "--from=/x", "/x:/y". */
export function spellingsOf(word: string, platform: Platform): string[] {
  if (platform === "win32") return [word];
  const address = word.replace(/^file:(?:\/\/(?:localhost)?)?(?=[/$])(.*)/i, (_, path: string) => decoded(path));
  const attached = /^(?:-[a-zA-Z]+(?=[/~$.])|\d*[a-zA-Z](?=[~$]|\.{0,2}\/.))(.+)/.exec(word)?.[1];
  const spellings = new Set([word, address, attached ?? word, ...word.split(/[:=]/)]);
  return [...spellings].filter((spelling) => spelling !== "" && !isUnknown(spelling));
}

const decoded = (address: string): string =>
  address.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
