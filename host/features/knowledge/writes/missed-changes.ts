// What the application has saved while git took no commit waits in a list for the next one, also over a restart.
import { hash, randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { appendFile, mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { warnUnwritten } from "../../../core/storage/storage-failure.ts";
import { gitEntryOf, repositoryOf } from "../vault/run-git.ts";
import { pathForBackup, readTextIfPresent, statIfPresent, unlessMissing } from "../vault/vault-files.ts";
import { checkedOutFiles, isAwayFromBranch } from "../vault/vault-git.ts";

const missedChange = z.object({
  path: z.string().refine((path) => path.split(/[/\\]/).every((segment) => /^[^.]/.test(segment))),
  message: z.string(),
  /** The text that was saved while no branch was checked out. */
  saved: z.string().optional(),
  /** Git's id of the file as it was checked out then, if it was. */
  checkedOut: z.string().optional(),
  /** The length of the log that git keeps of every checkout and reset. */
  moves: z.number().optional(),
});

type MissedChange = z.infer<typeof missedChange>;

/** In git's own folder, which no checkout, reset or cleaning of the vault touches. */
const listOf = (vaultDir: string) => join(repositoryOf(vaultDir), "corvanta-missed.jsonl");

/** A vault that never comes to a branch, as many a submodule doesn't, must not fill the disk with its list. */
const LONGEST_LIST_BYTES = 16 * 1024 * 1024;

/** Each begins with the line break, which ends a line that a kill has cut off. */
const linesOf = (changes: readonly MissedChange[]) => changes.map((change) => `\n${JSON.stringify(change)}`).join("");

/** By path, the message of the commit that was to take the change. */
type Messages = ReadonlyMap<string, string>;

/** Nothing here fails, since a change counts as made once its article is written. */
export class MissedChanges {
  readonly #vaultDir: string;
  /** What the list didn't take, as when the repository lies on a disk that is away. */
  readonly #unlisted = new Map<string, string>();

  constructor(vaultDir: string) {
    this.#vaultDir = vaultDir;
  }

  /**
   * Brings back what the way back to a branch has taken off the disk, and returns what the next commit is to take along;
   * null while no branch is checked out.
   */
  async take(): Promise<Messages | null> {
    try {
      const listed = await readList(this.#vaultDir);
      return listed && new Map([...listed, ...this.#unlisted]);
    } catch (error) {
      warnUnwritten("What the vault's history lacks could not be read.", error);
      return null;
    }
  }

  async note(changes: Messages): Promise<void> {
    for (const [path, message] of changes) this.#unlisted.set(path, message);
    if (this.#unlisted.size === 0) return;
    try {
      await addToList(this.#vaultDir, this.#unlisted);
      this.#unlisted.clear();
    } catch (error) {
      warnUnwritten("What the vault's history lacks could not be noted.", error);
    }
  }

  async forget(): Promise<void> {
    this.#unlisted.clear();
    await rm(listOf(this.#vaultDir), { force: true }).catch((error) =>
      warnUnwritten("What the vault's history has by now could not be struck off.", error),
    );
  }
}

/** Keeps the texts too while no branch is checked out, since the way back to one may take them off the disk. */
async function addToList(vaultDir: string, changes: Messages): Promise<void> {
  const list = listOf(vaultDir);
  const isFull = (statIfPresent(list)?.size ?? 0) > LONGEST_LIST_BYTES;
  const isAway = !isFull && (await isAwayFromBranch(vaultDir));
  const checkedOut = isAway ? await checkedOutFiles(vaultDir) : null;
  const moves = statIfPresent(join(repositoryOf(vaultDir), "logs", "HEAD"))?.size;
  const added: MissedChange[] = [];
  for (const [path, message] of changes) {
    // The user may have put a folder in its place.
    const saved = checkedOut ? await readTextIfPresent(join(vaultDir, path)).catch(() => null) : null;
    added.push({ path, message, saved: saved ?? undefined, checkedOut: checkedOut?.get(path.normalize()), moves });
  }
  // There is none yet if git could not even make the repository.
  if (!existsSync(gitEntryOf(vaultDir))) await mkdir(gitEntryOf(vaultDir));
  await appendFile(list, linesOf(added));
}

async function readList(vaultDir: string): Promise<Messages | null> {
  const list = listOf(vaultDir);
  if (!existsSync(list)) return new Map();
  if (await isAwayFromBranch(vaultDir)) return null;
  const changes = (await readFile(list, "utf8")).split("\n").flatMap((line) => changeIn(line) ?? []);
  if (changes.some(({ saved }) => saved !== undefined)) {
    for (const [path, versions] of Map.groupBy(changes, ({ path }) => path)) await bringBack(vaultDir, path, versions);
    await writeFileAtomic(list, linesOf(changes.map(({ path, message }) => ({ path, message }))));
  }
  return new Map(changes.map(({ path, message }) => [path, message]));
}

/** Null for one that a kill has cut off. */
function changeIn(line: string): MissedChange | null {
  try {
    return missedChange.parse(JSON.parse(line));
  } catch {
    return null;
  }
}

/** Each saved text that the file doesn't have afterwards becomes a backup. */
async function bringBack(vaultDir: string, path: string, versions: readonly MissedChange[]): Promise<void> {
  // Where nothing moved the checkout in between, it was the application that replaced a text by the next one.
  const lastOfEach = versions.filter(
    ({ moves }, index) => index === versions.length - 1 || moves !== versions[index + 1]?.moves,
  );
  const lacking = new Set(lastOfEach.flatMap(({ saved }) => saved ?? []));
  try {
    lacking.delete(await settledText(join(vaultDir, path), versions));
  } catch (error) {
    console.warn(`What was saved as ${path} can't be brought back.`, error);
  }
  for (const text of lacking) {
    const backup = pathForBackup(vaultDir, `missed-${randomUUID()}`);
    await writeFileAtomic(backup, text);
    console.warn(`What was saved as ${path} while no branch was checked out is kept as ${backup}.`);
  }
}

/** Only a file that is again as git had it gets its last text back. Returns what it holds afterwards. */
async function settledText(file: string, versions: readonly MissedChange[]): Promise<string> {
  const present = await unlessMissing(readFile(file));
  const last = versions.at(-1)?.saved;
  const isTakenBack = versions.some(
    ({ saved, checkedOut }) => saved !== undefined && isCheckedOut(present, checkedOut),
  );
  if (!isTakenBack || last === undefined) return present?.toString() ?? "";
  await writeFileAtomic(file, last);
  return last;
}

function isCheckedOut(present: Buffer | null, id: string | undefined): boolean {
  if (!present || !id) return !present && !id;
  // Git may have turned the line ends into those of Windows.
  const withPlainEnds = Buffer.from(present.toString("latin1").replaceAll("\r\n", "\n"), "latin1");
  return [present, withPlainEnds].some((content) => {
    const blob = Buffer.concat([Buffer.from(`blob ${content.length}\0`), content]);
    return hash(id.length === 40 ? "sha1" : "sha256", blob) === id;
  });
}
