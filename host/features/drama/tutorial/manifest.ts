import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { sha256Of } from "../projects/identifiers.ts";

/** The files that the tutorial plays, each by its SHA-256. */
export interface TutorialManifest {
  version: string;
  /** With a slash at its end, which the names follow. */
  baseUrl: string;
  hashes: Record<string, string>;
}

export function validateManifest(value: unknown): TutorialManifest {
  const { version, baseUrl, hashes } = isRecord(value) ? value : {};
  if (!isText(version) || !/^[a-z0-9][a-z0-9-]{0,99}$/.test(version)) throw new Error("教程版本清单无效");
  const address = isText(baseUrl) ? URL.parse(baseUrl) : null;
  const isPlain = address?.protocol === "https:" && !address.username && !address.password;
  if (!isPlain || /[?#]/.test(address.href) || !address.pathname.endsWith("/")) throw new Error("教程素材地址无效");
  if (!isRecord(hashes) || Object.keys(hashes).length === 0) throw new Error("教程资源清单不能为空");
  for (const [name, hash] of Object.entries(hashes)) {
    // Windows opens a device in place of a file of such a name.
    const isDevice = /^(?:con|prn|aux|nul|com\d|lpt\d)\./.test(name);
    if (isDevice || !/^[a-z0-9-]+\.(?:mp4|jpg|srt)$/.test(name)) throw new Error("教程素材名称无效");
    if (!isText(hash) || !/^[0-9a-f]{64}$/.test(hash)) throw new Error("教程素材校验清单无效");
  }
  return { version, baseUrl: address.href, hashes: { ...(hashes as Record<string, string>) } };
}

/** The same for two manifests exactly when they name the same bundle. */
export const manifestKey = (manifest: TutorialManifest): string => sha256Of(canonicalJson(manifest));
