// The folders and links that a script makes before it changes to them.
import { basename, dirname, resolve } from "node:path";
import { type Place, pathsOfWord, type Search } from "./paths-of-word.ts";

/** They make the folders that they name, some of them by the name of an archive or an address. */
const makers = /\b(?:mkdir|clone|worktree|init|new|create|startproject|cp|mv|tar|unzip|cmake)\b/;
/** A folder that is missing so far may be there once one of these has run, but it needn't. */
const possibleMakers = /\b(?:build|install|run|make)\b/;
const archive = /\.(?:git|zip|tgz|tar.*)$/;

export const mayMakeFolders = (script: string): boolean => makers.test(script) || possibleMakers.test(script);

export class MadeFolders {
  readonly #paths = new Set<string>();

  /** Notes what these commands, which stand in `text`, may make in one of the folders. */
  note(text: string, commands: readonly string[][], folders: readonly string[]): void {
    if (!makers.test(text)) return;
    for (const word of commands.flat().filter((one) => !one.startsWith("-"))) {
      const name = basename(word).replace(archive, "");
      for (const folder of folders) this.#paths.add(resolve(folder, word)).add(resolve(folder, name));
    }
  }

  /** By its own name, or on the way to a deeper one. */
  has(path: string): boolean {
    return [...this.#paths].some((made) => made === path || made.startsWith(`${path}/`));
  }
}

/** Where the links of "ln" lead: a target is read from the folder in which its link lies. */
export function targetsOfLinks(args: readonly string[], folders: readonly string[], place: Place, search: Search) {
  const link = args.at(-1) ?? ".";
  const beside = new Set(folders.flatMap((folder) => [resolve(folder, link), resolve(folder, dirname(link))]));
  return [...beside].flatMap((folder) =>
    args.slice(0, -1).flatMap((word) => pathsOfWord(word, { ...place, folder }, search)),
  );
}
