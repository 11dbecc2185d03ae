// The folders that commands are told to work in.
import { words } from "../../../../shared/text/words.ts";
import type { Platform } from "../../../core/platform.ts";
import { executableName } from "../syntax/executable-name.ts";
import { type Place, pathsOfWord, type Search } from "./paths-of-word.ts";

export const mostFolders = 24;

const folderChanges = new Set(words("cd pushd chdir sl set-location push-location"));
const folderOption = /^(?:-[a-zA-Z]*C|--(?:directory|chdir|cwd|prefix|git-dir|work-tree))(?:=?(.+))?$/;

export const changesFolder = ([program = ""]: readonly string[], platform: Platform): boolean =>
  folderChanges.has(executableName(program, platform));

/** The words that an option such as "-C" names a folder with. */
export function foldersOfOptions(args: readonly string[]): string[] {
  return args.flatMap((word, index) => {
    const [option, attached] = folderOption.exec(word) ?? [];
    return option ? [attached ?? args[index + 1] ?? "~"] : [];
  });
}

/** The first folder, and all to which one of the commands may change. */
export function enteredFolders(commands: readonly string[][], place: Place, search: Search): string[] {
  const folders = new Set([place.folder]);
  for (const [program = "", ...args] of commands) {
    const named = args.filter((word) => !word.startsWith("-"));
    const changes = changesFolder([program], place.platform) || executableName(program, place.platform) === "ln";
    const changed = named.length > 0 || args.includes("-") ? named : ["~"];
    for (const word of [...(changes ? changed : []), ...foldersOfOptions(args)]) {
      for (const path of [...folders].flatMap((folder) => pathsOfWord(word, { ...place, folder }, search))) {
        // A pattern that matches nothing stays as it is, and leads nowhere.
        if (!/[*?[]/.test(path)) folders.add(path);
        if (folders.size > mostFolders) return [...folders];
      }
    }
  }
  return [...folders];
}
