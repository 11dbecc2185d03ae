/*
 * Stores each project as one JSON file in the documents folder and guards every way to it. Changes
 * take one path: the input is checked, the current file is read and validated, a revision is added
 * to a copy, and the whole document is written back atomically. Lists and the set of used uploads
 * go through a memory of each file, which holds only as long as the file's version stays the same.
 * All work is synchronous, so no other call in this process can come between reading a history and
 * writing it. Failures that the store detects itself are thrown as ImageToUiError with a code.
 */
import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import type {
  ImageToUiDocument,
  ImageToUiDocumentSummary,
  ImageToUiGeneration,
  ImageToUiRevision,
} from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { ImageToUiError } from "../failure.ts";
import { documentIdOfFile, idsIn, isImageToUiId } from "../ids.ts";
import { isTitle, validateDocument, validateHtml, validateImageToUiGeneration } from "./document-rules.ts";
import { materializePage } from "./materialize.ts";
import { checkDirectory, checkFile, checkImageToUiPath } from "./path-guard.ts";
import { hasPlace } from "./revision-graph.ts";

const { documentBytes, htmlBytes, revisions: mostRevisions } = IMAGE_TO_UI_LIMITS;

/** Of one page in a document's file, where quotes and line ends are escaped. */
const mostPageBytes = htmlBytes * 1.25;

/** What is remembered of a file, so that a list needn't read every page again. */
interface KnownFile {
  /** Changes whenever the file does. */
  version: string;
  /**
   * All of the document except its revisions and schema version.
   */
  summary: ImageToUiDocumentSummary;
  /**
   * Collected over all revisions, each id once.
   */
  inputIds: string[];
}

/** The first revision of a further alternative has no parent. */
export interface RevisionParent {
  documentId: string;
  parentRevisionId: string | null;
}

/** Keeps every project as one file with its whole history, which only grows. */
export class ImageToUiStore {
  readonly #root: string;
  readonly #documents: string;
  /**
   * By document id. An entry is used only after its version was compared with the file's, so
   * writing needn't update it.
   */
  readonly #known = new Map<string, KnownFile>();

  /**
   * The order matters: the root must exist before it can be checked, and the path to the documents
   * folder is checked for links before anything is created there.
   */
  constructor(root: string) {
    if (!isNonBlank(root)) throw new ImageToUiError("invalid_request", "Storage root is required");
    this.#root = root;
    this.#documents = join(root, "documents");
    mkdirSync(root, { recursive: true });
    checkDirectory(root, "Storage root");
    checkImageToUiPath(root, this.#documents);
    mkdirSync(this.#documents, { recursive: true });
    this.checkStorage();
  }

  /** A damaged project is listed as such, and hides no other. */
  list(): ImageToUiDocumentSummary[] {
    this.checkStorage();
    const summaries = this.documentIds().map((id) => {
      try {
        // A copy, so that a caller who changes its members doesn't change what is remembered.
        return { ...this.#look(id).summary };
      } catch (error) {
        return this.#describeDamaged(id, error);
      }
    });
    // Newest first. ISO times in the same format can be compared as text.
    return summaries.sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : a.updatedAt > b.updatedAt ? -1 : 0));
  }

  /**
   * The name and the id inside must agree, or a renamed file would be served, and later saved, as
   * another document.
   */
  read(id: string): ImageToUiDocument {
    this.checkStorage();
    const path = this.documentPath(id);
    // Following links does no harm here, since documentPath has already refused one. Asking first
    // keeps a missing file apart from an unreadable one, which load reports as storage_error.
    if (!statSync(path, { throwIfNoEntry: false })) throw new ImageToUiError("not_found", "Document not found");
    const document = this.load(path);
    if (document.id === id) return document;
    throw new ImageToUiError("storage_error", "Document filename does not match its ID");
  }

  /** Writes the page out for those who open it as a file, and returns the file's path. */
  materializeRevision(documentId: string, revisionId: string): string {
    const revision = this.read(documentId).revisions.find(({ id }) => id === revisionId);
    if (!revision) throw new ImageToUiError("not_found", "Revision not found");
    return materializePage(this.#root, documentId, revision);
  }

  importHtml(title: string, html: string): ImageToUiDocument {
    // Nothing is trimmed here: " a" is refused, whereas a new generation's title is trimmed first.
    if (!isTitle(title)) throw new ImageToUiError("invalid_request", "Title is invalid");
    return this.#create(title, html, "import");
  }

  saveRevision(request: RevisionParent & { html: string }): ImageToUiDocument {
    return this.appendRevision(request, "manual");
  }

  /**
   * With a parent the page joins that document and the title is ignored; without one it starts a
   * new document.
   */
  recordGeneration(
    title: string,
    html: string,
    metadata: ImageToUiGeneration,
    parent?: RevisionParent,
  ): ImageToUiDocument {
    const generation = knownMembers(validateImageToUiGeneration(metadata));
    if (parent) return this.appendRevision({ ...parent, html }, "generation", generation);
    const trimmed = isText(title) ? title.trim() : "";
    if (!isTitle(trimmed)) throw new ImageToUiError("invalid_request", "Invalid project title");
    return this.#create(trimmed, html, "generation", generation);
  }

  /**
   * Adds one revision to an existing document. The cheap checks of the request and the page come
   * before the file is read, and nothing is written unless all of them pass.
   */
  appendRevision(
    request: RevisionParent & { html: string },
    source: ImageToUiRevision["source"],
    generation?: ImageToUiGeneration,
  ): ImageToUiDocument {
    // Anything that isn't an object becomes an empty one, so it ends as invalid_request below and
    // not as a TypeError.
    const { documentId, parentRevisionId, html } = isRecord(request) ? request : ({} as typeof request);
    // A missing parent is accepted only for a generation that belongs to a variant group. Whether
    // that group fits the history is decided by hasPlace.
    const isAlternative = parentRevisionId === null && source === "generation" && generation?.variantGroup;
    if (!isText(documentId) || !(isText(parentRevisionId) || isAlternative)) {
      throw new ImageToUiError("invalid_request", "Invalid save request");
    }
    this.checkStorage();
    validateHtml(html);
    const document = this.read(documentId);
    if (!hasPlace(document.revisions, { parentId: parentRevisionId, generation })) {
      throw new ImageToUiError("stale_revision", "Parent revision is not current document history");
    }
    if (document.revisions.length >= mostRevisions) {
      throw new ImageToUiError("limit_exceeded", "Revision limit exceeded");
    }
    const parent = document.revisions.find(({ id }) => id === parentRevisionId);
    // A manual edit brings no generation and inherits its parent's, so the prompt and uploads stay
    // known along the branch. An alternative without a parent has its own.
    const revision = createRevision(html, source, parentRevisionId, generation ?? parent?.generation);
    const revisions = [...document.revisions, revision];
    // The summary fields change together with the history: the time is that of the new revision,
    // and the count is the length of the new array.
    return this.write({ ...document, updatedAt: revision.createdAt, revisionCount: revisions.length, revisions });
  }

  /** The uploads that some revision still names. Of a damaged project, each id that its file holds may be one. */
  inputIds(): Set<string> {
    this.checkStorage();
    const idsOf = (id: string) => {
      try {
        return this.#look(id).inputIds;
      } catch {
        // A search of the raw text may find too many ids, which is the harmless side: an upload
        // counts as used. If even this read fails, the error reaches the caller instead of a set
        // that lacks ids.
        return idsIn(readFileSync(this.documentPath(id), "utf8"));
      }
    };
    return new Set(this.documentIds().flatMap(idsOf));
  }

  /**
   * Refuses if so many more pages, each of the largest size, might find no room in a history. A generation asks before
   * it costs anything, since a page that can't be stored is lost.
   */
  requireRoom(pages: number, parent?: { documentId: string; parentRevisionId: string }): void {
    this.checkStorage();
    // A new document has no history that could be full.
    if (!parent) return;
    const { revisions } = this.read(parent.documentId);
    if (!hasPlace(revisions, { parentId: parent.parentRevisionId })) {
      throw new ImageToUiError("stale_revision", "Parent revision is not current document history");
    }
    // The present file plus the largest pages must fit. If htmlBytes were 1,000,000, each page
    // would count as 1,250,000, and two would need 2,500,000 bytes of room.
    const { size } = statSync(this.documentPath(parent.documentId));
    if (revisions.length + pages > mostRevisions || size + pages * mostPageBytes > documentBytes) {
      throw new ImageToUiError("limit_exceeded", "Document history has no room for the generation");
    }
  }

  documentPath(id: string): string {
    // Must come before the path is joined: an id such as "../jobs" would otherwise lead out of the
    // folder.
    if (!isImageToUiId(id)) throw new ImageToUiError("invalid_request", "Invalid document ID");
    const path = join(this.#documents, `${id}.json`);
    checkFile(path, "Document path");
    return path;
  }

  load(path: string): ImageToUiDocument {
    try {
      // Asked before reading, so that an oversized file is never loaded into memory.
      if (statSync(path).size > documentBytes) {
        throw new ImageToUiError("storage_error", "Persisted document is too large");
      }
      return validateDocument(JSON.parse(readFileSync(path, "utf8")));
    } catch (error) {
      // Passes on the size error from above as it is. Everything else, such as broken JSON or a
      // missing file, is turned into a storage_error with its cause.
      if (error instanceof ImageToUiError && error.code === "storage_error") throw error;
      throw storageError("Could not read document", error);
    }
  }

  /** Other files, such as a file manager's or the remnant of a killed write, are left alone. */
  documentIds(): string[] {
    return this.#names().flatMap((name) => documentIdOfFile(name) ?? []);
  }

  write(document: ImageToUiDocument): ImageToUiDocument {
    this.checkStorage();
    const path = this.documentPath(document.id);
    const text = JSON.stringify(document);
    // Counts bytes of UTF-8, as load does with the file's size. A document that passes here isn't
    // refused for its size when it is read again.
    if (Buffer.byteLength(text) > documentBytes) {
      throw new ImageToUiError("limit_exceeded", "Document history exceeds the storage limit");
    }
    try {
      writeFileAtomicSync(path, text);
    } catch (error) {
      throw storageError("Could not write document", error);
    }
    return document;
  }

  /**
   * Repeated before each operation, since the folder may have been replaced by a link after the
   * store was opened.
   */
  checkStorage(): void {
    checkImageToUiPath(this.#root, this.#documents);
    checkDirectory(this.#documents, "Documents path");
  }

  #names(): string[] {
    try {
      return readdirSync(this.#documents);
    } catch (error) {
      throw storageError("Could not list documents", error);
    }
  }

  #look(id: string): KnownFile {
    // Taken before the file is read. If the file changes in between, the remembered version is the
    // older one, and the next look reads again.
    const version = fileVersion(this.documentPath(id));
    const known = this.#known.get(id);
    if (known?.version === version) return known;
    const { revisions, schemaVersion: _, ...summary } = this.read(id);
    // Edits inherit their parent's generation, so the same ids come up repeatedly: three revisions
    // from one upload yield one id.
    const inputIds = [...new Set(revisions.flatMap(({ generation }) => generation?.inputIds ?? []))];
    const file = { version, summary, inputIds };
    this.#known.set(id, file);
    return file;
  }

  #describeDamaged(id: string, error: unknown): ImageToUiDocumentSummary {
    // The real title is inside the file that can't be read, so the file name stands in.
    const title = `${id}.json`;
    console.warn(`[image-to-ui] The project ${title} can't be read:`, error);
    // Looks at the entry itself and not at a link's target. If it has vanished, the time is the
    // start of 1970, which puts it at the end of the list.
    const changed = lstatSync(join(this.#documents, title), { throwIfNoEntry: false })?.mtime ?? new Date(0);
    return { id, title, updatedAt: changed.toISOString(), revisionCount: 0, isDamaged: true };
  }

  #create(
    title: string,
    html: string,
    source: ImageToUiRevision["source"],
    generation?: ImageToUiGeneration,
  ): ImageToUiDocument {
    this.checkStorage();
    validateHtml(html);
    const revision = createRevision(html, source, null, generation);
    const revisions = [revision];
    return this.write({
      schemaVersion: 1,
      id: randomUUID(),
      title,
      updatedAt: revision.createdAt,
      revisionCount: revisions.length,
      revisions,
    });
  }
}

function createRevision(
  html: string,
  source: ImageToUiRevision["source"],
  parentId: string | null,
  generation?: ImageToUiGeneration,
): ImageToUiRevision {
  // Without a generation the member is left out altogether, as it would be after a round trip
  // through JSON.
  return { id: randomUUID(), parentId, createdAt: nowIso(), source, html, ...(generation && { generation }) };
}

/**
 * Picks the members by name, so that unknown ones never reach the file. The ids and assets are
 * copied, and the variant's group is kept only along with a variant.
 */
function knownMembers(generation: ImageToUiGeneration): ImageToUiGeneration {
  const { stack, inputMode, prompt, inputIds, provider, model, variant, variantGroup, assets } = generation;
  return {
    stack,
    inputMode,
    prompt,
    inputIds: [...inputIds],
    ...(provider && { provider }),
    ...(model && { model }),
    ...(variant && { variant, variantGroup }),
    ...(assets && { assets: structuredClone(assets) }),
  };
}

function fileVersion(path: string): string {
  // With bigint the time of change comes in nanoseconds, so two quick writes are less likely to
  // look alike. A missing file gives an empty version.
  const found = statSync(path, { bigint: true, throwIfNoEntry: false });
  return found ? `${found.ino} ${found.size} ${found.mtimeNs}` : "";
}

function storageError(what: string, cause: unknown): ImageToUiError {
  const reason = cause instanceof Error ? cause.message : String(cause);
  return new ImageToUiError("storage_error", `${what}: ${reason}`, { cause });
}
