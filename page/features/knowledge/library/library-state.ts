import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { LlmWikiSourceProgress } from "../../../../shared/knowledge/sources.ts";
import type { KnowledgeWriteReport } from "../../../../shared/knowledge/write-report.ts";
import { rememberLast } from "../remember-last.ts";
import type { Status } from "../status-texts.ts";
import type { Workspace } from "../workspace.ts";
import {
  deriveLlmWikiLibraryDocuments,
  filterLlmWikiLibraryDocuments,
  type LibraryFilter,
  type LlmWikiLibraryDocument,
} from "./library-documents.ts";

export interface LibraryState {
  filter: LibraryFilter;
  query: string;
  selectedDocumentId: string | null;
  /** The ticked sources in the order of ticking; null outside batch mode. */
  batch: Set<string> | null;
  /** What keeps the sources busy. */
  work: { label: Status } | null;
  /** The promotion that was staged last. It counts only for as long as the approval is pending. */
  staged: { label: Status; approval: ApprovalRequest } | null;
  /** The host's long work, whichever panel has started it. */
  progress: LlmWikiSourceProgress | null;
  isStopping: boolean;
  /** Of the promotion that has just ended. */
  report: KnowledgeWriteReport | null;
}

export const createLibraryState = (): LibraryState => ({
  filter: "all",
  query: "",
  selectedDocumentId: null,
  batch: null,
  work: null,
  staged: null,
  progress: null,
  isStopping: false,
  report: null,
});

export function setFilter(library: LibraryState, filter: LibraryFilter): void {
  library.filter = filter;
  if (filter !== "promotable") library.batch = null;
}

/** Keeps the sources busy while `run` does. An operation ends only its own work, never that of a later one. */
export async function whileBusy(
  workspace: Workspace,
  label: Status,
  run: (work: { label: Status }) => Promise<void>,
): Promise<void> {
  const work = { label };
  workspace.library.work = work;
  workspace.say(...label);
  try {
    await run(work);
  } finally {
    if (workspace.library.work === work) workspace.library.work = null;
    workspace.draw();
  }
}

export interface LibraryView {
  counts: Record<LibraryFilter, number>;
  visible: LlmWikiLibraryDocument[];
  /** The selected document, or the first visible one when the filter hides that. */
  shown: LlmWikiLibraryDocument | undefined;
  /** The ticked sources that can still be promoted. */
  selectedSourceIds: string[];
  busy: { label: Status; approval?: ApprovalRequest } | null;
}

const everything = rememberLast((snapshot: Workspace["snapshot"], sourceSnapshot: Workspace["sourceSnapshot"]) => {
  const all = deriveLlmWikiLibraryDocuments(snapshot, sourceSnapshot);
  const { promotable = [], promoted = [], "needs-review": toReview = [] } = Object.groupBy(all, ({ status }) => status);
  const counts = {
    all: all.length,
    promotable: promotable.length,
    "needs-review": toReview.length,
    promoted: promoted.length,
  };
  return { all, counts, promotableIds: new Set(sourceIdsOf(promotable)) };
});

const filtered = rememberLast(filterLlmWikiLibraryDocuments);

export function libraryView({ library, snapshot, sourceSnapshot, page }: Workspace): LibraryView {
  const { filter, query, selectedDocumentId, batch, work, staged, progress } = library;
  const { all, counts, promotableIds } = everything(snapshot, sourceSnapshot);
  const visible = filtered(all, filter, query);
  return {
    counts,
    visible,
    shown: visible.find(({ id }) => id === selectedDocumentId) ?? visible[0],
    selectedSourceIds: [...(batch ?? [])].filter((id) => promotableIds.has(id)),
    busy:
      work ??
      (progress && { label: [progress.stage] }) ??
      (staged && page.approvals.isPending(staged.approval) ? staged : null),
  };
}

export const sourceIdsOf = (documents: readonly LlmWikiLibraryDocument[]): string[] =>
  documents.flatMap(({ sourceId }) => sourceId ?? []);
