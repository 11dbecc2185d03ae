/*
 * Stores uploaded media as pairs in one folder: the bytes under an id with the type's extension,
 * and a JSON file that records name, type and size. An upload is decoded and judged as a whole
 * before the disk is touched, then unretained inputs are swept, then the new pairs are written.
 * Reading goes the other way, from the JSON to the bytes, and compares the two. Copies for a job
 * go through the same read, so they meet the same checks.
 */
import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { ImageToUiInput } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_INPUT_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import type { ImageToUiUpload } from "../../../../shared/image-to-ui/operations.ts";
import { isNonBlank, isRecord, isSafeInteger, isText } from "../../../../shared/rules.ts";
import { MAX_PNG_BYTES } from "../assets/picture-limits.ts";
import { ImageToUiError } from "../failure.ts";
import { inputIdOfFile, isImageToUiId } from "../ids.ts";
import { checkDirectory, checkImageToUiPath } from "../projects/path-guard.ts";
import type { ImageToUiMedium } from "../run-request.ts";
import { isMediaType, MEDIA_TYPES, validSignature } from "./media-signatures.ts";

/** Above the page's own limit for a file: a generated picture is kept here too, and it has been paid for. */
const MAX_FILE = Math.max(IMAGE_TO_UI_INPUT_LIMITS.fileBytes, MAX_PNG_BYTES);
const MAX_BATCH = IMAGE_TO_UI_INPUT_LIMITS.batchBytes;
const mostMetadataBytes = 2048;

interface Decoded {
  input: ImageToUiInput;
  bytes: Buffer;
}

const invalid = (message: string) => new ImageToUiError("invalid_request", message);
const tooMuch = (message: string) => new ImageToUiError("limit_exceeded", message);

/** Keeps the pictures that the user gives as models for a page, each beside a file that describes it. */
export class ImageToUiInputs {
  readonly #root: string;
  readonly #folder: string;

  constructor(root: string) {
    this.#root = root;
    this.#folder = join(root, "inputs");
    checkImageToUiPath(root, this.#folder);
    mkdirSync(this.#folder, { recursive: true });
  }

  /** With a set of ids to retain, everything else is removed first. */
  upload(files: readonly ImageToUiUpload[], retained?: ReadonlySet<string>): ImageToUiInput[] {
    // Decoding comes before the sweep, so a refused upload doesn't cost the user any earlier
    // input.
    const batch = decodeBatch(files);
    this.checkStorage();
    if (retained) this.#sweep(retained);
    // Holds only paths whose write has finished. A name that already exists makes "wx" throw
    // before it is listed, so the cleanup leaves that older file alone.
    const written: string[] = [];
    const create = (name: string, content: Buffer | string) => {
      const path = join(this.#folder, name);
      writeFileSync(path, content, { flag: "wx", mode: 0o600 });
      written.push(path);
    };
    try {
      for (const { input, bytes } of batch) {
        create(`${input.id}.${MEDIA_TYPES[input.mimeType].extension}`, bytes);
        create(`${input.id}.json`, JSON.stringify(input));
      }
    } catch (error) {
      for (const path of written) rmSync(path, { force: true });
      throw error;
    }
    return batch.map(({ input }) => input);
  }

  read(id: string): { input: ImageToUiInput; bytes: Buffer } {
    if (!isImageToUiId(id)) throw invalid("Invalid input ID");
    this.checkStorage();
    const input = readMetadata(this.#guarded(`${id}.json`), id);
    const path = this.#guarded(`${id}.${MEDIA_TYPES[input.mimeType].extension}`);
    // The size is compared before reading, so a file that has grown isn't loaded, and again
    // afterwards, since it can change between the two calls. lstat doesn't follow a symbolic link,
    // so a link isn't taken for a file.
    const found = lstatSync(path);
    if (!found.isFile() || found.size !== input.size) throw invalid("The input has changed");
    const bytes = readFileSync(path);
    if (bytes.length !== input.size || !validSignature(input.mimeType, bytes)) throw invalid("The input has changed");
    return { input, bytes };
  }

  /** Gives a job copies of its own, which go with its folder. */
  copyToJob(ids: readonly string[], workspace: string): ImageToUiMedium[] {
    checkImageToUiPath(this.#root, workspace);
    mkdirSync(workspace, { recursive: true });
    return ids.map((id) => {
      const { input, bytes } = this.read(id);
      const path = join(workspace, `${id}.${MEDIA_TYPES[input.mimeType].extension}`);
      // With "wx" an existing copy is never overwritten, so the same id twice in one call throws
      // at the second.
      writeFileSync(path, bytes, { flag: "wx", mode: 0o600 });
      return { path, mimeType: input.mimeType };
    });
  }

  /**
   * Runs again at each upload and read, because the folder can have been replaced since the
   * constructor looked at it.
   */
  checkStorage(): void {
    checkImageToUiPath(this.#root, this.#folder);
    checkDirectory(this.#folder, "Inputs path");
  }

  #guarded(name: string): string {
    const path = join(this.#folder, name);
    checkImageToUiPath(this.#root, path);
    return path;
  }

  #sweep(retained: ReadonlySet<string>): void {
    for (const entry of readdirSync(this.#folder, { withFileTypes: true })) {
      const id = inputIdOfFile(entry.name);
      // Both files of an input carry its id, so they stay or go together. Entries without an id,
      // and folders, are left as they are.
      if (entry.isFile() && id && !retained.has(id)) rmSync(join(this.#folder, entry.name));
    }
  }
}

function decodeBatch(files: readonly ImageToUiUpload[]): Decoded[] {
  if (!Array.isArray(files) || files.length < 1 || files.length > IMAGE_TO_UI_INPUT_LIMITS.files) {
    throw invalid("An upload has one to five files");
  }
  let total = 0;
  const batch = files.map((file) => {
    const decoded = decode(file);
    total += decoded.bytes.length;
    // The total is checked as it grows, so decoding stops at the first file that goes over.
    if (decoded.bytes.length > MAX_FILE || total > MAX_BATCH) throw tooMuch("The upload is too large");
    return decoded;
  });
  if (batch.length > 1 && batch.some(({ input }) => input.mimeType === "video/mp4")) {
    throw invalid("A recording is uploaded alone");
  }
  return batch;
}

function decode(file: unknown): Decoded {
  const { name, mimeType, data } = isRecord(file) ? file : {};
  if (!isFileName(name) || !isMediaType(mimeType) || !isText(data)) throw invalid("Invalid upload");
  // This is the length of padded Base64 for MAX_FILE bytes, tested before anything is decoded.
  // Rounding lets up to two bytes too many pass: a limit of 10 gives 16 characters, which can hold
  // 12 bytes. The exact check is in decodeBatch.
  if (data.length > 4 * Math.ceil(MAX_FILE / 3)) throw tooMuch("The file is too large");
  if (data.length === 0 || data.length % 4 !== 0) throw invalid("Invalid Base64");
  // Node ignores what isn't Base64, so only the way back shows whether the text was.
  const bytes = Buffer.from(data, "base64");
  if (bytes.toString("base64") !== data) throw invalid("Invalid Base64");
  if (!validSignature(mimeType, bytes)) throw invalid("The content is not of the file's type");
  return { input: { id: randomUUID(), name: name.trim(), mimeType, size: bytes.length }, bytes };
}

/**
 * The limit counts UTF-8 bytes, not characters: 66 Chinese characters of three bytes make 198 and
 * pass, 67 make 201 and don't. Slashes of both kinds are refused, as the name must not be a path.
 */
const isFileName = (name: unknown): name is string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: names with control characters are what it refuses.
  isNonBlank(name) && Buffer.byteLength(name) <= 200 && !/[\u0000-\u001f/\\]/.test(name);

function readMetadata(path: string, id: string): ImageToUiInput {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found) throw new ImageToUiError("not_found", "Input not found");
  // Looked at before parsing, so that an oversized file is never read into memory.
  if (found.size > mostMetadataBytes) throw invalid("Invalid input metadata");
  const value: unknown = JSON.parse(readFileSync(path, "utf8"));
  const { id: storedId, name, mimeType, size } = isRecord(value) ? value : {};
  const isWhole = isSafeInteger(size) && size >= 1 && size <= MAX_FILE;
  // The id inside must match the one in the file's name, and the size must lie within MAX_FILE,
  // since read relies on it to bound what it loads.
  if (storedId !== id || !isMediaType(mimeType) || !isWhole || !isText(name)) throw invalid("Invalid input metadata");
  return { id, name, mimeType, size };
}
