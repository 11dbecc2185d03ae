// What the agent can do with the user's Feishu documents.
import { z } from "zod";
import type { FeishuDocumentApproval } from "../../../../shared/approvals/approval-payloads.ts";
import {
  type FeishuDocumentLink,
  feishuDocumentLink,
  parseFeishuDocumentUrl,
} from "../../../../shared/feishu/document-links.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { FeishuCapability } from "../connection/capabilities.ts";
import type { FeishuWorkspaceRuntime } from "../connection/workspace-runtime.ts";
import { FeishuConnectorError } from "../errors.ts";
import { capContent, type EmbeddedResource, findEmbeddedResources, redact, titleFrom } from "./content.ts";
import { createAndReadBack, DOCUMENT_TIMEOUT_MS } from "./create-document.ts";
import { stageDocumentSource } from "./source-store.ts";

const optionalText = z.string().nullable().catch(null);

const SearchHit = z.object({
  entity_type: z.enum(["DOC", "WIKI"]),
  title_highlighted: z.string().catch(""),
  result_meta: z.object({
    doc_types: z.literal("DOCX"),
    url: z.string(),
    owner_name: optionalText,
    update_time_iso: optionalText,
  }),
});

export interface FeishuDocumentSearchPage {
  items: {
    title: string;
    kind: FeishuDocumentLink["kind"];
    backingKind: "docx";
    canonicalUrl: string;
    ownerLabel: string | null;
    modifiedAt: string | null;
  }[];
  hasMore: boolean;
  pageToken: string | null;
}

export interface FeishuDocumentSnapshot extends Awaited<ReturnType<typeof stageDocumentSource>> {
  title: string;
  embeddedResourceKinds: EmbeddedResource["kind"][];
  content: string;
  contentTruncated: boolean;
}

export interface WorkspaceConnectorOptions {
  runtime: FeishuWorkspaceRuntime;
  vaultDir: string;
  now(): string;
  /** Tells the running thread while a page in the browser waits for the user. Returns the way to stop. */
  followConsent(): () => void;
}

export type FeishuWorkspaceConnector = ReturnType<typeof createFeishuWorkspaceConnector>;

export function createFeishuWorkspaceConnector({ runtime, vaultDir, now, followConsent }: WorkspaceConnectorOptions) {
  /** The permissions may be waiting for the user in the browser, which must not keep a stopped turn waiting too. */
  async function runnerFor(capabilities: FeishuCapability[], signal: AbortSignal) {
    signal.throwIfAborted();
    const stopFollowing = followConsent();
    await waitForAbortableProvider(runtime.ensureCapabilities(capabilities, signal), signal).finally(stopFollowing);
    signal.throwIfAborted();
    return runtime.runner.until(signal);
  }

  return {
    async searchDocuments(
      search: { query: string; pageSize?: number; pageToken?: string },
      signal: AbortSignal,
    ): Promise<FeishuDocumentSearchPage> {
      const runner = await runnerFor(["document_search"], signal);
      const args = { ...search, pageToken: search.pageToken || undefined };
      const { data } = await runner.run({ command: "docs.search", args, timeoutMs: DOCUMENT_TIMEOUT_MS });
      return { items: data.results.flatMap(projectHit), hasMore: data.has_more, pageToken: data.page_token || null };
    },

    /**
     * The staged source keeps everything; what is returned has no token that opens a document. Its content begins at the
     * given character, with which a long document is read on.
     */
    async fetchDocument(url: string, signal: AbortSignal, start = 0): Promise<FeishuDocumentSnapshot> {
      const link = parseFeishuDocumentUrl(url);
      const runner = await runnerFor(["document_read"], signal);
      const args = { doc: link.canonicalUrl };
      const { data } = await runner.run({ command: "docs.fetch", args, timeoutMs: DOCUMENT_TIMEOUT_MS });
      const { document_id: documentId, revision_id: revisionId, content } = data.document;
      const embeddedResources = findEmbeddedResources(content);
      const title = titleFrom(content);
      const document = { link, documentId, revisionId, title, content, embeddedResources };
      const tokens = [documentId, link.inputToken, ...embeddedResources.map(({ token }) => token)];
      return {
        title: redact(title, tokens),
        ...(await stageDocumentSource(vaultDir, document, now())),
        embeddedResourceKinds: [...new Set(embeddedResources.map(({ kind }) => kind))],
        ...capContent(redact(content, tokens).slice(start)),
      };
    },

    /** The account in whose library a document would be created now; undefined before the first sign-in. */
    accountId: async () => (await runtime.lastConnection())?.accountId,

    /** With the id of an account it creates the document in no other's library. */
    async createDocument(
      input: FeishuDocumentApproval,
      { signal, accountId }: { signal: AbortSignal; accountId?: string | undefined },
    ) {
      try {
        const runner = await runnerFor(["document_create", "document_read"], signal);
        // The check of the permissions has just read who is signed in.
        const isSameAccount = !accountId || accountId === (await runtime.lastConnection())?.accountId;
        if (!isSameAccount) throw new FeishuConnectorError("FEISHU_ACCOUNT_CHANGED");
        return await createAndReadBack(runner, vaultDir, input);
      } catch (cause) {
        throw cause instanceof FeishuConnectorError ? cause : new FeishuConnectorError("FEISHU_NOT_SENT", { cause });
      }
    },
  };
}

function projectHit(value: unknown): FeishuDocumentSearchPage["items"] {
  const hit = SearchHit.safeParse(value).data;
  const link = hit && feishuDocumentLink(hit.result_meta.url);
  if (!link) return [];
  return [
    {
      title: hit.title_highlighted.replace(/<\/?h>/g, ""),
      kind: link.kind,
      backingKind: "docx",
      canonicalUrl: link.canonicalUrl,
      ownerLabel: hit.result_meta.owner_name,
      modifiedAt: hit.result_meta.update_time_iso,
    },
  ];
}
