import { randomUUID } from "node:crypto";
import { existsSync, type Stats } from "node:fs";
import { readFile, rename, rm } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import type { StarterTemplatesResult } from "../../../../shared/knowledge/articles.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { textStart } from "../../../core/cut-text.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { warnUnwritten } from "../../../core/storage/storage-failure.ts";
import { pathForArticle, presentOrSafeId } from "../vault/article-id.ts";
import { gitEntryOf } from "../vault/run-git.ts";
import { STARTER_TEMPLATES } from "../vault/starter-templates.ts";
import { contentDigest, isSameFile, readTextIfPresent, statIfPresent, unlessMissing } from "../vault/vault-files.ts";
import { gitCommit, gitLastCommit, type MadeCommits, type VaultCommit } from "../vault/vault-git.ts";
import { type AppendOptions, buildAppendWriteContent } from "./append-content.ts";
import { lineDiff } from "./line-diff.ts";

export interface WriteOptions extends AppendOptions {
  /** "replace" by default. */
  mode?: "append" | "replace";
  /** Compares only so much of each text, since the diff of a large file would hold the host. */
  diffChars?: number;
}

export interface KnowledgeBaseWriteProposal {
  proposalId: string;
  articleId: string;
  targetPath: string;
  isNew: boolean;
  diff: string;
  /** The whole article as it would be written. */
  content: string;
  /** Of the text that the proposal was computed from. */
  baseDigest: string;
}

export interface KnowledgeWriteReceipt {
  articleId: string;
  targetPath: string;
  commitSha: string | null;
  backupPath: string;
}

export interface ArticleDeletion extends Omit<KnowledgeWriteReceipt, "backupPath"> {
  backupPath: string | null;
  existed: boolean;
}

interface PendingKnowledgeWrite extends Omit<KnowledgeBaseWriteProposal, "diff"> {
  /** Only of an append: computes it over another text. */
  appendTo?(oldContent: string): string;
}

/** One turn in which several articles are written side by side. */
interface SharedTurn {
  begun: Promise<void>;
  /** By article: the last write of each, which waits for those before it. */
  writes: Map<string, Promise<void>>;
}

/** Every change of the vault: one at a time, each with its backup and its commit. */
export class VaultWriter {
  readonly #vaultDir: string;
  readonly #language: () => Language;
  readonly #inTurn = createSerialQueue();
  readonly #pending = new Map<string, PendingKnowledgeWrite>();
  /** It hasn't begun yet, so whoever comes may join it. */
  #nextSharedTurn: SharedTurn | null = null;
  /** What git hasn't committed yet, by path. The next commit takes it along, unless the file has changed since. */
  readonly #uncommitted = new Map<string, { message: string; saved: Stats | undefined }>();

  constructor(vaultDir: string, language: () => Language) {
    this.#vaultDir = vaultDir;
    this.#language = language;
  }

  /** Writes nothing: the proposal waits in memory. */
  async proposeWrite(
    requestedId: string,
    text: string,
    options: WriteOptions = {},
  ): Promise<KnowledgeBaseWriteProposal> {
    const articleId = presentOrSafeId(this.#vaultDir, requestedId);
    const targetPath = pathForArticle(this.#vaultDir, articleId);
    const file = await readTextIfPresent(targetPath);
    const old = file ?? "";
    const appendTo =
      options.mode === "append"
        ? (base: string) => buildAppendWriteContent(articleId, base, text, options, this.#language())
        : undefined;
    const content = appendTo?.(old) ?? text;
    const write = {
      proposalId: randomUUID(),
      articleId,
      targetPath,
      isNew: file === null,
      content,
      baseDigest: contentDigest(old),
    };
    this.#pending.set(write.proposalId, { ...write, appendTo });
    const { diffChars = Number.POSITIVE_INFINITY } = options;
    return { ...write, diff: lineDiff(textStart(old, diffChars), textStart(content, diffChars)) };
  }

  getPendingWrite(proposalId: string): { articleId: string; content: string } | null {
    const write = this.#pending.get(proposalId);
    return write ? { articleId: write.articleId, content: write.content } : null;
  }

  forgetWrite(proposalId: string): void {
    this.#pending.delete(proposalId);
  }

  /** Replaces whatever the article holds by now. After a failure the proposal stays pending and can be confirmed again. */
  confirmWrite(proposalId: string, reviewedContent?: string): Promise<KnowledgeWriteReceipt> {
    return this.#inTurn(async () => {
      const { write, present } = await this.#open(proposalId);
      const { articleId, targetPath } = write;
      const backupPath = await this.#replace(write, present, reviewedContent);
      const commitSha = await this.#commit(commitOfWrite(write));
      this.#pending.delete(proposalId);
      return { articleId, targetPath, commitSha, backupPath };
    });
  }

  /**
   * Confirms several proposals in one turn. The function that `work` is given returns false, and writes nothing, for an
   * article that has changed since its proposal. What was written gets a commit each at the end, also when `work` fails.
   */
  confirmWrites(
    work: (confirmUnlessChanged: (proposalId: string) => Promise<boolean>) => Promise<void>,
  ): Promise<void> {
    return this.#inTurn(async () => {
      const commits: VaultCommit[] = [];
      try {
        await work(async (proposalId) => {
          const { write, present } = await this.#open(proposalId);
          if (!write.appendTo && contentDigest(present.toString()) !== write.baseDigest) return false;
          await this.#replace(write, present);
          commits.push(commitOfWrite(write));
          this.#pending.delete(proposalId);
          return true;
        });
      } finally {
        await this.#commit(...commits);
      }
    });
  }

  /** For a store that keeps records in articles and commits those of one change together, with `commitArticles`. */
  writeUncommitted(articleId: string, content: string, { backUp = false } = {}): Promise<void> {
    this.#nextSharedTurn ??= this.#takeSharedTurn();
    const { begun, writes } = this.#nextSharedTurn;
    const written = Promise.allSettled([begun, writes.get(articleId)]).then(async () => {
      const targetPath = pathForArticle(this.#vaultDir, articleId);
      const present = backUp && (await unlessMissing(readFile(targetPath)));
      if (present) await this.#backUp(randomUUID(), present);
      await this.#write(targetPath, content);
    });
    writes.set(articleId, written);
    return written;
  }

  /** Each write waits for the disk, which can serve many at a time. */
  #takeSharedTurn(): SharedTurn {
    const { promise: begun, resolve: begin } = Promise.withResolvers<void>();
    const turn: SharedTurn = { begun, writes: new Map() };
    void this.#inTurn(async () => {
      this.#nextSharedTurn = null;
      begin();
      await Promise.allSettled(turn.writes.values());
    });
    return turn;
  }

  /** Returns null when none of the articles differs from its last commit. */
  commitArticles(articleIds: readonly string[], message: string): Promise<string | null> {
    return this.#inTurn(() => this.#commit(commitOf(articleIds, message)));
  }

  lastCommitOf(articleId: string): Promise<string | null> {
    return gitLastCommit(this.#vaultDir, `${articleId}.md`);
  }

  deleteArticle(requestedId: string): Promise<ArticleDeletion> {
    return this.#inTurn(async () => {
      const articleId = presentOrSafeId(this.#vaultDir, requestedId);
      const targetPath = pathForArticle(this.#vaultDir, articleId);
      const present = await unlessMissing(readFile(targetPath));
      if (!present) return { articleId, targetPath, commitSha: null, backupPath: null, existed: false };

      const backupPath = await this.#backUp(`delete-${randomUUID()}`, present);
      await rm(targetPath);
      const commitSha = await this.#commit(commitOf([articleId], `delete ${articleId}`));
      return { articleId, targetPath, commitSha, backupPath, existed: true };
    });
  }

  createStarterTemplates(): Promise<StarterTemplatesResult> {
    return this.#inTurn(async () => {
      const created: string[] = [];
      const skipped: string[] = [];
      for (const { articleId, content } of STARTER_TEMPLATES[this.#language()]) {
        const path = pathForArticle(this.#vaultDir, articleId);
        if (existsSync(path)) {
          skipped.push(articleId);
          continue;
        }
        await this.#write(path, content);
        created.push(articleId);
      }
      const commitSha = created.length > 0 ? await this.#commit(commitOf(created, "create starter templates")) : null;
      return { created, skipped, commitSha };
    });
  }

  /** Takes along what git missed before, unless that is what makes it fail. */
  async #commit(...commits: VaultCommit[]): Promise<string | null> {
    const made = commits.flatMap(({ paths, message }) => paths.map((path) => [path, message] as const));
    if (made.length === 0) return null;
    for (const [path] of made) this.#uncommitted.delete(path);
    // What has changed since is the user's own work by now, and may hold a conflict.
    const waiting = [...this.#uncommitted].filter(([path, { saved }]) => {
      const present = this.#statOf(path);
      return saved && present ? isSameFile(saved, present) : saved === present;
    });
    const byMessage = Map.groupBy(waiting, ([, { message }]) => message);
    const late = [...byMessage].map(([message, entries]) => ({ message, paths: entries.map(([path]) => path) }));

    const outcome =
      (await this.#tryCommits([...late, ...commits])) ?? (late.length > 0 ? await this.#tryCommits(commits) : null);
    if (outcome) this.#uncommitted.clear();
    // Another program may only have held a refused file, so it gets a second try.
    const missed = outcome ? made.filter(([path]) => outcome.refused.includes(path)) : made;
    for (const [path, message] of missed) this.#uncommitted.set(path, { message, saved: this.#statOf(path) });
    if (statIfPresent(gitEntryOf(this.#vaultDir))) await this.#keepCopies(missed.map(([path]) => path));
    return outcome?.commitSha ?? null;
  }

  #statOf = (path: string) => statIfPresent(join(this.#vaultDir, path));

  /** Git doesn't have these texts yet, and can take them off the disk, as an aborted rebase does. */
  async #keepCopies(paths: readonly string[]): Promise<void> {
    for (const path of paths) {
      try {
        const text = await readTextIfPresent(join(this.#vaultDir, path));
        if (text !== null) await this.#backUp(copyName(path), text);
      } catch (error) {
        warnUnwritten("A change of the vault that git doesn't take yet has no copy.", error);
      }
    }
  }

  /** The files are written by now, so a failing git may cost their commit, and must not make the change a refused one. */
  async #tryCommits(commits: readonly VaultCommit[]): Promise<MadeCommits | null> {
    try {
      return await gitCommit(this.#vaultDir, commits);
    } catch (error) {
      warnUnwritten("A change of the vault could not be committed yet.", error);
      return null;
    }
  }

  async #open(proposalId: string): Promise<{ write: PendingKnowledgeWrite; present: Buffer }> {
    const write = this.#pending.get(proposalId);
    if (!write) throw new Error(`Unknown knowledge-base write proposal: ${proposalId}`);
    return { write, present: (await unlessMissing(readFile(write.targetPath))) ?? Buffer.alloc(0) };
  }

  /** Returns the path of the backup. */
  async #replace(write: PendingKnowledgeWrite, present: Buffer, reviewedContent?: string): Promise<string> {
    const content = finalContent(write, present.toString(), reviewedContent);
    const backupPath = await this.#backUp(write.proposalId, present);
    await this.#write(write.targetPath, content);
    return backupPath;
  }

  async #write(targetPath: string, content: string): Promise<void> {
    await this.#keepOnlyCopy(targetPath);
    await writeFileAtomic(targetPath, content);
  }

  /** Once git has thrown away what was saved last, the next copy must not replace the one of that. */
  async #keepOnlyCopy(targetPath: string): Promise<void> {
    const copyPath = this.#backupPath(copyName(relative(this.#vaultDir, targetPath)));
    try {
      const copy = await readTextIfPresent(copyPath);
      const isOnly = copy !== null && copy !== (await readTextIfPresent(targetPath));
      if (isOnly) await rename(copyPath, this.#backupPath(randomUUID()));
    } catch (error) {
      warnUnwritten("An earlier copy of an article could not be kept.", error);
    }
  }

  /** Returns the backup's path. The folder hides from git, which could otherwise throw away a text with its backup. */
  async #backUp(name: string, content: string | Buffer): Promise<string> {
    const path = this.#backupPath(name);
    await writeFileAtomic(path, content);
    const ignoreFile = join(dirname(path), ".gitignore");
    if (!existsSync(ignoreFile)) await writeFileAtomic(ignoreFile, "*\n");
    return path;
  }

  #backupPath(name: string): string {
    return join(this.#vaultDir, ".backups", `${name}.md`);
  }
}

/** An article has one copy of what git doesn't have of it. */
const copyName = (path: string) => `uncommitted-${contentDigest(path.replaceAll("\\", "/")).slice(0, 32)}`;

function commitOf(articleIds: readonly string[], message: string): VaultCommit {
  return { paths: articleIds.map((articleId) => `${articleId}.md`), message };
}

const commitOfWrite = ({ articleId, isNew }: PendingKnowledgeWrite) =>
  commitOf([articleId], `${isNew ? "create" : "update"} ${articleId}`);

/** An append must not write back a text that lacks what was added to the article in the meantime. */
function finalContent(write: PendingKnowledgeWrite, present: string, reviewed = write.content): string {
  if (!write.appendTo || present === reviewed || contentDigest(present) === write.baseDigest) return reviewed;
  if (reviewed === write.content) return write.appendTo(present);
  throw new Error(`The article ${write.articleId} has changed since this write was proposed.`);
}
