// Checks the local files that a video is to be made from.
import { extname, isAbsolute } from "node:path";
import {
  isVideoReferenceRole,
  KIND_OF_ROLE,
  MAX_REFERENCE_BYTES,
  REFERENCE_KIND_NAMES,
  REFERENCE_TYPES,
  type VideoReferenceFile,
} from "../../../shared/media/reference-limits.ts";
import { referenceRolesError } from "../../../shared/media/video-reference-roles.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { statsOf } from "../../core/path-identity.ts";

/** Without a path there is neither a reference nor an error. */
export function validatePromptCorvantaVideoReference(given: unknown): {
  reference: VideoReferenceFile | null;
  error: string | null;
} {
  const refuse = (error: string | null) => ({ reference: null, error });
  // A blank path gives null for both fields, so a caller must not take a missing error for
  // success.
  if (!isNonBlank(given)) return refuse(null);
  const path = given.trim();
  // A relative path is not looked up, and gets the same message as a missing file.
  const stats = isAbsolute(path) ? statsOf(path) : null;
  if (!stats) return refuse("参考素材不存在，请重新选择本机文件。");
  if (!stats.isFile()) return refuse("参考素材必须是文件。");
  // The ending alone decides, in any case: `a.PNG` counts as PNG. The content is not read.
  const type = REFERENCE_TYPES[extname(path).toLowerCase()];
  if (!type) return refuse("参考素材仅支持 PNG、JPG、WebP、HEIC、HEIF、MP4、MOV、WAV 或 MP3。");

  const { kind, mimeType, maxBytes } = type;
  const { size } = stats;
  // The upper limit is excluded, so an image of exactly 30 MB is refused. An empty file gets the
  // same message.
  if (size === 0 || size >= maxBytes) {
    return refuse(`参考${REFERENCE_KIND_NAMES[kind]}必须小于 ${maxBytes / 1024 / 1024} MB。`);
  }
  const name = displayNameForPath(path);
  // A role by kind, such as `reference_image`. The check of a list puts the role asked for in its
  // place.
  return { reference: { path, name, kind, role: `reference_${kind}`, mimeType, size }, error: null };
}

/** Takes a list of `{ path, role }`. With an error the list is empty. */
export function validatePromptCorvantaVideoReferences(
  providerId: string,
  inputs: unknown = [],
): { references: VideoReferenceFile[]; error: string | null } {
  const refuse = (error: string) => ({ references: [], error });
  if (!Array.isArray(inputs)) return refuse("参考素材格式无效。");

  const references: VideoReferenceFile[] = [];
  for (const input of inputs) {
    // An entry that is not an object has no role, and so is refused on the next line.
    const { path, role } = isRecord(input) ? input : {};
    if (!isVideoReferenceRole(role)) return refuse("参考素材角色不受支持。");
    const { reference, error } = validatePromptCorvantaVideoReference(path);
    // In a list a blank path is a fault. It brings no message of its own, so the general one is
    // used.
    if (!reference) return refuse(error ?? "参考素材无效。");
    // The role says what kind of file it needs, and a video given as a first frame ends here.
    if (reference.kind !== KIND_OF_ROLE[role]) return refuse("参考素材类型与角色不匹配。");
    references.push({ ...reference, role });
  }
  // Summed after every file has passed alone. Here the limit itself is still allowed.
  if (totalSize(references) > MAX_REFERENCE_BYTES) return refuse("参考素材总大小不能超过 64 MB。");
  const roles = references.map(({ role }) => role);
  // Which roles go together, and how many of each, depends on the provider, so it needs the
  // complete list.
  const error = referenceRolesError(providerId, roles);
  return error ? refuse(error) : { references, error: null };
}

export const totalSize = (files: readonly { size: number }[]): number => files.reduce((sum, { size }) => sum + size, 0);
