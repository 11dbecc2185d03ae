/*
 * Keeps the previews of Feishu plan imports in one JSON file and, beside it, a marker for the
 * import being applied. Both files are checked against their zod schemas on reading, and nothing
 * is cached, so a call sees what is on disk. A draft may be saved again while its status is
 * "draft"; once applied or discarded it is final. A caller that applies a draft brackets the work
 * with beginApply and clearPendingApply.
 */
import { z } from "zod";
import {
  FeishuPlanCandidate,
  FeishuPlanSource,
  FieldSalesFeishuPreview,
} from "../../../../shared/field-sales/feishu-import.ts";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import { createRecordFiles, type SyncFiles } from "../store/record-files.ts";

/**
 * Sixty-four hex digits, the length of a SHA-256 digest. Upper case passes but is not converted.
 */
const surfaceHash = z.string().regex(/^[0-9a-f]{64}$/i);

const FieldSalesFeishuDraft = z.object({
  draftId: nonEmptyText,
  source: FeishuPlanSource,
  candidates: z.array(FeishuPlanCandidate),
  preview: FieldSalesFeishuPreview,
  /** The hash of the customers and plans that the preview was made from. */
  localDataHash: surfaceHash,
  createdAt: z.string(),
  status: z.enum(["draft", "applied", "discarded"]),
});
export type FieldSalesFeishuDraft = z.infer<typeof FieldSalesFeishuDraft>;

/** Lies on disk while an import is applied, and tells afterwards whether the data are those before or after it. */
const FeishuPlanApplyMarker = z.object({ draftId: nonEmptyText, beforeHash: surfaceHash, afterHash: surfaceHash });
export type FeishuPlanApplyMarker = z.infer<typeof FeishuPlanApplyMarker>;

const DRAFTS = "feishu-plan-drafts.json";
const MARKER = "feishu-plan-apply-journal.json";

export type FieldSalesFeishuDraftStore = ReturnType<typeof createFieldSalesFeishuDraftStore>;

export function createFieldSalesFeishuDraftStore(root: string, options: { fs?: SyncFiles } = {}) {
  const folder = createRecordFiles(root, {
    fs: options.fs,
    outsideMessage: "Field Sales draft storage path is outside its root",
  });

  function read<Value>(name: string, schema: z.ZodType<Value>, missing: Value): Value {
    const text = folder.readText(name);
    // Parsing happens inside the callback, so broken JSON and a wrong shape end in the same
    // InvalidDraftStorage.
    return text === null ? missing : checked(schema, () => JSON.parse(text));
  }
  const list = () => read(DRAFTS, FieldSalesFeishuDraft.array(), []);
  const getPendingApply = () => read<FeishuPlanApplyMarker | null>(MARKER, FeishuPlanApplyMarker, null);

  /** Drafts that can't be read must not keep every later document from being imported. */
  function listForNewDraft(): FieldSalesFeishuDraft[] {
    try {
      return list();
    } catch (error) {
      // Only unreadable content may be moved aside. Other failures go on to the caller and leave
      // the file where it is.
      if (!(error instanceof InvalidDraftStorage)) throw error;
      folder.moveAside(DRAFTS);
      return [];
    }
  }

  // The one way out of "draft". An unknown or already settled draft throws before anything is
  // written.
  function settle(draftId: string, status: "applied" | "discarded"): FieldSalesFeishuDraft {
    const drafts = list();
    const draft = drafts.find((one) => one.draftId === draftId);
    if (!draft) throw new Error("Feishu plan draft not found");
    if (draft.status !== "draft") throw new Error("Feishu plan draft is not an active draft");
    const settled = { ...draft, status };
    folder.write(
      DRAFTS,
      drafts.map((one) => (one === draft ? settled : one)),
    );
    return settled;
  }

  return {
    list,
    get: (draftId: string) => list().find((draft) => draft.draftId === draftId) ?? null,
    save(given: FieldSalesFeishuDraft): FieldSalesFeishuDraft {
      const draft = checked(FieldSalesFeishuDraft, () => given);
      if (draft.status !== "draft") throw new Error("New Feishu plan drafts must be active");
      const drafts = listForNewDraft();
      const at = drafts.findIndex(({ draftId }) => draftId === draft.draftId);
      // Saving an active draft again replaces it at its place in the list, but a settled one must
      // keep its outcome.
      if (at >= 0 && drafts[at]!.status !== "draft") {
        throw new Error("Terminal Feishu plan drafts cannot be overwritten");
      }
      folder.write(DRAFTS, at < 0 ? [...drafts, draft] : drafts.with(at, draft));
      return draft;
    },
    markApplied: (draftId: string) => settle(draftId, "applied"),
    discard: (draftId: string) => settle(draftId, "discarded"),

    beginApply(marker: FeishuPlanApplyMarker): void {
      const valid = checked(FeishuPlanApplyMarker, () => marker);
      // A second marker would overwrite the hashes by which an interrupted import is judged.
      if (folder.has(MARKER)) throw new Error("Feishu plan apply is already pending");
      folder.write(MARKER, valid);
    },
    getPendingApply,
    clearPendingApply(draftId: string): void {
      const marker = getPendingApply();
      // With no marker there is nothing to do, so clearing may be repeated. The marker of another
      // draft stays and raises an error.
      if (!marker) return;
      if (marker.draftId !== draftId) throw new Error("Feishu plan apply marker does not match draft");
      folder.remove(MARKER);
    },
  };
}

class InvalidDraftStorage extends Error {
  constructor(cause: unknown) {
    super("Feishu plan draft storage is invalid", { cause });
  }
}

/**
 * Takes a function rather than a value, so that an error while the value is made is wrapped too.
 */
function checked<Value>(schema: z.ZodType<Value>, value: () => unknown): Value {
  try {
    return schema.parse(value());
  } catch (error) {
    throw new InvalidDraftStorage(error);
  }
}
