/**
 * Decides from a path's ending, or from an attachment's MIME type, whether a file can be read
 * locally; a bare path has no type, so more endings count for it.
 */
const READABLE_ENDING = /\.(pdf|docx|xlsx|csv|tsv|txt|md|json|js|py|sh|bat|ps1|ts|tsx|jsx|css|html)$/i;
const READABLE_BY_PATH_ONLY = /\.(htm|xml|sql|ya?ml|toml|ini|env|log)$/i;
const READABLE_TYPE = /^(text\/|application\/(json|pdf)$)/i;

export interface LocalAttachment {
  kind: string;
  path: string;
  mimeType?: string | null;
}

export function canReadAttachmentLocally({ kind, path, mimeType }: LocalAttachment): boolean {
  return kind !== "directory" && (READABLE_ENDING.test(path.trim()) || READABLE_TYPE.test(mimeType ?? ""));
}

export function canReadPathLocally(path: string): boolean {
  return READABLE_ENDING.test(path.trim()) || READABLE_BY_PATH_ONLY.test(path.trim());
}
