/*
 * Helpers for tests that need a vault on disk: they fill a temporary folder, open a KnowledgeBase
 * on it and read back its commits.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { KnowledgeBase, type KnowledgeBaseOptions } from "./knowledge-base.ts";
import { gitLogWiki } from "./vault/vault-git.ts";

export function writeFiles(folder: string, files: Record<string, string | Uint8Array>): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  return folder;
}

/**
 * Options come last and can replace the embedder. The default gives every text the same vector, so
 * similarity can't tell texts apart and no model is needed.
 */
export function openVault(files: Record<string, string> = {}, options: Partial<KnowledgeBaseOptions> = {}) {
  const vaultDir = writeFiles(createTestFolder(), files);
  const embedder = async (texts: string[]) => texts.map(() => [1, 0]);
  return { vaultDir, base: new KnowledgeBase({ vaultDir, embedder, ...options }) };
}

/** Newest first. */
export const commitSubjects = async (vaultDir: string) =>
  (await gitLogWiki(vaultDir, 50)).map(({ subject }) => subject);
