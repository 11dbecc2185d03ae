import { resolve } from "node:path";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type {
  R2UploadedObject,
  R2UploadProgress,
  R2UploadRequest,
  R2UploadResponse,
} from "../../../../shared/publishing/runs.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { type TextCatalogue, type TextReader, textReader } from "../../../../shared/text/texts.ts";
import { reachableAddress } from "../settings.ts";
import type { NotedRun } from "../unfinished/run-notes.ts";
import { findR2DevUrl, parseR2BucketList } from "../wrangler/read-output.ts";
import { outputOf } from "../wrangler/run-command.ts";
import { runWranglerCommand } from "../wrangler/run-wrangler.ts";
import type { Wrangler } from "../wrangler/runtime.ts";
import { buildR2ObjectKeys, mimeTypeForPath } from "./object-key.ts";

const LOOK_TIMEOUT_MS = 10_000;

const texts: TextCatalogue<"noRuntime" | "badName" | "noBucket" | "notCreated"> = {
  noRuntime: {
    "zh-CN": "Cloudflare R2 runtime 未就绪：未找到打包的 wrangler。",
    "en-US": "The Cloudflare R2 runtime isn't ready: wrangler wasn't found.",
  },
  badName: {
    "zh-CN": "存储桶名称只能包含小写字母、数字和连字符：{name}",
    "en-US": "A bucket's name may hold only lowercase letters, digits and hyphens: {name}",
  },
  noBucket: {
    "zh-CN": 'R2 bucket "{name}" 不存在，且 createIfMissing=false。',
    "en-US": "The bucket \"{name}\" doesn't exist, and it isn't to be created.",
  },
  notCreated: { "zh-CN": "R2 bucket 创建失败 (exit {code})", "en-US": "The bucket wasn't created (exit {code})" },
};

const failure = (language: Language, ...text: Parameters<TextReader<keyof typeof texts>>) =>
  new Error(textReader(texts, () => language)(...text));

export function requireR2Runtime(wrangler: Wrangler | null, language: Language): Wrangler {
  if (!wrangler) throw failure(language, "noRuntime");
  return wrangler;
}

interface BucketNote {
  /** As an upload has left the bucket that it made, and then was killed. */
  publicAccess: NotedRun["publicAccess"];
  notePublicAccess(access: "wanted" | "given"): void;
}

interface UploadHooks extends BucketNote {
  /** Of the failures. */
  language: Language;
  /** Asks what becomes of the first object that is there already, and of all that follow. */
  mayReplace(key: string): Promise<boolean>;
}

/** The objects go one after another. One that fails is reported in its entry, and the others go on. */
export async function uploadToBucket(
  wrangler: Wrangler,
  { bucketName, createIfMissing, enableDevUrl, keyPrefix, items }: R2UploadRequest,
  { language, publicAccess, notePublicAccess, mayReplace }: UploadHooks,
  onProgress?: (progress: R2UploadProgress) => void,
): Promise<R2UploadResponse> {
  const isCreated = await ensureR2Bucket(wrangler, bucketName, createIfMissing, language);
  if (isCreated && enableDevUrl) notePublicAccess("wanted");
  onProgress?.({ stage: "address" });
  const isNew = isCreated || publicAccess === "wanted";
  const makesPublic = enableDevUrl === "if-created" ? isNew : enableDevUrl;
  // One that was public before stays private if the user has made it so.
  const findAddress = makesPublic ? enableR2DevUrl : publicAccess === "given" ? readR2DevUrl : async () => null;
  // Without an address the objects are uploaded all the same.
  const devUrlBase = await findAddress(wrangler, bucketName).catch(() => null);
  if (devUrlBase && isNew) notePublicAccess("given");
  // Who has the link of an object would see another under it. Without links there is nobody to mislead.
  const linkBase = isCreated ? null : (devUrlBase ?? (await readR2DevUrl(wrangler, bucketName).catch(() => null)));
  const isTaken = async (key: string) => linkBase !== null && (await isServed(linkTo(linkBase, key)));
  let replaces: boolean | undefined;
  const objects: R2UploadedObject[] = [];
  const keys = buildR2ObjectKeys(items, keyPrefix);
  for (const [index, { localPath }] of items.entries()) {
    onProgress?.({ stage: "objects", count: { done: objects.length, total: items.length } });
    let key = keys[index]!;
    if (!replaces && (await isTaken(key))) {
      replaces ??= await mayReplace(key);
      for (let number = 2; !replaces && (keys.includes(key) || (await isTaken(key))); number++)
        key = keys[index]!.replace(/(?:\.[^./]*)?$/, `-${number}$&`);
    }
    const error = await putObject(wrangler, `${bucketName}/${key}`, localPath);
    const publicUrl = devUrlBase && !error ? linkTo(devUrlBase, key) : null;
    objects.push({ localPath, key, publicUrl, ok: !error, error });
  }
  const successCount = objects.filter(({ ok }) => ok).length;
  return { bucketName, devUrlBase, objects, successCount, failureCount: objects.length - successCount };
}

const linkTo = (base: string, key: string) => `${base}/${key.split("/").map(encodeURIComponent).join("/")}`;

async function isServed(address: string): Promise<boolean> {
  const response = await fetch(address, { signal: AbortSignal.timeout(LOOK_TIMEOUT_MS) }).catch(() => null);
  await response?.body?.cancel();
  return response?.ok ?? false;
}

/** Returns true if the bucket was created. */
async function ensureR2Bucket(
  wrangler: Wrangler,
  name: string,
  createIfMissing: boolean,
  language: Language,
): Promise<boolean> {
  // The name is an argument of wrangler and a part of an address.
  if (!/^\w[\w-]*$/.test(name)) throw failure(language, "badName", { name });
  const list = await runWranglerCommand(wrangler, ["r2", "bucket", "list"]);
  if (parseR2BucketList(outputOf(list)).includes(name)) return false;
  if (!createIfMissing) throw failure(language, "noBucket", { name });
  const creation = await runWranglerCommand(wrangler, ["r2", "bucket", "create", name]);
  if (creation.code === 0) return true;
  if (/already exists|bucket.*exists/i.test(outputOf(creation))) return false;
  throw failure(language, "notCreated", { code: String(creation.code) });
}

async function askForR2DevUrl(wrangler: Wrangler, ...args: string[]): Promise<string | null> {
  const address = findR2DevUrl(outputOf(await runWranglerCommand(wrangler, ["r2", "bucket", "dev-url", ...args])));
  return address && reachableAddress(wrangler.settings, address);
}

const readR2DevUrl = (wrangler: Wrangler, bucket: string) => askForR2DevUrl(wrangler, "get", bucket);

const enableR2DevUrl = async (wrangler: Wrangler, bucket: string) =>
  (await askForR2DevUrl(wrangler, "enable", bucket, "-y")) ?? readR2DevUrl(wrangler, bucket);

/** Returns what went wrong, or null. */
async function putObject(wrangler: Wrangler, objectPath: string, localPath: string): Promise<string | null> {
  // Wrangler puts the key into an address as it is: "a#1.png" and "a#2.png" would both be stored as "a".
  const target = objectPath.replace(/[%#?]/g, encodeURIComponent);
  const args = [
    "r2",
    "object",
    "put",
    target,
    "--file",
    resolve(localPath),
    "--remote",
    "-y",
    "--ct",
    mimeTypeForPath(localPath),
  ];
  try {
    const { code } = await runWranglerCommand(wrangler, args);
    return code === 0 ? null : `upload failed (exit ${code})`;
  } catch (error) {
    return `upload error: ${errorMessage(error).slice(0, 120)}`;
  }
}
