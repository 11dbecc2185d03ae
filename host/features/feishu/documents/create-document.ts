/*
 * Creates an approved document in Feishu and checks what arrived. The approved title and body
 * become an XML file in a private folder, the client uploads it from there, and the document is
 * then fetched again and compared with the approval. The upload decides between success and an
 * exception; the read-back can only add a warning to the receipt, because by then the document
 * exists.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { decodeXML, escapeUTF8 } from "entities";
import type { FeishuDocumentApproval } from "../../../../shared/approvals/approval-payloads.ts";
import { parseFeishuDocumentUrl } from "../../../../shared/feishu/document-links.ts";
import { LarkRefusal } from "../client/failure.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import { FeishuConnectorError, schemaError } from "../errors.ts";
import { splitTitle } from "./content.ts";

export const DOCUMENT_TIMEOUT_MS = 30_000;
/** The client waits until Feishu has finished the document. */
const CREATION_TIMEOUT_MS = 120_000;
const CONTENT_FILE = "content.xml";

export interface FeishuDocumentCreateReceipt {
  documentId: string;
  revisionId: number;
  url: string;
  warnings: ("readback_unverified" | "readback_body_unverified")[];
}

type Created = Omit<FeishuDocumentCreateReceipt, "warnings">;

/** Sends the request once. Whatever fails after that leaves it open whether the document exists. */
export async function createAndReadBack(
  runner: LarkCliCommandRunner,
  vaultDir: string,
  input: FeishuDocumentApproval,
): Promise<FeishuDocumentCreateReceipt> {
  const staging = join(vaultDir, "feishu-create-staging");
  await mkdir(staging, { recursive: true, mode: 0o700 });
  // Each creation gets a folder of its own, so two at once can't overwrite each other's content
  // file.
  const folder = await mkdtemp(join(staging, "create-"));
  try {
    // Escaping comes before the line breaks are replaced, or the inserted tags would be escaped
    // too: "a<b" and a newline become "a&lt;b<br/>".
    const xml = `<title>${escapeUTF8(input.title)}</title><p>${escapeUTF8(input.body).replace(/\r?\n/g, "<br/>")}</p>`;
    await writeFile(join(folder, CONTENT_FILE), xml, { flag: "wx", mode: 0o600 });
    const created = await create(runner, folder).catch((cause) => {
      // Only a refusal marked as unsent proves that nothing left. Any other failure, also a
      // receipt that create() rejects, counts as an unknown outcome.
      const isUnsent = cause instanceof LarkRefusal && cause.isUnsent;
      throw new FeishuConnectorError(isUnsent ? "FEISHU_NOT_SENT" : "FEISHU_REMOTE_OUTCOME_UNKNOWN", { cause });
    });
    // A failed fetch becomes null instead of an exception, which would look like a failed
    // creation.
    const content = await readBack(runner, created).catch(() => null);
    if (content === null) return { ...created, warnings: ["readback_unverified"] };
    return { ...created, warnings: holds(content, input) ? [] : ["readback_body_unverified"] };
  } finally {
    // A folder that stays must not hide that the document was created.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

async function create(runner: LarkCliCommandRunner, cwd: string): Promise<Created> {
  // The file name is relative and is found only because the client runs in the staging folder.
  const args = { contentFile: CONTENT_FILE, docFormat: "xml", parentPosition: "my_library" } as const;
  const { data } = await runner.run({ command: "docs.create", args, timeoutMs: CREATION_TIMEOUT_MS }, { cwd });
  const { document_id: documentId, revision_id: revisionId, url } = data.document;
  const { kind, inputToken, canonicalUrl } = parseFeishuDocumentUrl(url);
  // The link must lead to the very document that the receipt names.
  if (kind !== "docx" || inputToken !== documentId) throw schemaError("lark-doc-create-receipt");
  return { documentId, revisionId, url: canonicalUrl };
}

async function readBack(
  runner: LarkCliCommandRunner,
  { documentId, revisionId, url }: Created,
): Promise<string | null> {
  const { data } = await runner.run({ command: "docs.fetch", args: { doc: url }, timeoutMs: DOCUMENT_TIMEOUT_MS });
  const { document_id, revision_id, content } = data.document;
  // A newer revision will do: after a creation at 3, a fetched 4 is compared, while a 2 gives
  // null.
  return document_id === documentId && revision_id >= revisionId ? content : null;
}

/**
 * The title must match exactly apart from its outer spaces. In the body any run of whitespace
 * equals one space, so "a\n\nb" matches "a b". Content without a leading title never matches.
 */
function holds(content: string, { title, body }: FeishuDocumentApproval): boolean {
  const collapsed = (text: string) => text.replace(/\s+/g, " ").trim();
  const written = splitTitle(content);
  return written?.title === title.trim() && collapsed(decodeXML(written.body)) === collapsed(body);
}
